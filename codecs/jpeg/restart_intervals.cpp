#include "codecs/jpeg/restart_intervals.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <vector>

#include "codecs/jpeg/byte_stuffing.h"
#include "support/bit_writer.h"

namespace jpeg {

namespace {

class BitReader {
 public:
  explicit BitReader(std::span<const u8> bytes) : bytes_(bytes) { Refill(); }

  // The next 32 bits; those past the end are 0.
  u32 Peek() const { return static_cast<u32>(window_ >> 32); }

  void Skip(unsigned count) {  // 32 at most
    window_ <<= count;
    filled_ -= count;
    Refill();
  }

  std::size_t Position() const { return next_ * 8 - filled_; }
  bool Overrun() const { return Position() > bytes_.size() * 8; }

 private:
  void Refill() {
    if (next_ + 8 <= bytes_.size()) {
      // The bits below filled_ are right too; the next refill brings them once more.
      window_ |= LoadBig<u64>(&bytes_[next_]) >> filled_;
      next_ += (63 - filled_) / 8;
      filled_ |= 56;
      return;
    }
    for (; filled_ <= 56; filled_ += 8, ++next_)
      if (next_ < bytes_.size()) window_ |= u64{bytes_[next_]} << (56 - filled_);
  }

  std::span<const u8> bytes_;
  std::size_t next_ = 0;  // first byte that filled_ does not count
  u64 window_ = 0;        // the next bits, from the top
  unsigned filled_ = 0;   // 56 to 64 between calls
};

// The codes of one Huffman table (ISO/IEC 10918-1, Annex C).
class HuffmanCodes {
 public:
  struct Decoded {
    u8 length = 0;  // of the code in bits, 0 = no such code
    u8 symbol = 0;
  };

  // Takes a table as its segment holds it: class and id, 16 counts, the symbols. False when there
  // is none, or when it counts more codes than fit their lengths.
  bool Build(std::span<const u8> table) {
    if (table.empty()) return false;
    counts_ = table.first(17);
    symbols_ = table.subspan(17);
    u32 code = 0, index = 0;
    for (unsigned length = 1; length <= 16; ++length) {
      code <<= 1;
      indexLessCode_[length] = index - code;
      if (code + counts_[length] > 1u << length) return false;
      for (const u8 symbol : symbols_.subspan(index, counts_[length])) {
        if (length <= kShort)
          std::fill_n(&short_[code << (kShort - length)], 1 << (kShort - length),
                      Decoded{static_cast<u8>(length), symbol});
        ++code;
      }
      index += counts_[length];
      end_[length] = code << (16 - length);
    }
    return true;
  }

  // The code at the top of the window.
  Decoded Decode(u32 window) const {
    const Decoded found = short_[window >> (32 - kShort)];
    if (found.length != 0) return found;
    const u32 next = window >> 16;
    for (unsigned length = kShort + 1; length <= 16; ++length)
      if (next < end_[length])
        return {static_cast<u8>(length),
                symbols_[indexLessCode_[length] + (next >> (16 - length))]};
    return {};
  }

  // False when the table has no code for the symbol.
  bool Put(u8 symbol, BitWriter& writer) const {
    u32 index = 0;
    for (unsigned length = 1; length <= 16; ++length)
      for (int i = 0; i < counts_[length]; ++i, ++index)
        if (symbols_[index] == symbol) {
          writer.Put(index - indexLessCode_[length], length);
          return true;
        }
    return false;
  }

 private:
  static constexpr unsigned kShort = 10;

