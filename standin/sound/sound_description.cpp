/*
 * Translates between stream formats and sound description records of versions 0 to 2, and carries
 * the extensions along. Read splits bytes into a record and its extensions, and Bytes joins them
 * again. SetFormat picks a version, completes the format and builds a new record; GetFormat goes
 * the other way. Both consult the 'wave' extension, so settings have to be in place before either
 * is called. Whatever reads the record needs a successful Read or SetFormat first, while
 * extensions can be set on an empty description.
 */
#include "standin/sound/sound_description.h"

#include "standin/sound/known_formats.h"
#include "standin/sound/property_answer.h"
#include "standin/sound/stream_format.h"
#include "standin/sound/wave_settings.h"
#include "support/atoms.h"
#include "support/numbers.h"

namespace {

constexpr i16 kFixedPackets = -1;     // a compression id
constexpr std::size_t kLayoutAt = 4;  // in its extension, behind zeros

// Versions 0 and 1 keep the rate in 16.16 fixed point, so 96000 Hz does not fit and needs version
// 2, as do three channels or PCM that has no code of its own. A rate of 0 passes because its fixed
// form is rightly 0. Of the rest, PCM up to 16 bits takes version 0; 24-bit PCM and coded sound
// take version 1.
i16 LowestVersionFor(const StreamFormatRecord& format) {
  const bool fitsOlderFields = format.channelsPerFrame <= 2 &&
                               (format.sampleRate == 0 || FixedOfRate(format.sampleRate) != 0);
  if (!fitsOlderFields || IsPlanar(format) || (IsPcm(format) && PcmCodeOf(format) == 0)) return 2;
  return IsPcm(format) && format.bitsPerChannel <= 16 ? 0 : 1;
}

SoundFormatDesc BaseOf(const StreamFormatRecord& format, i16 version) {
  SoundFormatDesc base{};
  base.format = format.format == 'aac ' ? 'mp4a' : format.format;
  base.version = version;
  base.channels = Saturate<i16>(format.channelsPerFrame);
  base.sampleRate = FixedOfRate(format.sampleRate);
  if (IsPcm(format)) {
    // The older records have no format flags, so the code itself must tell the kind of sample,
    // such as 'sowt' for 16-bit little endian.
    if (version < 2) base.format = PcmCodeOf(format);
    base.sampleSize = Saturate<i16>(format.bitsPerChannel);
  } else {
    base.sampleSize = format.format == 'KOV3' || format.format == 'KOV6' ? 8 : 16;
    // 'vdva' counts as varying even when the format states a packet size.
    const bool varies = format.bytesPerPacket == 0 || format.format == 'vdva';
    base.compressionId = varies ? kPacketsVary : kFixedPackets;
  }
  return base;
}

template <class Record>
std::vector<u8> BytesOf(const Record& record) {
  const std::span<const u8> bytes = GivenBytes(&record, sizeof record);
  return {bytes.begin(), bytes.end()};
}

std::vector<u8> RecordOf(const StreamFormatRecord& format, i16 version) {
  const SoundFormatDesc base = BaseOf(format, version);
  if (version == 0) return BytesOf(base);
  // Stereo 'ima4' with 64 frames in 68 bytes gives 64, 34 per channel, 68 and 2. The max keeps a
  // format without channels from dividing by 0.
  if (version == 1)
    return BytesOf(SoundFormatDesc1{base, format.framesPerPacket,
                                    format.bytesPerPacket / std::max(format.channelsPerFrame, 1u),
                                    format.bytesPerPacket, base.sampleSize / 8u});
  return BytesOf(SoundFormatDesc2{base, format.sampleRate, format.channelsPerFrame,
                                  format.bitsPerChannel, format.formatFlags, format.bytesPerPacket,
                                  format.framesPerPacket});
}

}  // namespace

std::size_t SoundRecordSize(i16 version) {
  if (version == 2) return sizeof(SoundFormatDesc2);
  return version == 1 ? sizeof(SoundFormatDesc1) : sizeof(SoundFormatDesc);
}

std::optional<SoundDescription> SoundDescription::Read(std::span<const u8> bytes) {
  const auto base = ValueIn<SoundFormatDesc>(bytes);
  if (!base || base->version < 0 || base->version > 2) return std::nullopt;
  const std::size_t recordSize = SoundRecordSize(base->version);
  if (bytes.size() < recordSize) return std::nullopt;
  // The stated size is believed only between the record's own length and the bytes at hand, so 0
  // still yields the record and a size too large stops at the end. The check above keeps the
  // clamp's bounds in order.
  bytes = bytes.first(std::clamp<std::size_t>(base->size, recordSize, bytes.size()));

  SoundDescription description;
  description.record_.assign(bytes.begin(),
                             bytes.begin() + static_cast<std::ptrdiff_t>(recordSize));
  AtomWalker walker(bytes.subspan(recordSize));
  while (const auto atom = walker.Next())
    description.extensions_.push_back({atom->type, {atom->data.begin(), atom->data.end()}});
  return description;
}

