#pragma once

#include "host/owned_instance.h"
#include "settings/stdsound1/dialog/choices.h"
#include "settings/stdsound1/sound_settings.h"

namespace stdsound1 {

// The compressor of the format that is chosen in the dialog, with its own settings. A format may
// have none.
class WorkingCompressor {
 public:
  using CodecSettings = std::optional<std::vector<u8>>;

  // Also fits the choices to what it can do.
  WorkingCompressor(Choices& choices, CodecSettings codecSettings, bool allowVariableRate);

  void RunOptionsDialog(const Choices& choices);
  // What is stored on OK.
  SoundSettings Confirm(const Choices& choices);

 private:
  ComponentResult Get(FourCC type, void* value) const;
  ComponentResult Set(FourCC type, const void* value) const;
  bool TakesStereo() const;
  std::vector<u32> AskRates() const;
  u16 AskSampleSize() const;
  bool HasOptions() const;
  // Tells it the choices, and takes the settings that it makes of them.
  void AgreeOn(const Choices& choices);
  void FetchSettings();

  FourCC format_;
  CodecSettings codecSettings_;
  OwnedInstance codec_;
  u32 flags_ = 0;  // SoundCompressorFlags
};

}  // namespace stdsound1
