/*
 * Reads a file strictly from front to back: taking a chunk or list cuts it off the front of a
 * span, so whatever is left in a span at the end is out of place. The headers come first and
 * create the streams, then the index leads through the chunks and hands each to its stream. The
 * counts in the headers are compared last, as they need all chunks gathered.
 */
#include "formats/avi/riff_walk_testing.h"

#include <stdexcept>

namespace riff_walk {
namespace {

using Bytes = std::span<const u8>;

void Require(bool holds, const std::string& rule) {
  if (!holds) throw std::runtime_error("AVI file: " + rule);
}

// Goes from the last byte to the first, so the bytes 2C 01 give 0x012C, which is 300. More than 4
// bytes would not fit the result.
u32 NumberAt(Bytes bytes, std::size_t offset, int size = 4) {
  Require(offset + size <= bytes.size(), "a chunk ends too early");
  u32 value = 0;
  while (size-- > 0) value = value << 8 | bytes[offset + size];
  return value;
}

std::string CodeAt(Bytes bytes, std::size_t offset) {
  Require(offset + 4 <= bytes.size(), "a chunk ends too early");
  return {bytes.begin() + offset, bytes.begin() + offset + 4};
}

Bytes TakeChunk(Bytes& rest, const std::string& code) {
  Require(CodeAt(rest, 0) == code, CodeAt(rest, 0) + " in the place of " + code);
  // In 64 bits, so that rounding up the largest odd size cannot wrap to 0. Reading the size has
  // also proved that `rest` has 8 bytes, which the subtraction below relies on.
  const u64 size = NumberAt(rest, 4), padded = size + size % 2;
  Require(padded <= rest.size() - 8, code + " leaves its list");
  const Bytes contents = rest.subspan(8, static_cast<std::size_t>(size));
  rest = rest.subspan(static_cast<std::size_t>(8 + padded));
  return contents;
}

Bytes TakeList(Bytes& rest, const std::string& code, const std::string& type) {
  const Bytes list = TakeChunk(rest, code);
  Require(CodeAt(list, 0) == type, "no list '" + type + "'");
  return list.subspan(4);
}

Stream ReadStream(Bytes list) {
  // Declarators are evaluated from left to right, so 'strh' is taken from the list before 'strf'.
  const Bytes header = TakeChunk(list, "strh"), format = TakeChunk(list, "strf");
  Require(list.empty(), "more than header and format in a stream's list");
  return {CodeAt(header, 0),
          CodeAt(header, 4),
          NumberAt(header, 20),
          NumberAt(header, 24),
          NumberAt(header, 32),
          NumberAt(header, 44),
          {format.begin(), format.end()},
          {}};
}

Avi ReadHeaders(Bytes list) {
  const Bytes main = TakeChunk(list, "avih");
  Avi avi{NumberAt(main, 0), NumberAt(main, 16), NumberAt(main, 32), NumberAt(main, 36), {}};
  while (!list.empty()) avi.streams.push_back(ReadStream(TakeList(list, "LIST", "strl")));
  Require(NumberAt(main, 24) == avi.streams.size(), "a wrong count of streams");
  return avi;
}

// Video must have a chunk for each frame that its own and the main header count. Sound is measured
// in bytes, so 100 units of 4 bytes need 400, but only for the tags 1, 6 and 7; the length of
// other formats is not compared.
void CheckLength(const Avi& avi, const Stream& stream) {
  if (stream.type == "vids")
    Require(stream.length == stream.chunks.size() && stream.length == avi.totalFrames,
            "a wrong count of frames");
  else if (const u32 tag = stream.FormatField(0, 2); tag == 1 || tag == 6 || tag == 7)
    Require(u64{stream.length} * stream.sampleSize == stream.Joined().size(),
            "a wrong length of the sound");
}

}  // namespace

u32 Stream::FormatField(std::size_t offset, int bytes) const {
  return NumberAt(format, offset, bytes);
}

std::vector<u8> Stream::Joined() const {
  std::vector<u8> joined;
  for (const Chunk& chunk : chunks)
    joined.insert(joined.end(), chunk.data.begin(), chunk.data.end());
  return joined;
}

Avi Walk(Bytes file) {
  Bytes rest = file;
  Bytes riff = TakeList(rest, "RIFF", "AVI ");
  Avi avi = ReadHeaders(TakeList(riff, "LIST", "hdrl"));
  Bytes chunks = TakeList(riff, "LIST", "movi");
  const Bytes index = TakeChunk(riff, "idx1");
  Require(rest.empty() && riff.empty(), "bytes behind the index");
  // An index whose size is no multiple of 16 cannot pass, since reading its last entry would go
  // beyond the end.
  for (std::size_t at = 0; at < index.size(); at += 16) {
    Chunk chunk{CodeAt(index, at), NumberAt(index, at + 8), NumberAt(index, at + 4), {}};
    // `chunks` begins at the next chunk not yet taken, so its distance from the start of the file
    // is the offset that the entry must hold. Entries therefore have to follow the order of the
    // file without gaps.
    Require(chunk.offset == std::size_t(chunks.data() - file.data()), "the index misses a chunk");
    const Bytes data = TakeChunk(chunks, chunk.code);
    Require(data.size() == NumberAt(index, at + 12), "the index has another size");
    chunk.data.assign(data.begin(), data.end());
    // The conversion stops at the first letter: '01wb' belongs to stream 1.
    Stream& stream = avi.streams.at(std::stoi(chunk.code));
    Require(chunk.code.ends_with("wb") == (stream.type == "auds"), "a chunk of another stream");
    stream.chunks.push_back(std::move(chunk));
  }
  Require(chunks.empty(), "chunks that the index lacks");
  for (const Stream& stream : avi.streams) CheckLength(avi, stream);
  return avi;
}

}  // namespace riff_walk
