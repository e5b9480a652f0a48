// The in-house text type. Every text of the client is one: app ids, URLs, JSON documents, paths. UTF-8 by convention.
#pragma once

#include <algorithm>
#include <functional>
#include <ostream>
#include <string>
#include <string_view>

namespace Kor {

template <class Char>
class CStringT;

// There is no null text: an empty one stands for "none", and a null character pointer counts as empty.
template <>
class CStringT<char> {
 public:
  // A piece of a text, as Left gives it; a new text is built from it.
  struct Range {
    const char* begin = nullptr;
    const char* end = nullptr;
  };

  CStringT() = default;
  CStringT(const char* text) : mText(text ? text : "") {}
  CStringT(std::string text) : mText(std::move(text)) {}
  explicit CStringT(std::string_view text) : mText(text) {}
  CStringT(const char* begin, const char* end) : mText(begin, end) {}
  CStringT(const char* text, size_t length) : mText(text ? text : "", text ? length : 0) {}
  CStringT(Range range) : CStringT(range.begin, range.end) {}
  CStringT(const CStringT&) = default;
  CStringT(CStringT&&) noexcept = default;
  CStringT& operator=(const CStringT&) = default;
  CStringT& operator=(CStringT&&) noexcept = default;
  CStringT& operator=(const char* text) {
    mText = std::string(text ? text : "");  // assigned as it is, a short literal trips a false warning of GCC 12
    return *this;
  }
  virtual ~CStringT() = default;

  void Assign(Range range) { mText.assign(range.begin, range.end); }

  bool IsEmpty() const { return mText.empty(); }
  size_t GetLength() const { return mText.size(); }
  const char* c_str() const { return mText.c_str(); }
  const std::string& Str() const { return mText; }
  // Null for an empty text; c_str() never is.
  const char* GetBuffer() const { return mText.empty() ? nullptr : mText.data(); }
  char* GetBufferSetLength(size_t length) { return mText.resize(length), mText.empty() ? nullptr : mText.data(); }

  int Compare(const char* other) const;
  int Compare(const CStringT& other) const { return Compare(other.c_str()); }
  int CompareNoCase(const char* other) const;
  int CompareNoCase(const CStringT& other) const { return CompareNoCase(other.c_str()); }

  CStringT& operator+=(const char* more) {
    mText += more ? more : "";
    return *this;
  }
  CStringT& operator+=(const CStringT& more) {
    mText += more.mText;
    return *this;
  }

  Range Left(size_t count) const { return {mText.data(), mText.data() + std::min(count, mText.size())}; }
  void Replace(const char* pattern, const char* replacement);
  void MakeLower();
  void MakeUpper();
  void Trim();
  void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));

  friend bool operator==(const CStringT& a, const CStringT& b) { return a.mText == b.mText; }
  friend bool operator==(const CStringT& a, const char* b) { return a.Compare(b) == 0; }
  // The key order of every map keyed by text.
  friend bool operator<(const CStringT& a, const CStringT& b) { return a.Compare(b) < 0; }
  friend CStringT operator+(CStringT a, const CStringT& b) { return a += b; }
  friend CStringT operator+(CStringT a, const char* b) { return a += b; }
  friend CStringT operator+(const char* a, const CStringT& b) { return CStringT(a) += b; }
  friend std::ostream& operator<<(std::ostream& out, const CStringT& text) { return out << text.c_str(); }

 private:
  std::string mText;
};

}  // namespace Kor

using Text = Kor::CStringT<char>;

template <>
struct std::hash<Text> {
  size_t operator()(const Text& text) const noexcept { return std::hash<std::string>()(text.Str()); }
};
