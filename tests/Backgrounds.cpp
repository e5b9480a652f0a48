// Pages change the picture behind the user, and participants give each other theirs.
#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>

#include "platform/FileName.h"
#include "platform/PtApp.h"
#include "tests/support/BusyWorker.h"
#include "tests/support/MeetingPages.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingRoom;
using tests::Parse;
using UI = IVexaServiceUISink;
using Item = HostBackgroundItem;
using Setting = VirtualBackgroundSettings;

// Drives the calls by which pages set, add, read, delete and share the picture behind the user,
// with the filters and the foreground that go with it. The first fixture puts the page into the
// meeting: Offer plays a participant who sends a link, EndDownload finishes the transfer, and a
// handler for RunJsCallInUI plays the client that sets the picture. The second puts the page into
// the main client and answers its messages as the meeting would. Both follow the temporary files
// closely, since a picture travels as a path and somebody has to remove it when a call fails, the
// user signs off or the meeting ends.
constexpr const char* kPixel = R"("width": 1, "height": 1, "bitmap": "AAAA/w==")";

// kPixel has no braces of its own, so it can follow other fields as it does here, or be wrapped in
// braces to make a picture without a name.
const std::string kBeach = std::string(R"({"type": "image", "name": "Beach", )") + kPixel + "}";
constexpr const char* kTelemetry = R"({"properties": {"productType": 1}})";

bool Exists(const Text& path) { return Kor::CFileName(path).IsExists(); }
std::string Naming(const std::string& id) { return R"({"backgroundId": ")" + id + R"("})"; }

struct Backgrounds : tests::MeetingPageTest {
  Backgrounds() {
    // The page is told of onSharedBackground once it has listed the event here.
    page.Call("config", tests::Parse(R"({"js_api_lists": ["onSharedBackground"]})"));
    Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 1, 0, 0, 0}; });
    host.ui->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& id, uint32_t, const JsCallConsentRequest& request) {
      // The file is looked for before the answer is given, because the answer may be what removes
      // it.
      hostFoundFile = Exists(request.background.filePath);
      host.service().OnJsSdkCallReturnFromUI(id, hostError, {}, {0, static_cast<uint32_t>(request.consentItem)});
    });
  }
  // Runs the host first, so that queued work has started its downloads. Finished transfers stay in
  // the list, so its size counts all that were ever started, and the last is the latest.
  std::vector<platform::MeetingState::Transfer> Transfers() {
    host.Run();
    return Meeting::Lock()->transfers;
  }
  // A sender of 0 means Ada, as a default argument can't name the member ada.
  void Offer(const Text& url, const Text& appId = "app-1", int sender = 0) {
    // The payload is JSON text inside a map of texts. The link is put in unescaped, so it must not
    // contain quotes.
    const std::map<Text, Text> command = {
        {"appId", appId},
        {"type", "4"},
        {"payload", Text(R"({"downloadUrl": ")") + url + R"(", "alg": 1, "generateKey": 2})"}};
    Meeting::RaiseUI(
        [=, this](IKorConfUIAPI& sink) { sink.OnP2PDataReceived(Meeting::UserId(sender ? sender : ada), 8, command); });
    host.Run();
  }
  // The latest download ends, with something in its file either way.
  Text EndDownload(bool success) {
    // Transfers returns a temporary list, so the transfer has to be copied out of it.
    const auto transfer = Transfers().back();
    std::ofstream(transfer.path.Str()) << "picture";
    host.service().RunDownloadCallback(transfer.id, success);
    return transfer.path;
  }

  // The user's list; each item's file is named like the item.
  static void Have(std::initializer_list<std::pair<Text, uint32_t>> items) {
    // The third field is the path, equal to the id, and no file is created for it. A test that
    // needs the picture or its thumbnail on disk has to write it.
    Change([&](MeetingRoom& room) {
      room.media.backgrounds.clear();
      for (const auto& [id, kind] : items) room.media.backgrounds.push_back({id, "The " + id, id, id + ".small", kind});
    });
  }
  // The picture in use is known by its path. Have makes path and id the same, so Show(kImage, "a")
  // selects the item "a".
  static void Show(uint32_t kind, const Text& path) {
    Change([&](MeetingRoom& room) { room.media.background = {1, kind, 0, 0, path, {}}; });
  }
  // The id of the background in use, "blur" or "none".
  std::string Shown() {
    // Blur and none come without an id, and then the name of the setting is returned instead.
    const Json::Value current = page.Call("getCurrentVirtualBackground").result();
    return current["currentBackground"].get("id", current["currentBackgroundSetting"]).asString();
  }
  // Needs at least one earlier RunJsCallInUI, since it takes the last one.
  JsCallConsentRequest::Background GivenToHost() {
    return std::get<2>(host.ui->Calls(&UI::RunJsCallInUI).back()).background;
  }

  // Added before the constructor's body runs. It is the meeting's handle for her, which UserId
  // turns into the id that messages carry.
  const int ada = Meeting::AddPerson("Ada");
  int32_t hostError = 0;
  bool hostFoundFile = false;
};

