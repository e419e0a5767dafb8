/*
 * Gives out blocks and handles, and records the size and maker of each in two tables keyed by
 * address. A new piece passes CountAllocation, which can refuse it on request, then NewMemory, and
 * only then enters a table; growing a handle is counted too, shrinking is not. With moving
 * switched on, each successful allocation or growth also moves the unlocked contents, so an
 * address from Contents() may hold only until the next one. Releasing or resizing an unknown
 * address ends the process through Stop, while null does not.
 */
#include "standin/memory/heap.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "os/memory.h"

// Never destroyed: libraries may release memory while the process ends.
Heap& heap = *new Heap;

namespace {

#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t kMostRetired = 0;  // the sanitizer holds addresses back, and watches them
constexpr u32 kGrowth = 1;               // and sees what is touched behind the contents
#else
constexpr std::size_t kMostRetired = 1024;
constexpr u32 kGrowth = 2;  // so that a handle that grows piece by piece is rarely copied
#endif

constexpr u32 kMostBytes = 0x7FFFFFFF;  // in one piece

// A wrong address here would damage memory later on, far from its cause.
[[noreturn]] void Stop(const char* what, const void* address) {
  std::fprintf(stderr, "Lumetra.lms: %s: %p, in %s\n", what, address,
               Describe(CurrentCall()).c_str());
  std::abort();
}

// Where a piece begins for the system: those that are aligned to 8 bytes only lie behind it.
std::size_t Shift(const void* memory) { return reinterpret_cast<std::uintptr_t>(memory) % 16; }
// The offset within 16 bytes tells how the piece was made, whatever the alignment setting is now:
// 0x1008 gives 8, so 0x1000 is freed.
void FreeMemory(void* memory) {
  if (memory) FreeAligned(static_cast<u8*>(memory) - Shift(memory));
}
void* ResizeMemory(void* memory, std::size_t size) {
  const std::size_t shift = Shift(memory);
  void* const resized = ResizeAligned(static_cast<u8*>(memory) - shift, size + shift);
  return resized ? static_cast<u8*>(resized) + shift : nullptr;
}

}  // namespace

void* Heap::NewMemory(std::size_t size) const {
  const std::size_t shift = alignsToEightOnly_ ? 8 : 0;
  // Even a size of 0 takes one byte, so that null means nothing but failure.
  void* const memory = AllocateAligned(std::max<std::size_t>(size, 1) + shift);
  return memory ? static_cast<u8*>(memory) + shift : nullptr;
}

// False when it is to fail.
bool Heap::CountAllocation(u64 size) {
  ++allocations_;
  // The count runs down to the failure and then past it: after FailAfter(1) one allocation
  // succeeds at 1, the next fails at 0, and -1 lets the later ones through. A refused size counts
  // as well.
  const bool fails = failAfter_ == 0 || size > kMostBytes;
  if (failAfter_ >= 0) --failAfter_;
  return !fails;
}

void* Heap::Allocate(u64 size, bool zeroed) {
  void* memory = CountAllocation(size) ? NewMemory(size) : nullptr;
  lastError_ = memory ? kSuccess : kOutOfMemory;
  if (memory && zeroed) std::memset(memory, 0, size);
  // The new piece is in no table yet, so this moves the older handles and leaves it where it is.
  if (memory && moveAlways_) MoveUnlocked();
  return memory;
}

void* Heap::NewBlock(u64 size, bool zeroed) {
  void* block = Allocate(size, zeroed);
  if (block) blocks_[block] = {static_cast<u32>(size), CurrentCall()};
  return block;
}

void Heap::ReleaseBlock(void* block) {
  lastError_ = kSuccess;
  if (!block) return;
  if (blocks_.erase(block) == 0) Stop("released a block that is not one", block);
  FreeMemory(block);
}

// Only the recorded size changes, and the memory stays whole. A block of 16 bytes that shrinks to
// 10 can therefore not go back to 12.
bool Heap::ShrinkBlock(void* block, u32 size) {
  lastError_ = kBadParameter;
  if (!block) return false;
  const auto record = blocks_.find(block);
  if (record == blocks_.end()) Stop("resized a block that is not one", block);
  const bool fits = size <= record->second.size;
  lastError_ = fits ? kSuccess : kOutOfMemory;
  if (fits) record->second.size = size;
  return fits;
}

// The address serves as a key and is not followed, so a stale one may be asked about.
bool Heap::HasKind(const void* address, const std::type_info& kind) const {
  const auto record = blocks_.find(address);
  return record != blocks_.end() && record->second.kind && *record->second.kind == kind;
}

