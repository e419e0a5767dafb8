#pragma once

#include "support/status.h"

using Bool8 = u8;             // 0 or 1
using ComponentResult = i32;  // a positive answer, a widened Status, or kSelectorUnsupported
using Component = u32;        // numbers given out by the host, 0 = none
using Instance = u32;         // where one is taken, a Component is accepted too
using ResFile = i16;          // open resource file
using PString = const u8*;    // length byte first
using CString = const char*;  // zero at the end
using Handle = void**;        // relocatable block, *handle = address of its contents
using AtomContainer = Handle;
using Atom = i32;

constexpr ComponentResult kSelectorUnsupported = static_cast<ComponentResult>(0x80008002);

struct Point {
  i16 v, h;
};
struct Rect {
  i16 top, left, bottom, right;
};
struct TimeRecord {
  i64 value;
  i32 scale;
  void* base;  // 0
};
struct Matrix {
  i32 m[3][3];
};