// One download answers everybody who waits for it, and the picture is kept until another one comes.
TEST_F(Backgrounds, ComeFromOtherParticipants) {
  OpenPage({.env = 1});
  std::swap(instances.front(), instances.back());  // the app's first page does not listen
  // Nobody has offered anything yet.
  EXPECT_EQ(Try("getSharedBackground"), "10259");
  Offer("https://files.example.com/1");
  // Both calls are made before the download ends, and they share the one that the offer has
  // started.
  const tests::Reply first = page.Call("getSharedBackground"), second = page.Call("getSharedBackground");
  ASSERT_EQ(Transfers().size(), 1u);
  const Text path = Transfers()[0].path;
  std::ofstream(path.Str()) << "picture";
  // Ada is gone when the picture arrives, so her name must have been taken down before.
  Meeting::RemovePerson(ada);  // the page still hears whose it is
  host.service().RunDownloadCallback(Transfers()[0].id, 1);
  for (const tests::Reply& reply : {first, second}) {
    // The file's content in Base64: the seven bytes of "picture" make twelve characters.
    EXPECT_EQ(reply.result()["imageData"], "cGljdHVyZQ==");
    EXPECT_EQ(reply.result()["senderName"], "Ada");
  }
  // Two calls were answered, but one picture has come, which is one event.
  EXPECT_EQ(page.Events("onSharedBackground").size(), 1u);
  // Answered from the file that was kept, so the number of transfers stays at one.
  EXPECT_EQ(Try("getSharedBackground"), "");
  EXPECT_EQ(Transfers().size(), 1u);

  // A new offer from the same app removes the old file at once, before its own download has ended.
  Offer("https://files.example.com/2");
  EXPECT_FALSE(Kor::CFileName(path).IsExists());
  const tests::Reply third = page.Call("getSharedBackground");
  // A failed download ends the waiting call with 10260.
  host.service().RunDownloadCallback(Transfers()[1].id, 0);
  EXPECT_EQ(third.error(), "10260");

  Offer("https://files.example.com/3");
  const Text last = Transfers()[2].path;
  std::ofstream(last.Str()) << "picture";
  host.service().RunDownloadCallback(Transfers()[2].id, 1);
  // The end of the meeting takes the received picture with it.
  host.module().ReleaseConfService();
  EXPECT_FALSE(Kor::CFileName(last).IsExists());
}

TEST_F(Backgrounds, ThatDoNotArriveLeaveNoFileAndNobodyWaiting) {
  Offer("https://files.example.com/1");
  const Text half = EndDownload(false);
  EXPECT_FALSE(Exists(half));
  // The window is told of the end even when the download failed, with the path where the picture
  // would have been. The page hears nothing.
  EXPECT_THAT(host.ui->Calls(&UI::OnSharedBackgroundReceived),
              testing::ElementsAre(std::tuple(Meeting::UserId(ada), Text("app-1"), half)));
  EXPECT_TRUE(page.Events("onSharedBackground").empty());

  const tests::Reply unreadable = page.Call("getSharedBackground");
  // The download is reported as done with nothing written to its path. That gives 10001, unlike
  // the 10260 of a failed download.
  host.service().RunDownloadCallback(Transfers().back().id, 1);
  EXPECT_EQ(unreadable.error(), "10001");

  // The second offer is overtaken by the third while a call waits for it. Its download still
  // answers that call, but the file goes right after, and the window's count stays at the one call
  // from the first offer.
  Offer("https://files.example.com/2");
  const auto overtaken = Transfers().back();
  const tests::Reply early = page.Call("getSharedBackground");
  EXPECT_FALSE(early.arrived());
  Offer("https://files.example.com/3");
  std::ofstream(overtaken.path.Str()) << "picture";
  host.service().RunDownloadCallback(overtaken.id, 1);
  EXPECT_EQ(early.result()["imageData"], "cGljdHVyZQ==") << "who waited for it gets it";
  EXPECT_FALSE(Exists(overtaken.path));
  EXPECT_EQ(host.ui->Calls(&UI::OnSharedBackgroundReceived).size(), 1u) << "and nobody else hears of it";

  // This call waits for the third offer, whose download is still open when the meeting ends. It
  // must be answered then, as no callback will do it.
  const tests::Reply tooLate = page.Call("getSharedBackground");
  EXPECT_FALSE(tooLate.arrived());
  const Text unfinished = Transfers().back().path;
  std::ofstream(unfinished.Str()) << "pic";
  host.module().ReleaseConfService();
  EXPECT_EQ(tooLate.error(), "10260");
  EXPECT_FALSE(Exists(unfinished));
  std::ofstream(unfinished.Str()) << "picture";  // the meeting goes on with it for a while
  // The file written after the release is removed by a later sweep, which must have come within
  // these sixteen minutes.
  host.Advance(16 * 60000);
  EXPECT_FALSE(Exists(unfinished));
}

// Whoever tells that one has come is the thread of the user interface.
TEST_F(Backgrounds, ThatHaveComeAreReadByTheWorkerLoop) {
  Offer("https://files.example.com/1");
  const tests::Reply reply = page.Call("getSharedBackground");
  const auto transfer = Transfers().back();
  {
    // The worker can't run until this scope ends. The file is written after the callback, so a
    // callback that read it on its own thread would find nothing and the reply would be an error.
    const tests::BusyWorker busy(host);
    host.service().RunDownloadCallback(transfer.id, 1);
    std::ofstream(transfer.path.Str()) << "picture";
  }
  EXPECT_EQ(reply.result()["imageData"], "cGljdHVyZQ==");
}

