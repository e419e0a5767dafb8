/*
 * Gets the settings of a sound codec from a client's answers or from the encoder itself.
 * CompleteCodecSettings takes format and settings out of a sound description, has the encoder work
 * on them through AskEncoderForSettings, and puts the outcome back.
 */
#include "export/sound/encoder_settings.h"

#include "host/handle_bytes.h"
#include "host/owned_instance.h"
#include "settings/sound_compressors.h"

namespace exporting {

// Without an answer the settings are still the caller's own, and these are made into an ended
// chain as well.
bool AskCodecSettings(Questions& ask, OwnedHandle& settings) {
  const bool answered = ask('cdec', settings);
  if (const std::span<const u8> atoms = HandleBytes(settings.Get()); !atoms.empty())
    settings = NewHandle(settings::EndedChain(atoms));
  return answered;
}

Status AskEncoderForSettings(FourCC format, f64 sampleRate, u32 channels, OwnedHandle& settings) {
  // A description tells all of linear PCM, and a search for 0 finds any encoder.
  if (format == 'lpcm' || format == 0) return kSuccess;
  OwnedInstance encoder;
  // Without an encoder the settings stay as they came, which is no failure.
  if (const Status status = HostComponentOpenDefaultOut('scom', format, encoder.Out()))
    return status == kOutOfMemory ? status : kSuccess;

  // The rate becomes 16.16 fixed point: 44100 turns into 2890137600. From 65536 on it would not
  // fit 32 bits, so such rates are passed as 0.
  const u32 rate = sampleRate > 0 && sampleRate < 65536 ? static_cast<u32>(sampleRate * 65536) : 0;
  settings::TellCompressor(encoder.Get(), HandleBytes(settings.Get()), rate, channels);
  OwnedHandle own;
  settings::GetCompressorSettings(encoder.Get(), own);
  // An encoder that returns nothing leaves the earlier settings in place.
  if (own) settings = std::move(own);
  return kSuccess;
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
