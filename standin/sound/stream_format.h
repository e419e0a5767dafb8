#pragma once

#include <optional>

#include "host/stream_formats.h"
#include "standin/sound/chain/pcm_samples.h"

// Stream formats are how this host names sound to itself, whatever record a client named it with.

// What this host converts; files and stored settings can claim anything.
constexpr u32 kMostChannels = 256;
constexpr f64 kLowestRate = 1, kHighestRate = 4'000'000;

constexpr u32 kCanonicalFlags =
    StreamFormatRecord::kFloat | StreamFormatRecord::kPacked | StreamFormatRecord::kNonInterleaved;

// Whether each of several channels has a buffer of its own.
bool IsPlanar(const StreamFormatRecord& format);
inline u32 BufferCountOf(const StreamFormatRecord& format) {
  return IsPlanar(format) ? format.channelsPerFrame : 1;
}
bool IsCanonical(const StreamFormatRecord& format);
inline bool IsUsableRate(f64 rate) { return rate >= kLowestRate && rate <= kHighestRate; }
inline bool AreUsableChannels(u32 channels) { return channels >= 1 && channels <= kMostChannels; }

StreamFormatRecord PcmFormat(f64 rate, u32 channels, u32 bits, u32 flags);
StreamFormatRecord CanonicalFormat(f64 rate, u32 channels);
// Works out the packet fields of linear PCM, and leaves other formats alone.
void FillOutPcm(StreamFormatRecord& format);
// Nothing for what is no linear PCM, or of a kind that this host does not read.
std::optional<SampleForm> FormOf(const StreamFormatRecord& format);

// The older records name linear PCM by a code and a sample size. Plain codes leave the size open;
// wide ones ('in24', 'fl32') fix it, and leave the byte order to their settings.
bool IsPlainPcmCode(FourCC code);
bool IsWidePcmCode(FourCC code);
// The format of a code; that of a codec has no packet fields yet.
StreamFormatRecord FormatOfCode(FourCC code, f64 rate, u32 channels, u32 sampleSize);
// The code of linear PCM; 0 when there is none.
FourCC PcmCodeOf(const StreamFormatRecord& format);

// Their rates are unsigned 16.16; 0 stands for one that does not fit.
inline f64 RateOfFixed(u32 rate) { return rate / 65536.0; }
u32 FixedOfRate(f64 rate);