// The sender makes up the apps and the links. The latest offers are kept, and each of them has its turn.
TEST_F(Backgrounds, ThatComeInAFloodAreFetchedAndKeptWithinBounds) {
  // More offers than may be kept, and more kept than may be fetched at a time, so that both limits
  // are reached.
  constexpr size_t kOffers = 100, kAtOnce = 10, kKept = 50;
  for (size_t i = 0; i < kOffers; ++i) Offer("https://files.example.com/" + std::to_string(i), "app-" + std::to_string(i));
  EXPECT_EQ(Transfers().size(), kAtOnce);
  for (size_t i = 0; i < Transfers().size(); ++i) {
    // The first i transfers have ended, so the size less i is the number still open. With ten
    // started and one ended, an eleventh may start: 11 - 1 = 10.
    ASSERT_LE(Transfers().size() - i, kAtOnce);
    std::ofstream(Transfers()[i].path.Str()) << "picture";
    host.service().RunDownloadCallback(Transfers()[i].id, 1);
  }
  EXPECT_EQ(std::get<1>(host.ui->Calls(&UI::OnSharedBackgroundReceived).back()), "app-99");
  // Counts the transfers whose file still exists, whatever became of their offers.
  const auto onDisk = [&] { return std::ranges::count_if(Transfers(), Exists, &platform::MeetingState::Transfer::path); };
  EXPECT_EQ(onDisk(), kKept);
  // Ben comes with one picture when the fifty places are full. The hundred offers that follow are
  // Ada's, and they must push out her own pictures before his.
  Offer("https://files.example.com/more", "one-more", Meeting::AddPerson("Ben"));
  const Text bens = EndDownload(true);
  for (int i = 0; i < 100; ++i) Offer("https://files.example.com/again", "more-" + std::to_string(i));
  EXPECT_TRUE(Exists(bens)) << "who offers a lot makes room for the others";
}

TEST_F(Backgrounds, WhoseDownloadIsLostHoldUpNobody) {
  // Ten of these take every place and the eleventh has to wait. The page belongs to app-1, whose
  // download is among those that never report an end.
  for (int i = 0; i < 11; ++i) Offer("https://files.example.com/lost", "app-" + std::to_string(i));
  const tests::Reply reply = page.Call("getSharedBackground");
  EXPECT_FALSE(reply.arrived());
  // After the wait the lost downloads give up their places: the page's call fails, and the
  // eleventh transfer starts.
  host.Advance(16 * 60000);
  EXPECT_EQ(reply.error(), "10260");
  EXPECT_EQ(Transfers().size(), 11u);
}

// The client's own downloads take places too.
TEST_F(Backgrounds, ThatWaitForAPlaceFollowWhatTheClientWanted) {
  // Ten keys with one link are ten downloads, which fills every place. The offer after them starts
  // only when one has ended.
  for (const char* key : {"a", "b", "c", "d", "e", "f", "g", "h", "i", "j"})
    EXPECT_TRUE(host.service().DownloadVirtualBackground(key, {Meeting::UserId(ada), "https://files.example.com/1", 1, 2}));
  Offer("https://files.example.com/2");
  EXPECT_EQ(Transfers().size(), 10u);
  EndDownload(true);
  EXPECT_EQ(Transfers().size(), 11u);
}

// Two apps, one link: each has a picture of its own.
TEST_F(Backgrounds, OfOneAppOutliveAnothers) {
  // The link is the same for both, so a file found by its link alone would be shared, and the new
  // offer for app-2 would take the picture of app-1 away.
  for (const char* app : {"app-1", "app-2"}) {
    Offer("https://files.example.com/1", app);
    EndDownload(true);
  }
  Offer("https://files.example.com/2", "app-2");
  std::map<Text, Text> files;
  EXPECT_TRUE(host.service().GetSharedVirtualBackgroundFiles(files));
  EXPECT_TRUE(Exists(files["app-1"]));
  // The newer picture of app-2 is still on its way, so there is no path to give.
  EXPECT_EQ(files["app-2"], "");
}

TEST_F(Backgrounds, ThatWereOfferedAreFetchedAgainWhenTheClientAsks) {
  // There is no offer whose link could be fetched.
  EXPECT_FALSE(host.service().DownloadSharedVirtualBackground("app-1"));
  Offer("https://files.example.com/1");
  EndDownload(false);
  // The link is remembered after a failure, so the client can ask again without a new offer.
  EXPECT_TRUE(host.service().DownloadSharedVirtualBackground("app-1"));
  const Text path = EndDownload(true);
  EXPECT_TRUE(host.service().DownloadSharedVirtualBackground("app-1"));
  EXPECT_EQ(Transfers().size(), 2u) << "it is there";
  const std::tuple told(Meeting::UserId(ada), Text("app-1"), path);
  // Told once for the download and once for the request that found the picture there. The page
  // gets its event only the first time.
  EXPECT_THAT(host.ui->Calls(&UI::OnSharedBackgroundDownloaded), testing::ElementsAre(told, told));
  EXPECT_EQ(page.Events("onSharedBackground").size(), 1u);
}

TEST_F(Backgrounds, ThatTheClientWantsAreFetchedOnce) {
  // Asks for the same key and link each time and returns how many transfers there have been, so an
  // unchanged number means that nothing was fetched.
  const auto want = [&] {
    EXPECT_TRUE(host.service().DownloadVirtualBackground("key", {7, "https://files.example.com/1", 1, 2}));
    return Transfers().size();
  };
  EXPECT_EQ(want(), 1u);
  EXPECT_EQ(want(), 1u) << "it is on its way";
  EndDownload(false);
  EXPECT_EQ(host.service().GetDownloadedVirtualBackgroundPath("key"), "");
  EXPECT_EQ(want(), 2u);
  const Text path = EndDownload(true);
  EXPECT_EQ(host.service().GetDownloadedVirtualBackgroundPath("key"), path);
  EXPECT_EQ(want(), 2u) << "it is there";
  // One call for the failure, one for the success and one for the request that was answered from
  // the file.
  EXPECT_EQ(host.ui->Calls(&UI::OnVirtualBackgroundDownloaded).size(), 3u);
  // The file on disk decides: once it is gone, the key is fetched again although its download had
  // succeeded.
  RemoveFile(path);
  EXPECT_EQ(want(), 3u);

  // The third transfer is still open when the key gets another link. The fourth ends first, and
  // the late end of the third must not replace its path.
  const Text overtaken = Transfers().back().id;
  EXPECT_TRUE(host.service().DownloadVirtualBackground("key", {7, "https://files.example.com/2", 1, 2}));
  const Text other = EndDownload(true);
  host.service().RunDownloadCallback(overtaken, 1);
  EXPECT_EQ(host.service().GetDownloadedVirtualBackgroundPath("key"), other);
  // Without a window there is nobody to tell, and the request still succeeds.
  host.service().RemoveVexaUISink();
  EXPECT_TRUE(host.service().DownloadVirtualBackground("key", {7, "https://files.example.com/2", 1, 2}));
  host.module().ReleaseConfService();
  EXPECT_FALSE(Exists(other));
}

