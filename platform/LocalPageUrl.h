// The address under which a web view shows a local package. The module knows the package's page by it.
#pragma once

#include "platform/KorString.h"
#include "platform/WebView.h"

inline Text LocalPageUrl(const TolvaLocalLoadParam& local) {
  if (local.baseUrl.IsEmpty()) return local.pageUrl;
  const bool needsSlash = !local.startPath.IsEmpty() && !local.baseUrl.Str().ends_with('/');
  return local.baseUrl + (needsSlash ? "/" : "") + local.startPath;
}
