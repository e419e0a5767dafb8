#include "formats/flic/flic_rows.h"

#include <emmintrin.h>

#include <bit>
#include <utility>

namespace flic {
namespace {

using Bytes = std::span<const u8>;

constexpr std::size_t kMostUnits = 127;  // of a packet: bytes, or words of two pixels

enum Wanted : bool { kUnlike, kAlike };

// Where the first unit lies that is the same in both, or is not; the length of b without one. a is
// at least as long. All coding here is a row of such searches.
template <std::size_t Unit, Wanted Kind>
std::size_t Find(Bytes a, Bytes b) {
  constexpr std::size_t kStep = sizeof(__m128i);
  std::size_t at = 0;
  for (; at + kStep <= b.size(); at += kStep) {
    const __m128i x = _mm_loadu_si128(reinterpret_cast<const __m128i*>(&a[at]));
    const __m128i y = _mm_loadu_si128(reinterpret_cast<const __m128i*>(&b[at]));
    const int alike = _mm_movemask_epi8(Unit == 1 ? _mm_cmpeq_epi8(x, y) : _mm_cmpeq_epi16(x, y));
    if (const unsigned found = Kind == kAlike ? alike : alike ^ 0xFFFF)
      return at + std::countr_zero(found);
  }
  while (at < b.size() && (std::memcmp(&a[at], &b[at], Unit) == 0) != Kind) at += Unit;
  return at;
}

// Cuts units into packets: two or more equal ones are a run, all others are literal.
template <std::size_t Unit, class OnLiteral, class OnRun>
void SplitIntoPackets(Bytes rest, OnLiteral literal, OnRun run) {
  while (!rest.empty()) {
    // With one unit more than a packet holds, which tells whether the last one begins a run.
    const Bytes ahead = rest.first(std::min(rest.size(), (kMostUnits + 1) * Unit));
    const Bytes shifted = ahead.subspan(Unit);
    std::size_t length = Find<Unit, kAlike>(ahead, shifted);
    if (length == shifted.size()) length = std::min(ahead.size(), kMostUnits * Unit);
    if (length > 0) {
      literal(rest.first(length));
    } else {
      length = std::min(Find<Unit, kUnlike>(ahead, shifted) + Unit, kMostUnits * Unit);
      run(rest.first(Unit), length / Unit);
    }
    rest = rest.subspan(length);
  }
}

// A count that is known only behind what it counts.
template <std::integral Count>
class LeadingCount {
 public:
  explicit LeadingCount(ByteWriter& out) : place_(out.Reserve(sizeof(Count))) {}
  ~LeadingCount() { ByteWriter(place_).Little(count_); }

  void operator++() { ++count_; }

 private:
  const std::span<u8> place_;
  Count count_ = 0;
};

void WriteRunRow(Bytes row, ByteWriter& out) {
  LeadingCount<u8> packets(out);
  const auto packet = [&](std::size_t count, Bytes data) {
    out.Little(static_cast<u8>(count));
    out.Bytes(data);
    ++packets;
  };
  SplitIntoPackets<1>(
      row, [&](Bytes bytes) { packet(-bytes.size(), bytes); },
      [&](Bytes byte, std::size_t count) { packet(count, byte); });
}

// Both hold whole words, of which the first `skip` bytes are known to be the same.
void WriteDeltaPackets(Bytes row, Bytes before, std::size_t skip, ByteWriter& out) {
  constexpr std::size_t kLongestSkip = 254;
  LeadingCount<u16> packets(out);
  const auto packet = [&](std::size_t skipped, std::size_t count, Bytes data) {
    out.Little(static_cast<u8>(skipped));
    out.Little(static_cast<u8>(count));
    out.Bytes(data);
    ++packets;
  };
  for (std::size_t at = skip; at < row.size();) {
    // A way that is too long for one packet is bridged by writing unchanged words again.
    for (; skip > kLongestSkip; skip -= kLongestSkip + 2)
      packet(kLongestSkip, 1, row.subspan(at - skip + kLongestSkip, 2));
    const Bytes changed = row.subspan(at, Find<2, kAlike>(row.subspan(at), before.subspan(at)));
    SplitIntoPackets<2>(
        changed, [&](Bytes words) { packet(std::exchange(skip, 0), words.size() / 2, words); },
        [&](Bytes word, std::size_t count) { packet(std::exchange(skip, 0), -count, word); });
    at += changed.size();
    skip = Find<2, kUnlike>(row.subspan(at), before.subspan(at));
    at += skip;
  }
}

// The two highest bits of the word must stay set.
void WriteRowSkips(std::size_t rows, ByteWriter& out) {
  constexpr std::size_t kMostRows = 0x4000;
  for (; rows > 0; rows -= std::min(rows, kMostRows))
    out.Little(static_cast<u16>(-std::min(rows, kMostRows)));
}

}  // namespace

bool IsAllZero(const Picture& picture) {
  for (std::size_t y = 0; y < picture.height; ++y) {
    const Bytes row = picture.Row(y);
    if (row[0] != 0 || !std::ranges::equal(row.first(row.size() - 1), row.subspan(1))) return false;
  }
  return true;
}

void WriteByteRuns(const Picture& picture, ByteWriter& out) {
  for (std::size_t y = 0; y < picture.height && out.Ok(); ++y) WriteRunRow(picture.Row(y), out);
}

bool WriteWordDelta(const Picture& picture, const Picture& previous, ByteWriter& out) {
  constexpr u16 kLastPixel = 0x8000;
  const std::size_t inWords = picture.width / 2 * 2;
  LeadingCount<u16> rows(out);
  std::size_t skipped = 0;
  for (std::size_t y = 0; y < picture.height; ++y) {
    const Bytes row = picture.Row(y), before = previous.Row(y);
    const std::size_t same = Find<2, kUnlike>(row, before.first(inWords));
    const bool lastDiffers = inWords < row.size() && row.back() != before.back();
    if (same == inWords && !lastDiffers) {
      ++skipped;
      continue;
    }
    WriteRowSkips(std::exchange(skipped, 0), out);
    if (lastDiffers) out.Little<u16>(kLastPixel | row.back());
    WriteDeltaPackets(row.first(inWords), before.first(inWords), same, out);
    ++rows;
  }
  return skipped < picture.height;
}

}  // namespace flic