TEST_F(Backgrounds, GoToThoseWhomTheUserChooses) {
  Have({{"a", Item::kImage}, {"v", Item::kVideo}});
  // The checks go from the arguments to the list to the kind: no id, an id that isn't listed, a
  // video, and then an image that opens the window.
  TryAll({{"shareVirtualBackground", "{}", "10002"},
          {"shareVirtualBackground", R"({"backgroundId": "x"})", "10262"},
          {"shareVirtualBackground", R"({"backgroundId": "v"})", "10263"},
          {"shareVirtualBackground", R"({"backgroundId": "a"})", ""}});
  EXPECT_EQ(host.ui->Calls(&UI::ShowShareVirtualBackground).size(), 1u);

  const Text path = VexaUtil::GetTempBmpPath("mine");
  std::ofstream(path.Str()) << "picture";
  // With this choice of 3 somebody has to be named. No receivers is a failure, and no transfer
  // starts.
  EXPECT_FALSE(host.service().ShareVirtualBackground(path, "app-1", 3, {}));
  EXPECT_TRUE(host.service().ShareVirtualBackground(path, "app-1", 3, {7, 8}));
  // Two receivers share one upload, and each gets a message of their own once the link is known.
  ASSERT_EQ(Transfers().size(), 1u);
  // A failed attempt doesn't forget the transfer, or the success reported next under the same id
  // would send nothing.
  EXPECT_TRUE(host.service().HandleVexaMeetingRequest(false, Transfers()[0].id, 0, {}, 0, 0)) << "the meeting may try again";
  EXPECT_TRUE(host.service().HandleVexaMeetingRequest(true, Transfers()[0].id, 0, "https://files.example.com/1", 1, 2));
  const auto sent = Meeting::Lock()->peerMessages;
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[1].receiverId, 8u);
  // The payload has the form that Offer sends: the link and the two numbers as the meeting
  // reported them.
  EXPECT_EQ(Parse(sent[1].data.at("payload").Str()),
            Parse(R"({"downloadUrl": "https://files.example.com/1", "alg": 1, "generateKey": 2})"));
  // Sharing fails here, which must not remove the file either.
  Meeting::Lock()->refuses = true;
  EXPECT_FALSE(host.service().ShareVirtualBackground(path, "app-1", 0, {}));
  EXPECT_TRUE(Exists(path)) << "it is the user's own picture";
}

TEST_F(Backgrounds, AreTheUsersToDecide) {
  // "blur": false asks for nothing, and "none" is not the id of a picture. These are refused
  // before the user is asked.
  TryAll({{"setVirtualBackground", R"({"blur": false})", "10002"},
          {"deleteVirtualBackground", R"({"backgroundId": "none"})", "10002"},
          {"getVirtualBackgroundData", R"({"backgroundId": "none"})", "10002"},
          {"setVirtualBackground", R"({"blur": true})", ""}});
  EXPECT_EQ(Shown(), "blur");
  EXPECT_EQ(Try("removeVirtualBackground"), "");
  EXPECT_EQ(Shown(), "none");

  EXPECT_EQ(Try("addVirtualBackground", kBeach), "");
  // The temporary file is named by the id of the request, and it is gone once the picture has been
  // added.
  EXPECT_FALSE(Exists(VexaUtil::GetTempBmpPath(std::get<0>(Prompts().back()))));
  // The page didn't choose the id, so it is read from the list.
  const std::string beach = Naming(page.Call("getVirtualBackgrounds").result()["backgrounds"][0]["id"].asString());
  const tests::Reply data = page.Call("getVirtualBackgroundData", Parse(beach));
  Decide(0);
  EXPECT_THAT(data.result()["imageData"]["data"].asString(), testing::StartsWith("Qk")) << "a BMP file";
  EXPECT_EQ(Try("deleteVirtualBackground", beach), "");
  EXPECT_EQ(std::get<1>(Prompts().back()).background.name, "Beach");

  std::vector<int> asked;
  for (const auto& [id, request] : Prompts()) asked.push_back(static_cast<int>(request.consentItem));
  // One question for each call that was valid, in the order of the calls: blur, remove, add, read,
  // delete.
  EXPECT_EQ(asked, (std::vector{10, 9, 46, 48, 47}));

  Have({{"v", Item::kVideo}});
  EXPECT_EQ(Try("getVirtualBackgroundData", Naming("v")), "10001") << "a video has a thumbnail alone, and this one is lost";
}

TEST_F(Backgrounds, AreAddedWithoutAQuestionByAnAuthorisedApp) {
  tests::Page app = tests::OpenInMeeting(host, "app-2");
  // The list in config names the call that is made next, and the app is authorised, so no prompt
  // may appear.
  app.Call("config", Parse(R"({"js_api_lists": ["addVirtualBackground"]})")).error();
  EXPECT_EQ(app.Call("addVirtualBackground", Parse(kBeach)).error(), "");
  EXPECT_TRUE(Prompts().empty());
}

// The file is there while the host sets it, and afterwards only when the host has to fetch a package first.
TEST_F(Backgrounds, ReachTheHostAsATemporaryFile) {
  const std::string pixels = std::string("{") + kPixel + "}";
  Text waiting;
  // The host's answer decides about the file: it goes after 10012 and after success, and stays
  // after 10045.
  for (const auto& [error, stays] : {std::pair{10012, false}, {10045, true}, {0, false}}) {
    hostError = error;
    EXPECT_EQ(Try("setVirtualBackground", pixels), error ? std::to_string(error) : "");
    EXPECT_TRUE(hostFoundFile);
    EXPECT_EQ(Exists(GivenToHost().filePath), stays) << error;
    // Kept for the end of the test, where a later picture has to take this one's place.
    if (stays) waiting = GivenToHost().filePath;
  }
  // The picture came without a name, so one is made up.
  EXPECT_THAT(GivenToHost().name.Str(), testing::MatchesRegex("Set by .*_[A-Z][a-z]{2} [1-9][0-9]? [0-9]{4}"));

  // A whole file is taken from the image generator alone.
  const char* file = R"({"imageData": "cGljdHVyZQ=="})";
  EXPECT_EQ(Try("setVirtualBackground", file), "10044");
  tests::WithLock([] {
    // The file refused above gets past 10044 once this id has been recorded. The cache is changed
    // under the lock.
    QuolAppDataCache::GetInstance()->AddDeliveredImageId("2cea274d0bedc39ec4ab6ba9e59ec889e3ed6fb56a1cf088a64d9b383378dc97");
  });
  // With 10045 the file stays, so its content can be read after the call.
  hostError = 10045;
  Try("setVirtualBackground", file);
  std::string content;
  std::ifstream(GivenToHost().filePath.Str()) >> content;
  EXPECT_EQ(content, "picture");
  EXPECT_FALSE(Exists(waiting)) << "a later one waits for the package";
}

// What a client that was killed has left in the module's folders goes after a day. Other files there are not the module's to
// judge, and an icon may be shown for weeks.
TEST_F(Backgrounds, ComeWithACleanUp) {
  const std::string icons = VexaUtil::GetAppIconFolder().Str(), guid = "0AFA5A4B-7C5B-448C-A3EF-63C5AD0778B3";
  // The age counts from a day: 25 hours is too old and 23 is not. It applies to names in the form
  // of the guid only, so "holiday" stays at 25 hours and the icon at 1000.
  const struct {
    std::string path;
    int hours;
    bool stays;
  } files[] = {{VexaUtil::GetTempBmpPath(guid).Str(), 25, false},
               {icons + guid, 25, false},
               {VexaUtil::GetTempBmpPath("1" + guid.substr(1)).Str(), 23, true},
               {VexaUtil::GetTempBmpPath("holiday").Str(), 25, true},
               {icons + "app-1.png", 1000, true}};
  for (const auto& file : files) {
    std::ofstream(file.path) << "picture";
    // The files are new, so their time is set back by hand.
    std::filesystem::last_write_time(file.path,
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(file.hours));
  }
  // Adding a picture is what sets off the clean-up. The files were made after the page was opened.
  EXPECT_EQ(Try("addVirtualBackground", kBeach), "");
  for (const auto& file : files) EXPECT_EQ(std::filesystem::exists(file.path), file.stays) << file.path;
}

TEST_F(Backgrounds, AreListedInTheUsersOrder) {
  Have({{"a", Item::kImage}, {"v", Item::kVideo}});
  Change([](MeetingRoom& room) {
    room.media.backgrounds[0].adminFlags = 2;
    // A lower key comes first, which puts the video before the image although it was added second.
    room.media.backgrounds[1].orderKey = -1;
    room.media.backgrounds[1].lastSet = 1700000000000;
  });
  Show(Setting::kImage, "a");
  EXPECT_EQ(page.Call("getVirtualBackgrounds").result(), Parse(R"({"backgrounds": [
      {"id": "v", "name": "The v", "type": "video", "uploadedByAdmin": false, "lastSet": 1700000000000},
      {"id": "a", "name": "The a", "type": "image", "uploadedByAdmin": true, "lastSet": 0}],
      "currentBackgroundSetting": "background", "currentBackgroundId": "a"})"));
  // The picture in use is in no list, so there is no id to name it by.
  Show(Setting::kImage, "unknown");
  EXPECT_EQ(Try("getCurrentVirtualBackground"), "10001");
}

