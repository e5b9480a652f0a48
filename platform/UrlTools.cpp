/*
 * Takes URLs apart, normalises the host, and tells whether that host is this machine. ParseUrl
 * cuts off scheme, fragment and query in turn, then passes what precedes the path to
 * ParseAuthority, which splits off user info and port and leaves the host to NormaliseHost.
 * UrlParser keeps all the parts; UrlInfo keeps only the host and also takes bare domains. The
 * local host tests rely on the single spelling that NormaliseHost gives an address.
 */
#include "platform/UrlTools.h"

#include <arpa/inet.h>
#include <unicode/uidna.h>

#include <algorithm>
#include <string_view>
#include <utility>

#include "platform/Control.h"
#include "platform/Convert.h"

namespace {

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// The port that a scheme of the web has by itself; 0 for any other scheme.
int DefaultPort(std::string_view scheme) {
  if (scheme == "https" || scheme == "wss") return 443;
  if (scheme == "http" || scheme == "ws") return 80;
  return scheme == "ftp" ? 21 : 0;
}

// Decodes in one pass, so "%2541" becomes "%41" and not "A". A "%" without two hex digits after it
// stays as written.
std::string Unescape(std::string_view text) {
  const auto digit = [](char c) {
    return IsDigit(c) ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
  };
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    const int high = text[i] == '%' && i + 2 < text.size() ? digit(text[i + 1]) : -1;
    const int low = high >= 0 ? digit(text[i + 2]) : -1;
    if (low >= 0) {
      out += static_cast<char>(high * 16 + low);
      i += 2;
    } else {
      out += text[i];
    }
  }
  return out;
}

// For a host of dots alone the search gives npos, and npos + 1 is 0: the result is empty.
std::string WithoutFinalDots(const std::string& host) { return host.substr(0, host.find_last_not_of('.') + 1); }

// A web view writes a name of other letters in ASCII: "bücher.example" is "xn--bcher-kva.example". False for what is no
// name.
bool ToAscii(std::string& name) {
  if (std::ranges::all_of(name, [](unsigned char c) { return c < 128; })) return true;
  // Faults of length and hyphen placement are tolerated; any other fault that the conversion
  // reports refuses the name.
  constexpr uint32_t kHarmless = UIDNA_ERROR_EMPTY_LABEL | UIDNA_ERROR_LABEL_TOO_LONG | UIDNA_ERROR_DOMAIN_NAME_TOO_LONG |
                                 UIDNA_ERROR_LEADING_HYPHEN | UIDNA_ERROR_TRAILING_HYPHEN | UIDNA_ERROR_HYPHEN_3_4;
  UErrorCode error = U_ZERO_ERROR;
  // Opened once and kept. If that fails, the first call returns false and later ones leave the
  // name empty, which NormaliseHost refuses as well.
  static const UIDNA* const rules =
      uidna_openUTS46(UIDNA_CHECK_BIDI | UIDNA_CHECK_CONTEXTJ | UIDNA_NONTRANSITIONAL_TO_ASCII, &error);
  UIDNAInfo info = UIDNA_INFO_INITIALIZER;
  // A longer result is reported as a buffer overflow, which counts as a failure below.
  char ascii[1024];
  const int32_t length = rules ? uidna_nameToASCII_UTF8(rules, name.data(), static_cast<int32_t>(name.size()), ascii,
                                                        sizeof ascii, &info, &error)
                               : 0;
  if (U_FAILURE(error) || (info.errors & ~kHarmless) != 0) return false;
  name.assign(ascii, length);
  return true;
}