  std::span<const u8> counts_, symbols_;
  std::array<Decoded, 1 << kShort> short_{};  // by the next kShort bits; longer codes are not in it
  std::array<u32, 17> end_{};                 // by length: behind its last code, in 16 bits
  std::array<u32, 17> indexLessCode_{};       // by length: index of a code's symbol, less the code
};

struct Component {
  HuffmanCodes dc, ac;
  int blocksPerMcu = 1;
  i64 lastDc = 0;
};

struct Scan {
  std::array<Component, 3> components;
  int componentCount = 0;
  u64 mcuCount = 0;
};

// The components of both headers stand in the same order.
bool ReadScan(const MotionJpegField& field, Scan& scan) {
  scan.componentCount = field.frameHeader[kFrameComponentCount];
  u32 mcuWidth = 8, mcuHeight = 8;
  for (int i = 0; i < scan.componentCount; ++i) {
    Component& component = scan.components[i];
    const u8 tables = field.scanHeader[kScanComponentCount + 2 + 2 * i];
    if (!component.dc.Build(field.huffmanTables.Find(tables >> 4)) ||
        !component.ac.Build(field.huffmanTables.Find(0x10 | (tables & 15))))
      return false;
    // A single component has one block in its MCU, whatever its sampling says.
    if (scan.componentCount == 1) break;
    const u8 sampling = field.frameHeader[kFrameComponentCount + 2 + 3 * i];
    const u32 across = sampling >> 4, down = sampling & 15;
    component.blocksPerMcu = across * down;
    mcuWidth = std::max(mcuWidth, 8 * across);
    mcuHeight = std::max(mcuHeight, 8 * down);
  }
  const u32 height = LoadBig<u16>(&field.frameHeader[3]);
  const u32 width = LoadBig<u16>(&field.frameHeader[5]);
  scan.mcuCount = u64{(width + mcuWidth - 1) / mcuWidth} * ((height + mcuHeight - 1) / mcuHeight);
  return scan.mcuCount != 0;
}

// Difference and category as in ISO/IEC 10918-1, F.1.2.1.
i64 ReadDifference(BitReader& reader, unsigned category) {
  if (category == 0) return 0;
  const i64 bits = reader.Peek() >> (32 - category);
  reader.Skip(category);
  return bits >> (category - 1) != 0 ? bits : bits - (i64{1} << category) + 1;
}

bool PutDifference(const HuffmanCodes& codes, i64 difference, BitWriter& writer) {
  const unsigned category = std::bit_width(static_cast<u64>(std::abs(difference)));
  if (category > 15 || !codes.Put(category, writer)) return false;
  writer.Put(static_cast<u32>(difference < 0 ? difference - 1 : difference), category);
  return true;
}

bool SkipAcValues(const HuffmanCodes& codes, BitReader& reader) {
  for (int k = 1; k < 64;) {
    const HuffmanCodes::Decoded code = codes.Decode(reader.Peek());
    if (code.length == 0) return false;
    const int zeros = code.symbol >> 4, bits = code.symbol & 15;
    reader.Skip(code.length + bits);
    if (bits == 0 && zeros != 15) break;
    k += zeros + 1;
  }
  return true;
}

void CopyBits(BitReader& from, std::size_t end, BitWriter& to) {
  while (from.Position() < end) {
    const unsigned count = std::min<std::size_t>(end - from.Position(), 32);
    to.Put(from.Peek() >> (32 - count), count);
    from.Skip(count);
  }
}

bool JoinInterval(std::span<const u8> data, u64 mcuCount, Scan& scan, BitWriter& writer) {
  BitReader reader(data), copied(data);
  for (u64 mcu = 0; mcu < mcuCount; ++mcu) {
    for (Component& component : std::span(scan.components).first(scan.componentCount))
      for (int block = 0; block < component.blocksPerMcu; ++block) {
        const std::size_t start = reader.Position();
        const HuffmanCodes::Decoded category = component.dc.Decode(reader.Peek());
        if (category.length == 0 || category.symbol > 15) return false;
        reader.Skip(category.length);
        const i64 difference = ReadDifference(reader, category.symbol);
        if (mcu == 0 && block == 0) {
          CopyBits(copied, start, writer);
          if (!PutDifference(component.dc, difference - component.lastDc, writer)) return false;
          copied = reader;
          component.lastDc = 0;
        }
        component.lastDc += difference;
        if (!SkipAcValues(component.ac, reader)) return false;
      }
    if (reader.Overrun()) return false;
  }
  CopyBits(copied, reader.Position(), writer);
  return true;
}

}  // namespace

bool JoinRestartIntervals(const MotionJpegField& field, ByteWriter& writer) {
  const auto scan = std::make_unique<Scan>();
  if (!ReadScan(field, *scan)) return false;
  std::vector<u8> interval(field.data.size());
  BitWriter bits(writer.Rest());
  std::span<const u8> data = field.data;
  for (u64 left = scan->mcuCount; left > 0;) {
    const u64 mcus = std::min<u64>(left, field.restartInterval);
    left -= mcus;
    const UnstuffedRun run = UnstuffJpegData(data, interval);
    data = data.subspan(run.read);
    if (left > 0 && (run.marker & 0xF8) != 0xD0) return false;
    if (!JoinInterval(std::span(interval).first(run.written), mcus, *scan, bits)) return false;
  }
  bits.Put(0x7F, -bits.BitPosition() % 8);  // the last byte ends in one-bits
  writer.Reserve(bits.Written().size());
  return bits.Ok();
}

}  // namespace jpeg
