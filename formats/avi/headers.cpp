/*
 * Builds the start of an AVI file in memory, up to the code 'movi' behind which the chunks follow.
 * Chunks and lists take their contents as a lambda, so a size is filled in once its contents are
 * written. The sizes of 'RIFF' and of the 'movi' list also need the caller's counts, as their data
 * lie outside this buffer. The file writer asks once for the length and again for the real
 * numbers, so no count may change the length.
 */
#include "formats/avi/headers.h"

#include <algorithm>

#include "formats/avi/codec_codes.h"
#include "support/byte_writer.h"
#include "support/numbers.h"

namespace avi {
namespace {

// The size is reserved first and filled after the contents ran, without the padding: 19 bytes are
// counted as 19 and followed by one zero byte. Testing the position is enough because chunks begin
// at even offsets.
template <class Contents>
void WriteChunk(ByteWriter& out, FourCC code, const Contents& contents) {
  out.Big(code);
  ByteWriter size(out.Reserve(sizeof(u32)));
  const std::size_t begin = out.Position();
  contents();
  size.Little(static_cast<u32>(out.Position() - begin));
  out.Fill(out.Position() % 2, 0);
}

template <class Contents>
void WriteList(ByteWriter& out, FourCC type, const Contents& contents) {
  WriteChunk(out, 'LIST', [&] {
    out.Big(type);
    contents();
  });
}

void WriteWords(ByteWriter& out, std::initializer_list<u32> words) {
  for (const u32 word : words) out.Little(word);
}

// Without video a frame is a millisecond of sound.
VideoStream FramesOf(const SoundStream& sound) {
  return {.frameMicroseconds = 1000,
          .frames = Saturate<u32>(MultiplyDivide(sound.frames, 1000, sound.sampleRate))};
}

void WriteMainHeader(ByteWriter& out, Streams streams) {
  constexpr u32 kHasIndex = 0x10;
  const VideoStream video = streams.video ? *streams.video : FramesOf(*streams.sound);
  const u32 count = streams.video && streams.sound ? 2 : 1;
  WriteChunk(out, 'avih', [&] {
    WriteWords(out, {video.frameMicroseconds, 0, 0, kHasIndex, video.frames, 0, count, 0});
    WriteWords(out, {static_cast<u32>(video.width), static_cast<u32>(video.height), 0, 0, 0, 0});
  });
}

// A stream has `length` units, rate / scale of them a second.
struct StreamHeader {
  FourCC type, handler;
  u32 scale, rate, length, quality, unitBytes;
};

void WriteStreamHeader(ByteWriter& out, const StreamHeader& header) {
  WriteChunk(out, 'strh', [&] {
    out.Big(header.type);
    out.Big(header.handler);
    WriteWords(out, {0, 0, 0, header.scale, header.rate, 0, header.length, 0, header.quality,
                     header.unitBytes, 0, 0});
  });
}

std::vector<pixels::Colour> PaletteOf(const VideoStream& video) {
  constexpr i16 kGray8 = 40;
  std::vector<pixels::Colour> palette = video.colours;
  // Missing entries are added and extra ones dropped, so that the count follows from the depth: 16
  // for 4 bits, none above 8.
  palette.resize(video.BitCount() <= 8 ? 1u << video.BitCount() : 0);
  // The host's grays begin with white, those of this codec's data with black.
  if (video.codec == 'cvid' && video.depth == kGray8) std::ranges::reverse(palette);
  return palette;
}

void WriteBitmapFormat(ByteWriter& out, const VideoStream& video, const VideoCodes& codes) {
  constexpr u32 kHeaderBytes = 40;
  constexpr u16 kPlanes = 1;
  const std::vector<pixels::Colour> palette = PaletteOf(video);
  out.Little(kHeaderBytes);
  // A codec with one frame size overrides the stream's own: 'dvcp' is always announced as 720 by
  // 576.
  out.Little<i32>(codes.width ? codes.width : video.width);
  out.Little<i32>(codes.height ? codes.height : video.height);
  out.Little(kPlanes);
  out.Little(video.BitCount());
  WriteWords(out, {codes.compression, 0, 0, 0, static_cast<u32>(palette.size()), 0});
  for (const pixels::Colour& colour : palette)
    out.Little<u32>(colour.red << 16 | colour.green << 8 | colour.blue);
}

void WriteVideoList(ByteWriter& out, const VideoStream& video) {
  constexpr u32 kDefaultQuality = 0xFFFFFFFF;
  const VideoCodes codes = CodesOf(video.codec);
  WriteList(out, 'strl', [&] {
    // Rate over scale gives the frames a second: 1,000,000 / 40,000 is 25.
    WriteStreamHeader(out, {'vids', codes.handler, video.frameMicroseconds, 1'000'000, video.frames,
                            kDefaultQuality, 0});
    WriteChunk(out, 'strf', [&] { WriteBitmapFormat(out, video, codes); });
  });
}

void WriteSoundList(ByteWriter& out, const SoundStream& sound) {
  constexpr u32 kBestQuality = 10000;
  WriteList(out, 'strl', [&] {
    // The unit is a block: with 505 frames in each, 22050 / 505 gives about 43.7 blocks a second,
    // and the length counts whole blocks.
    WriteStreamHeader(
        out, {'auds', 0, sound.blockFrames, sound.sampleRate,
              Saturate<u32>(sound.frames / sound.blockFrames), kBestQuality, sound.blockBytes});
    WriteChunk(out, 'strf', [&] { out.Bytes(sound.format); });
  });
}

}  // namespace

std::vector<u8> Headers(Streams streams, u32 dataBytes, u32 indexBytes) {
  constexpr std::size_t kRoomWithPalette = 2048;
  // With both streams and 256 colours, which take 1024 bytes, the fixed parts stay below 1400.
  // Only the sound format has no fixed length, so it is added.
  std::vector<u8> bytes(kRoomWithPalette + (streams.sound ? streams.sound->format.size() : 0));
  ByteWriter out(bytes);
  out.Big<FourCC>('RIFF');
  ByteWriter riffSize(out.Reserve(sizeof(u32)));
  out.Big<FourCC>('AVI ');
  WriteList(out, 'hdrl', [&] {
    WriteMainHeader(out, streams);
    if (streams.video) WriteVideoList(out, *streams.video);
    if (streams.sound) WriteSoundList(out, *streams.sound);
  });
  out.Big<FourCC>('LIST');
  out.Little<u32>(sizeof(FourCC) + dataBytes);
  out.Big<FourCC>('movi');
  // Leaves out the first 8 bytes, 'RIFF' and the size itself. The header of the index is already
  // in `indexBytes`.
  riffSize.Little(static_cast<u32>(out.Position() - kChunkHeaderBytes + dataBytes + indexBytes));
  bytes.resize(out.Position());
  return bytes;
}

}  // namespace avi
