#include "vExa/core/VexaUtil.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <string_view>

#include "platform/FileName.h"
#include "platform/Settings.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/webservice/IWebServiceDelegate.h"

void quol_apps::RemoveFile(const Text& path) {
  if (kor_safe_path(path.c_str())) unlink(path.c_str());
}

namespace quol_apps::VexaUtil {
namespace {

constexpr const char* kServiceDomain = "quolus.example";
constexpr uint64_t kLargestEncodedFile = VexaUtil::kMostEncodedBytes / 4 * 3;
// Names of files come from outside, app ids among them. A zero byte would end the path before its extension.
bool LeavesFolder(const Text& name) {
  return std::ranges::any_of(name.Str(), [](char c) { return c == '/' || c == '\0'; });
}

bool IsAlphanumericOr(std::string_view others, char c) {
  return std::isalnum(static_cast<unsigned char>(c)) || others.find(c) != std::string_view::npos;
}

bool IsOpen(int file) { return file != 0 && file != -1; }

// A folder of the module below the client's data folder; made when it is missing. Empty without a data folder.
Text ModuleFolder(const char* name) {
  const Text root = Kor::CFileName::GetSpecialDirectory(Kor::CFileName::kDataFolder, 1);
  if (root.IsEmpty()) return {};
  const Text folder = root + "/" + name;
  if (!Kor::CFileName(folder).IsExists()) MakeDirectory(folder);
  return folder + "/";
}

}  // namespace

void OpenFile(int& file, const Text& path) { file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0700); }

size_t WriteFile(int file, const void* bytes, size_t length) {
  if (length == 0) return 0;
  const ssize_t written = write(file, bytes, length);
  return written > 0 ? static_cast<size_t>(written) : 0;
}

uint64_t GetFileSize(int file) {
  const off_t position = lseek(file, 0, SEEK_CUR);
  const off_t end = position < 0 ? -1 : lseek(file, 0, SEEK_END);
  if (end < 0 || lseek(file, position, SEEK_SET) < 0) return 0;
  return static_cast<uint64_t>(end);
}

void CloseFile(int& file) {
  if (!IsOpen(file)) return;
  close(file);
  file = -1;
}

bool Base64Encode(const char* bytes, uint32_t length, Text& encoded) {
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  return bytes && delegate && delegate->Base64Encode(bytes, length, encoded);
}

bool Base64Decode(const Text& encoded, Text& bytes, bool cut) {
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  if (encoded.IsEmpty() || !delegate || !delegate->Base64Decode(encoded, bytes)) return false;
  if (cut) bytes = Text(bytes.c_str());
  return true;
}

bool Base64EncodeByFile(const Text& path, Text& encoded) {
  if (path.IsEmpty() || !VexaInterfaceImpl::GetWebServiceDelegate()) return false;
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (!IsOpen(file)) return false;
  const uint64_t size = GetFileSize(file);
  Log(kLogInfo, "[VexaUtil::Base64EncodeByFile()]") << " file_size:" << size;
  std::string bytes(size <= kLargestEncodedFile ? size : 0, '\0');
  bool complete = false;
  if (size <= kLargestEncodedFile) {
    ModuleLock::Release away;
    const ssize_t count = read(file, bytes.data(), size);
    Log(kLogInfo, "[VexaUtil::Base64EncodeByFile()]") << " readed file_size:" << (count < 0 ? 0 : count);
    complete = count == static_cast<ssize_t>(size);
  }
  CloseFile(file);
  return complete && Base64Encode(bytes.data(), static_cast<uint32_t>(size), encoded);
}

Text CalcSha256(const Text& path) {
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  return delegate ? delegate->Sha256OfFile(path) : Text();
}

Text GetAppIconFolder() { return ModuleFolder("QuolAppIcon"); }

Text GetAppResourceZipPath(const Text& name) {
  const Text folder = LeavesFolder(name) ? Text() : ModuleFolder("QuolAppResource");
  return folder.IsEmpty() ? Text() : folder + name + ".zip";
}

Text GetTempBmpPath(const Text& name) {
  const Text folder = name.IsEmpty() || LeavesFolder(name) ? Text() : ModuleFolder("tmp");
  return folder.IsEmpty() ? Text() : folder + name + ".bmp";
}

Text GetServiceDomain() {
  Text domain;
  HostPtr<Kor::PropDataApi> settings = Kor::GetQuolAppPropDataApi();
  settings.Call(&Kor::PropDataApi::ReadText, "com.quol.client.vexa.service.domain", domain, "QuolApps", 0, 0);
  return domain.IsEmpty() ? kServiceDomain : domain;
}

