/*
 * Saves a client's settings as a flat chain plus two handles, and later writes them over whatever
 * has replaced them. The constructor does all of the reading. PutBack restores the sequence
 * records and colours first and ends with PutBackCompressor, which also works alone.
 */
#include "settings/kept_settings.h"

#include <new>

#include "host/handle_bytes.h"
#include "host/settings_calls.h"

namespace settings {

KeptSettings::KeptSettings(Instance settings) : settings_(settings) {
  const auto read = [settings](FourCC type, OwnedHandle& handle) {
    // Failures other than a lack of memory leave that part empty, which PutBack then skips.
    if (CallStdCompressionGetInfo(settings, type, handle.Out()) == kOutOfMemory)
      throw std::bad_alloc();
  };
  OwnedHandle flat;
  read('ssta', flat);
  read('cdec', options_);
  read('clut', colours_);
  chain_ = SettingsChain(HandleBytes(flat.Get()));
}

ComponentResult KeptSettings::PutBack() const {
  for (const FourCC type : kSequenceRecordTypes)
    if (const auto data = chain_.Find(type))
      if (const auto result = CallStdCompressionSetInfo(settings_, type, data->data()))
        return result;
  if (const Handle colours = colours_.Get())
    if (const auto result = CallStdCompressionSetInfo(settings_, 'clut', &colours)) return result;
  return PutBackCompressor();
}

ComponentResult KeptSettings::PutBackCompressor() const {
  const auto sptl = chain_.Read<SptlRecord>('sptl');
  // Without 'sptl' no compressor was chosen, so the other three stay untouched as well.
  if (!sptl) return 0;
  // A chain without 'cmfr' counts as 0, which accepts a compressor of any maker.
  const FourCC manufacturer = chain_.Read<FourCC>('cmfr').value_or(0);
  const Handle options = options_.Get(), colours = colours_.Get();
  for (const auto& [type, value] : {std::pair<FourCC, const void*>{'cmfr', &manufacturer},
                                    {'cdec', &options},
                                    {'clut', &colours},
                                    {'sptl', &*sptl}})
    if (const auto result = CallStdCompressionSetInfo(settings_, type, value)) return result;
  return 0;
}

}  // namespace settings
