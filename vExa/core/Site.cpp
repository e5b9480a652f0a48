/*
 * Compares two addresses by registrable domain, which libpsl finds in its built-in public suffix
 * list.
 */
#include "vExa/core/Site.h"

#include <libpsl.h>

#include "platform/UrlTools.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps {
namespace {

Text SiteOf(const Text& url) {
  UrlInfo parsed;
  if (!VexaUtil::IsHttpOrHttps(url) || !parsed.ParseUrl(url) || parsed.IsIpAddress()) return {};
  const char* site = psl_registrable_domain(psl_builtin(), parsed.GetHost().c_str());
  return site ? Text(site) : Text();
}

}  // namespace

bool IsInSiteOf(const Text& url, const Text& other) {
  Text hostAndPort;
  const Text site = SiteOf(url);
  // Without the emptiness check two IP addresses would match, since both yield an empty site.
  return VexaUtil::GetHttpsHostAndPort(url, hostAndPort) && !site.IsEmpty() && site == SiteOf(other);
}

}  // namespace quol_apps
