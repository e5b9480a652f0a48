// What the client's processes share: settings and messages.
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/Control.h"
#include "platform/Convert.h"
#include "platform/FileName.h"
#include "platform/ProcessChannel.h"
#include "platform/Settings.h"

namespace {

// Runs `body` in a process of its own.
template <class Body>
pid_t Fork(Body&& body) {
  // The child gets a copy of everything set up so far, and what it changes in memory does not come
  // back; its exit code is all that the parent learns.
  const pid_t child = fork();
  if (child == 0) {
    body();
    // Leaves without running the parent's exit handlers or the remaining tests in the child. A
    // failed expectation gives exit code 1.
    _exit(testing::Test::HasFailure());
  }
  return child;
}

int Wait(pid_t child) {
  // Any value but 0 counts as failure: exit code 1 arrives as 256, a signal as its number, and -1
  // stays if waitpid itself fails.
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}

TEST(SharedHost, SettingsKeepTheChangesOfAllProcesses) {
  const Text file = Kor::CFileName::GetSpecialDirectory(5, 1) + "/settings.json";
  const auto count = [&](const char* own) {
    platform::SetSettingsFile(file);
    Kor::PropDataApi* settings = Kor::GetQuolAppPropDataApi();
    for (int i = 0; i < 20; ++i) {
      settings->WriteText(own, Kor::IntToString(i), "QuolApps");
      Text shared;
      int number;
      // ReplaceText succeeds only if the stored text is still the one just read. If another
      // process was faster, the loop reads again and adds to the new number.
      do {
        number = 0;
        settings->ReadText("shared", shared, "QuolApps");
        Kor::StringToInt(shared, number);
      } while (!settings->ReplaceText("shared", shared, Kor::IntToString(number + 1), "QuolApps"));
    }
  };
  const pid_t first = Fork([&] { count("first"); });
  const pid_t second = Fork([&] { count("second"); });
  // Counts here before waiting, so that all three processes write at the same time.
  count("third");
  EXPECT_EQ(Wait(first), 0);
  EXPECT_EQ(Wait(second), 0);

  Text value;
  for (const char* own : {"first", "second", "third"}) {
    EXPECT_TRUE(Kor::GetQuolAppPropDataApi()->ReadText(own, value, "QuolApps"));
    EXPECT_EQ(value, "19") << own;
  }
  Kor::GetQuolAppPropDataApi()->ReadText("shared", value, "QuolApps");
  // Three processes add 1 twenty times each; a single lost update would leave less than 60.
  EXPECT_EQ(value, "60");
  EXPECT_FALSE(Kor::GetQuolAppPropDataApi()->ReadText("shared", value, "other"));
}

// Neither end may ever wait for the other: both send far more than the socket holds before they read.
TEST(SharedHost, ChannelQueuesAndKeepsTheOrder) {
  int ends[2];
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
  const Text large(std::string(100000, 'x'));
  const auto exchange = [&](int socket) {
    const auto channel = platform::ProcessChannel::OverSocket(socket);
    // Fifty of the texts are large, about 5 MB in each direction, and no receiver is set yet.
    for (int i = 0; i < 100; ++i) EXPECT_TRUE(channel->Send(i, i % 2 ? large : Text()));
    int received = 0;
    channel->SetReceiver([&](int32_t type, const Text& text) {
      EXPECT_EQ(type, received++);
      EXPECT_EQ(text, type % 2 ? large : Text());
    });
    // RunOne gives up after ten seconds without work, so a lost message ends in a failed count and
    // not in a test that hangs.
    while (received < 100 && platform::RunOne(std::chrono::seconds(10))) {
    }
    EXPECT_EQ(received, 100);
  };
  const pid_t other = Fork([&] {
    // After the fork both processes have both ends open, and each closes the one it does not use.
    close(ends[0]);
    exchange(ends[1]);
  });
  close(ends[1]);
  exchange(ends[0]);
  EXPECT_EQ(Wait(other), 0);
}

}  // namespace
