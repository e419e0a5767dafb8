/*
 * Applies new formats to the settings and holds small rules about formats that other code shares.
 * A format passes through TakeFormat, which decides whether the side's cookie and layout outlive
 * it; an output then goes on to TakeOutput, which replaces the old side and updates what is
 * remembered about it. Nothing here refuses a format.
 */
#include "settings/stdaudio/model/settings.h"

#include "settings/stdaudio/model/cookies.h"

namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;

void TakeFormat(Side& side, const StreamFormatRecord& before, const StreamFormatRecord& format) {
  if (!SameStream(before, format) || !CookieFits(side.cookie, format)) side.cookie.clear();
  if (before.channelsPerFrame != format.channelsPerFrame) side.layout.clear();
  side.format = format;
}

bool IsLossless(const StreamFormatRecord& format) {
  return format.format == 'alac' || format.format == 'flac';
}

}  // namespace

void Settings::TakeInputFormat(const StreamFormatRecord& format) {
  TakeFormat(input, input.format, format);
}

void Settings::TakeOutputFormat(const StreamFormatRecord& format) {
  // Works on a copy, because TakeOutput still needs the old output for lastPcmOutput and isChosen.
  Side side = output;
  // A rate of 0 is compared with the rate as it was asked for. If the output already followed the
  // input, 0 meets 0 and the cookie can stay; against the actual 44100 it would be dropped.
  TakeFormat(side, format.sampleRate == 0 ? WantedOutput() : output.format, format);
  TakeOutput(std::move(side));
}

void Settings::TakeOutput(Side side) {
  if (IsPcm(output.format)) lastPcmOutput = output.format;
  // Once chosen, an output stays chosen, whatever the new side says.
  side.isChosen |= output.isChosen;
  output = std::move(side);
  followsInputRate = output.format.sampleRate == 0;
}

StreamFormatRecord Settings::WantedOutput() const {
  StreamFormatRecord format = output.format;
  if (followsInputRate) format.sampleRate = 0;
  return format;
}

const Bytes& Settings::CustomLayout() const {
  return input.layout.empty() && !input.isChosen ? output.layout : input.layout;
}

bool SameButForRate(const StreamFormatRecord& a, const StreamFormatRecord& b) {
  return a.format == b.format && a.formatFlags == b.formatFlags &&
         a.bytesPerPacket == b.bytesPerPacket && a.framesPerPacket == b.framesPerPacket &&
         a.bytesPerFrame == b.bytesPerFrame && a.channelsPerFrame == b.channelsPerFrame &&
         a.bitsPerChannel == b.bitsPerChannel;
}

bool SameFormat(const StreamFormatRecord& a, const StreamFormatRecord& b) {
  return SameButForRate(a, b) && a.sampleRate == b.sampleRate;
}

bool SameStream(const StreamFormatRecord& a, const StreamFormatRecord& b) {
  return a.format == b.format && a.channelsPerFrame == b.channelsPerFrame &&
         a.sampleRate == b.sampleRate;
}

void Prescribe(PcmFlags flags, StreamFormatRecord& pcm) {
  u32& bits = pcm.bitsPerChannel;
  // Only samples of 8 bits may be prescribed as unsigned; at other depths a prescribed kSigned is
  // ignored.
  const u32 mask = bits == 8 ? flags.mask : flags.mask & ~kSigned;
  pcm.formatFlags = (pcm.formatFlags & ~mask) | (flags.values & mask);
  if (!(mask & kFloat)) return;
  if (flags.values & kFloat) {
    pcm.formatFlags &= ~kSigned;
    // Floats exist here in 32 and 64 bits: 24 becomes 32, and 64 stays.
    bits = bits > 32 ? 64 : 32;
  } else {
    if (bits != 8) pcm.formatFlags |= kSigned;
    bits = std::min(bits, 32u);
  }
}

void NoteSourceDepth(const StreamFormatRecord& source, StreamFormatRecord& output) {
  enum : u32 { kFrom16Bits = 1, kFrom20Bits, kFrom24Bits };
  if (!IsLossless(output)) return;
  // A compressed source with 0 bits counts as one of 16.
  const u32 bits = source.bitsPerChannel;
  if (IsLossless(source))
    output.formatFlags = source.formatFlags;
  else
    output.formatFlags = bits <= 16 ? kFrom16Bits : bits <= 20 ? kFrom20Bits : kFrom24Bits;
}

u32 QualityStep(u32 quality) {
  constexpr struct { u32 below, step; } kSteps[] = {{16, 0}, {48, 32}, {80, 64}, {111, 96}};
  constexpr u32 kBest = 127;
  // The first limit above the number wins: 50 is not below 48 but below 80, so it gives 64. From
  // 111 on it is 127.
  for (const auto [below, step] : kSteps)
    if (quality < below) return step;
  return kBest;
}

}  // namespace stdaudio
