// JSON texts: what others send is read with limits, and what the module sends is written once, into one piece of memory.
#include <algorithm>
#include <charconv>
#include <memory>
#include <sstream>
#include <string>
#include <string_view>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps::VexaUtil {
namespace {

// The indentation that a text may have, in tabs.
constexpr size_t kTabsForAnyText = 16 * 1024;
constexpr size_t kTabsPerValue = 8;
constexpr size_t kBytesAroundValue = 16;  // quotes, commas and the like, or a number: only a guess

// Comments are read over and dropped. Kept, they would be written out again, into scripts that pages run.
std::unique_ptr<Json::CharReader> NewJsonReader() {
  Json::CharReaderBuilder builder;
  builder["collectComments"] = false;
  return std::unique_ptr<Json::CharReader>(builder.newCharReader());
}

// JSON.stringify writes half an emoji, where a text was cut in two, as an escape that the reader refuses. It becomes the
// sign for an unreadable letter. Empty when there is none.
std::string WithoutHalfLetters(std::string_view json) {
  const auto halfAt = [&](size_t i) -> int {  // 1 for the first half, 2 for the second
    unsigned letter = 0;
    const std::string_view escape = json.substr(std::min(i, json.size()), 6);
    if (escape.starts_with("\\u")) std::from_chars(escape.begin() + 2, escape.end(), letter, 16);
    return letter >= 0xD800 && letter < 0xDC00 ? 1 : letter >= 0xDC00 && letter < 0xE000 ? 2 : 0;
  };
  std::string mended;
  for (size_t i = json.find('\\'); i != json.npos; i = json.find('\\', i)) {
    if (halfAt(i) == 1 && halfAt(i + 6) == 2) {
      i += 12;
      continue;
    }
    if (halfAt(i) != 0) {
      if (mended.empty()) mended = json;
      mended.replace(i, 6, "\\ufffd");
    }
    i += 2;
  }
  return mended;
}

bool IsEscaped(std::string_view json, size_t i) { return (i - json.find_last_not_of('\\', i - 1)) % 2 == 0; }

// Told without reading it: each value but the first follows a comma or an opening bracket.
bool HasMoreValues(std::string_view json, size_t most) {
  if (json.size() <= most) return false;
  size_t values = 1;
  bool hasComment = false;  // which may hold a lone quote, so that behind it texts cannot be told from the rest
  for (size_t i = 0; i < json.size(); ++i) {
    const char c = json[i];
    if (c == ',' || c == '[' || c == '{') ++values;
    if (c == '/') hasComment = true;
    if (c != '"' || hasComment) continue;
    do {
      i = json.find('"', i + 1);
    } while (i != json.npos && IsEscaped(json, i));
    if (i == json.npos) break;
  }
  return values > most;
}

std::string_view TextOf(const Json::Value& value) {
  const char *begin, *end;
  return value.isString() && value.getString(&begin, &end) ? std::string_view(begin, end) : std::string_view();
}

std::string_view NameOf(const Json::Value::const_iterator& member) {
  const char* end;
  const char* begin = member.memberName(&end);
  return begin ? std::string_view(begin, end) : std::string_view();
}

// What a value will take as text. Each stands on a line of its own, behind a tab for each level. A list or an object has two
// more, for its brackets.
struct Extent {
  size_t values = 0;
  size_t tabs = 0;
  size_t letters = 0;

  void Add(const Json::Value& value, size_t level) {
    ++values;
    tabs += level;
    letters += TextOf(value).size();
    if (value.size() == 0) return;
    tabs += 2 * level;
    for (auto inner = value.begin(), end = value.end(); inner != end; ++inner) {
      if (value.isObject()) letters += NameOf(inner).size();
      Add(*inner, level + 1);
    }
  }
  bool IsIndentable() const { return tabs <= kTabsForAnyText + kTabsPerValue * values; }
  size_t Bytes() const { return letters + kBytesAroundValue * values + (IsIndentable() ? tabs : 0); }
};

// Writes what jsoncpp's own writer does, to the letter. That one copies a long text five times, and a list of small values
// takes it ten times as long. It is still asked for the values that are seldom or not simple.
class JsonWriter {
 public:
  JsonWriter(std::string& out, bool isIndented) : mOut(out), mIsIndented(isIndented) {}

