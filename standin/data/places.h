#pragma once

#include <memory>
#include <span>
#include <vector>

#include "support/status.h"

enum class PlaceAccess { kRead, kWrite };

// Where bytes lie: a file, a handle, a client's pointer, or the host's own memory. Data handlers
// and media reach their bytes through these alone.
class DataPlace {
 public:
  explicit DataPlace(PlaceAccess access) : access_(access) {}
  virtual ~DataPlace();
  DataPlace(const DataPlace&) = delete;
  DataPlace& operator=(const DataPlace&) = delete;

  bool Writable() const { return access_ == PlaceAccess::kWrite; }

  // Tells early what the first transfer would: the others open the place when they need it.
  // Opening for writing makes a missing file.
  virtual Status Open(PlaceAccess) { return kSuccess; }
  virtual Status Size(u64& size) = 0;
  // Fills all of `bytes`, or answers kEndOfData.
  virtual Status Read(u64 offset, std::span<u8> bytes) = 0;
  // A gap behind the end becomes zeros.
  virtual Status Write(u64, std::span<const u8>) { return kCannotOpenFile; }
  // Some disks take every write, and tell only here that there was no room. The next transfer opens
  // the place again.
  virtual Status Close() { return kSuccess; }
  // Whether both stand for the same bytes.
  virtual bool IsSame(const DataPlace& other) const { return this == &other; }

  bool Holds(u64 offset, u64 count);
  // Writes from the beginning on, and closes.
  Status WriteWhole(std::span<const u8> bytes);

 private:
  friend u64 NumberOfPlace(const std::shared_ptr<DataPlace>& place);

  PlaceAccess access_;
  u64 number_ = 0;
};

using SharedPlace = std::shared_ptr<DataPlace>;

// What a stored movie calls a place by, in this process: above 0, and never given out twice.
u64 NumberOfPlace(const SharedPlace& place);
SharedPlace PlaceOfNumber(u64 number);  // null when it is gone

// Movies say where their samples lie, so that no client empties or deletes what one still reads.
void NoteSamplesIn(const DataPlace& place);  // for as long as the place lives
// Also through another place that stands for the same bytes.
bool HoldsSamples(const DataPlace& place);

// A place whose bytes lie in one stretch of memory.
class PlaceInMemory : public DataPlace {
 public:
  using DataPlace::DataPlace;

  Status Size(u64& size) final;
  Status Read(u64 offset, std::span<u8> bytes) final;

 private:
  virtual std::span<const u8> Contents() = 0;
};

// Memory of the host's own, which grows.
class OwnMemoryPlace final : public PlaceInMemory {
 public:
  OwnMemoryPlace() : PlaceInMemory(PlaceAccess::kWrite) {}

  Status Write(u64 offset, std::span<const u8> bytes) override;

 private:
  std::span<const u8> Contents() override { return bytes_; }

  std::vector<u8> bytes_;
};

// Memory that stays a client's.
class PointerPlace final : public PlaceInMemory {
 public:
  explicit PointerPlace(std::span<const u8> bytes)
      : PlaceInMemory(PlaceAccess::kRead), bytes_(bytes) {}

 private:
  std::span<const u8> Contents() override { return bytes_; }

  std::span<const u8> bytes_;
};
