/*
 * Turns each choice made in the dialog into one Change, so that it takes effect as a whole or not
 * at all. Rate, depth and PCM options alter a copy of the output format and meet in TakeOutput;
 * layouts meet in SetLayoutAndChannels. Codec parameters are read from the current chain as an
 * array, altered there and written back whole.
 */
#include "settings/stdaudio/dialog/choices.h"

#include "settings/sound_formats.h"
#include "settings/stdaudio/choice_lists.h"
#include "settings/stdaudio/dialog/view_making.h"
#include "settings/stdaudio/format_questions.h"
#include "settings/stdaudio/setters.h"

namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;

ComponentResult TakeOutput(Audio& audio, StreamFormatRecord format) {
  HostPcmFormatFillOut(&format);
  return Change::Apply(audio, [&](Change& change) { return SetOutputFormat(change, format); });
}

AudioStatus SetLayoutAndChannels(Change& change, const Bytes& layout) {
  Settings& settings = change.settings;
  StreamFormatRecord format = settings.WantedOutput();
  if (const AudioStatus status = AskForValue('nchm', layout, format.channelsPerFrame))
    return status;
  // With the same number of channels only the layout changes, so Renew can keep what was written
  // to the converter. Another number makes a different format, which starts below without a
  // cookie.
  if (format.channelsPerFrame == settings.output.format.channelsPerFrame) {
    settings.output.layout = layout;
    return change.Renew();
  }
  HostPcmFormatFillOut(&format);
  // A rate of 0 stands for the recommended one and is not fitted.
  if (format.sampleRate != 0)
    if (const AudioStatus status = FitRate(settings, format)) return status;
  settings.TakeOutput({format, {}, layout, true});
  return change.Configure();
}

}  // namespace

ComponentResult TakeFormat(Audio& audio, FourCC format) {
  return Change::Apply(audio, [&](Change& change) {
    change.settings.output.isChosen = true;
    return SwitchFormat(change, format);
  });
}

ComponentResult TakeLayout(Audio& audio, u32 tag) {
  const Bytes layout = tag == kCustomTag ? audio.settings.CustomLayout() : LayoutOfTag(tag);
  return Change::Apply(audio, [&](Change& change) { return SetLayoutAndChannels(change, layout); });
}

ComponentResult TakeRate(Audio& audio, f64 rate) {
  StreamFormatRecord format = audio.settings.output.format;
  format.sampleRate = rate;
  return TakeOutput(audio, format);
}

ComponentResult TakeTypedRate(Audio& audio, const Text& text, const DialogTexts& texts) {
  if (text == texts.recommendedRate) return TakeRate(audio, 0);
  const f64 rate = settings::TypedHertz(AsciiOf(text));
  // Typing the present rate again succeeds without a Change, even if the rate is not among the
  // applicable ones.
  if (rate == audio.settings.output.format.sampleRate) return kSuccess;
  const bool applies = rate > 0 && Covers(audio.settings.rates.applicable, rate);
  return applies ? TakeRate(audio, rate) : kBadSoundFormat;
}

ComponentResult TakeDepth(Audio& audio, u32 bits) {
  StreamFormatRecord format = audio.settings.WantedOutput();
  format.bitsPerChannel = bits;
  // Only 8-bit samples may stay unsigned. Going from unsigned 8 to 16 bits sets kSigned, while
  // float samples stay float at any depth.
  if (bits != 8 && !(format.formatFlags & kFloat)) format.formatFlags |= kSigned;
  return TakeOutput(audio, format);
}

ComponentResult TakePcmOption(Audio& audio, PcmOption option, bool isChecked) {
  // Indexed by the option, so the rows must stay in the order of PcmOption. Both flags of a row
  // are cleared before one is set: checking row 1 turns kSigned into kFloat, and unchecking it
  // does the reverse. A 0 means that this state is expressed by the other flag being absent.
  constexpr struct {
    u32 checked, unchecked;
  } kFlags[kPcmOptions] = {{0, kBigEndian}, {kFloat, kSigned}, {0, kSigned}, {kNonInterleaved, 0}};
  const auto [checked, unchecked] = kFlags[option];
  StreamFormatRecord format = audio.settings.WantedOutput();
  format.formatFlags &= ~(checked | unchecked);
  format.formatFlags |= isChecked ? checked : unchecked;
  return TakeOutput(audio, format);
}

ComponentResult TakeParameter(Audio& audio, const ParameterName& name, i32 value) {
  return Change::Apply(audio, [&](Change& change) {
    // The render quality is no entry of the codec's array and has a setter of its own.
    if (name == RenderQuality()) return SetQuality(change, value);
    OwnedKW<KWArray> codecSettings;
    AudioStatus status = ReadCodecSettings(change.CurrentChain(), codecSettings);
    if (!status) status = SetParameter(codecSettings.get(), name, value);
    return status ? status : SetCodecSettings(change, codecSettings.get());
  });
}

ComponentResult TakeApplicableLayout(Audio& audio) {
  return Change::Apply(audio, [](Change& change) {
    LayoutChoice choice;
    const AudioStatus status = ChooseLayout(change.settings, change.settings.output.format, choice);
    // A failure is passed on; an empty layout means that the present one already fits, and the
    // edit succeeds without touching it.
    return status || choice.layout.empty() ? status : SetLayoutAndChannels(change, choice.layout);
  });
}

}  // namespace stdaudio
