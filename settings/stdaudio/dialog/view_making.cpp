/*
 * Turns an instance's settings into the value that the dialog draws: lists of formats, layouts and
 * rates, and a panel with the quality, the codec's parameters and the PCM options. MakeView fills
 * the lists first and the panel last, and stops at the first failure. In most lists what is
 * available but not applicable stays visible as a disabled entry, and the present value is the
 * chosen one.
 */
#include "settings/stdaudio/dialog/view_making.h"

#include "dialogs/number_text.h"
#include "settings/image_compressors.h"
#include "settings/stdaudio/change.h"
#include "settings/stdaudio/format_questions.h"
#include "settings/stdaudio/getters.h"

namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;

Text FormatName(FourCC format) { return TextOfString(NameOfFormat(format).get()); }

ChoiceList FormatList(const Settings& settings, FourCC firstFormat) {
  constexpr FourCC kLegacyFormats[] = {'QDM2', 'KOV3', 'KOV6', 'alaw', 'ulaw'};
  const bool showsLegacy = ReadLegacyPreference();
  ChoiceList list;
  for (const FourCC format : settings.formats.available) {
    const bool isChosen = format == settings.output.format.format;
    // Legacy formats are left out unless the preference asks for them. The present format stays so
    // that the list can show it as chosen, and the first one so that the user can go back to it.
    const bool isWanted = showsLegacy || isChosen || format == firstFormat;
    if (Holds(kLegacyFormats, format) && !isWanted) continue;
    // Added only when a second format follows, so linear PCM alone gets no line beneath it.
    if (list.Count() == 1 && list.entries[0].value == 'lpcm') list.AddSeparator();
    list.Add({FormatName(format), f64(format)}, isChosen);
  }
  return list;
}

// Finds the output's layout by its tag, and one that has none in the list by its name.
AudioStatus ChooseOutputLayout(Audio& audio, ChoiceList& list) {
  LayoutFacts facts;
  // An output layout about which nothing can be learnt is no error; the list then has no chosen
  // entry.
  if (AskAboutLayout(audio.settings.output.layout, facts) != kSuccess) return kSuccess;
  auto found = list.entries.end();
  if (facts.tag) found = std::ranges::find(list.entries, f64(*facts.tag), &Entry::value);
  if (found == list.entries.end()) {
    KWString name = nullptr;
    if (const AudioStatus status = GetOutputLayoutName(audio, name)) return status;
    found =
        std::ranges::find(list.entries, TextOfString(OwnedKW<KWString>(name).get()), &Entry::text);
  }
  // A layout found neither by tag nor by name leaves the list without a choice.
  if (found != list.entries.end()) list.chosen = static_cast<int>(found - list.entries.begin());
  return kSuccess;
}

// As discrete ones, where the input has no layout and the list none for so many channels.
AudioStatus ListInputsChannels(const Settings& settings, ChoiceList& list) {
  const Side& input = settings.input;
  // The discrete tag carries its number of channels in the low bits, so 12 channels give
  // kAnyDiscrete | 12.
  const u32 channels = input.format.channelsPerFrame, tag = kAnyDiscrete | channels;
  if (!input.isChosen || !input.layout.empty() ||
      std::ranges::count(settings.layouts.available, channels, ChannelsOfTag))
    return kSuccess;
  CodecLayouts codec;
  AudioStatus status = AskForLayouts(settings.output.format.format, codec);
  // A codec that does not take so many channels is no failure: the status is 0 then and the list
  // stays as it was.
  if (status || !codec.Takes(channels)) return status;
  KWString name = nullptr;
  status = AskForValue('lonm', LayoutOfTag(tag), name);
  if (!status) list.Add({TextOfString(OwnedKW<KWString>(name).get()), f64(tag)}, false);
  return status;
}

AudioStatus ListLayoutChoices(Audio& audio, ChoiceList& list) {
  KWArray names = nullptr;
  if (const AudioStatus status = GetAvailableLayoutNames(audio, names)) return status;
  const OwnedKW<KWArray> owner(names);
  const Choices<u32>& layouts = audio.settings.layouts;
  // Custom and discrete layouts count as special. A line goes between a special entry and an
  // ordinary one that comes after it.
  bool followsSpecial = false;
  i32 index = 0;
  for (const u32 tag : layouts.available) {
    // Names and tags run in parallel, so the index advances for every tag, also for kAnyDiscrete,
    // whose own name is not used.
    const KWObject name = KWArrayValueAt(names, index++);
    const bool isSpecial = tag == kCustomTag || IsDiscreteTag(tag);
    if (followsSpecial && !isSpecial) list.AddSeparator();
    if (tag != kAnyDiscrete)
      list.Add({TextOfString(name), f64(tag), Holds(layouts.applicable, tag)}, false);
    else if (const AudioStatus status = ListInputsChannels(audio.settings, list))
      return status;
    // The any-discrete tag may have added nothing. Without the test of the count, a line could
    // then become the first entry.
    followsSpecial = isSpecial && list.Count() > 0;
  }
  return ChooseOutputLayout(audio, list);
}

