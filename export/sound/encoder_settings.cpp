#include "export/sound/encoder_settings.h"

#include "export/questions.h"
#include "host/owned_instance.h"
#include "host/sound_component_calls.h"

namespace exporting {

Status AskEncoderForSettings(FourCC format, f64 sampleRate, u32 channels, OwnedHandle& settings) {
  // A description tells all of linear PCM, and a search for 0 finds any encoder.
  if (format == 'lpcm' || format == 0) return kSuccess;
  MemoryWatch watch;
  OwnedInstance encoder;
  if (!watch(HostComponentOpenDefaultOut('scom', format, encoder.Out()))) return watch.Failure();

  if (settings)
    watch(CallSoundComponentSetInfo(encoder.Get(), 0, 'wave',
                                    HandleLock(settings.Get()).Bytes().data()));
  // An encoder may refuse the rate until it knows the channels. What it then cannot do, it says
  // when it starts.
  const u32 rate = sampleRate > 0 && sampleRate < 65536 ? static_cast<u32>(sampleRate * 65536) : 0;
  watch(CallSoundComponentSetInfo(encoder.Get(), 0, 'cprt', &rate));
  watch(CallSoundComponentSetInfo(encoder.Get(), 0, 'cpct', &channels));
  OwnedHandle own;
  watch(CallSoundComponentGetInfo(encoder.Get(), 0, 'wave', own.Out()));
  if (own) settings = std::move(own);
  return watch.Failure();
}

Status CompleteCodecSettings(SoundDescHandle description) {
  MemoryWatch watch;
  OwnedHandle settings;
  StreamFormatRecord format{};
  watch(HostSoundDescriptionExtension(description, settings.Out(), 'wave'));
  if (!watch(HostSoundDescriptionGetProperty(description, 'sdes', 'asbd', sizeof format, &format,
                                             nullptr)))
    return watch.Failure();
  if (const Status status = AskEncoderForSettings(format.format, format.sampleRate,
                                                  format.channelsPerFrame, settings))
    return status;
  return settings ? HostSoundDescriptionAddExtension(description, settings.Get(), 'wave')
                  : kSuccess;
}

}  // namespace exporting
