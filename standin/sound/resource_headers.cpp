/*
 * Writes the front part of a sound resource: a short command list, then a header whose kind
 * depends on format and channels. The header is built in a zeroed array first, so fields not
 * stored stay zero, and the handle is touched only after that. Finding a header is left to the
 * resource parser.
 */
#include "standin/sound/resource_headers.h"

#include <array>

#include "codecs/audio/sound_resource.h"
#include "standin/memory/heap.h"
#include "standin/sound/packet_layout.h"
#include "support/byte_writer.h"

using namespace sound_resource;

namespace {

// Where the command list ends: eight words of 2 bytes and one offset of 4. The command's offset
// points here, so the list and this number must change together.
constexpr u32 kHeaderAt = 20;

// Format 1 with one modifier, which asks for sampled sound, and one command.
void WriteCommands(ByteWriter& writer) {
  constexpr u16 kSampledSound = 5;
  for (const u16 word : std::initializer_list<u16>{1, 1, kSampledSound, 0, 0, 1, kBufferCommand, 0})
    writer.Little(word);
  writer.Little(kHeaderAt);
}

// The rate once more, as an 80-bit float.
void StoreExtendedRate(u8* to, u32 rate) {
  constexpr int kExponentOfOne = 0x3FFF;
  // The zeroed header already reads as an extended zero.
  if (rate == 0) return;
  // The rate is 16.16 fixed, so its bit 16 stands for one. 44100 has 32 bits in that form, which
  // gives an exponent of 15.
  StoreBig(to, static_cast<u16>(kExponentOfOne + std::bit_width(rate) - 17));
  // The leading one is explicit in this float and has to sit in the top bit.
  StoreBig(to + 2, u64{rate} << std::countl_zero(u64{rate}));
}

i16 CompressionIdOf(FourCC format) {
  return format == 'KOV3' ? kKova3 : format == 'KOV6' ? kKova6 : kByFormat;
}

}  // namespace

Status WriteResourceHeader(Handle resource, i16 channels, u32 sampleRate, i16 sampleSize,
                           FourCC format, i16 baseNote, u32 byteCount, i16* headerLength) {
  if (!resource || channels < 1) return kBadParameter;
  if (format == 'NONE') format = 'raw ';
  PacketFormatInfo packet{};
  const Status known = FormatLayout(format, channels, sampleSize, &packet);
  // An unknown format still gets its header, with a frame count of 0, and the caller receives the
  // status at the end.
  if (known != kSuccess && known != kSoundFormatUnknown) return known;
  const u32 frames = packet.bytesPerFrame != 0 ? byteCount / packet.bytesPerFrame : 0;
  // Only 8-bit raw sound avoids the compressed header; even 16-bit linear PCM takes it.
  const Encoding encoding = format != 'raw ' || sampleSize != 8 ? Encoding::kCompressed
                            : channels > 1                      ? Encoding::kExtended
                                                                : Encoding::kStandard;

  std::array<u8, kLongHeaderBytes> header{};
  // The standard header is mono and keeps its length in the place where the others keep their
  // channels.
  StoreLittle<u32>(&header[kChannelsAt], encoding == Encoding::kStandard ? frames : channels);
  StoreLittle(&header[kRateAt], sampleRate);
  header[kEncodingAt] = static_cast<u8>(encoding);
  header[kBaseNoteAt] = static_cast<u8>(baseNote);
  StoreLittle(&header[kFramesAt], frames);
  StoreExtendedRate(&header[kExtendedRateAt], sampleRate);
  if (encoding == Encoding::kCompressed) {
    StoreLittle(&header[kFormatAt], format);
    StoreLittle(&header[kCompressionIdAt], CompressionIdOf(format));
    StoreLittle(&header[kCompressedSampleSizeAt], sampleSize);
  } else {
    StoreLittle(&header[kExtendedSampleSizeAt], sampleSize);
  }

  const std::size_t bytes = encoding == Encoding::kStandard ? kStandardHeaderBytes : header.size();
  const auto length = static_cast<u32>(kHeaderAt + bytes);
  // The handle grows when too short but is never cut, so bytes behind the header survive.
  if (heap.Contents(resource).size() < length && !heap.ResizeHandle(resource, length))
    return heap.LastError();
  // The contents are asked for again because resizing may have moved them.
  ByteWriter writer(heap.Contents(resource));
  WriteCommands(writer);
  writer.Bytes(std::span(header).first(bytes));
  if (headerLength) *headerLength = static_cast<i16>(length);
  return known;
}

Status FindResourceHeader(Handle resource, u32* offset) {
  const std::optional<u32> found = FindHeader(heap.Contents(resource));
  if (found) *offset = *found;
  return found ? kSuccess : kBadParameter;
}
