#pragma once

#include "host/routine.h"
#include "host/types.h"

// Matrix: a point is the row (x, y, 1) times the matrix, row 3 holds the translation. All nine
// entries 16.16, identity 0x10000 on the diagonal.

// Everything is computed in 64 bits or wider and truncated toward zero, unless a line says
// otherwise; results outside the type saturate; nothing traps.

// ---- Fixed numbers ----

// Dividend x 65536 / divisor; also called with whole numbers. Divisor 0: 0x7FFFFFFF, or 0x80000000
// for a negative dividend. A caller that wants the nearest integer adds 0x8000 before it shifts.
HOST_ROUTINE(0x220001, HostFixedDivide, Fixed(i32 dividend, i32 divisor));
// A x b / 65536; also with one whole number, giving a whole number.
HOST_ROUTINE(0x220002, HostFixedMultiply, Fixed(Fixed a, Fixed b));
// The ratio as 16.16, as HostFixedDivide but rounded to nearest, so that 80/100 and 20/100 add up
// to 1.0.
HOST_ROUTINE(0x220003, HostFixedRatio, Fixed(i32 numerator, i32 denominator));
// Value x multiplier / divisor; divisor 0 as in HostFixedDivide.
HOST_ROUTINE(0x220004, HostFixedScale, i32(i32 value, Fixed multiplier, Fixed divisor));
// (value + 0x8000) >> 16, low 16 bits; read as u16 for rates (0xBB800000 gives 48000).
HOST_ROUTINE(0x220005, HostFixedRound, i16(Fixed value));
// Nearest, halves away from zero; not-a-number gives 0.
HOST_ROUTINE(0x220006, HostDoubleToFixedValue, Fixed(f64 value));
// Value / 65536.
HOST_ROUTINE(0x220007, HostFixedToDoubleValue, f64(Fixed value));

// ---- Wide numbers, time, byte order ----

// Divisor 0: quotient and remainder 0.
HOST_ROUTINE(0x220008, HostWideDivide, i64(i64 value, i32 divisor, MayOmit<i32*> remainder));
// The plain 64-bit product.
HOST_ROUTINE(0x220009, HostWideMultiply, void(i32 a, i32 b, i64* product));
// Value:= value x newScale / scale, scale:= newScale, base unchanged. Truncated: 20 at 600 is 33 at
// 1000, and the last unit of a timecode frame stays in that frame. A scale of 0 on either side:
// value 0.
HOST_ROUTINE(0x22000A, HostTimeRecordRescale, void(TimeRecord* time, i32 newScale));
// Reversed byte order.
HOST_ROUTINE(0x22000B, HostRuntimeSwapBytes64, u64(u64 value));
// 80-bit IEEE extended float in 10 bytes. By value, written big-endian, as AIFF stores it.
HOST_ROUTINE(0x22000C, HostRuntimeDoubleToExtended, void(f64 value, u8* extended));

// ---- Matrices ----

// B:= b x a: b's transform first, then a's (a the movie's, b the track's matrix).
HOST_ROUTINE(0x22000D, HostMatrixConcat, void(const Matrix* a, Matrix* b));
// 0 identity, 1 translation, 2 scaling, 3 scaling and translation, 4 anything else.
HOST_ROUTINE(0x22000E, HostMatrixGetKind, i16(const Matrix* matrix));
// Makes the matrix that maps one rectangle onto the other; scale 1.0 along a side of length 0.
HOST_ROUTINE(0x22000F, HostMatrixTransformRect,
             void(Matrix* matrix, const Rect* from, const Rect* to));
// Maps a rectangle in place; bounding box of the four mapped corners, rounded as HostFixedRound
// does.
HOST_ROUTINE(0x220010, HostMatrixMapRect, void(const Matrix* matrix, Rect* rect, i32 zero));
