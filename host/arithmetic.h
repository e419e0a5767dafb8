#pragma once

#include "host/routine.h"
#include "host/types.h"

// Results are truncated toward zero, unless a line says otherwise, and held to the range of their
// type.

// ---- Fixed numbers ----

// Dividend x 65536 / divisor, truncated: the quotient of two whole numbers, or of two fixed ones,
// as a fixed number. A divisor of 0 gives 0x7FFFFFFF, or 0x80000000 for a negative dividend.
HOST_ROUTINE(0x220001, HostFixedDivide, Fixed(i32 dividend, i32 divisor));
// a x b / 65536: with one whole number the product is whole too.
HOST_ROUTINE(0x220002, HostFixedMultiply, Fixed(Fixed a, Fixed b));
// As HostFixedDivide, but rounded to nearest, so that 80/100 and 20/100 add up to 1.0.
HOST_ROUTINE(0x220003, HostFixedRatio, Fixed(i32 numerator, i32 denominator));
// value x multiplier / divisor; a divisor of 0 as in HostFixedDivide.
HOST_ROUTINE(0x220004, HostFixedScale, i32(i32 value, Fixed multiplier, Fixed divisor));
// The nearest whole number, its low 16 bits. Rates read it as u16: 0xBB800000 gives 48000.
HOST_ROUTINE(0x220005, HostFixedRound, i16(Fixed value));
// The nearest fixed number, halves away from zero; 0 for not-a-number.
HOST_ROUTINE(0x220006, HostDoubleToFixedValue, Fixed(f64 value));
// value / 65536.
HOST_ROUTINE(0x220007, HostFixedToDoubleValue, f64(Fixed value));

// ---- Wide numbers, time, byte order ----

// Quotient and remainder; both are 0 for a divisor of 0.
HOST_ROUTINE(0x220008, HostWideDivide, i64(i64 value, i32 divisor, MayOmit<i32*> remainder));
// The value becomes value x newScale / scale: 20 at 600 is 33 at 1000. A scale of 0 on either side
// gives 0.
HOST_ROUTINE(0x22000A, HostTimeRecordRescale, void(TimeRecord* time, i32 newScale));
// Writes an 80-bit IEEE float in 10 bytes, big-endian as AIFF files store it.
HOST_ROUTINE(0x22000C, HostRuntimeDoubleToExtended, void(f64 value, u8* extended));

// ---- Matrices ----

// A point is the row (x, y, 1) times the matrix, whose third row holds the translation. All nine
// entries are 16.16.

// b becomes b x a: b's transform first, then a's.
HOST_ROUTINE(0x22000D, HostMatrixConcat, void(const Matrix* a, Matrix* b));
// 0 identity, 1 translation, 2 scaling, 3 scaling and translation, 4 anything else.
HOST_ROUTINE(0x22000E, HostMatrixGetKind, i16(const Matrix* matrix));
// Makes the matrix that maps one rectangle onto the other; the scale is 1.0 along a side of length
// 0.
HOST_ROUTINE_GIVEN(0x22000F, HostMatrixFromRects, "HostMatrixTransformRect",
                   void(Matrix* matrix, const Rect* from, const Rect* to));
// Maps a rectangle in place: the bounding box of its four mapped corners, rounded as by
// HostFixedRound.
HOST_ROUTINE(0x220010, HostMatrixMapRect, void(const Matrix* matrix, Rect* rect, i32 zero));
