#pragma once

#include <optional>

#include "formats/dv/stream_kind.h"

namespace dv {

// What a client or user chooses for an export. Stored settings are not checked, so any value may
// stand here.
struct ExportSettings {
  bool is525 = true;
  bool lockedSound = false;
  FourCC format = kConsumer;
  u32 soundRate = 32000u << 16;  // 16.16
  bool progressive = false, wide = false;
  FourCC scaling = 0;  // or 'lett' (with bars) or 'trim'

  StreamKind Stream() const {
    return {Format{format}, is525 ? System::k525x60 : System::k625x50, {progressive, wide}};
  }

  // Nothing for a rate that DV does not have.
  std::optional<SoundKind> Sound() const {
    for (const AudioRate rate : {AudioRate::k48000, AudioRate::k44100, AudioRate::k32000})
      if (HertzOf(rate) << 16 == soundRate) return SoundKind{rate, lockedSound};
    return std::nullopt;
  }
};

// The settings with the types of their atoms, in the order in which they are stored.
void VisitAtoms(ExportSettings& settings, auto& visit) {
  visit('dvcv', settings.is525);
  visit('lock', settings.lockedSound);
  visit('dvcf', settings.format);
  visit('ssrt', settings.soundRate);
  visit('prog', settings.progressive);
  visit('16x9', settings.wide);
  visit('scam', settings.scaling);
}

}  // namespace dv