// A host as a web view connects to it: unescaped, in lower case, an IPv4 address in any writing as four decimal numbers.
bool NormaliseHost(std::string_view written, Text& host) {
  if (written.starts_with('[')) {
    in6_addr address;
    if (!written.ends_with(']')) return false;
    const std::string inner(written.substr(1, written.size() - 2));
    // Parsing and printing again gives one spelling: "[0:0:0:0:0:0:0:1]" becomes "[::1]", the form
    // that IsLocalHost compares with.
    if (inet_pton(AF_INET6, inner.c_str(), &address) != 1) return false;
    char text[INET6_ADDRSTRLEN];
    host = Text("[") + inet_ntop(AF_INET6, &address, text, sizeof text) + "]";
    return true;
  }
  std::string plain = Unescape(written);
  if (!ToAscii(plain)) return false;
  const auto isForbidden = [](unsigned char c) {
    return c <= ' ' || c == 127 || std::string_view("#/:<>?@[\\]^|%").find(static_cast<char>(c)) != std::string_view::npos;
  };
  // Tested after unescaping, which can bring such characters in: "a%2Fb" has become "a/b" here and
  // is refused.
  if (plain.empty() || std::ranges::any_of(plain, isForbidden)) return false;
  host = plain;
  host.MakeLower();
  in_addr address;
  char text[INET_ADDRSTRLEN];
  if (IsDigit(plain[0]) && inet_aton(WithoutFinalDots(plain).c_str(), &address))
    host = inet_ntop(AF_INET, &address, text, sizeof text);
  return true;
}

bool ParseAuthority(std::string_view authority, int defaultPort, UrlStructure& parts) {
  if (const size_t at = authority.rfind('@'); at != authority.npos) {
    parts.userInfo = Text(authority.substr(0, at));
    authority.remove_prefix(at + 1);
  }
  const size_t colon = authority.rfind(':');
  // A "]" after the last colon means that the colon belongs to an IPv6 address, as in "[::1]"; in
  // "[::1]:8080" it starts the port.
  if (colon != authority.npos && authority.find(']', colon) == authority.npos) {
    const std::string_view port = authority.substr(colon + 1);
    uint32_t number = 0;
    // An empty port, as in "host:", is accepted and dropped. With a default of 0 there is no port
    // to leave out, so a written one is kept.
    if (!port.empty()) {
      if (!Kor::StringToUInt(Text(port), number) || number > 65535) return false;
      if (static_cast<int>(number) != defaultPort || defaultPort == 0) parts.port = Kor::UIntToString(number);
    }
    authority = authority.substr(0, colon);
  }
  return NormaliseHost(authority, parts.host);
}

bool ParseUrl(const Text& url, UrlStructure& parts) {
  std::string text = url.Str();
  // Web views drop these characters wherever they stand, even inside the scheme, so this must come
  // before the scheme is read.
  std::erase_if(text, [](char c) { return c == '\t' || c == '\n' || c == '\r'; });
  const auto isBlank = [](unsigned char c) { return c <= ' '; };
  while (!text.empty() && isBlank(text.back())) text.pop_back();
  text.erase(text.begin(), std::ranges::find_if_not(text, isBlank));

  const size_t colon = text.find(':');
  if (colon == text.npos || !IsLetter(text[0])) return false;
  for (size_t i = 1; i < colon; ++i)
    if (!IsLetter(text[i]) && !IsDigit(text[i]) && text[i] != '+' && text[i] != '-' && text[i] != '.') return false;
  parts.scheme = text.substr(0, colon);
  parts.scheme.MakeLower();
  text.erase(0, colon + 1);

  // The fragment goes first, because a "?" after "#" starts no query. With the query gone too, a
  // "/" or "@" inside either cannot shift the end of the host.
  if (const size_t hash = text.find('#'); hash != text.npos) {
    parts.fragment = text.substr(hash);
    text.erase(hash);
  }
  std::string query;
  if (const size_t mark = text.find('?'); mark != text.npos) {
    query = text.substr(mark + 1);
    text.erase(mark);
  }
  for (size_t from = 0; from < query.size();) {
    const size_t end = std::min(query.find('&', from), query.size());
    // Limited to `end`, since the next "=" may belong to a later item. "a=b=c&d" gives "a" with
    // the value "b=c", then "d" without a value.
    const size_t equals = std::min(query.find('=', from), end);
    UrlStructure::QueryItem item{query.substr(from, equals - from), {}, equals < end};
    if (item.hasValue) item.value = query.substr(equals + 1, end - equals - 1);
    parts.query.push_back(std::move(item));
    from = end + 1;
  }

  // For the schemes of the web a backslash is a slash, and any number of them leads to the host.
  const int defaultPort = DefaultPort(parts.scheme.Str());
  if (defaultPort != 0) {
    std::ranges::replace(text, '\\', '/');
    // If only slashes are left, the text becomes empty, and ParseAuthority then fails on the empty
    // host.
    text.erase(0, std::min(text.find_first_not_of('/'), text.size()));
  } else if (text.starts_with("//") && parts.scheme != "file") {
    text.erase(0, 2);
  } else {
    parts.path = text;
    return true;
  }
  const size_t slash = std::min(text.find('/'), text.size());
  parts.path = text.substr(slash);
  return ParseAuthority(std::string_view(text).substr(0, slash), defaultPort, parts);
}

}  // namespace

