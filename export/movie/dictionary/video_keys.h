/*
 * Holds the one table that drives both directions of the video settings: WriteVideoEntries loads a
 * row's member from its record and writes it under the row's name, and ReadRecords does the
 * reverse. Rows of one record must stay together, because ReadRecords sets a record as soon as the
 * next row names another. A stray row would start again from the preset and set the record a
 * second time without the members read before.
 */
#pragma once

#include <array>
#include <cstddef>

#include "host/types.h"
#include "settings/records.h"

// Which keys of "VideoSettings" stand for which members of the settings component's records.
namespace exporting {

struct VideoKey {
  enum Kind { kCode, kShort, kInt, kFixed, kFloat, kBool };

  FourCC record;
  // It is 0 where the record is treated as a single value; 'ends' is two single bytes, at 0 and 1.
  std::size_t offset;
  // This must fit the member's type, since it decides how many bytes are copied: kInt on an i16
  // would run into the next member.
  Kind kind;
  CString name;
  bool needed = true;  // without it, nothing of its record is loaded
};

// clang-format off
constexpr VideoKey kVideoKeys[] = {
    {'sptl', offsetof(settings::SptlRecord, codecType),       VideoKey::kCode,  "VideoCodecType"},
    {'sptl', offsetof(settings::SptlRecord, depth),           VideoKey::kShort, "VideoColorDepth", false},
    {'sptl', offsetof(settings::SptlRecord, spatialQuality),  VideoKey::kInt,   "VideoSpatialQuality", false},
    {'tprl', offsetof(settings::TprlRecord, frameRate),       VideoKey::kFixed, "VideoFrameRate"},
    {'tprl', offsetof(settings::TprlRecord, keyFrameRate),    VideoKey::kInt,   "VideoKeyFrameInterval", false},
    {'tprl', offsetof(settings::TprlRecord, temporalQuality), VideoKey::kInt,   "VideoTemporalQuality", false},
    {'drat', offsetof(settings::DratRecord, dataRate),        VideoKey::kInt,   "VideoDataRate"},
    {'mpes', offsetof(settings::MpesRecord, multiPass),       VideoKey::kBool,  "VideoMultiPassEncoding"},
    {'bfra', 0,                                               VideoKey::kBool,  "VideoFrameReordering"},
    {'hard', offsetof(settings::HardRecord, limits[0].value), VideoKey::kInt,   "VideoDataRateLimitSize"},
    {'hard', offsetof(settings::HardRecord, limits[0].scale), VideoKey::kFloat, "VideoDataRateLimitDuration"},
    {'mpso', 0,                                               VideoKey::kBool,  "MultiPassSourceOptimization"},
    {'mfra', 0,                                               VideoKey::kFixed, "VideoMaximumFrameRate"},
    {'psfr', 0,                                               VideoKey::kInt,   "VideoMaxPartSyncFrameInterval"},
    {'ends', 0,                                               VideoKey::kBool,  "VideoAllowFramesBeforeStart"},
    {'ends', 1,                                               VideoKey::kBool,  "VideoAllowFramesAfterEnd"},
    {'cmfr', 0,                                               VideoKey::kCode,  "VideoCodecManufacturer", false},
};
// clang-format on

}  // namespace exporting
