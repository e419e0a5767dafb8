#pragma once

#include <array>

#include "export/data_source.h"
#include "export/questions.h"
#include "settings/records.h"
#include "settings/stdvideo/geometry.h"

namespace exporting {

// Sizes of pictures are 16.16 here; 0 is a size that nobody gave.
struct FixedSize {
  Fixed width = 0, height = 0;

  bool Given() const { return width != 0 && height != 0; }
};

// Whether pictures are fitted with bars or cut edges; every other mode stretches them.
constexpr bool KeepsShape(FourCC scalingMode) {
  return scalingMode == 'lett' || scalingMode == 'trim';
}

// How one video track is to be written. The comments name the questions that are put.
struct VideoSettings {
  FixedSize frame;                  // 'wdth', 'hegt'
  FixedSize track;                  // 'twdt', 'thgt'
  FixedSize source;                 // 'swid', 'shgt'
  PixelAspect aspect;               // 'pasp'
  CleanAperture aperture;           // 'clap'
  FourCC scalingMode = 0;           // 'scam'
  FourCC apertureScaling = 0;       // 'dscm'
  FourCC sourceApertureMode = 0;    // 'srap'
  Bool8 deinterlace = 0;            // 'dint'
  OwnedHandle filter;               // 'iflt': the atoms of an effect
  settings::SptlRecord spatial{};   // 'sptl'; codec type 0 copies every sample
  settings::TprlRecord temporal{};  // 'tprl'
  settings::DratRecord rate{};      // 'drat'
  FourCC manufacturer = 0;          // 'cmfr'
  OwnedHandle codecSettings;        // 'cdec'
  Bool8 mayCopy = 0;                // 'trnc': samples that suit are not compressed again
  Bool8 isChapterTrack = 0;         // 'chap'
  i32 duration = 0;                 // 'dura', in the source's scale; 0 = unknown

  // For 'mp4v' frames that are to be read without their movie; no question sets these yet.
  bool prependsConfiguration = false, appendsEndCode = false;

  // For sessions only.
  // What was asked for, in the modes that fit the picture. The frame has no size until the source
  // has told its own, if only by its first sample.
  FixedSize box;
  u32 prefFlags = 0;
  u32 maxPartSyncFrameInterval = 0;   // 'psfr'
  settings::MpesRecord passes{};      // 'mpes'
  Bool8 mayReorder = 0;               // 'bfra'
  settings::HardRecord hardLimits{};  // 'hard'
  std::array<u8, 2> streamEnds{};     // 'ends'
  u32 keyFramesFollowSource = 0;      // 'akff', in its first byte
  i64 frameCount = 0;                 // 'frco'; 0 = unknown
  i32 shortestFrame = 0;              // from 'mfra'
  i32 mostPasses = 1;
  u32 h264Level = 0;  // for frame rates that stand for the level's limit; not set yet

  // Samples that are copied have no use for one.
  bool TakesSession(const DataSource& from) const {
    return spatial.codecType != 0 && !from.takesOlderRoad;
  }
  FixedSize TrackSize() const {
    return {track.width ? track.width : frame.width, track.height ? track.height : frame.height};
  }
  Rect FrameRect() const;
  // Bars and cuts are a session's work, for which it needs pictures of the source's own shape. For
  // these, and to hide the edges of the source's pictures, it needs them as they are stored.
  bool FiltersStoredSize() const { return KeepsShape(scalingMode) || sourceApertureMode == 'clea'; }
  void FitIntoBox(FixedSize picture);  // sets the frame; without a box to the picture
};

// Asks the exporter, if the source wishes it ('ucfg'), and then the source, whose word is the last.
Status AskVideoSettings(const DataSource& source, const SettingsQuery& exporter,
                        VideoSettings& video);

// Hands codec, qualities and data rate to a settings component for images or video.
Status GiveCompressionSettings(const VideoSettings& video, Instance settings);

// How long a frame of the output lasts: as the frame rate has it, else as the source's.
i32 FrameDuration(const VideoSettings& video, i32 timeScale, u32 sourceDuration);

}  // namespace exporting