TEST_F(Backgrounds, ThatAreDeletedMakeRoomForTheirNeighbour) {
  // Videos can't be shown here, so "v" must be passed over when a neighbour is looked for.
  Change([](MeetingRoom& room) { room.media.canShowVideo = false; });
  Have({{"a", Item::kImage}, {"v", Item::kVideo}, {"b", Item::kImage}, {"c", Item::kImage}, {"d", Item::kImage}});
  Show(Setting::kBlur, "d");
  EXPECT_EQ(Try("deleteVirtualBackground", Naming("d")), "");
  EXPECT_EQ(Shown(), "blur") << "the picture was not in use";
  Show(Setting::kImage, "b");
  // From a, v, b, c with b in use: the picture before it is the video, so a follows. Without a,
  // the next that can be shown is c. After c only the video is left, and so none.
  for (const char* next : {"a", "c", "none"}) {
    EXPECT_EQ(Try("deleteVirtualBackground", Naming(Shown())), "");
    EXPECT_EQ(Shown(), next);
  }
}

TEST_F(Backgrounds, AndFiltersObeyTheMeetingsRules) {
  Have({{"a", Item::kDefaultImage}});
  // A copy of the room with its list, from which each rule starts.
  const MeetingRoom usual = Meeting::Lock()->Here();
  // Each row breaks one rule, then makes one call and names its error. The row with an empty error
  // shows that a forced background forbids removing a picture but not replacing it.
  const struct {
    void (*rule)(MeetingRoom&);
    const char* api;
    std::string args, error;
  } kRules[] = {
      {[](auto& room) { room.item.virtualBackground = false; }, "getVirtualBackgrounds", "{}", "10031"},
      {[](auto& room) { room.inst.sceneCount = room.inst.specialModeA = room.media.inImmersiveScene = true; },
       "getVirtualBackgrounds", "{}", "10032"},
      {[](auto& room) { room.item.alwaysVirtualBackground = true; }, "removeVirtualBackground", "{}", "10057"},
      {[](auto& room) { room.item.alwaysVirtualBackground = true; }, "setVirtualBackground", kBeach, ""},
      {[](auto& room) { room.item.imageBackground = false; }, "setVirtualBackground", kBeach, "10031"},
      {[](auto& room) { room.media.background.mode = room.media.greenScreenUsable = 0; }, "setVirtualBackground", kBeach,
       "10030"},
      {[](auto& room) { room.item.addBackground = false; }, "addVirtualBackground", kBeach, "10001"},
      {[](auto& room) { room.item.deleteBackground = false; }, "deleteVirtualBackground", Naming("a"), "10245"},
      {[](auto& room) { room.item.hasDefaultBackgrounds = true; }, "deleteVirtualBackground", Naming("a"), "10245"},
      {[](auto& room) { room.media.backgrounds[0].adminFlags = 1; }, "deleteVirtualBackground", Naming("a"), "10245"},
      {[](auto& room) { room.details.apiSwitches = 1ull << 62; }, "removeVirtualForeground", "{}", "10069"},
      {[](auto& room) { room.item.videoFilter = false; }, "deleteVideoFilter", "{}", "10198"},
      {[](auto& room) { room.media.avatarOn = true; }, "setVideoFilter", "{}", "10264"},
  };
  for (const auto& [rule, api, args, error] : kRules) {
    // The room is reset before the rule changes it, so no row inherits the rule of the one before.
    Change([&](MeetingRoom& room) { rule(room = usual); });
    EXPECT_EQ(Try(api, args), error) << api;
  }
}

