/*
 * Turns a buffer into MLZ tokens in one greedy pass and works out how much longer a buffer must be
 * for expanding in place. At each step the finder is asked for a match before the positions it
 * covers are inserted. Positions without a match gather until a match, 128 literals or the end of
 * the source writes them out.
 */
#include "codecs/data/mlz_compressor.h"

#include <algorithm>

#include "support/byte_writer.h"

namespace mlz {

namespace {

void WriteLiterals(std::span<const u8> bytes, ByteWriter& writer) {
  if (bytes.empty()) return;
  writer.Big(static_cast<u8>(0x80 | (bytes.size() - 1)));
  writer.Bytes(bytes);
}

void WriteMatch(const Match& match, ByteWriter& writer) {
  if (match.FitsShort()) {
    // Length 5 at distance 300 gives 2 << 10 | 299, the bytes 0x09 0x2B.
    writer.Big(static_cast<u16>((match.length - kShortest) << 10 | (match.distance - 1)));
  } else {
    writer.Big(static_cast<u8>(0x40 | (match.length - kShortestLong)));
    writer.Big(static_cast<u16>(match.distance - 1));
  }
}

}  // namespace

std::optional<Compressed> Compressor::Compress(std::span<const u8> source,
                                               std::span<u8> destination) {
  if (source.empty()) return std::nullopt;
  // With the room cut to the source's size, a stream that would outgrow the source fails just like
  // one that overruns the destination.
  ByteWriter writer(destination.first(std::min(source.size(), destination.size())));
  finder_.Start(source);

  const u32 size = static_cast<u32>(source.size());
  u32 position = 0;
  u32 covered = 0;   // by tokens; the bytes from here to the position wait for a run of literals
  i64 mostLead = 0;  // of the bytes covered over the bytes written
  while (covered < size) {
    const Match match = finder_.Find(position);
    const u32 literalEnd = match.length == 0 ? position + 1 : position;
    const u32 end = literalEnd + match.length;
    // Positions inside a match go in too, so that later matches can start there.
    for (; position < end; ++position) finder_.Insert(position);
    if (match.length == 0 && end - covered < kMostLiterals && end < size) continue;

    WriteLiterals(source.subspan(covered, literalEnd - covered), writer);
    if (match.length != 0) WriteMatch(match, writer);
    if (!writer.Ok()) return std::nullopt;
    covered = end;
    mostLead = std::max(mostLead, i64{covered} - static_cast<i64>(writer.Position()));
  }
  const u32 written = static_cast<u32>(writer.Position());
  // Twenty equal bytes become 5: the lead is 15, and extra is 15 + 4 - (20 - 5) = 4.
  return Compressed{written, static_cast<u32>(mostLead + 4 - (i64{size} - written))};
}

}  // namespace mlz
