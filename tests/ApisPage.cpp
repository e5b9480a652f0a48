// docs/apis.md names what a page can call and hear, each once.
#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>

#include "vExa/jssdk/JsApiTable.h"

using namespace quol_apps;

namespace {

const std::filesystem::path kSources = SOURCE_FOLDER;

std::vector<std::string> FindNames(const std::filesystem::path& file, const char* pattern) {
  std::ifstream stream(file);
  const std::string text(std::istreambuf_iterator<char>(stream), {});
  const std::regex regex(pattern);
  return {std::sregex_token_iterator(text.begin(), text.end(), regex, 1), std::sregex_token_iterator()};
}

TEST(ApisPage, NamesEveryApiAndEvent) {
  std::set<std::string> names;
  for (const JsApi& api : AllJsApis()) names.insert(api.name);
  for (const auto& file : std::filesystem::recursive_directory_iterator(kSources / "vExa")) {
    // The marketplace's numbers are also for what other clients send.
    if (file.path().extension() != ".cpp" || file.path().filename() == "JsApiIds.cpp") continue;
    for (const std::string& event : FindNames(file, "\"((?:on|qxOn)[A-Z]\\w+)\"")) names.insert(event);
  }
  for (const std::string& row : FindNames(kSources / "docs/apis.md", "\n\\| `(\\w+)` \\|"))
    EXPECT_EQ(names.erase(row), 1u) << row << " is no API and no event, or has two rows";
  EXPECT_THAT(names, testing::IsEmpty()) << "without a row";
}

}  // namespace
