/*
 * Answers preference reads from tables in memory that tests fill through the StandIn routines.
 * Named and global values have a setter there, while stored settings are written and read back
 * through the host's own routines. A stored setting is kept as plain bytes, and each read builds a
 * new handle from them.
 */
#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "host/preferences.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

namespace {

// Only the handle is kept, so locking hands out the very container that was set, and unlocking has
// nothing to undo.
AtomContainer preferences = nullptr;
std::map<std::string, u8> named;
std::map<std::pair<FourCC, FourCC>, std::vector<u8>> global;
std::map<FourCC, std::vector<u8>> stored;  // for the life of the process

}  // namespace

void ServePreferences(RoutineTable& host) {
  host.Serve(HostPreferenceReadNamed,
             [](CString name, u8* value, i32 defaultValue, i32, u32 kind) -> Status {
               const auto found = named.find(name);
               // A set value wins over the default. Without one, kUnchangedUnlessSet leaves the
               // caller's value as it was, and the result is success either way.
               if (found != named.end())
                 *value = found->second;
               else if (kind != kUnchangedUnlessSet)
                 *value = static_cast<u8>(defaultValue);
               return kSuccess;
             });
  host.Serve(HostGlobalSettingRead,
             [](FourCC settingClass, FourCC key, u32 size, void* value) -> Status {
               const auto found = global.find({settingClass, key});
               // The size must match exactly: asking for 2 bytes of a 4-byte value answers
               // kPropertyUnknown and copies nothing.
               if (found == global.end() || found->second.size() != size) return kPropertyUnknown;
               std::memcpy(value, found->second.data(), size);
               return kSuccess;
             });
  host.Serve(HostPreferenceContainerLock, [](AtomContainer* container) -> Status {
    *container = preferences;
    return kSuccess;
  });
  host.Serve(HostPreferenceContainerUnlock, [](AtomContainer, i32) {});
  host.Serve(HostStoredSettingsRead, [](FourCC key, AtomContainer* container) -> Status {
    *container = nullptr;
    const auto found = stored.find(key);
    if (found == stored.end()) return kPropertyUnknown;
    *container = heap.NewHandle(found->second.size(), false);
    // When no handle could be made, the copy is skipped and the heap's last error becomes the
    // result.
    if (*container) std::ranges::copy(found->second, heap.Contents(*container).begin());
    return heap.LastError();
  });
  host.Serve(HostStoredSettingsWrite, [](FourCC key, AtomContainer container) -> Status {
    const std::span<const u8> contents = heap.Contents(container);
    // Copies the bytes, so later changes to the container do not reach the stored setting; an
    // earlier value is replaced whole.
    stored[key].assign(contents.begin(), contents.end());
    return kSuccess;
  });

  host.Serve(StandInSetPreferences, [](AtomContainer container) { preferences = container; });
  host.Serve(StandInSetPreference, [](CString name, u8 value) { named[name] = value; });
  host.Serve(StandInSetGlobalSetting,
             [](FourCC settingClass, FourCC key, u32 size, const void* value) {
               const u8* bytes = static_cast<const u8*>(value);
               global[{settingClass, key}].assign(bytes, bytes + size);
             });
}
