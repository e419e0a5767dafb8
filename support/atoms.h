#pragma once

#include <optional>
#include <span>
#include <vector>

#include "support/byte_reader.h"

// An atom is a big-endian u32 size (its own 8-byte header included), a u32 type, then the data;
// atoms lie back to back. Sound settings, image extensions and many file formats are built so.
struct AtomView {
  FourCC type;
  std::span<const u8> data;
};

// Walks the atoms in a stretch of bytes. It always ends: at the end of the bytes, at a size that is
// below 8 or does not fit (Damaged() then answers true), or where fewer than 8 bytes remain.
class AtomWalker {
 public:
  explicit AtomWalker(std::span<const u8> bytes) : reader_(bytes) {}

  std::optional<AtomView> Next() {
    if (damaged_ || reader_.Remaining() < 8) return std::nullopt;
    const u32 size = reader_.Big<u32>();
    const FourCC type = reader_.Big<u32>();
    if (size < 8 || size - 8 > reader_.Remaining()) {
      damaged_ = true;
      short_ = size < 8;
      return std::nullopt;
    }
    return AtomView{type, reader_.Take(size - 8)};
  }

  // The next one of that type.
  std::optional<AtomView> Next(FourCC type) {
    std::optional<AtomView> atom = Next();
    while (atom && atom->type != type) atom = Next();
    return atom;
  }

  bool Damaged() const { return damaged_; }
  bool EndedShort() const { return short_; }  // at a size below 8, which some writers end with

 private:
  ByteReader reader_;
  bool damaged_ = false;
  bool short_ = false;
};

// Builds atoms back to back; Open and Close nest.
class AtomBuilder {
 public:
  void Open(FourCC type) {
    open_.push_back(bytes_.size());
    Append(0u);
    Append(type);
  }

  void Close() {
    StoreBig(&bytes_[open_.back()], static_cast<u32>(bytes_.size() - open_.back()));
    open_.pop_back();
  }

  void Add(FourCC type, std::span<const u8> data) {
    Open(type);
    Append(data);
    Close();
  }

  template <std::integral T>
  void Append(T value) {
    const std::size_t at = bytes_.size();
    bytes_.resize(at + sizeof value);
    StoreBig(&bytes_[at], value);
  }

  void Append(std::span<const u8> data) { bytes_.insert(bytes_.end(), data.begin(), data.end()); }

  const std::vector<u8>& Bytes() const& { return bytes_; }
  std::vector<u8> Bytes() && { return std::move(bytes_); }

 private:
  std::vector<u8> bytes_;
  std::vector<std::size_t> open_;
};
