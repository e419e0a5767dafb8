/*
 * Works out which formats, rates, depths and layouts the output may have, and picks a replacement
 * where the present value does not fit. For rates, "available" is what the format offers within
 * the allowed list, and "applicable" is the part of it that the converter can also reach. The
 * Update functions store their lists in the settings. FitRate and ChooseLayout ask the same
 * questions into local lists and leave the settings alone, so they can try a format that is not
 * yet taken over.
 */
#include "settings/stdaudio/choice_lists.h"

#include "settings/stdaudio/format_questions.h"

namespace stdaudio {
namespace {

// Each name is fetched once and kept beside its format while sorting. Formats with equal names
// keep their order.
void SortByName(std::span<FourCC> formats) {
  using Named = std::pair<OwnedKW<KWString>, FourCC>;
  std::vector<Named> named;
  for (const FourCC format : formats) named.emplace_back(NameOfFormat(format), format);
  std::ranges::stable_sort(named, [](const Named& a, const Named& b) {
    return KWStringOrder(a.first.get(), b.first.get(), 0) < 0;
  });
  std::ranges::transform(named, formats.begin(), &Named::second);
}

AudioStatus ListRates(FourCC format, const Converter& converter, Choices<AudioRateRange>& rates) {
  RateRanges offered;
  Bytes convertible;
  if (const AudioStatus status = AskForRates(format, offered)) return status;
  if (const AudioStatus status = converter.ReadBytes('aesr', convertible)) return status;
  // Reached only after both questions were answered, so a failure leaves the former lists
  // standing. If the format offers 44100 and 48000, both are allowed and the converter reaches
  // only 48000, both are available but just 48000 is applicable.
  rates.available = Intersect(offered, rates.allowed);
  rates.applicable = Intersect(rates.available, ListOf<AudioRateRange>(convertible));
  return kSuccess;
}

// The source gets the output's channel count, so the trial is about the rate and not about mixing
// channels.
AudioStatus OpenTrialConverter(f64 inputRate, StreamFormatRecord format, Converter& converter) {
  StreamFormatRecord from{};
  if (const Status status = HostFillCanonicalFormat(&from, inputRate, format.channelsPerFrame))
    return status;
  if (converter.Open(from, format) == kSuccess) return kSuccess;
  // The wanted rate itself may be why the first attempt failed, so the second leaves it open. The
  // format is a copy; the caller's rate stays.
  format.sampleRate = 0;
  return converter.Open(from, format);
}

// The custom layout's facts are passed on only if there is such a layout. The codec's answers go
// back to the caller too, as ChooseLayout needs them for its channel checks.
AudioStatus ListLayoutsOf(const Settings& settings, FourCC format, CodecLayouts& codec,
                          Choices<u32>& layouts) {
  if (const AudioStatus status = AskForLayouts(format, codec)) return status;
  std::optional<LayoutFacts> custom;
  if (!settings.CustomLayout().empty())
    if (const AudioStatus status = AskAboutLayout(settings.CustomLayout(), custom.emplace()))
      return status;
  ListLayouts(codec, custom, settings.input.format.channelsPerFrame, layouts);
  return kSuccess;
}

// A layout for another number of channels never fits, whatever its tag. A discrete tag also passes
// without being listed itself, if the list holds kAnyDiscrete.
bool OutputLayoutFits(const Settings& settings, std::span<const u32> tags, u32 channels) {
  const Bytes& layout = settings.output.layout;
  LayoutFacts facts;
  if (AskAboutLayout(layout, facts) != kSuccess || facts.channels != channels) return false;
  const u32 tag = facts.tag.value_or(kCustomTag);
  return IsListed(settings, tags, tag, layout) || (IsDiscreteTag(tag) && Holds(tags, kAnyDiscrete));
}

}  // namespace

AudioStatus UpdateFormatList(Settings& settings) {
  const std::vector<FourCC>& allowed = settings.formats.allowed;
  std::vector<FourCC>& formats = settings.formats.available;
  if (const AudioStatus status = AskForFormats(settings.excludesVariableRate, formats))
    return status;
  // An empty allowed list means no restriction.
  if (!allowed.empty()) std::erase_if(formats, [&](FourCC id) { return !Holds(allowed, id); });
  // Linear PCM is left out of the sorting and stays in front. This counts on it being the first
  // entry whenever the list holds it.
  SortByName(std::span(formats).subspan(Holds(formats, 'lpcm') ? 1 : 0));
  return kSuccess;
}

AudioStatus UpdateRateLists(Settings& settings, const Converter& output) {
  return ListRates(settings.output.format.format, output, settings.rates);
}

// The lists are replaced even when the result is a failure.
AudioStatus UpdateDepthLists(Settings& settings) {
  ListDepths(settings.output.format, settings.depths);
  return IsPcm(settings.output.format) && settings.depths.applicable.empty() ? kUnsupportedType
                                                                             : kSuccess;
}

AudioStatus UpdateLayoutLists(Settings& settings) {
  CodecLayouts codec;
  return ListLayoutsOf(settings, settings.output.format.format, codec, settings.layouts);
}

AudioStatus FitRate(const Settings& settings, StreamFormatRecord& format) {
  Converter trial;
  Choices<AudioRateRange> rates{settings.rates.allowed, {}, {}};
  AudioStatus status = OpenTrialConverter(settings.input.format.sampleRate, format, trial);
  if (!status) status = ListRates(format.format, trial, rates);
  if (!status) format.sampleRate = NearestRate(rates.applicable, format.sampleRate);
  // Other failures count as success and leave the format's rate as it was; only lack of memory is
  // reported.
  return status == kOutOfMemory ? kOutOfMemory : kSuccess;
}

AudioStatus ChooseLayout(const Settings& settings, const StreamFormatRecord& format,
                         LayoutChoice& choice) {
  CodecLayouts codec;
  Choices<u32> layouts{settings.layouts.allowed, {}, {}};
  if (const AudioStatus status = ListLayoutsOf(settings, format.format, codec, layouts))
    return status;
  const u32 channels = format.channelsPerFrame;
  // An empty layout with the format's own channel count is the answer "keep what you have".
  choice = {{}, channels};
  if (codec.Takes(channels) && OutputLayoutFits(settings, layouts.applicable, channels))
    return kSuccess;

  // The channel count may stay only if the codec takes it and the input has at least as many. With
  // 2 input channels, an output of 6 may not keep its 6 even where the codec would take them.
  const bool mayKeep = codec.Takes(channels) && channels <= settings.input.format.channelsPerFrame;
  const std::optional<u32> tag = NearestTag(layouts.applicable, channels, mayKeep);
  if (!tag) return kBadSoundFormat;
  choice.layout = *tag == kCustomTag ? settings.CustomLayout() : LayoutOfTag(*tag);
  // The chosen layout may have another number of channels than the format, so the count is asked
  // from the layout itself.
  return AskForValue('nchm', choice.layout, choice.channels);
}

// A tag that is missing from the list can still pass: if the list holds kCustomTag, the layout is
// compared with the input's. Where the input has no layout, that succeeds only while no input has
// been chosen.
bool IsListed(const Settings& settings, std::span<const u32> tags, u32 tag, ByteView layout) {
  if (tag != kCustomTag && Holds(tags, tag)) return true;
  const Side& input = settings.input;
  if (!Holds(tags, kCustomTag)) return false;
  if (input.layout.empty()) return !input.isChosen;
  return HostLayoutsEqual(layout.data(), SizeOf(layout), input.layout.data(), SizeOf(input.layout));
}

}  // namespace stdaudio
