#pragma once

#include <memory>

#include "host/keelwork.h"

// A reference to a KW object that is dropped with its owner:
//
//   const OwnedKW<KWData> bytes(KWPlistToData(nullptr, settings));
struct KWReleaser {
  void operator()(KWObject object) const { KWObjectRelease(object); }
};
template <class Pointer>
using OwnedKW = std::unique_ptr<std::remove_pointer_t<Pointer>, KWReleaser>;

// Each of these makes nothing when the host has no memory.

inline OwnedKW<KWNumber> NewKWNumber(i32 value) {
  return OwnedKW<KWNumber>(KWNumberNew(nullptr, kKWNumberI32, &value));
}

inline OwnedKW<KWArray> NewKWArray() {
  return OwnedKW<KWArray>(
      KWArrayNewMutable(nullptr, 0, HostGatedSymbolLookup("kKWTypeArrayCallBacks")));
}

inline OwnedKW<KWDictionary> NewKWDictionary() {
  return OwnedKW<KWDictionary>(
      KWDictionaryNewMutable(nullptr, 0, HostGatedSymbolLookup("kKWTypeDictionaryKeyCallBacks"),
                             HostGatedSymbolLookup("kKWTypeDictionaryValueCallBacks")));
}
