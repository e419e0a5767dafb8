/*
 * Changes the output side: its format, description, layout, cookie, codec settings and quality. A
 * setter edits the settings and, where the converters must keep up, calls Configure or Renew on
 * the change. What goes straight to the output converter is written after that, so that it reaches
 * the current chain. ObeyAllowedDepths and FitOutput bend a format to what the client allows
 * before it is taken.
 */
#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/choice_lists.h"
#include "settings/stdaudio/descriptions.h"
#include "settings/stdaudio/format_questions.h"
#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/setters.h"

namespace stdaudio {

AudioStatus SetOutputFormat(Change& change, StreamFormatRecord format) {
  Settings& settings = change.settings;
  // Set even when the format is the same, so a client can pin the present output by setting it
  // again.
  settings.output.isChosen = true;
  // While the rate follows the input, WantedOutput has 0. An explicit 48000 is then a change even
  // if the output already runs at 48000.
  if (SameFormat(format, settings.WantedOutput())) return kSuccess;
  if (SameButForRate(format, settings.output.format)) {
    // A converter follows the input without regard to the rates that the client allows.
    if (format.sampleRate == 0 && !settings.rates.allowed.empty()) {
      settings.followsInputRate = true;
      return change.Renew();
    }
    // Where the running converter can take the new rate, it keeps what was written to it.
    // Otherwise the format is taken as a whole below.
    if (change.RetuneTo(format.sampleRate)) return kSuccess;
  }
  settings.TakeOutputFormat(format);
  return change.Configure();
}

AudioStatus SetOutputDescription(Change& change, SoundDescHandle description) {
  DescribedSound sound;
  if (const AudioStatus status = ReadDescription(description, sound)) return status;
  sound.side.isChosen = true;
  change.settings.TakeOutput(sound.side);
  if (const AudioStatus status = change.Configure()) return status;
  // The settings have no field for this quality, so it lives in the converter alone.
  if (sound.converterQuality) change.CurrentChain().Output().Write('cdqu', *sound.converterQuality);
  return kSuccess;
}

AudioStatus SwitchFormat(Change& change, FourCC id) {
  Settings& settings = change.settings;
  // Rate and channels carry over to the new format, a following rate as 0.
  const StreamFormatRecord before = settings.WantedOutput();
  if (id == before.format) return kSuccess;
  StreamFormatRecord format{before.sampleRate, id, 0, 0, 0, 0, before.channelsPerFrame, 0, 0};
  if (IsPcm(format)) {
    // Linear PCM returns with its last flags and depth: after 24 bits and a spell of 'ima4' it has
    // 24 bits again, or 16 if only 8 and 16 are allowed.
    format.formatFlags = settings.lastPcmOutput.formatFlags;
    format.bitsPerChannel = settings.lastPcmOutput.bitsPerChannel;
    HostPcmFormatFillOut(&format);
    ObeyAllowedDepths(settings, format);
  }
  const AudioStatus status = FitOutput(settings, format);
  return status ? status : change.Configure();
}

void ObeyAllowedDepths(const Settings& settings, StreamFormatRecord& format) {
  const std::vector<u32>& allowed = settings.depths.allowed;
  // The packet sizes depend on the depth: stereo needs 6 bytes a frame at 24 bits and 4 at 16.
  if (!allowed.empty() && FitDepth(allowed, format)) HostPcmFormatFillOut(&format);
}

AudioStatus FitOutput(Settings& settings, StreamFormatRecord format) {
  LayoutChoice choice;
  if (const AudioStatus status = ChooseLayout(settings, format, choice)) return status;
  // Settled before the rate, so that FitRate sees the final number of channels.
  if (choice.channels != format.channelsPerFrame) {
    format.channelsPerFrame = choice.channels;
    HostPcmFormatFillOut(&format);
  }
  if (format.sampleRate != 0)
    if (const AudioStatus status = FitRate(settings, format)) return status;
  if (!SameFormat(format, settings.WantedOutput())) settings.TakeOutputFormat(format);
  // Must come after TakeOutputFormat, which clears the layout when the number of channels changes.
  if (!choice.layout.empty()) settings.output.layout = std::move(choice.layout);
  return kSuccess;
}

AudioStatus CheckChannels(ByteView layout, const StreamFormatRecord& format) {
  constexpr Status kChannelsDiffer = kNoOutputConverter;
  LayoutFacts facts;
  if (const AudioStatus status = AskAboutLayout(layout, facts)) return status;
  return facts.channels == format.channelsPerFrame ? kSuccess : kChannelsDiffer;
}

AudioStatus TakeOutputLayout(Settings& settings, ByteView layout) {
  // Checked before the lists, so a mono layout for a stereo output reports the channels and not an
  // unlisted tag.
  if (const AudioStatus status = CheckChannels(layout, settings.output.format)) return status;
  if (!IsListed(settings, settings.layouts.applicable, ValueOf<u32>(layout), layout))
    return kBadSoundFormat;
  settings.output.layout = CopyOf(layout);
  if (settings.debug) PrintLayout(settings.output.layout, "StdAudio outChannelLayout CHANGED:");
  return kSuccess;
}

AudioStatus SetOutputLayout(Change& change, ByteView layout) {
  // Compared first, because TakeOutputLayout overwrites the old layout.
  const bool differs = !std::ranges::equal(layout, change.settings.output.layout);
  if (const AudioStatus status = TakeOutputLayout(change.settings, layout)) return status;
  return differs ? change.Renew() : kSuccess;
}

AudioStatus SetOutputCookie(Change& change, ByteView cookie) {
  Settings& settings = change.settings;
  if (std::ranges::equal(cookie, settings.output.cookie)) return kSuccess;
  // An empty cookie only clears the stored one and leaves the converter alone.
  if (!cookie.empty()) {
    AudioStatus status =
        CookieFits(cookie, settings.output.format) ? change.Renew() : kBadSoundFormat;
    if (!status) status = change.CurrentChain().Output().WriteBytes('cmgc', cookie);
    // The converter may read another format out of the cookie, so the settings take over what it
    // now reports. The cookie itself is stored only after all this succeeded.
    if (!status) status = change.CurrentChain().ReadOutputFormat(settings);
    if (status) return status;
  }
  settings.output.cookie = CopyOf(cookie);
  if (settings.debug)
    PrintCookieChange(settings.output.cookie,
                      "StdAudio Set kLMSCAudioPropertyID_MagicCookie changed outMagicCookie");
  return kSuccess;
}

AudioStatus WriteCodecSettings(Change& change, KWArray codecSettings) {
  const Converter& output = change.CurrentChain().Output();
  // Read before the write, as the new settings may move the rate and ReadOutputBack is given the
  // earlier one.
  const std::optional<f64> rate = output.Value<f64>('ajsr');
  if (const AudioStatus status = output.Write('acps', codecSettings)) return status;
  if (const AudioStatus status = change.ReadOutputBack(rate)) return status;
  output.ReadBytes('ocl ', change.settings.output.layout);
  return UpdateRateLists(change.settings, output);
}

AudioStatus SetCodecSettings(Change& change, KWArray codecSettings) {
  // Named outright, because a codec setting need not show up as a difference in the settings.
  change.alsoChanged = 'cdst';
  const AudioStatus status = change.Renew();
  return status ? status : WriteCodecSettings(change, codecSettings);
}

AudioStatus SetQuality(Change& change, u32 quality) {
  // Only 0, 32, 64, 96 and 127 pass. A 50 would round to 64 and is refused here, whereas stored
  // values are rounded.
  if (QualityStep(quality) != quality) return kBadParameter;
  change.settings.quality = quality;
  return kSuccess;
}

}  // namespace stdaudio
