/*
 * Puts questions about formats, rates, layouts and names to the host's audio format service and
 * turns the answers into the program's own types. Lists go through AskForList, which asks for the
 * size and then for the data. Where the service gives no useful answer, most questions fall back
 * on a default, so callers must not take success as proof that the codec answered.
 */
#include "settings/stdaudio/format_questions.h"

#include "host/components.h"

namespace stdaudio {
namespace {

template <class T>
AudioStatus AskForList(FourCC id, ByteView about, std::vector<T>& list) {
  u32 size = 0;
  AudioStatus status = HostAudioFormatPropertySize(id, SizeOf(about), AddressOf(about), &size);
  Bytes bytes(status ? 0 : size);
  if (!bytes.empty())
    status = HostAudioFormatReadProperty(id, SizeOf(about), AddressOf(about), &size, bytes.data());
  // The data may be shorter than the size first told: if 12 bytes were announced and 8 came, only
  // 8 are kept. After a failure the list is empty.
  bytes.resize(status ? 0 : std::min(size, SizeOf(bytes)));
  list = ListOf<T>(bytes);
  return status;
}

StreamFormatRecord FormatNamed(FourCC id) { return {0, id, 0, 0, 0, 0, 0, 0, 0}; }

// This format is held back only while the encoder described here is installed.
bool IsWithheld(FourCC format) {
  constexpr ComponentSpec kOwnLayer2Encoder{'aenc', '.mp2', 'brnl', 0, 0};
  return format == '.mp2' && HostComponentNextMatch(0, &kOwnLayer2Encoder);
}

}  // namespace

AudioStatus AskForFormats(bool excludeVariableRate, std::vector<FourCC>& formats) {
  std::vector<FourCC> encodable;
  if (const AudioStatus status = AskForList('acof', {}, encodable)) return status;
  // Linear PCM comes first whatever the service lists, and is skipped in the loop so that it does
  // not appear twice.
  formats = {'lpcm'};
  for (const FourCC format : encodable) {
    if (format == 'lpcm' || IsWithheld(format)) continue;
    // Stays 0 when variable rates are not to be excluded, so the format is then kept without a
    // question.
    u32 varies = 0;
    if (excludeVariableRate)
      if (const AudioStatus status = AskForValue('fvbr', BytesOfValue(format), varies))
        return status;
    if (!varies) formats.push_back(format);
  }
  return kSuccess;
}

AudioStatus AskForRates(FourCC format, RateRanges& ranges) {
  constexpr AudioStatus kEncoderNotThreadSafe = -2098;
  constexpr AudioRateRange kOfOlderCodecs{1.5, 65535}, kAny{0, 1e19};
  const AudioStatus status = AskForList('aesr', BytesOfValue(format), ranges);
  // The one failure that is passed on. Others leave the list empty and get the default range
  // below.
  if (status == kEncoderNotThreadSafe) return status;
  if (ranges.empty()) ranges = {kOfOlderCodecs};
  // A single range from 0 to 0 stands for no limit, and is widened so that comparisons with it
  // work.
  if (ranges.size() == 1 && ranges[0].minimum == 0 && ranges[0].maximum == 0) ranges = {kAny};
  return kSuccess;
}

AudioStatus AskForLayouts(FourCC format, CodecLayouts& layouts) {
  constexpr u32 kAnyCount = 0xFFFFFFFF;
  const StreamFormatRecord about = FormatNamed(format);
  u32 size = 0;
  if (HostAudioFormatPropertySize('aecl', sizeof about, &about, &size) == kSuccess && size > 0) {
    layouts = {{}, true, {}};
    return AskForList('aecl', BytesOfValue(about), layouts.tags);
  }
  std::vector<u32> counts;
  // The status is not needed: a failure gives an empty list, which means mono and stereo below.
  AskForList('avnc', BytesOfValue(about), counts);
  if (counts.empty())
    layouts = {{ChannelLayoutRecord::kMono, ChannelLayoutRecord::kStereo}, false, {1, 2}};
  else
    layouts =
        CodecLayouts::OfCounts(counts == std::vector{kAnyCount} ? std::vector<u32>() : counts);
  return kSuccess;
}

AudioStatus AskAboutLayout(ByteView layout, LayoutFacts& facts) {
  if (!DescriptionsIn(layout)) return kBadParameter;
  u32 tag = 0;
  // A layout without a matching tag is no failure; only the count of channels decides the result.
  facts.tag = AskForValue('cmpt', layout, tag) == kSuccess ? std::optional(tag) : std::nullopt;
  return AskForValue('nchm', layout, facts.channels);
}

OwnedKW<KWString> NameOfFormat(FourCC format) {
  KWString name = nullptr;
  const AudioStatus status = AskForValue('fnam', BytesOfValue(FormatNamed(format)), name);
  if (status == kOutOfMemory) throw std::bad_alloc();
  if (status != kSuccess || !name) {
    // On a little-endian machine 'aac ' lies in memory as " caa"; swapping puts the letters in
    // reading order for the string.
    const u32 letters = SwapBytes(format);
    name = KWStringFromBytes(nullptr, &letters, sizeof letters, kKWEncodingLatin1, 0);
  }
  if (!name) throw std::bad_alloc();
  return OwnedKW<KWString>(name);
}

void TakeListedFormat(Listed which, Side& side) {
  constexpr u32 kUnknownLayouts = 0xFFFF0000;  // and all tags above
  const FormatListSpecifier about{side.format, AddressOf(side.cookie), SizeOf(side.cookie)};
  std::vector<FormatListItem> list;
  AskForList('flst', BytesOfValue(about), list);
  // Without an answer the side keeps both its format and its layout.
  if (list.empty()) return;
  const FormatListItem item = which == Listed::kFirst ? list.front() : list.back();
  side.format = item.format;
  // A tag of 0 or one such as 0xFFFF0002 names no usable layout, so the present layout stays while
  // the format is still taken.
  if (item.layoutTag != 0 && item.layoutTag < kUnknownLayouts)
    side.layout = LayoutOfTag(item.layoutTag);
}

}  // namespace stdaudio
