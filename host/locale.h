#pragma once

#include "host/routine.h"
#include "host/types.h"

// (18, 2) asks for the number formats. The setting stays the host's.
HOST_ROUTINE(0x250001, HostLocaleGetSetting, Status(i16 group, i16 table, Handle* setting));
// The number-parts table of that setting, of which 172 bytes are read, 0 when there is none: the
// caller then keeps its own.
HOST_ROUTINE(0x250002, HostLocaleGetTable, void*(Handle setting, u32* size));
// Makes the default locale current, for the decimal separator of the next printed number.
HOST_ROUTINE(0x250003, HostLocaleUseDefault, void(i32 zero));
HOST_ROUTINE(0x250004, HostTextSystemEncoding, u32());