std::vector<u8> SoundDescription::Bytes() const {
  AtomBuilder builder;
  builder.Append(record_);
  for (const Entry& extension : extensions_) builder.Add(extension.type, extension.data);
  std::vector<u8> bytes = builder.Bytes();
  // The record opens with the size of the whole description, which is not known until the
  // extensions are added.
  StoreLittle(bytes.data(), static_cast<u32>(bytes.size()));
  return bytes;
}

StreamFormatRecord SoundDescription::StatedFormat() const {
  const SoundFormatDesc base = *ValueIn<SoundFormatDesc>(record_);
  // The record has exactly the length of its version, so this larger type fits version 2 alone.
  if (const auto record = ValueIn<SoundFormatDesc2>(record_)) {
    StreamFormatRecord format =
        FormatOfCode(base.format, record->sampleRate, record->channels, record->bitsPerChannel);
    if (!IsPcm(format)) SetPackets(format, {record->framesPerPacket, record->bytesPerPacket});
    // For PCM under another code, such as 'sowt', the code decides and the flags in the record are
    // passed over.
    if (base.format == 'lpcm' || !IsPcm(format)) {
      format.formatFlags = record->formatFlags;
      format.bitsPerChannel = record->bitsPerChannel;
    }
    return format;
  }
  StreamFormatRecord format =
      FormatOfCode(base.format, RateOfFixed(base.sampleRate), static_cast<u16>(base.channels),
                   static_cast<u16>(base.sampleSize));
  if (IsPcm(format)) {
    // The code alone gives the default byte order; the settings can change it to little endian but
    // not back.
    if (ByteOrderIn(Settings()) == std::endian::little)
      format.formatFlags &= ~StreamFormatRecord::kBigEndian;
  } else if (const auto record = ValueIn<SoundFormatDesc1>(record_)) {
    SetPackets(format, {record->samplesPerPacket, record->bytesPerFrame});
  }
  return format;
}

Status SoundDescription::GetFormat(StreamFormatRecord& format) const {
  format = StatedFormat();
  const bool mayVary = ValueIn<SoundFormatDesc>(record_)->compressionId == kPacketsVary;
  // Linear PCM is completed in any case. A coded format is taken as stated if it has its frames
  // per packet and either a packet size or an id that says packets vary.
  const bool isComplete =
      !IsPcm(format) && format.framesPerPacket != 0 && (format.bytesPerPacket != 0 || mayVary);
  return isComplete ? kSuccess : CompleteFormat(format, Settings());
}

Status SoundDescription::SetFormat(StreamFormatRecord format, i16 lowestVersion,
                                   i16 highestVersion) {
  const i16 version = std::max(LowestVersionFor(format), lowestVersion);
  // Checked before anything is written, so a refusal leaves the description as it was. Three
  // channels need version 2 and fail when the highest is 1.
  if (version > highestVersion) return kBadParameter;
  if (IsPcm(format) || format.framesPerPacket == 0) {
    if (const Status status = CompleteFormat(format, Settings())) return status;
  }
  record_ = RecordOf(format, version);

  const std::optional<SampleForm> form = FormOf(format);
  // Reads back what the new record says. 'fl32' does not show its byte order, so a little-endian
  // format gets settings that name it, and old settings for the other order are replaced. Single
  // bytes have no order.
  if (form && form->bytes > 1 && FormOf(StatedFormat())->order != form->order)
    SetExtension('wave', ByteOrderSettings(PcmCodeOf(format), form->order));
  return kSuccess;
}

const std::vector<u8>* SoundDescription::Extension(FourCC type) const {
  const auto found = std::ranges::find(extensions_, type, &Entry::type);
  return found == extensions_.end() ? nullptr : &found->data;
}

void SoundDescription::SetExtension(FourCC type, std::span<const u8> data) {
  // Keeps one entry per type, with the new one last. The data must not lie in the entry being
  // replaced, which is gone before the copy is made.
  RemoveExtension(type);
  extensions_.push_back({type, {data.begin(), data.end()}});
}

void SoundDescription::RemoveExtension(FourCC type) {
  std::erase_if(extensions_, [&](const Entry& entry) { return entry.type == type; });
}

void SoundDescription::Extend() {
  SoundFormatDesc1 record{*ValueIn<SoundFormatDesc>(record_), 0, 0, 0, 0};
  // Later versions already have packet fields. The zeros put in here make GetFormat complete a
  // coded format.
  if (record.base.version != 0) return;
  record.base.version = 1;
  record_ = BytesOf(record);
}

std::span<const u8> SoundDescription::Settings() const {
  const std::vector<u8>* const settings = Extension('wave');
  return settings ? *settings : std::span<const u8>();
}

std::span<const u8> SoundDescription::Cookie() const {
  return IsPcm(StatedFormat()) ? std::span<const u8>() : Settings();
}

std::optional<ChannelLayout> SoundDescription::Layout() const {
  const std::vector<u8>* const data = Extension('chan');
  // Without this check the subspan below could start beyond the end of the data.
  if (!data || data->size() < kLayoutAt) return std::nullopt;
  return ChannelLayout::Read(std::span(*data).subspan(kLayoutAt), std::endian::big);
}

void SoundDescription::SetLayout(const ChannelLayout& layout) {
  std::vector<u8> data = layout.Bytes(std::endian::big);
  data.insert(data.begin(), kLayoutAt, 0);
  SetExtension('chan', data);
}
