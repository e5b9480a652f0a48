// URLs, taken apart the way the client's web views do it: a gate must see the host that a page would be loaded from.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/KorString.h"

// Put together again, the parts give the URL back, as the web views normalise it.
struct UrlStructure {
  struct QueryItem {
    Text name;  // both still escaped
    Text value;
    bool hasValue = false;  // "name=", not just "name"
  };

  Text scheme;    // lower case, "https"
  Text userInfo;  // what stands before "@"
  Text host;      // lower case, without the port
  Text port;      // empty unless it is written and not the scheme's own
  Text path;
  std::vector<QueryItem> query;
  Text fragment;  // with its "#"

  void RemoveQueryItem(const char* name);
  Text Compose() const;
};

class UrlParser {
 public:
  bool SetUrl(const Text& url, bool = false);  // false for a text that is no absolute URL
  Text GetScheme() const { return mParts.scheme; }
  Text GetHostAndPort() const;  // the port only when it is written and not the scheme's own
  Text GetUrl() const { return mParts.Compose(); }
  const UrlStructure& Parts() const { return mParts; }

 private:
  UrlStructure mParts;
};

class UrlUtils {
 public:
  std::unique_ptr<UrlParser> CreateUrlParser() { return std::make_unique<UrlParser>(); }
};
UrlUtils* GetQuolUrlUtils();  // may be null

// A URL, or a bare domain as domain lists hold them ("*.example.com").
class UrlInfo {
 public:
  bool ParseUrl(const Text& url);
  const Text& GetHost() const { return mHost; }  // without a dot at its end, which names the same host
  bool IsLocalHost() const;                      // "localhost", a name below it, or an address that leads to this machine
  bool IsIpAddress() const;

 private:
  Text mHost;
};
