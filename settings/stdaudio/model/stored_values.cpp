/*
 * Turns the flat bytes of saved settings into StoredValues. There are two forms: one with the
 * whole format in an 'osbd' record, and an older one that spreads it over short records.
 * ReadStoredValues splits the bytes, checks the size of each record, picks the form, lets
 * ReadOwnValues or ReadOlderValues fill the values and then checks the result as a whole. After an
 * error past the size checks the values may be partly filled.
 */
#include "settings/stdaudio/model/stored_values.h"

#include <cmath>

#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/model/layouts.h"

namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;
using Records = std::span<const settings::RecordView>;

// How the older form names linear PCM. Where the code fixes no depth, 'ssss' has it.
struct PcmCode {
  FourCC code;
  u32 flags, bits;
};
constexpr u32 kLittleInteger = kSigned | kPacked, kBigInteger = kLittleInteger | kBigEndian,
              kBigFloat = kFloat | kPacked | kBigEndian;
constexpr PcmCode kPcmCodes[] = {{0, kBigInteger, 0},         {'NONE', kBigInteger, 0},
                                 {'raw ', kBigInteger, 0},    {'twos', kBigInteger, 0},
                                 {'sowt', kLittleInteger, 0}, {'in24', kBigInteger, 24},
                                 {'in32', kBigInteger, 32},   {'23ni', kLittleInteger, 32},
                                 {'fl32', kBigFloat, 32},     {'fl64', kBigFloat, 64}};

// Of two records of a type, the later holds.
std::optional<ByteView> Find(Records records, FourCC type) {
  for (auto record = records.rbegin(); record != records.rend(); ++record)
    if (record->type == type) return record->data;
  return std::nullopt;
}

// Does not check the size itself. ReadStoredValues has by then refused records shorter than
// StoredSizeOf, so a type read here needs an entry there that is no smaller than T.
template <class T>
std::optional<T> FindValue(Records records, FourCC type) {
  const std::optional<ByteView> data = Find(records, type);
  return data ? std::optional(ValueOf<T>(*data)) : std::nullopt;
}

// The upper 16 bits are whole hertz and the lower 16 the fraction: 2890137600 gives 44100.
f64 RateOfFixed(u32 rate) { return rate / 65536.0; }

Status ReadOlderFormat(Records records, std::span<const FourCC> formats,
                       StreamFormatRecord& format) {
  const auto code = FindValue<FourCC>(records, 'ssct');
  if (!code) return kAtomMissing;
  const PcmCode* const pcm = std::ranges::find(kPcmCodes, *code, &PcmCode::code);
  // For a code that is not in the table pcm points past its end, so it may be followed only where
  // isPcm holds.
  const bool isPcm = pcm != std::end(kPcmCodes);
  format.format = isPcm ? 'lpcm' : *code == 'mp4a' ? 'aac ' : *code;
  if (!Holds(formats, format.format)) return kBadSoundFormat;

  const auto depth = FindValue<u16>(records, 'ssss'), channels = FindValue<u16>(records, 'sscc');
  const auto rate = FindValue<u32>(records, 'ssrt');
  // A depth is demanded only for codes that fix none: 'twos' fails without 'ssss', 'in24' does
  // not.
  if (!channels || !rate || (isPcm && pcm->bits == 0 && !depth)) return kAtomMissing;
  format.channelsPerFrame = *channels;
  format.sampleRate = RateOfFixed(*rate);
  if (isPcm) {
    // At 8 bits 'raw ' is unsigned; at 16 it keeps the signed big-endian flags of the table.
    format.bitsPerChannel = pcm->bits ? pcm->bits : *depth;
    format.formatFlags =
        *code == 'raw ' && format.bitsPerChannel == 8 ? pcm->flags & ~kSigned : pcm->flags;
  }
  return kSuccess;
}

Status ReadOlderValues(Records records, std::span<const FourCC> formats, StoredValues& values) {
  Side& output = values.output;
  if (const Status status = ReadOlderFormat(records, formats, output.format)) return status;
  output.layout = MonoOrStereoLayout(output.format.channelsPerFrame);
  // A stored 0 counts as no rate. Passed on, it would make IsRate refuse the whole set of values.
  if (const u32 rate = FindValue<u32>(records, 'ssir').value_or(0))
    values.inputRate = RateOfFixed(rate);
  const CookieParts parts = PartsOfCookie(Find(records, 'cdec').value_or(ByteView()));
  output.cookie = CopyOf(parts.payload);
  values.converterQuality = parts.converterQuality;
  return kSuccess;
}

