#pragma once

#include "host/types.h"

// An output tells its display modes as atoms: one 'vmif' each, counted from 1, with big-endian
// children.
namespace video_output {

struct DisplayMode {
  Rect bounds{};                               // 'dimn'
  FourCC pixelFormat = 0;                      // 'pixl'
  Fixed gamma = 0;                             // 'gama'
  Fixed resolution[2] = {72 << 16, 72 << 16};  // 'resl': across and down
};

bool HasMode(AtomContainer modes, u32 mode);
// kBadParameter when the mode, its size or its pixel format is missing.
Status ReadMode(AtomContainer modes, u32 mode, DisplayMode& read);
// The index-th codec that draws into the mode ('deco', 'cmpt'), from 1; 0 behind the last.
u32 CodecOfMode(AtomContainer modes, u32 mode, i16 index);

// The container in which clients keep the mode that they chose.
Status NewChoiceAtoms(u32 mode, AtomContainer& atoms);
Status ReadChoiceAtoms(AtomContainer atoms, u32& mode);

}  // namespace video_output