ChoiceList RateList(const Settings& settings, const DialogTexts& texts) {
  const auto kilohertz = [](f64 rate) { return TextOfAscii(FormatDecimal(rate / 1000, 3)); };
  const auto& [allowed, available, applicable] = settings.rates;
  // A wanted rate of 0 stands for the recommended one, which is the first entry.
  const f64 wanted = settings.WantedOutput().sampleRate;
  ChoiceList list;
  list.Add({texts.recommendedRate, 0}, wanted == 0);
  list.AddSeparator();
  // A wanted rate that is no standard one, or is not applicable, gets an entry of its own near the
  // top: 11127.27 shows as "11.127". If it is a standard rate that is available, it appears again
  // below, disabled; the upper one stays chosen because Add keeps the first choice.
  if (wanted != 0 && !(std::ranges::count(kStandardRates, wanted) && Covers(applicable, wanted))) {
    list.Add({kilohertz(wanted), wanted}, true);
    list.AddSeparator();
  }
  for (const f64 rate : kStandardRates)
    if (Covers(available, rate))
      list.Add({kilohertz(rate), rate, Covers(applicable, rate)}, rate == wanted);
  return list;
}

Group QualityGroup(const Settings& settings, const DialogTexts& texts) {
  constexpr u32 kQualities[] = {0, 32, 64, 96, 127};
  Row row{Filled(texts.labelPattern, texts.qualityName), {}, {}, RenderQuality()};
  // The count before the entry is added is the index of its text: 0 takes qualities[0] and 96
  // takes qualities[3]. QualityStep brings the present quality to a step that can be compared with
  // these.
  for (const u32 quality : kQualities)
    row.list.Add({texts.qualities[row.list.Count()], f64(quality)},
                 quality == QualityStep(settings.quality));
  return {texts.qualityTitle, {std::move(row)}};
}

PcmSection PcmSectionOf(const Settings& settings, const DialogTexts& texts, Text title) {
  const StreamFormatRecord& format = settings.output.format;
  const u32 flags = format.formatFlags, bits = format.bitsPerChannel;
  // A box can be changed only if the format leaves room for it and the client's mask does not fix
  // its flag. Bits in chlp hide it, whatever its state.
  const auto box = [&](u32 flag, bool isChecked, bool applies) {
    return CheckBox{isChecked, applies && !(settings.pcmFlags.mask & flag),
                    (settings.chlp & flag) != 0};
  };
  // The first and third boxes state the opposite of their flags: little-endian is a missing
  // kBigEndian, unsigned an integer without kSigned. Float can be switched at 32 bits alone,
  // unsigned for 8-bit integers alone, and planar needs two channels or more. Signed big-endian
  // stereo of 24 bits thus has no box checked, with the first and last enabled.
  PcmSection pcm{
      std::move(title),
      {texts.depthLabel, {}, texts.depthUnit},
      {box(kBigEndian, !(flags & kBigEndian), true), box(kFloat, flags & kFloat, bits == 32),
       box(kSigned, !(flags & (kFloat | kSigned)), !(flags & kFloat) && bits == 8),
       box(kNonInterleaved, flags & kNonInterleaved, format.channelsPerFrame > 1)}};
  for (const u32 depth : settings.depths.available)
    pcm.depth.list.Add(
        {TextOfAscii(std::to_string(depth)), f64(depth), Holds(settings.depths.applicable, depth)},
        depth == bits);
  return pcm;
}

AudioStatus FillPanel(Audio& audio, const ParameterFilter& filter, const DialogTexts& texts,
                      Panel& panel) {
  const Settings& settings = audio.settings;
  // Owns the array until AddCodecGroups has read it.
  OwnedKW<KWArray> codecSettings;
  if (const AudioStatus status = ReadCodecSettings(*audio.chain, codecSettings)) return status;
  // The quality's group goes first, and AddCodecGroups puts the codec's groups behind it.
  panel.groups = {QualityGroup(settings, texts)};
  AddCodecGroups(codecSettings.get(), filter, texts, panel);

  const Text title = Filled(texts.titlePattern, FormatName(settings.output.format.format));
  // Starts at 0, so there is no title for an options dialog unless the codec reports one.
  u8 hasOptions = 0;
  GetHasOptionsDialog(audio, hasOptions);
  if (hasOptions) panel.optionsTitle = title;
  if (IsPcm(settings.output.format)) panel.pcm = PcmSectionOf(settings, texts, title);
  return kSuccess;
}

}  // namespace

AudioStatus MakeView(Audio& audio, FourCC firstFormat, const ParameterFilter& filter,
                     const DialogTexts& texts, View& view) {
  // Replaces the whole view, so nothing of an earlier one stays. After a failure it is filled only
  // in part.
  view = {FormatList(audio.settings, firstFormat), {}, RateList(audio.settings, texts), {}};
  const AudioStatus status = ListLayoutChoices(audio, view.layouts);
  return status ? status : FillPanel(audio, filter, texts, view.panel);
}

}  // namespace stdaudio
