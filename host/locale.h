#pragma once

#include "host/routine.h"
#include "host/types.h"

// A setting of the user's locale, which stays the host's; (18, 2) are the number formats. 0 = none,
// which is no error.
HOST_ROUTINE(0x250001, HostLocaleGetSetting, Status(i16 group, i16 table, Handle* setting));
// The number-parts table of that setting, of which 172 bytes are read. 0 = none, and the caller
// keeps its own.
HOST_ROUTINE(0x250002, HostLocaleGetTable, void*(Handle setting, u32* size));
// Makes the default locale current, for the decimal separator of the next printed number.
HOST_ROUTINE(0x250003, HostLocaleUseDefault, void(i32 zero));
// The encoding of resource texts, as the KWString routines take it: 0x0201.
HOST_ROUTINE(0x250004, HostTextSystemEncoding, u32());
