// What is special about a page API for those who take, keep or end its calls. It stands in the API's row (JsApiTable.cpp).
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

enum class JsApiTrait : uint32_t {
  kPlain = 0,
  // Acts on its web view, shows the user something to answer, or starts what only the page's end would stop: refused once
  // its page is gone. Every other call is carried out, because a page may well ask for something and close.
  kNeedsPage = 1,
  kCarriesPictures = 2,  // or documents: its messages may be as large as any
  kAsksMarketplace = 4,  // by itself, so that nobody asks before it runs
  kIsAskedOnce = 8,      // the user's yes is kept, also without "remember"
  kEndsMeeting = 16,     // so that it has its own answer when the meeting's calls fail
  kMayTakeLong = 32,     // the user may be choosing a picture
};
constexpr JsApiTrait operator|(JsApiTrait a, JsApiTrait b) {
  return static_cast<JsApiTrait>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}
constexpr bool Has(JsApiTrait traits, JsApiTrait one) {
  return (static_cast<uint32_t>(traits) & static_cast<uint32_t>(one)) != 0;
}

// False for a name that there is not; case counts.
bool HasTrait(const Text& api, JsApiTrait trait);

}  // namespace quol_apps
