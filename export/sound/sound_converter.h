#pragma once

#include <algorithm>

#include "export/questions.h"
#include "host/sound.h"

// What all who use the host's older sound converter tell it.
namespace exporting {

using OwnedSoundConverter = Owned<SoundConverter, HostSoundConversionClose>;

// Of any record with these four members.
SoundBufferRecord BufferRecordOf(const auto& sound) {
  SoundBufferRecord record{};
  record.format = sound.format;
  record.channels = static_cast<u16>(sound.channels);
  record.sampleSize = static_cast<u16>(sound.sampleSize);
  record.sampleRate = sound.sampleRate;
  return record;
}
inline SoundBufferRecord BufferRecordOf(SoundDescHandle description) {
  return BufferRecordOf(*static_cast<const SoundFormatDesc*>(*description));
}

// With 16 bits a sample: how much input one step is given.
inline u32 BytesOfOneSecond(const SoundBufferRecord& sound) {
  return (2 * (sound.sampleRate >> 16) + 2) * std::max<u32>(sound.channels, 1);
}

// The settings of the input's decoder, and those of the encoder, which may be null.
inline Status GiveCodecSettings(SoundConverter converter, SoundDescHandle input, Handle ofEncoder) {
  MemoryWatch watch;
  const auto give = [&](FourCC id, Handle settings) {
    if (settings)
      watch(HostSoundConversionSetSetting(converter, id, HandleLock(settings).Bytes().data()));
  };
  OwnedHandle ofDecoder;
  watch(HostSoundDescriptionExtension(input, ofDecoder.Out(), 'wave'));
  give('wave', ofDecoder.Get());
  give('evaw', ofEncoder);
  return watch.Failure();
}

}  // namespace exporting
