// Objects of the user interface's runtime, for Objective-C++ files. Their references are counted by hand.
#pragma once

#import <Foundation/Foundation.h>

#include <utility>

#include "platform/KorString.h"

namespace platform {

// One reference to an object, or nil. `Pointer` is the object's own type: Strong<NSString*>, Strong<id>.
template <class Pointer>
class Strong {
 public:
  Strong() = default;
  static Strong Adopt(Pointer made) { return Strong(made); }  // what came from alloc, new or copy
  static Strong Retain(Pointer object) { return Strong(static_cast<Pointer>([static_cast<id>(object) retain])); }
  Strong(const Strong& other) : Strong(Retain(other.mObject)) {}
  Strong(Strong&& other) noexcept : mObject(std::exchange(other.mObject, nullptr)) {}
  Strong& operator=(Strong other) noexcept {
    std::swap(mObject, other.mObject);
    return *this;
  }
  ~Strong() { [static_cast<id>(mObject) release]; }

  Pointer Get() const { return mObject; }

 private:
  explicit Strong(Pointer object) : mObject(object) {}

  Pointer mObject = nullptr;
};

// Releases at its end what was autoreleased on this thread meanwhile.
class AutoreleasePool {
 public:
  AutoreleasePool() : mPool([NSAutoreleasePool new]) {}
  ~AutoreleasePool() { [mPool drain]; }
  AutoreleasePool(const AutoreleasePool&) = delete;

 private:
  NSAutoreleasePool* mPool;
};

// Empty for nil, for what is no string, and for a string that no text can stand for: one with a lone surrogate, or with a
// zero, where half of those who read the text would see its end.
Text ToText(id string);
// Autoreleased, and never nil: empty for a text that is no UTF-8.
NSString* ToString(const Text& text);

}  // namespace platform
