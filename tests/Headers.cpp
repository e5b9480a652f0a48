// Records, interfaces and utilities can be used without the classes that the module consists of.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>

namespace {

// Reads the sources as text and fails for each include line that names one of the listed headers.
TEST(Headers, DoNotLeadToTheModulesParts) {
  const std::regex part(
      "(VexaInterfaceImpl(V2)?|QuolAppDataCache|QuolAppLauncher|VexaServiceHelper\\w*|ModuleParts|"
      "MeetingBridgeAccess)\\.h");
  size_t headers = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(std::filesystem::path(SOURCE_FOLDER) / "vExa")) {
    // The parts themselves are skipped, since they may include each other.
    if (file.path().extension() != ".h" || std::regex_match(file.path().filename().string(), part)) continue;
    ++headers;
    std::ifstream text(file.path());
    for (std::string line; std::getline(text, line);)
      EXPECT_FALSE(line.starts_with("#include") && std::regex_search(line, part)) << file.path() << ": " << line;
  }
  // Without a single header the loop would pass without having checked anything, for instance with
  // a wrong folder.
  EXPECT_GT(headers, 0u);
}

}  // namespace
