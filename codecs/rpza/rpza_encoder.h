#pragma once

#include "support/byte_writer.h"

namespace rpza {

// How far a block may be simplified.
struct SpatialLimits {
  i16 mergeDistance;  // two colours nearer than this become one; 1 keeps them apart
  i16 errorLimit;     // four colours that miss a pixel by more give way to sixteen; 255 = never
};

// Both read the quality's low 16 bits, 0 to 1024.
SpatialLimits SpatialThresholds(u32 spatialQuality);
i16 TemporalThreshold(u32 temporalQuality);  // how far the pixels of a skipped block may differ

// Pixels in the order that the host calls 16 (big-endian words, five bits a component) or 32
// (alpha, red, green, blue).
struct Pixels {
  const u8* first;
  std::ptrdiff_t rowBytes;
};

// Rows and width are padded to whole blocks: the pixels there are read. With a previous frame,
// blocks that changed no more than the limit are skipped; first = nullptr means none.
struct Strip {
  Pixels source;
  Pixels previous;
  int width;
  int rows;
  // With a previous frame: gets each block as the source had it when it was last coded, in rows
  // without gaps. Null = not wanted.
  u8* lastCoded = nullptr;
};

// Both write the elements of the strip's block rows and answer how many blocks were skipped. What
// does not fit makes the writer fail.
int EncodeBlocks16(const Strip& strip, SpatialLimits limits, i16 changeLimit, ByteWriter& out);
int EncodeBlocks32(const Strip& strip, SpatialLimits limits, i16 changeLimit, ByteWriter& out);

}  // namespace rpza
