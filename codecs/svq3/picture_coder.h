#pragma once

#include "codecs/svq3/block_map.h"
#include "codecs/svq3/rate_control.h"
#include "codecs/svq3/reference_picture.h"
#include "codecs/svq3/refresh_cycle.h"
#include "codecs/svq3/settings.h"
#include "codecs/svq3/syntax.h"

// One pass over a picture: each macroblock is decided, coded, and written into its slice.
namespace svq3 {

struct PictureJob {
  PictureHeader header;
  ConstPicture source;
  Picture shown;  // receives what a decoder will show
  BlockMap& map;
  u32 packetPayload;  // 0: no packets
  std::span<u8> destination;
};

struct Prediction {
  const ReferencePicture& reference;
  SearchMode searchMode;
  PicturePlan plan;
  int finestQuantiser;
  MacroblockRange refreshed;
  // For each macroblock, whether its last search lost against intra coding; kept up to date.
  std::span<u8> searchFailed;
};

struct CodedPicture {
  std::optional<std::size_t> size;  // none when the destination is too small
  PictureAccount account;
  int newMacroblocks = 0;  // refreshed, or intra in blocks of 4 x 4: many make a cut
};

CodedPicture CodeKeyPicture(const PictureJob& job);
CodedPicture CodePredictedPicture(const PictureJob& job, const Prediction& prediction);

}  // namespace svq3