bool GetHttpsHostAndPort(const Text& url, Text& hostAndPort) {
  UrlParser parser;
  if (url.IsEmpty() || !parser.SetUrl(url) || parser.GetScheme().CompareNoCase("https") != 0) return false;
  hostAndPort = parser.GetHostAndPort();
  return !hostAndPort.IsEmpty();
}

bool SameHttpsHost(const Text& url, const Text& other) {
  Text host, otherHost;
  return GetHttpsHostAndPort(url, host) && GetHttpsHostAndPort(other, otherHost) && host.CompareNoCase(otherHost) == 0;
}

Text OriginOf(const Text& url) {
  constexpr std::string_view kBlob = "blob:";
  const Text site = url.Str().starts_with(kBlob) ? Text(url.Str().substr(kBlob.size())) : url;  // a blob is its maker's
  UrlParser parser;
  return parser.SetUrl(site) ? parser.GetScheme() + "://" + parser.GetHostAndPort() : Text();
}

bool SameOrigin(const Text& url, const Text& other) {
  const Text origin = OriginOf(url);
  return !origin.IsEmpty() && origin == OriginOf(other);
}

bool IsUrlHostInDomainList(const std::vector<Text>& domains, const Text& url) {
  Text host;
  if (domains.empty() || !GetHttpsHostAndPort(url, host)) return false;
  host.MakeLower();
  return std::any_of(domains.begin(), domains.end(), [&](Text domain) {
    domain.MakeLower();
    // A URL's host is in ASCII, whatever letters its name has.
    if (std::ranges::any_of(domain.Str(), [](unsigned char c) { return c > 127; }))
      GetHttpsHostAndPort("https://" + domain, domain);
    return domain.Str().starts_with("*.") ? EndsWith(host, domain.Str().substr(1)) : domain == host;
  });
}

bool GetUrlStructure(const Text& url, UrlStructure& parts) {
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  return delegate && delegate->GetUrlStructure(url, parts);
}

bool IsHostPattern(const Text& text) {
  return !text.IsEmpty() && std::ranges::all_of(text.Str(), [](char c) { return IsAlphanumericOr("*.-_:", c); });
}

Text EscapeUrlPart(const Text& text) {
  std::string escaped;
  for (const char c : text.Str()) {
    char written[sizeof "%00"];
    std::snprintf(written, sizeof written, IsAlphanumericOr("-._~@", c) ? "%c" : "%%%02X", static_cast<unsigned char>(c));
    escaped += written;
  }
  return escaped;
}

Text FillUrlTemplate(Text urlTemplate, const char* placeholder, const Text& id) {
  const Text escaped = EscapeUrlPart(id);
  if (escaped == "." || escaped == "..") {
    Log(kLogFailure, "FillUrlTemplate") << ", not an id:" << id;
    return {};
  }
  urlTemplate.Replace(placeholder, escaped.c_str());
  return urlTemplate;
}

bool IsHttpOrHttps(const Text& url) {
  UrlStructure parts;
  return GetUrlStructure(url, parts) &&
         (parts.scheme.CompareNoCase("http") == 0 || parts.scheme.CompareNoCase("https") == 0);
}

Text FormatDateTime(Kor::Time time) {
  const Kor::Time::Exploded utc = time.Explode(false);
  Text text;
  text.Format("%04d-%02d-%02dT%02d:%02d:%02dZ", utc.year, utc.month, utc.dayOfMonth, utc.hour, utc.minute, utc.second);
  return text;
}

std::vector<Text> SplitString(const Text& text, const Text& separator) {
  const std::string& whole = text.Str();
  std::vector<Text> pieces;
  size_t begin = 0;
  if (!separator.IsEmpty()) {
    for (size_t end; (end = whole.find(separator.Str(), begin)) != std::string::npos; begin = end + separator.GetLength())
      pieces.push_back(whole.substr(begin, end - begin));
  }
  pieces.push_back(whole.substr(begin));
  return pieces;
}

std::vector<Text> SplitDomains(const Text& joined) {
  return joined.IsEmpty() ? std::vector<Text>() : SplitString(joined, ",");
}

bool EndsWith(const Text& text, const Text& suffix) { return text.Str().ends_with(suffix.Str()); }

void ReplaceChar(Text& text, char from, char to) {
  if (char* begin = text.GetBufferSetLength(text.GetLength())) std::replace(begin, begin + text.GetLength(), from, to);
}

}  // namespace quol_apps::VexaUtil
