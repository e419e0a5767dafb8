/*
 * Reads the format record of Microsoft ADPCM and decodes its blocks to 8-bit or 16-bit samples.
 * Each block starts afresh from its own header, so no state passes between blocks. The decoder
 * relies on what ReadMsAdpcmFormat has checked: one or two channels, at least two frames, and
 * blocks long enough for their codes.
 */
#include "codecs/audio/ms_adpcm.h"

#include <algorithm>

#include "support/byte_reader.h"

namespace audio {
namespace {

// How a code changes the size of the next error step, in 1/256.
constexpr std::array<i32, 16> kAdaptation{230, 230, 230, 230, 307, 409, 512, 614,
                                          768, 614, 512, 409, 307, 230, 230, 230};

// One channel's header in a block: a predictor index (u8), then the step and two samples (i16).
constexpr u32 kHeaderBytes = 7;

struct Channel {
  MsAdpcmFormat::Predictor weights;
  i32 step, last, beforeLast;
};

[[gnu::always_inline]] inline i32 DecodeSample(Channel& channel, u32 code) {
  // Makes the four bits signed: 7 stays 7, 8 becomes -8 and 15 becomes -1. The step is used here
  // before the code adapts it.
  const i32 error = (static_cast<i32>(code ^ 8) - 8) * channel.step;
  // The new step wraps to 16 bits before the lower limit applies: 20000 with code 8 gives 60000,
  // which wraps to -5536 and ends as 16.
  channel.step = std::max<i32>(static_cast<i16>(kAdaptation[code] * channel.step >> 8), 16);
  // Everything that doesn't wait for the last sample first. In 64 bits, since the weights come from
  // the file and both products may be as large as 2^30.
  const i64 known = i64{channel.beforeLast * channel.weights.beforeLast} + error * 256;
  const i64 sample = (known + channel.last * channel.weights.last) >> 8;
  channel.beforeLast = channel.last;
  channel.last = static_cast<i32>(std::clamp<i64>(sample, -32768, 32767));
  return channel.last;
}

// Codes take turns by channel, the high half of a byte first.
template <class Sample, u32 channelCount>
void DecodeBlock(const MsAdpcmFormat& format, const u8* block, u8* pcm) {
  Channel channels[channelCount];
  u32 samples = format.frames * channelCount;
  for (u32 c = 0; c < channelCount; ++c) {
    // The index comes from the file and must be checked before it picks a predictor. If only the
    // second channel's is unknown, the silence also covers the samples already stored for the
    // first, as pcm has not moved yet.
    if (block[c] >= format.predictorCount) {
      for (; samples > 0; --samples, pcm += sizeof(Sample)) StoreSample<Sample>(pcm, 0);
      return;
    }
    // Fields are grouped by kind, not by channel: the second stereo channel has its step at byte
    // 4, its last sample at 8 and the one before at 12.
    const u8* const header = block + channelCount + 2 * c;
    channels[c] = {format.predictors[block[c]], LoadLittle<i16>(header),
                   LoadLittle<i16>(header + 2 * channelCount),
                   LoadLittle<i16>(header + 4 * channelCount)};
    // The older sample is stored behind the newer one but is heard first.
    StoreSample<Sample>(pcm + c * sizeof(Sample), channels[c].beforeLast);
    StoreSample<Sample>(pcm + (channelCount + c) * sizeof(Sample), channels[c].last);
  }
  pcm += 2 * channelCount * sizeof(Sample);
  const u8* codes = block + kHeaderBytes * channelCount;
  for (samples -= 2 * channelCount; samples >= 2; samples -= 2, ++codes) {
    // In mono both halves of the byte go to the one channel, in order.
    StoreSample<Sample>(pcm, DecodeSample(channels[0], *codes >> 4));
    StoreSample<Sample>(pcm + sizeof(Sample),
                        DecodeSample(channels[channelCount - 1], *codes & 15));
    pcm += 2 * sizeof(Sample);
  }
  // Only a mono block with an odd number of frames gets here; the low half of its last byte is not
  // used.
  if (samples == 1) StoreSample<Sample>(pcm, DecodeSample(channels[0], *codes >> 4));
}

}  // namespace

Status ReadMsAdpcmFormat(std::span<const u8> record, MsAdpcmFormat& format) {
  ByteReader reader(record);
  reader.Skip(2);
  const u32 channels = reader.Little<u16>();
  reader.Skip(8);
  const u32 blockBytes = reader.Little<u16>();
  reader.Skip(4);
  const u32 frames = reader.Little<u16>();
  const u32 predictorCount = reader.Little<u16>();
  if (!reader.Ok()) return kBadAtom;

  if (channels < 1 || channels > 2 || frames < 2) return kBadSoundFormat;
  // The codes are rounded up to whole bytes: 500 mono frames need 7 + 498 / 2 = 256. That frames
  // is at least 2 was checked first, or the unsigned subtraction would wrap. Longer blocks pass,
  // as padding.
  if (blockBytes < kHeaderBytes * channels + ((frames - 2) * channels + 1) / 2)
    return kBadSoundFormat;
  MsAdpcmFormat read{{channels, blockBytes, frames}, predictorCount, {}};
  if (predictorCount > read.predictors.size()) return kBadSoundFormat;
  for (u32 i = 0; i < predictorCount; ++i) {
    read.predictors[i].last = reader.Little<i16>();
    read.predictors[i].beforeLast = reader.Little<i16>();
  }
  if (!reader.Ok()) return kBadAtom;
  // Assigned only once everything has been read, so a refused record leaves the caller's format as
  // it was.
  format = read;
  return kSuccess;
}

void DecodeMsAdpcm(const MsAdpcmFormat& format, std::span<const u8> blocks, u32 bitsPerSample,
                   std::span<u8> pcm) {
  DecodeBlocks(format, blocks, bitsPerSample, pcm,
               [&](auto sample, auto channelCount, const u8* block, u8* to) {
                 DecodeBlock<decltype(sample), channelCount>(format, block, to);
               });
}

}  // namespace audio