TEST_F(Backgrounds, LoseTheirFilterOnceTheUserAgrees) {
  Change([](MeetingRoom& room) {
    room.app.hasVideoFilter = true;
    // The same filter is in use and among the recent ones, and deleting it has to clear both.
    room.media.filters = room.media.recentFilters = {{1, 2}};
  });
  // The second call finds no filter and ends with 10195 before the user is asked, which leaves one
  // prompt.
  TryAll({{"deleteVideoFilter", "{}", ""}, {"deleteVideoFilter", "{}", "10195"}});
  EXPECT_EQ(Prompts().size(), 1u);
  EXPECT_TRUE(Meeting::Lock()->Here().media.recentFilters.empty());
}

TEST_F(Backgrounds, KeepTheirFilterWhenTheMeetingRefusesOrIsGone) {
  Change([](MeetingRoom& room) {
    room.app.hasVideoFilter = true;
    room.media.filters = {{1, 2}};
  });
  // The user agrees and the meeting says no, which is the page's 10196.
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Try("deleteVideoFilter"), "10196");

  const tests::Reply tooLate = page.Call("deleteVideoFilter");
  ASSERT_EQ(Prompts().size(), 2u);
  // The delegate goes while the question is open. The answer then finds no meeting to act on, so
  // consent alone must not count as success.
  host.module().SetConfAppDelegate(nullptr);
  Decide(0);
  EXPECT_EQ(tooLate.error(), "10001");
}

TEST_F(Backgrounds, AreReportedToTheMeetingsTelemetry) {
  TryAll({{"qxLogVirtualBackgroundTelemetry", "{}", "10002"}, {"qxLogVirtualBackgroundTelemetry", kTelemetry, ""}});
  // Only the call with properties is recorded.
  EXPECT_EQ(Meeting::Lock()->telemetry.size(), 1u);
}

// A picture that is meant to stay replaces the saved one only when it can be shown.
TEST_F(Backgrounds, HaveAForegroundToo) {
  const std::string picture = std::string(R"({"persistence": "save", "imageData": {)") + kPixel + "}}";
  const auto lifetimeOfPicture = [&] {
    // The foreground goes out through SetVirtualForeground, for which this fixture has no handler,
    // so the reply stays open until somebody answers.
    EXPECT_FALSE(page.Call("setVirtualForeground", Parse(picture)).arrived()) << "the host answers";
    return std::get<VexaImageParas>(host.ui->Calls(&UI::SetVirtualForeground).back()).lifetime;
  };
  Change([](MeetingRoom& room) { room.item.myVideoOn = true; });
  EXPECT_EQ(lifetimeOfPicture(), 1u) << "who has not authorised the app keeps it as long as the app runs";
  // The page asked to save, but without the authorisation the picture is not counted as
  // persistent.
  EXPECT_EQ(host.service().GetPersistentVirtualForeground(), 0u);
  // Opening the app this way authorises it, and the same call now gets the longer lifetime.
  tests::OpenInMeeting(host, "app-1");
  EXPECT_EQ(lifetimeOfPicture(), 2u);
  EXPECT_EQ(host.service().GetPersistentVirtualForeground(), 1u);

  const Text saved = Kor::GetQuolVideoForegroundCustomFilePath();
  std::ofstream(saved.Str()) << "picture";
  // An unusable picture is refused, and the saved file must outlive that, with "save" or without.
  TryAll({{"setVirtualForeground", R"({"persistence": "save", "imageData": {"imageData": " "}})", "10010"},
          {"setVirtualForeground", R"({"imageData": {"imageData": " "}})", "10010"}});
  Change([](MeetingRoom& room) { room.item.myVideoOn = false; });
  EXPECT_EQ(Try("setVirtualForeground", picture), "10020");
  // While the page draws on the camera view, both foreground calls end with 10001. Arguments are
  // checked before that, hence the 10002.
  TryAll({{"runRenderingContext", R"({"view": "camera"})", ""},
          {"setVirtualForeground", "{}", "10002"},
          {"setVirtualForeground", picture.c_str(), "10001"},
          {"removeVirtualForeground", "{}", "10001"},
          {"closeRenderingContext", "{}", ""}});
  // None of the refused calls has touched the saved file. Only the successful removal below
  // deletes it.
  EXPECT_TRUE(Exists(saved));
  EXPECT_EQ(Try("removeVirtualForeground"), "");
  EXPECT_FALSE(Exists(saved));
  EXPECT_EQ(host.service().GetPersistentVirtualForeground(), 0u);
}