// The record goes at once, so the address counts as unknown from here on, while its memory waits
// until kMostRetired later blocks have followed it.
void Heap::RetireBlock(void* block) {
  blocks_.erase(block);
  retired_.push_back(block);
  if (retired_.size() <= kMostRetired) return;
  FreeMemory(retired_.front());
  retired_.pop_front();
}

Handle Heap::NewHandle(u64 size, bool zeroed) {
  void* contents = Allocate(size, zeroed);
  if (!contents) return nullptr;
  const auto bytes = static_cast<u32>(size);
  auto* record = new HandleRecord{contents, bytes, bytes, false, CurrentCall()};
  handles_[&record->contents] = record;
  return &record->contents;
}

Heap::HandleRecord& Heap::Record(Handle handle) {
  const auto record = handles_.find(handle);
  if (record == handles_.end()) Stop("used a handle that is not one", handle);
  return *record->second;
}

void Heap::ReleaseHandle(Handle handle) {
  // List() subtracts the number of kept handles, so one that is released must leave that set too.
  kept_.erase(handle);
  lastError_ = kSuccess;
  if (!handle) return;
  HandleRecord* record = &Record(handle);
  FreeMemory(record->contents);
  handles_.erase(handle);
  delete record;
}

bool Heap::ResizeHandle(Handle handle, u32 size) {
  lastError_ = kBadParameter;
  if (!handle) return false;
  HandleRecord& record = Record(handle);
  const auto reserve = [this, &record](u32 capacity) {
    void* const contents = record.contents ? ResizeMemory(record.contents, std::max(capacity, 1u))
                                           : NewMemory(capacity);
    if (!contents) return false;
    record.contents = contents;
    record.capacity = capacity;
    return true;
  };
  // A handle without contents takes the way of growth even for size 0, because it needs a new
  // piece. If giving memory back fails, the record keeps its old piece, which is large enough.
  if (record.contents && size <= record.size) {
    // Shrinking never fails. Only unlocked contents may move to give the rest back.
    if (!record.locked) reserve(size);
    record.size = size;
    lastError_ = kSuccess;
    return true;
  }
  // Growth is an allocation to clients, also where there is room.
  const u32 roomy = std::max(size, std::min(kGrowth * record.capacity, kMostBytes));
  // Growing from a capacity of 100 to 101 bytes tries 200 first and then just 101. Twice the
  // largest capacity is 0xFFFFFFFE, which still fits 32 bits.
  const bool hasRoom = record.contents && size <= record.capacity;
  // The lock is tested first, so a refused locked handle does not use up a failure that was
  // ordered.
  const bool fits =
      !record.locked && CountAllocation(size) && (hasRoom || reserve(roomy) || reserve(size));
  lastError_ = fits ? kSuccess : kOutOfMemory;
  if (!fits) return false;
  // Must precede the move, which copies as many bytes as the record's size says.
  record.size = size;
  if (moveAlways_) MoveUnlocked();
  return true;
}

std::span<u8> Heap::Contents(Handle handle) {
  if (!handle) return {};
  const HandleRecord& record = Record(handle);
  return {static_cast<u8*>(record.contents), record.contents ? record.size : 0};
}

void Heap::SetLocked(Handle handle, bool locked) {
  if (handle) Record(handle).locked = locked;
}

bool Heap::IsLocked(Handle handle) { return handle && Record(handle).locked; }

// Looks through all handles and matches only the start of the contents, not an address inside
// them.
Handle Heap::HandleOfContents(const void* contents) const {
  for (const auto& [handle, record] : handles_)
    if (contents && record->contents == contents) return handle;
  return nullptr;
}

void Heap::DropContents(Handle handle) {
  HandleRecord& record = Record(handle);
  FreeMemory(record.contents);
  record.contents = nullptr;
  record.size = record.capacity = 0;
}

// Takes the new piece before it frees the old one, so the address surely changes. These pieces are
// not counted as allocations, and spare capacity is lost.
void Heap::MoveUnlocked() {
  for (const auto& [handle, record] : handles_) {
    if (record->locked || !record->contents) continue;
    void* moved = NewMemory(record->size);
    std::memcpy(moved, record->contents, record->size);
    FreeMemory(record->contents);
    record->contents = moved;
    record->capacity = record->size;
  }
}

i32 Heap::List(std::string* text) const {
  for (const auto& [block, record] : blocks_)
    *text += "block of " + std::to_string(record.size) + " bytes made in " +
             Describe(record.maker) + "\n";
  for (const auto& [handle, record] : handles_)
    if (!kept_.contains(handle))
      *text += "handle of " + std::to_string(record->size) + " bytes made in " +
               Describe(record->maker) + "\n";
  return static_cast<i32>(blocks_.size() + handles_.size() - kept_.size());
}