Status ReadOwnValues(Records records, StoredValues& values) {
  const auto format = FindValue<StreamFormatRecord>(records, 'osbd');
  if (!format) return kAtomMissing;
  values.output = {*format, CopyOf(Find(records, 'kuki').value_or(ByteView())),
                   CopyOf(Find(records, 'clay').value_or(ByteView()))};
  values.inputRate = FindValue<f64>(records, 'aisr');
  if (const auto list = Find(records, 'cdst')) values.codecSettings = CopyOf(*list);
  return kSuccess;
}

// 'qlty' goes before 'srcq'. All bits set means none, also when a record says so. Other numbers
// are rounded to a step, so that a stored 50 becomes 64.
std::optional<u32> QualityIn(Records records) {
  constexpr u32 kNone = 0xFFFFFFFF;
  const u32 quality =
      FindValue<u32>(records, 'qlty').value_or(FindValue<u32>(records, 'srcq').value_or(kNone));
  return quality == kNone ? std::nullopt : std::optional(QualityStep(quality));
}

bool IsRate(f64 rate) { return std::isfinite(rate) && rate > 0; }

bool HasSoundChannels(const Side& side) {
  const u32 channels = side.format.channelsPerFrame;
  if (channels == 0 || channels != ChannelsOfTag(channels)) return false;
  const auto descriptions = DescriptionsIn(side.layout);
  // A layout may describe fewer channels than the format has, but not more: 2 descriptions pass
  // for 6 channels, 6 for 2 do not.
  return side.layout.empty() || (descriptions && descriptions->size() <= channels);
}

}  // namespace

// These are lower limits: longer records pass, and so do unknown types of any size.
u32 StoredSizeOf(FourCC type) {
  switch (type) {
    case 'osbd':
      return sizeof(StreamFormatRecord);
    case 'aisr':
      return sizeof(f64);
    case 'qlty':
    case 'srcq':
    case 'ssct':
    case 'ssrt':
    case 'ssir':
      return sizeof(u32);
    case 'sscc':
    case 'ssss':
      return sizeof(u16);
    case 'reco':
      return sizeof(u8);
    default:
      return 0;
  }
}

Status ReadStoredValues(ByteView flat, std::span<const FourCC> formats, StoredValues& values) {
  const settings::RecordChain chain = settings::ReadRecords(flat);
  if (!chain.whole) return kBadParameter;
  bool hasOlderValues = false;
  for (const auto& [type, data] : chain.records) {
    if (data.size() < StoredSizeOf(type)) return kBadParameter;
    hasOlderValues |= Holds(kOlderTypes, type);
  }

  const Records records = chain.records;
  values = {};
  // One 'osbd' record is enough to make older records beside it irrelevant. With neither kind
  // present, ReadOwnValues reports the missing atom.
  values.isOlderForm = hasOlderValues && !Find(records, 'osbd');
  if (const Status status = values.isOlderForm ? ReadOlderValues(records, formats, values)
                                               : ReadOwnValues(records, values))
    return status;
  values.quality = QualityIn(records);

  Side& output = values.output;
  // Where 'reco' is set, the stored rate is replaced unseen by 0. Otherwise a rate of 0 is
  // refused, so the older form cannot follow the input.
  if (!values.isOlderForm && FindValue<u8>(records, 'reco').value_or(0))
    output.format.sampleRate = 0;
  else if (!IsRate(output.format.sampleRate))
    return kBadParameter;
  if (!HasSoundChannels(output) || !IsRate(values.inputRate.value_or(1))) return kBadParameter;

  // A cookie that cannot be matched to the format is dropped and the rest still loads. The
  // converter's quality came out of the same record, so it goes too.
  if (!output.cookie.empty() && !ReconcileCookie(output.cookie, output.format)) {
    output.cookie.clear();
    values.converterQuality.reset();
  }
  return kSuccess;
}

}  // namespace stdaudio
