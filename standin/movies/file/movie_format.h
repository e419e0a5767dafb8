#pragma once

#include "support/types.h"

// The one byte form of movies, for files and for copies: the 'moov' atom of ISO/IEC 14496-12.
//
//   moov  mvhd  trak...  udta
//   trak  tkhd  clip  edts(elst)  tref  mdia
//   mdia  mdhd  hdlr  minf(vmhd|smhd|nmhd  dinf(dref)  stbl)
//   stbl  stsd  stts  ctts  stss  stsc  stsz  stco|co64
//
// Files have no 'ftyp' atom, since its public brands promise other sound entries. Times of creation
// are 0: the same movie gives the same bytes.
namespace movie_file {

// A file names no place but itself. A copy names places by their numbers in this process, and
// keeps clip regions, as rectangles.
enum class Form { kFile, kCopy };

constexpr FourCC kNumberedPlace = 'plce';  // an entry of 'dref': version and flags, then a u64
constexpr u32 kInThisFile = 1;             // flag of an entry of 'dref'

enum TrackFlag : u32 { kTrackEnabled = 1, kTrackInMovie = 2 };

// In the first word of most atoms, above their flags: times have 64 bits; in 'ctts', offsets a
// sign.
constexpr u32 kVersion1 = 1 << 24;

// The last column of a matrix has 30 bits of fraction in a file, 16 in memory.
constexpr i32 kMatrixColumnFactor = 1 << 14;

// A chunk is what lies together under one description, up to this size. So chunks follow from the
// samples alone, and saving again gives the same bytes.
constexpr u32 kMostChunkBytes = 0x100000;

}  // namespace movie_file
