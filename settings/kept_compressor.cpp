/*
 * Holds a settings instance's chosen compressor across a replacement by defaults: the constructor
 * reads it, PutBack writes it again. The 'sptl' record decides whether there is anything to keep.
 */
#include "settings/kept_compressor.h"

#include <new>

#include "host/settings_calls.h"

namespace settings {

KeptCompressor::KeptCompressor(Instance settings) : settings_(settings) {
  const auto read = [settings](FourCC type, void* value) {
    const ComponentResult result = CallStdCompressionGetInfo(settings, type, value);
    // Running out of memory throws; another failure only means that this item has nothing to keep.
    if (result == kOutOfMemory) throw std::bad_alloc();
    return result == 0;
  };
  SptlRecord sptl;
  if (!read('sptl', &sptl)) return;
  sptl_ = sptl;
  read('cmfr', &manufacturer_);
  read('cdec', options_.Out());
  read('clut', colours_.Out());
}

ComponentResult KeptCompressor::PutBack() const {
  if (!sptl_) return 0;
  const Handle options = options_.Get(), colours = colours_.Get();
  // The first failure ends the loop, and the records before it stay set.
  for (const auto& [type, value] : {std::pair<FourCC, const void*>{'cmfr', &manufacturer_},
                                    {'cdec', &options},
                                    {'clut', &colours},
                                    {'sptl', &*sptl_}})
    if (const auto result = CallStdCompressionSetInfo(settings_, type, value)) return result;
  return 0;
}

}  // namespace settings