void UrlStructure::RemoveQueryItem(const char* name) {
  // Names are compared unescaped, so "%61b" goes when "ab" is asked for, and so does each repeated
  // item of that name.
  std::erase_if(query, [&](const QueryItem& item) { return Unescape(item.name.Str()) == name; });
}

Text UrlStructure::Compose() const {
  std::string url = scheme.Str() + ":";
  if (!host.IsEmpty()) {
    url += "//";
    if (!userInfo.IsEmpty()) url += userInfo.Str() + "@";
    url += host.Str();
    if (!port.IsEmpty()) url += ":" + port.Str();
  }
  url += path.Str();
  char mark = '?';
  for (const QueryItem& item : query) {
    // Yields "?" before the first item and "&" before the later ones.
    url += std::exchange(mark, '&');
    url += item.name.Str();
    if (item.hasValue) url += "=" + item.value.Str();
  }
  return url + fragment.Str();
}

bool UrlParser::SetUrl(const Text& url, bool) {
  mParts = {};
  if (ParseUrl(url, mParts)) return true;
  // ParseUrl fills parts before it can fail; clearing them keeps a refused URL from leaving a
  // scheme or path behind.
  mParts = {};
  return false;
}

Text UrlParser::GetHostAndPort() const { return mParts.port.IsEmpty() ? mParts.host : mParts.host + ":" + mParts.port; }

UrlUtils* GetQuolUrlUtils() {
  static UrlUtils utils;
  return platform::IsAvailable(platform::Service::UrlTools) ? &utils : nullptr;
}

bool UrlInfo::ParseUrl(const Text& url) {
  UrlStructure parts;
  // Text without "//" is read as a bare domain up to the first slash: "example.com:8080/x" gives
  // "example.com".
  if (url.Str().find("//") != std::string::npos) {
    if (!::ParseUrl(url, parts)) parts = {};
  } else if (!ParseAuthority(std::string_view(url.Str()).substr(0, url.Str().find('/')), 0, parts)) {
    parts = {};
  }
  mHost = WithoutFinalDots(parts.host.Str());
  return !mHost.IsEmpty();
}

bool UrlInfo::IsLocalHost() const {
  const std::string& host = mHost.Str();
  // Names are settled first, because "127.example.com" is a name and would otherwise match the
  // "127." test below.
  if (!IsIpAddress()) return host == "localhost" || host.ends_with(".localhost");
  // An address has one writing here. The unspecified one leads to this machine too, and so does IPv4 mapped into IPv6.
  return host.starts_with("127.") || host == "0.0.0.0" || host == "[::1]" || host == "[::]" ||
         host.starts_with("[::ffff:127.") || host == "[::ffff:0.0.0.0]";
}

bool UrlInfo::IsIpAddress() const {
  in_addr address;
  // Four plain decimal numbers are the only IPv4 form to look for, as NormaliseHost has rewritten
  // the others. A leading "[" is left only on an IPv6 address that it has parsed.
  return mHost.Str().starts_with('[') || inet_pton(AF_INET, mHost.c_str(), &address) == 1;
}
