/*
 * Builds the little-endian format record of a sound stream, together with the block sizes by which
 * its chunks are cut. Most formats follow from four values alone; for ADPCM the block layout is
 * read from the record of the compressor. Both ways end in FormatRecord.
 */
#include "formats/avi/sound_formats.h"

#include "codecs/audio/wave_chain.h"
#include "formats/avi/codec_codes.h"
#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace avi {
namespace {

std::vector<u8> FormatRecord(const SoundStream& stream, u16 tag, u16 channels, u16 bits,
                             std::span<const u8> extra) {
  constexpr std::size_t kFixedBytes = 18;
  std::vector<u8> record(kFixedBytes + extra.size());
  ByteWriter writer(record);
  writer.Little(tag);
  writer.Little(channels);
  writer.Little(stream.sampleRate);
  // Bytes per second: 22050 Hz in blocks of 1024 bytes for 1012 frames give 22311. The product is
  // taken in 64 bits so that it cannot overflow before the division.
  writer.Little(static_cast<u32>(u64{stream.sampleRate} * stream.blockBytes / stream.blockFrames));
  writer.Little(static_cast<u16>(stream.blockBytes));
  writer.Little(bits);
  writer.Little(static_cast<u16>(extra.size()));
  writer.Bytes(extra);
  return record;
}

}  // namespace

SoundStream DescribeSound(FourCC format, u16 channels, u16 sampleSize, u32 sampleRate) {
  // These two store one byte for each sample: stereo has blocks of 2 bytes, even for a sampleSize
  // of 16.
  const u16 bits = format == 'alaw' || format == 'ulaw' ? 8 : sampleSize;
  SoundStream stream{.sampleRate = sampleRate, .blockBytes = u32{bits} * channels / 8};
  stream.format = FormatRecord(stream, WaveTagOf(format), channels, bits, {});
  return stream;
}

Status DescribeAdpcm(FourCC format, std::span<const u8> waveChain, u16 channels, u32 sampleRate,
                     SoundStream& stream) {
  std::span<const u8> record;
  const auto keepRecord = [&](const AtomView& atom) {
    if (atom.type == format) record = atom.data;
    return kSuccess;
  };
  if (const Status status =
          audio::ReadWaveChain(waveChain, format, audio::ShortAtom::kEndsChain, keepRecord))
    return status;

  constexpr std::size_t kBlockSizeAt = 12;
  ByteReader reader(record);
  reader.Seek(kBlockSizeAt);
  const u16 blockBytes = reader.Little<u16>(), bits = reader.Little<u16>();
  const std::span<const u8> extra = reader.Take(reader.Little<u16>());
  const u16 blockFrames = ByteReader(extra).Little<u16>();
  // Zero sizes are refused because both become divisors later.
  if (!reader.Ok() || blockBytes == 0 || blockFrames == 0) return kBadSoundFormat;

  stream = {.sampleRate = sampleRate, .blockBytes = blockBytes, .blockFrames = blockFrames};
  // The tag is the low half of the type: 0x6D730011 gives 0x0011.
  stream.format = FormatRecord(stream, static_cast<u16>(format), channels, bits, extra);
  return kSuccess;
}

}  // namespace avi
