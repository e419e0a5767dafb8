/*
 * Reads and writes the bytes of a handle that belongs to somebody else. Whether the handle still
 * exists and where its contents lie is asked of the heap at each access and not kept. A write
 * grows the handle first, then copies.
 */
#include "standin/data/handle_place.h"

#include <algorithm>

#include "standin/memory/heap.h"
#include "standin/system/disk.h"

namespace {

class HandlePlace final : public PlaceInMemory {
 public:
  HandlePlace(Handle handle, PlaceAccess access) : PlaceInMemory(access), handle_(handle) {}

  Status Open(PlaceAccess) override { return heap.IsHandle(handle_) ? kSuccess : kFileNotFound; }

  Status Write(u64 offset, std::span<const u8> bytes) override {
    if (const Status status = Open(PlaceAccess::kWrite)) return status;
    if (const Status status = disk.AdmitWrite()) return status;
    // So an empty write behind the end does not grow the handle.
    if (bytes.empty()) return kSuccess;
    if (offset > UINT32_MAX - bytes.size()) return kOutOfMemory;
    const std::vector<u8> copy(bytes.begin(), bytes.end());  // growing may move what they lie in
    if (const Status status = GrowTo(static_cast<u32>(offset + copy.size()))) return status;
    // The contents are asked for only now, since growing may have moved them.
    std::ranges::copy(copy, heap.Contents(handle_).subspan(offset).begin());
    return kSuccess;
  }

  bool IsSame(const DataPlace& other) const override {
    const auto* place = dynamic_cast<const HandlePlace*>(&other);
    return place && place->handle_ == handle_;
  }

 private:
  // A released handle reads as empty: its size is 0, and reading even one byte gives kEndOfData.
  std::span<const u8> Contents() override {
    return heap.IsHandle(handle_) ? heap.Contents(handle_) : std::span<u8>();
  }

  Status GrowTo(u32 size) {
    const u32 before = heap.HandleSize(handle_);
    if (size <= before) return kSuccess;
    if (!heap.ResizeHandle(handle_, size)) return heap.LastError();
    // Writing at 10 into 4 bytes leaves 4 to 9 as zeros.
    std::ranges::fill(heap.Contents(handle_).subspan(before), 0);
    return kSuccess;
  }

  Handle handle_;
};

}  // namespace

SharedPlace NewHandlePlace(Handle handle, PlaceAccess access) {
  return std::make_shared<HandlePlace>(handle, access);
}
