#pragma once

#include <optional>

#include "codecs/pixels/colour_lookup.h"
#include "host/image_codecs.h"

// The host's colour lookup object, through which a decompressor draws into 8-bit destinations. It
// stays locked while a frame is drawn, from selector 517 to 518.
class ColourLookupObject {
 public:
  ColourLookupObject() = default;
  ColourLookupObject(const ColourLookupObject&) = delete;
  ColourLookupObject& operator=(const ColourLookupObject&) = delete;
  ~ColourLookupObject() {
    Unlock();
    HostColourLookupRelease(object_);
  }

  // Makes the object for the current destination, or brings it up to date.
  Status Update() {
    const bool wasLocked = locked_;
    Unlock();
    const Status status = HostColourLookupNew(0, 0, &object_, 0, 0);
    if (wasLocked) Lock();
    return status;
  }

  void Lock() {
    if (object_ && !locked_) locked_ = HostColourLookupLock(object_, 1) == kSuccess;
  }
  void Unlock() {
    if (locked_) HostColourLookupLock(object_, 0);
    locked_ = false;
  }

  // What the object holds, or nothing before it was made.
  std::optional<pixels::ColourLookup> Table() const {
    if (!object_) return std::nullopt;
    return pixels::ColourLookup(static_cast<const DitherIndexTable*>(*object_)->entries);
  }

 private:
  ColourLookup object_ = nullptr;
  bool locked_ = false;
};

// Selectors 517 and 518 of a decompressor whose record has the object as its member lookup.
template <class Record>
ComponentResult LockColourLookup(Record* record) {
  record->lookup.Lock();
  return kSuccess;
}
template <class Record>
ComponentResult UnlockColourLookup(Record* record) {
  record->lookup.Unlock();
  return kSuccess;
}
