#include "standin/sound/stream_format.h"

#include <cmath>

namespace {

using enum StreamFormatRecord::FormatFlag;

struct WideCode {
  FourCC code;
  u32 bits, kind;
};
constexpr WideCode kWideCodes[] = {
    {'in24', 24, kSigned}, {'in32', 32, kSigned}, {'fl32', 32, kFloat}, {'fl64', 64, kFloat}};

const WideCode* FindWideCode(FourCC code) {
  const auto found = std::ranges::find(kWideCodes, code, &WideCode::code);
  return found == std::end(kWideCodes) ? nullptr : found;
}

u32 FlagsOfPlainCode(FourCC code, u32 sampleSize) {
  if (sampleSize == 8) return code == 'twos' || code == 'sowt' ? kSigned | kPacked : kPacked;
  return code == 'sowt' ? kSigned | kPacked : kSigned | kPacked | kBigEndian;
}

}  // namespace

bool IsPlanar(const StreamFormatRecord& format) {
  return IsPcm(format) && format.formatFlags & kNonInterleaved && format.channelsPerFrame > 1;
}

bool IsCanonical(const StreamFormatRecord& format) {
  const u32 optional = format.channelsPerFrame == 1 ? u32{kNonInterleaved} : 0;
  return IsPcm(format) && (format.formatFlags | optional) == kCanonicalFlags &&
         format.bitsPerChannel == 32 && format.bytesPerFrame == 4 && format.bytesPerPacket == 4 &&
         format.framesPerPacket == 1;
}

StreamFormatRecord PcmFormat(f64 rate, u32 channels, u32 bits, u32 flags) {
  StreamFormatRecord format{rate, 'lpcm', flags, 0, 0, 0, channels, bits, 0};
  FillOutPcm(format);
  return format;
}

StreamFormatRecord CanonicalFormat(f64 rate, u32 channels) {
  return PcmFormat(rate, channels, 32, kCanonicalFlags);
}

void FillOutPcm(StreamFormatRecord& format) {
  if (!IsPcm(format)) return;
  const u32 channels = format.formatFlags & kNonInterleaved ? 1 : format.channelsPerFrame;
  format.bytesPerPacket = format.bytesPerFrame = (format.bitsPerChannel + 7) / 8 * channels;
  format.framesPerPacket = 1;
}

std::optional<SampleForm> FormOf(const StreamFormatRecord& format) {
  const u32 bits = format.bitsPerChannel, flags = format.formatFlags;
  StreamFormatRecord packed = format;
  FillOutPcm(packed);
  const bool hasGaps = !(flags & kPacked) && format.bytesPerFrame > packed.bytesPerFrame;
  const bool sizeFits =
      flags & kFloat ? bits == 32 || bits == 64 : bits % 8 == 0 && bits >= 8 && bits <= 32;
  if (!IsPcm(format) || hasGaps || !sizeFits) return std::nullopt;
  const SampleKind kind = flags & kFloat    ? SampleKind::kFloat
                          : flags & kSigned ? SampleKind::kSigned
                                            : SampleKind::kUnsigned;
  return SampleForm{kind, bits / 8, flags & kBigEndian ? std::endian::big : std::endian::little};
}

bool IsPlainPcmCode(FourCC code) {
  return code == 'raw ' || code == 'NONE' || code == 0 || code == 'twos' || code == 'sowt';
}

bool IsWidePcmCode(FourCC code) { return FindWideCode(code) != nullptr; }

StreamFormatRecord FormatOfCode(FourCC code, f64 rate, u32 channels, u32 sampleSize) {
  if (IsPlainPcmCode(code))
    return PcmFormat(rate, channels, sampleSize, FlagsOfPlainCode(code, sampleSize));
  if (const WideCode* wide = FindWideCode(code))
    return PcmFormat(rate, channels, wide->bits, wide->kind | kBigEndian | kPacked);
  return {rate, code == 'mp4a' ? 'aac ' : code, 0, 0, 0, 0, channels, 0, 0};
}

FourCC PcmCodeOf(const StreamFormatRecord& format) {
  const std::optional<SampleForm> form = FormOf(format);
  if (!form) return 0;
  if (form->kind == SampleKind::kUnsigned) return form->bytes == 1 ? 'raw ' : 0;
  if (form->bytes <= 2)
    return form->bytes == 1 || form->order == std::endian::big ? 'twos' : 'sowt';
  const u32 kind = form->kind == SampleKind::kFloat ? kFloat : kSigned;
  for (const WideCode& wide : kWideCodes)
    if (wide.bits == format.bitsPerChannel && wide.kind == kind) return wide.code;
  return 0;
}

u32 FixedOfRate(f64 rate) {
  const f64 fixed = std::round(rate * 65536);
  return fixed >= 0 && fixed <= UINT32_MAX ? static_cast<u32>(fixed) : 0;
}
