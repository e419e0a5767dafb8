#pragma once

#include <optional>
#include <vector>

#include "export/data_source.h"
#include "export/export_records.h"
#include "export/movie/exporter_kind.h"
#include "export/progress.h"
#include "export/video/video_settings.h"
#include "host/owned_instance.h"

namespace exporting {

// What the settings component for video knows of sizes and shapes, which its flat settings do not
// hold. The comments name its properties.
struct VideoGeometry {
  struct Frame {
    FixedSize size;
    stdvideo::Size track;
    stdvideo::PixelAspect aspect;
    stdvideo::CleanAperture aperture;
  };

  Frame chosen;                // 'iwdt', 'ihgt', 'pwdt', 'phgt', 'pasp', 'clap'
  Frame ofEncoder;             // 'derw', 'derh', 'drpw', 'drph', 'derp', 'derc'
  Bool8 usesEncoderFrame = 1;  // 'uenf'
  Bool8 deinterlace = 0;       // 'dint'
  FourCC scalingMode = 0;      // 'scam'
  FourCC apertureMode = 0;     // of the source, from which 'dscm' follows
  stdvideo::Size source;       // 'swdt', 'shgt'

  const Frame& Output() const {
    return usesEncoderFrame && ofEncoder.size.Given() ? ofEncoder : chosen;
  }
};

enum class SaveStyle : u16 { kPlain = 1, kCompressedHeader = 2, kHinted = 3 };

// What a client stores as settings atoms, and what the dialog edits.
struct ExportSettings {
  bool exportsVideo = true, exportsSound = true;
  OwnedHandle video, sound;  // the flat settings of their components; none = their defaults
  VideoGeometry geometry;
  Bool8 mayCopyVideo = 0;
  OwnedHandle effects[2];  // atoms; the first is the video's filter
  i32 movieTimeScale = 0;  // 0 = the host's
  bool fastStart = true;   // the movie's header lies before its samples
  SaveStyle saveStyle = SaveStyle::kPlain;
  OwnedHandle hints;  // atoms for the hint exporter
};

// Properties that choose a road. Some have a preference of the host behind them, until they are
// first read or set.
struct Switches {
  using Lazy = std::optional<Bool8>;

  Bool8 framesAreScaled = 0;       // 'opid'
  Bool8 audioSettings = 0;         // 'hrau'
  Bool8 reservesSpace = 0;         // 'paof'
  Bool8 flattensFromSources = 0;   // 'fppp'
  Bool8 throughSoundExporter = 0;  // 'smsc'
  Bool8 olderSoundConverter = 0;   // 'smec'
  Bool8 shortStereoSound = 0;      // 'smss'
  Lazy alwaysRender;               // 'vcom'
  Lazy drawsWithoutContext;        // 'vgwr'
  Lazy sequenceRoad;               // 'vseq'
  Lazy fetchesTimesOnly;           // 'nssp'
  Lazy skipsSourceSamples;         // 'skip'
};

// One open movie exporter.
struct MovieExporter {
  static constexpr u32 kVideoPrefFlags = 0x1A4;

  Instance self;
  const ExporterKind* kind = &kMovieExporterKind;
  Instance override = 0;  // gets every call but open and close

  ExportSettings settings;
  Switches switches;
  std::optional<TmpdRecord> passFolder;  // 'tmpd'
  Movie geometryMovie = nullptr;         // 'pfsm'
  ExportRecords records;
  Component hintExporter = 0;
  OwnedHandle effectList;  // the host's, from when a dialog first needs it

  ProgressClient progress;
  StorageEventHook storageHook{};
  DataPropertyProc movieProperty = nullptr;
  void* moviePropertyRefCon = nullptr;

  std::vector<DataSource> sources;
  OwnedInstance soundSettingsInUse;  // audio settings that know the sound of the open source
};

}  // namespace exporting
