#pragma once

#include <algorithm>

#include "support/types.h"

// The records of the settings chain that hold more than one value. They are what clients pass for
// these information types, and their layout is part of stored settings.

namespace settings {

// The 'pref' information of the settings for images and video.
enum PrefFlags : u32 {
  kPrefSequence = 0x1,           // in the 'pref' information only
  kPrefAnyFrameRate = 0x4,       // sequences begin without a frame rate of their own
  kPrefAnyKeyFrameRate = 0x8,    // 0 too: only the first frame is a key frame
  kPrefBestDepth = 0x10,         // the depth may be left to the compressor
  kPrefFixedFrameRate = 0x40,    // the user cannot change it
  kPrefKilobits = 0x80,          // data rates are shown in kilobits, not kilobytes
  kPrefSessionOptions = 0x100,   // frame reordering and several passes can be asked for
  kPrefFixedReordering = 0x200,  // but the user cannot change the first
  kPrefFixedPasses = 0x400,      // or the second
};

#pragma pack(push, 2)

struct SptlRecord {
  FourCC codecType;
  u32 codec;  // a component number, which holds within one run only; 0 = any of the type
  i16 depth;  // 1 to 32, or 33 to 40 = gray of depth - 32
  u32 spatialQuality;

  bool operator==(const SptlRecord&) const = default;
};

struct TprlRecord {
  u32 temporalQuality;
  Fixed frameRate;
  u32 keyFrameRate;

  bool operator==(const TprlRecord&) const = default;
};

struct DratRecord {
  u32 dataRate;       // bytes per second, 0 = no limit
  u32 frameDuration;  // milliseconds
  u32 minSpatialQuality;
  u32 minTemporalQuality;

  bool operator==(const DratRecord&) const = default;
};

struct HardRecord {
  struct Limit {
    i32 value;
    f32 scale;
  };
  static constexpr i32 kMostLimits = 2;

  i32 count;  // as it was stored; UsedLimits() is what may be used
  Limit limits[kMostLimits];

  i32 UsedLimits() const { return std::clamp(i32{count}, 0, kMostLimits); }
};

struct MpesRecord {
  u8 multiPass;
  u8 option;  // handed through for clients of the settings dialog

  bool operator==(const MpesRecord&) const = default;
};

#pragma pack(pop)

static_assert(sizeof(SptlRecord) == 14 && sizeof(TprlRecord) == 12 && sizeof(DratRecord) == 16 &&
              sizeof(HardRecord) == 20 && sizeof(MpesRecord) == 2);

// The types of the records that only settings for a sequence have. Whoever sets them keeps to this
// order, since the duration in 'drat' follows the rate in 'tprl'.
constexpr FourCC kSequenceRecordTypes[] = {'tprl', 'drat', 'mpso', 'mfra', 'psfr',
                                           'bfra', 'mpes', 'hard', 'ends'};

}  // namespace settings
