/*
 * Converts between the 128 bytes at the start of a FLIC file and a FileHeader. Reading takes both
 * kinds, FLI and FLC, while writing lays out the fields as an FLC has them.
 */
#include "formats/flic/flic_file.h"

#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace flic {
namespace {

constexpr std::size_t kSpeedAt = 16, kFrameOffsetsAt = 80;

}  // namespace

std::optional<FileHeader> ReadFileHeader(const FileHeaderBytes& bytes) {
  ByteReader reader(bytes);
  // The braces make the reads run in the order written, which is the order of the bytes.
  FileHeader header{.fileSize = reader.Little<u32>(),
                    .magic = static_cast<FileHeader::Magic>(reader.Little<u16>()),
                    .frames = reader.Little<u16>(),
                    .width = reader.Little<u16>(),
                    .height = reader.Little<u16>()};
  reader.Seek(kSpeedAt);
  if (header.magic == FileHeader::kFli) {
    // An FLI has 16 bits of speed and no frame offsets, which stay 0.
    header.speed = reader.Little<u16>();
    return header;
  }
  if (header.magic != FileHeader::kFlc) return std::nullopt;
  header.speed = reader.Little<u32>();
  reader.Seek(kFrameOffsetsAt);
  header.firstFrame = reader.Little<u32>();
  header.secondFrame = reader.Little<u32>();
  return header;
}

FileHeaderBytes BytesOf(const FileHeader& header) {
  constexpr u16 kDepth = 8, kFinishedFile = 3;
  FileHeaderBytes bytes{};
  ByteWriter writer(bytes);
  // The size and six fields take 4 + 6 x 2 = 16 bytes, which puts the speed at kSpeedAt.
  writer.Little(header.fileSize);
  for (const u16 field :
       {u16{header.magic}, header.frames, header.width, header.height, kDepth, kFinishedFile})
    writer.Little(field);
  writer.Little(header.speed);
  writer.Fill(kFrameOffsetsAt - writer.Position(), 0);
  writer.Little(header.firstFrame);
  writer.Little(header.secondFrame);
  return bytes;
}

}  // namespace flic
