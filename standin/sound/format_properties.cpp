/*
 * Answers general questions about formats and layouts. FormatProperty groups the ids by the kind
 * of specifier they take and passes the bytes to the helper for that kind. A helper that cannot
 * read its specifier gives no answer, just as an unknown id does.
 */
#include "standin/sound/format_properties.h"

#include "standin/sound/channel_levels.h"
#include "standin/sound/known_formats.h"
#include "standin/sound/stream_format.h"

namespace {

using Answer = PropertyAnswer;

Answer EncodableFormats() {
  // 'lpcm' is not in the table of known formats, so it is added by hand here and tested for by
  // name in OfFormatId.
  std::vector<FourCC> ids{'lpcm'};
  for (const KnownFormat& known : kKnownFormats) ids.push_back(known.id);
  return Answer::OfList(ids);
}

// Clients name the format by its id, or by a record.
MaybeAnswer OfFormatId(FourCC id, std::span<const u8> specifier) {
  const auto record = ValueIn<StreamFormatRecord>(specifier);
  const std::optional<FourCC> format = record ? record->format : ValueIn<FourCC>(specifier);
  if (!format) return std::nullopt;
  const KnownFormat* const known = FindKnownFormat(*format);
  constexpr u32 kAnyNumber = 0xFFFFFFFF;
  switch (id) {
    case 'fnam':
      return known || format == 'lpcm' ? Answer::OfText(NameOfFormat(*format)) : MaybeAnswer();
    case 'aesr':
      return Answer::Of(known ? known->rates : AudioRateRange{});
    case 'avnc':
      // For 'lpcm' one value stands for any number of channels; other formats get the list of the
      // counts themselves.
      return format == 'lpcm' ? Answer::Of(kAnyNumber)
                              : Answer::OfList<u32>({1, kMostCodedChannels});
    default:
      // Both 'fvbr' and 'fexf' end here. A format outside the table counts as one whose packets do
      // not vary.
      return Answer::Of<u32>(known && known->PacketsVary());
  }
}

MaybeAnswer OfLayout(FourCC id, std::span<const u8> specifier) {
  const std::optional<ChannelLayout> layout = ChannelLayout::Read(specifier);
  if (!layout) return std::nullopt;
  if (id == 'nchm') return Answer::Of(layout->Channels());
  if (id == 'lonm') return Answer::OfText(layout->Name());
  const std::optional<u32> tag = layout->Tag();
  // This is 'cmpt'. Bitmap 3 is answered with the stereo tag, but a layout that needs its
  // descriptions has no answer.
  return tag ? Answer::Of(*tag) : MaybeAnswer();
}

MaybeAnswer FormatList(std::span<const u8> specifier) {
  std::optional<StreamFormatRecord> format = ValueIn<StreamFormatRecord>(specifier);
  // The format is a local copy, so what is completed here does not change the client's specifier.
  if (!format || !CompleteKnownFormat(*format)) return std::nullopt;
  return Answer::Of(FormatListItem{*format, 0});
}

MaybeAnswer MixMap(std::span<const u8> specifier) {
  const auto pair = ValueIn<LayoutPairSpecifier>(specifier);
  if (!pair || !pair->input || !pair->output) return std::nullopt;
  const auto input = ChannelLayout::At(*pair->input), output = ChannelLayout::At(*pair->output);
  // The counts are checked before the levels are made, which number inputs times outputs: a
  // discrete tag alone can claim 65535 channels.
  if (!AreUsableChannels(input.Channels()) || !AreUsableChannels(output.Channels()))
    return std::nullopt;
  const auto levels = LevelsByLabel(input, output);
  return levels ? Answer::OfList(*levels) : MaybeAnswer();
}

}  // namespace

MaybeAnswer FormatProperty(FourCC id, std::span<const u8> specifier) {
  switch (id) {
    case 'acof':
      return EncodableFormats();
    case 'fvbr':
    case 'fexf':
    case 'fnam':
    case 'aesr':
    case 'avnc':
      return OfFormatId(id, specifier);
    case 'nchm':
    case 'cmpt':
    case 'lonm':
      return OfLayout(id, specifier);
    case 'flst':
      return FormatList(specifier);
    case 'mmap':
      return MixMap(specifier);
    default:
      return std::nullopt;
  }
}
