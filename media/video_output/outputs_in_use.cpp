/*
 * Keeps the list of held outputs as a packed array of entries in one handle. Find has to come
 * first, as the other methods use the handle that it fetches or makes.
 */
#include "media/video_output/outputs_in_use.h"

#include "host/memory.h"

namespace video_output {

Status OutputsInUse::Find(Instance self) {
  entries_ = static_cast<Handle>(HostComponentGetRefValue(self));
  if (!entries_) entries_ = HostHandleNewZeroedChecked(0);
  HostComponentSetRefValue(self, entries_);
  return entries_ ? kSuccess : kOutOfMemory;
}

// Points into the handle's memory, so the span must not be used after the handle is resized.
std::span<const OutputsInUse::Entry> OutputsInUse::Entries() const {
  return {static_cast<const Entry*>(*entries_), HostHandleSize(entries_) / sizeof(Entry)};
}

std::optional<ClientName> OutputsInUse::HolderOf(u32 output) const {
  for (const Entry& entry : Entries())
    if (entry.output == output) return entry.client;
  return std::nullopt;
}

Status OutputsInUse::Enter(u32 output, const ClientName& client) const {
  const Entry entry{output, client};
  return HostHandleAppend(&entry, entries_, sizeof entry);
}

void OutputsInUse::Remove(u32 output) const {
  const std::span<const Entry> entries = Entries();
  const auto found = std::ranges::find(entries, output, &Entry::output);
  if (found == entries.end()) return;
  // Moves the later entries down by one before the handle loses its last place; the order stays.
  std::copy(found + 1, entries.end(), const_cast<Entry*>(&*found));
  HostHandleResize(entries_, static_cast<u32>(entries.size_bytes() - sizeof(Entry)));
}

}  // namespace video_output