  void Write(const Json::Value& value, bool beginsLine = true) {
    if (value.size() > 0) return WriteInner(value, beginsLine);
    if (value.isString()) return WriteText(TextOf(value));
    if (value.isBool()) {
      mOut += value.asBool() ? "true" : "false";
    } else if (value.type() == Json::intValue) {
      char digits[24];
      mOut.append(digits, std::to_chars(digits, std::end(digits), value.asLargestInt()).ptr);
    } else {
      WriteAsLibrary(value);
    }
  }

 private:
  void WriteInner(const Json::Value& value, bool beginsLine) {
    const bool isObject = value.isObject();
    if (!beginsLine) BeginLine();
    mOut += isObject ? '{' : '[';
    ++mLevel;
    Json::ArrayIndex next = 0;
    const auto begin = [&] {
      if (next++ > 0) mOut += ',';
      BeginLine();
    };
    for (auto inner = value.begin(), end = value.end(); inner != end; ++inner) {
      // A list may have gaps.
      while (!isObject && next < inner.index()) {
        begin();
        mOut += "null";
      }
      begin();
      if (isObject) {
        WriteText(NameOf(inner));
        mOut += mIsIndented ? " : " : ":";
      }
      Write(*inner, !isObject);
    }
    --mLevel;
    BeginLine();
    mOut += isObject ? '}' : ']';
  }

  void WriteText(std::string_view text) {
    for (const char c : text)
      if (c < ' ' || c > '~' || c == '"' || c == '\\')
        return WriteAsLibrary(Json::Value(text.data(), text.data() + text.size()));
    mOut += '"';
    mOut += text;
    mOut += '"';
  }

  void WriteAsLibrary(const Json::Value& value) {
    thread_local const std::unique_ptr<Json::StreamWriter> writer = [] {
      Json::StreamWriterBuilder builder;
      builder["indentation"] = "";
      return std::unique_ptr<Json::StreamWriter>(builder.newStreamWriter());
    }();
    thread_local const auto out = std::make_unique<std::ostringstream>();  // making one costs more than to write a number
    out->clear();
    writer->write(value, out.get());
    mOut += std::move(*out).str();  // leaves it empty
  }

  void BeginLine() {
    if (!mIsIndented) return;
    mOut += '\n';
    mOut.append(mLevel, '\t');
  }

  std::string& mOut;
  const bool mIsIndented;
  size_t mLevel = 0;
};

}  // namespace

bool ParseJsonData(const Text& text, Json::Value& value, bool objectRequired, size_t mostValues) {
  thread_local const std::unique_ptr<Json::CharReader> reader = NewJsonReader();
  if (HasMoreValues(text.Str(), mostValues)) {
    Log(kLogFailure, "ParseJsonData") << "too many values, size:" << text.GetLength();
    value = Json::nullValue;
    return false;
  }
  const auto read = [&](const std::string& json) {
    try {
      return reader->parse(json.data(), json.data() + json.size(), &value, nullptr);
    } catch (const Json::Exception&) {  // nested too deeply
      return false;
    }
  };
  if (!read(text.Str()) && !read(WithoutHalfLetters(text.Str()))) {
    value = Json::nullValue;  // the reader leaves what it had read up to the fault
    return false;
  }
  if (objectRequired && !value.isObject()) {
    Log(kLogFailure, "ParseJsonData") << "root is not object.";
    return false;
  }
  return true;
}

std::shared_ptr<const Json::Value> KeepJson(Json::Value&& value, bool isLong) {
  if (!isLong) return std::make_shared<const Json::Value>(std::move(value));
  const auto remove = [](const Json::Value* kept) {
    const ModuleLock::Release away;
    delete kept;
  };
  return {new Json::Value(std::move(value)), remove};
}

Text JsonToString(const Json::Value& value) {
  Extent extent;
  extent.Add(value, 0);
  std::string text;
  text.reserve(extent.Bytes());
  JsonWriter(text, extent.IsIndentable()).Write(value);
  return Text(std::move(text));
}

}  // namespace quol_apps::VexaUtil
