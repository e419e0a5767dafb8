#include "host/locale.h"
#include "standin/routine_table.h"

// This host has no formats of its own: callers keep theirs.
void ServeLocale(RoutineTable& host) {
  host.Serve(HostLocaleGetSetting, [](i16, i16, Handle* setting) -> Status {
    *setting = nullptr;
    return kSuccess;
  });
  host.Serve(HostLocaleGetTable, [](Handle, u32* size) -> void* {
    if (size) *size = 0;
    return nullptr;
  });
  host.Serve(HostLocaleUseDefault, [](i32) {});
  host.Serve(HostTextSystemEncoding, [] { return u32{0x0201}; });
}
