#include "platform/Objects.h"

#include <string>

namespace platform {

Text ToText(id string) {
  if (![string isKindOfClass:[NSString class]]) return {};
  const AutoreleasePool pool;
  NSData* bytes = [string dataUsingEncoding:NSUTF8StringEncoding allowLossyConversion:NO];
  const Text text(static_cast<const char*>([bytes bytes]), [bytes length]);
  return text.Str().find('\0') == std::string::npos ? text : Text();
}

NSString* ToString(const Text& text) {
  NSString* string = [[NSString alloc] initWithBytes:text.c_str() length:text.GetLength() encoding:NSUTF8StringEncoding];
  return string ? [string autorelease] : @"";
}

}  // namespace platform
