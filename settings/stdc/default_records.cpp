/*
 * Picks compressor, depth and rates for an image or a sequence from the depth, grayness and
 * present compression of its source, with depth 0 counted as 8.
 */
#include "settings/stdc/default_records.h"

namespace stdc {

namespace {

constexpr u32 kMiddleQuality = 512;

// Depths with their own number for grays.
i16 DepthWithGray(const SourceTraits& traits, i16 depth) {
  return static_cast<i16>(traits.gray ? depth + 32 : depth);
}

}  // namespace

SptlRecord DefaultImageRecord(const SourceTraits& traits) {
  const i16 depth = traits.depth == 0 ? 8 : traits.depth;
  const bool fewColours = depth < 8 || (depth == 8 && !traits.gray);
  SptlRecord record{'jpeg', 0, DepthWithGray(traits, depth), kMiddleQuality};
  if (traits.codecType != 0)
    record.codecType = traits.codecType;
  else if (fewColours)
    record.codecType = 'smc ';
  // Beyond 8 bits the gray offset is dropped: 16 becomes 32, yet 24 stays 24 for an image that is
  // compressed already.
  if (depth > 8) record.depth = traits.codecType != 0 ? depth : 32;
  return record;
}

SequenceRecords DefaultSequenceRecords(const SourceTraits& traits, Fixed frameRate) {
  const i16 depth = traits.depth == 0 ? 8 : traits.depth;
  SequenceRecords records{
      .sptl = {'smc ', 0, DepthWithGray(traits, depth), kMiddleQuality},
      .tprl = {kMiddleQuality, frameRate, 120},
      .drat = {90 * 1024, FrameMilliseconds(frameRate), 256, 256},
  };
  if (depth < 8) records.sptl.codecType = 'rle ';
  // A 32 bit source, too, ends as 16 bit 'rpza' here, with a key frame rate of 24 rather than 120.
  if (depth > 8) {
    records.sptl.codecType = 'rpza';
    records.sptl.depth = 16;
    records.tprl.keyFrameRate = 24;
  }
  return records;
}

}  // namespace stdc