// A sign-off ends the calls, and the meeting goes on: the client may still be at their pictures.
TEST_F(Backgrounds, EndWithTheClientsWordWhenTheUserSignsOff) {
  // Replaces the fixture's answer with none, so the calls are still open when the user signs off.
  host.ui->On(&UI::RunJsCallInUI, [](const Text&, uint32_t, const JsCallConsentRequest&) {});
  Change([](MeetingRoom& room) { room.item.myVideoOn = true; });
  const std::string pixels = std::string("{") + kPixel + "}";
  // The sign-off and the client's answer can come in either order, and both must end with no file
  // and no persistent foreground.
  for (const bool signsOffFirst : {true, false}) {
    tests::OpenInMeeting(host, "app-1");
    page.Call("setVirtualBackground", Parse(pixels));
    page.Call("setVirtualForeground", Parse(R"({"persistence": "save", "imageData": )" + pixels + "}"));
    host.Run();
    const Text picture = GivenToHost().filePath;
    EXPECT_EQ(host.service().GetPersistentVirtualForeground(), 1u);

    if (signsOffFirst) host.core().SignOff();
    // The client hasn't answered yet and may be reading the file, so the sign-off alone must not
    // remove it.
    EXPECT_TRUE(Exists(picture));
    // The background and the foreground are answered under their own ids, both with a failure.
    for (const Text& id : {std::get<0>(host.ui->Calls(&UI::RunJsCallInUI).back()),
                           std::get<0>(host.ui->Calls(&UI::SetVirtualForeground).back())})
      host.service().OnJsSdkCallReturnFromUI(id, 10012, {}, {});
    if (!signsOffFirst) host.core().SignOff();
    host.Run();
    EXPECT_FALSE(Exists(picture)) << signsOffFirst;
    EXPECT_EQ(host.service().GetPersistentVirtualForeground(), 0u) << signsOffFirst;
  }
}

TEST_F(Backgrounds, ThatTheUserHasNotAllowedEndWithTheSignOff) {
  constexpr uint32_t kCheck = 3505;
  host.marketplace.On(kCheck, Parse(R"({"result": true, "popup": true})"));
  host.marketplace.Add({.id = "app", .homeUrl = "https://app.example.com/", .domains = {"app.example.com"}});
  tests::AnswerTokensAtOnce(host);
  // The first round signs off with the question open, the second just after the user has agreed.
  for (const bool isJustAllowing : {false, true}) {
    tests::Page app = host.OpenApp("app", 1);
    EXPECT_EQ(app.Call("config", Parse(R"({"js_api_lists": ["setVirtualBackground"]})")).error(), "");
    app.Call("setVirtualBackground", Parse(std::string("{") + kPixel + "}"));
    ASSERT_EQ(Prompts().size(), isJustAllowing + 1u);
    const auto [id, request] = Prompts().back();
    EXPECT_TRUE(Exists(request.background.filePath));
    // The consent and the sign-off happen under one hold of the lock, so that the sign-off comes
    // before the agreed call can go on.
    tests::WithLock([&, id = id, request = request] {
      if (isJustAllowing) host.service().OnJsSdkCallConsentResultFromUI(id, 0, request);
      host.core().SignOff();
    });
    // The client was never given this file, so the sign-off has to remove it.
    EXPECT_FALSE(Exists(request.background.filePath)) << isJustAllowing;
  }
}

// The client hops to its main thread, where the user is just signing off, or the meeting ends.
TEST_F(Backgrounds, AreNotAskedAboutWhenTheUserSignsOffWhileTheyAreMade) {
  struct Client final : VexaConfAppDelegate {
    int32_t CanSupportSetVirtualBackgroundResource(bool isVideo) override {
      // Emptied before it is run, so the end happens once. Calling an empty function would throw,
      // so a second query in the same round fails the test.
      std::exchange(end, nullptr)();
      return VexaConfAppDelegate::CanSupportSetVirtualBackgroundResource(isVideo);
    }
    std::function<void()> end;
  } client;
  host.module().SetConfAppDelegate(&client);
  const std::function<void()> ends[] = {[this] { host.core().SignOff(); }, [this] { host.module().ReleaseConfService(); }};
  for (const auto& end : ends) {
    client.end = end;
    page.Call("setVirtualBackground", Parse(std::string("{") + kPixel + "}"));
    host.Run();
    // Shows that the hook has run. Without it the empty lists below would prove nothing.
    EXPECT_FALSE(client.end);
    EXPECT_TRUE(Prompts().empty());
    EXPECT_TRUE(host.ui->Calls(&UI::RunJsCallInUI).empty());
    // The name is only a means to get the folder, which must hold no file of the interrupted call.
    EXPECT_TRUE(std::filesystem::is_empty(std::filesystem::path(VexaUtil::GetTempBmpPath("any").Str()).parent_path()));
  }
  // The client is a local variable and the host outlives it, so the host has to let go of it here.
  host.module().SetConfAppDelegate(nullptr);
}

