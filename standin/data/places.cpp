/*
 * Holds what places have in common: numbers by which a place is found again, a register of those
 * with samples, and transfers to and from memory. Neither table owns its places, so the destructor
 * has to take each place out of them.
 */
#include "standin/data/places.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// Never destroyed: movies may be disposed of while the process ends.
auto& numberedPlaces = *new std::map<u64, std::weak_ptr<DataPlace>>;
auto& placesOfSamples = *new std::set<const DataPlace*>;
u64 lastNumber = 0;

// Does not add offset and count, whose sum could wrap around. Offset 4 and count 3 do not fit into
// 6 bytes, as 3 > 6 - 4.
bool Fits(u64 offset, u64 count, u64 size) { return offset <= size && count <= size - offset; }

}  // namespace

DataPlace::~DataPlace() {
  // Without a number this erases key 0, which is never there, since numbers begin at 1.
  numberedPlaces.erase(number_);
  placesOfSamples.erase(this);
}

bool DataPlace::Holds(u64 offset, u64 count) {
  u64 size;
  return Size(size) == kSuccess && Fits(offset, count, size);
}

Status DataPlace::WriteWhole(std::span<const u8> bytes) {
  const Status status = Write(0, bytes);
  return status ? status : Close();
}

u64 NumberOfPlace(const SharedPlace& place) {
  if (place->number_ == 0) {
    numberedPlaces[++lastNumber] = place;
    place->number_ = lastNumber;
  }
  return place->number_;
}

SharedPlace PlaceOfNumber(u64 number) {
  const auto found = numberedPlaces.find(number);
  // Also null while the place is being destroyed, when its entry may still be there.
  return found == numberedPlaces.end() ? nullptr : found->second.lock();
}

void NoteSamplesIn(const DataPlace& place) { placesOfSamples.insert(&place); }

bool HoldsSamples(const DataPlace& place) {
  return std::ranges::any_of(placesOfSamples,
                             [&](const DataPlace* other) { return other->IsSame(place); });
}

Status PlaceInMemory::Size(u64& size) {
  size = Contents().size();
  return kSuccess;
}

Status PlaceInMemory::Read(u64 offset, std::span<u8> bytes) {
  const std::span<const u8> contents = Contents();
  if (!Fits(offset, bytes.size(), contents.size())) return kEndOfData;
  std::ranges::copy(contents.subspan(offset, bytes.size()), bytes.begin());
  return kSuccess;
}

Status OwnMemoryPlace::Write(u64 offset, std::span<const u8> bytes) {
  if (!Fits(offset, bytes.size(), bytes_.max_size())) return kOutOfMemory;
  // Never shrinks: 2 bytes written at 1 into 5 leave 5.
  bytes_.resize(std::max<u64>(bytes_.size(), offset + bytes.size()));
  std::ranges::copy(bytes, std::span(bytes_).subspan(offset).begin());
  return kSuccess;
}