// The test plays the meeting's process.
struct BackgroundsFromTheMainClient : tests::PageTest {
  // The numbers are the types of the messages between the processes: the first asks whether a
  // change is allowed, the others have the meeting carry it out.
  enum Message { kCheck = 24, kSet = 25, kHandle = 26 };

  // Answers the latest message of that kind, and gives it back.
  Json::Value Answer(
      Message type, const std::string& fields, const std::function<void()>& before = [] {}) {
    // The question is sent by queued work, so that has to run before the messages are searched.
    host.Run();
    Json::Value question, answer = Parse(fields);
    // Goes through all messages and keeps the last of this type, so a repeated Answer finds the
    // same question again.
    for (const auto& [sentType, text] : platform::MainClient::Lock()->messagesToConf)
      if (sentType == type) question = Parse(text.Str());
    // The answer carries the question's id and action, by which it is matched to the call that
    // waits.
    for (const char* key : {"reqId", "action"}) answer[key] = question[key];
    // Runs when the question is known and the answer not yet delivered, which lets a test block
    // the worker in between.
    before();
    host.service().OnConfMessageReceived(type, answer.toStyledString());
    return question;
  }

  tests::Page page = OpenPage();
};

TEST_F(BackgroundsFromTheMainClient, AreCheckedAndChangedByTheMeeting) {
  // In this state the calls go to the meeting as messages.
  platform::MainClient::Lock()->meetingState = 2;
  const tests::Reply forbidden = page.Call("removeVirtualBackground");
  // A refused check ends the call with the meeting's error, and no change is asked for.
  EXPECT_EQ(Answer(kCheck, R"({"result": 10057})")["action"], 1);
  EXPECT_EQ(forbidden.error(), "10057");

  const tests::Reply set = page.Call("setVirtualBackground", Parse(Naming("a")));
  EXPECT_EQ(Answer(kCheck, R"({"result": 0})")["action"], 3);
  // This repeats the id of a check that has been answered. Taken as the answer to the set message,
  // it would end the call with 10057.
  Answer(kCheck, R"({"result": 10057})");  // once more, when the call waits for the answer to its next question
  EXPECT_EQ(Answer(kSet, R"({"result": 0})")["vbId"], "a");
  EXPECT_EQ(set.error(), "");

  const tests::Reply added = page.Call("addVirtualBackground", Parse(kBeach));
  EXPECT_EQ(Answer(kCheck, R"({"result": 0})")["action"], 7);
  Decide(0);
  const Text path = VexaUtil::GetTempBmpPath(std::get<0>(Prompts().back()));
  // The file must be there while the meeting works on it, since the message carries only its path.
  EXPECT_TRUE(Exists(path));
  EXPECT_EQ(Parse(Answer(kHandle, R"({"error": 10001})")["jsonData"].asString())["vbPath"], path.Str());
  EXPECT_EQ(added.error(), "10001");
  // The meeting has answered, with an error here, and the file is removed all the same.
  EXPECT_FALSE(Exists(path));
}

TEST_F(BackgroundsFromTheMainClient, AreMadeAndReadByTheWorkerLoop) {
  platform::MainClient::Lock()->meetingState = 2;
  // Optional, so that the block can start inside Answer and end at a line of the test's choosing.
  std::optional<tests::BusyWorker> busy;
  const auto keepBusy = [&] { busy.emplace(host); };
  const std::filesystem::path file = VexaUtil::GetTempBmpPath("beach").Str();
  page.Call("setVirtualBackground", Parse(kBeach));
  Answer(kCheck, R"({"result": 0})", keepBusy);
  // The check has been answered but the worker is held up. An empty folder shows that the picture
  // isn't made on the thread that received the answer.
  EXPECT_TRUE(std::filesystem::is_empty(file.parent_path()));
  busy.reset();
  // 10045 keeps the file, so it can still be found after the answer.
  EXPECT_TRUE(Exists(Answer(kSet, R"({"result": 10045})")["filePath"].asString()));

  const tests::Reply read = page.Call("getVirtualBackgroundData", Parse(Naming("a")));
  Answer(kCheck, R"({"result": 0})");
  Decide(0);
  Json::Value files;
  files["imageFilePath"] = file.string();
  files["thumbnailFilePath"] = "";
  Json::Value answer;
  answer["error"] = 0;
  // The meeting sends its result as JSON text inside JSON, and toStyledString takes care of the
  // quoting.
  answer["jsonData"] = files.toStyledString();
  Answer(kHandle, answer.toStyledString(), keepBusy);
  // Written after the answer has come and before the worker is let go, so only a reading by the
  // worker finds it.
  std::ofstream(file) << "picture";
  busy.reset();
  EXPECT_EQ(read.result()["imageData"]["data"], "cGljdHVyZQ==");
}

TEST_F(BackgroundsFromTheMainClient, AreReportedToItsOwnTelemetryUnlessTheMeetingRunsInItsProcess) {
  const auto reportedToMainClient = [&] {
    EXPECT_EQ(page.Call("qxLogVirtualBackgroundTelemetry", Parse(kTelemetry)).error(), "");
    // Takes the records out while counting them, so each use sees only its own report.
    return std::exchange(platform::MainClient::Lock()->vbTelemetry, {}).size() == 1;
  };
  EXPECT_TRUE(reportedToMainClient());
  platform::MainClient::Lock()->meetingState = 2;
  EXPECT_TRUE(reportedToMainClient());
  // Now the meeting runs in this process too, and the report goes to it. The single record at the
  // end shows that the two earlier ones did not.
  Meeting::Start();
  host.module().GetConfService(true)->InitVexaService();
  EXPECT_FALSE(reportedToMainClient());
  EXPECT_EQ(Meeting::Lock()->telemetry.size(), 1u);
}

}  // namespace
