#pragma once

#include <optional>
#include <vector>

#include "export/data_source.h"
#include "export/export_records.h"
#include "export/movie/exporter_kind.h"
#include "export/progress.h"
#include "export/video/video_settings.h"
#include "host/handle_bytes.h"

namespace exporting {

// What the settings component for video knows of the sizes and shapes of the output, which its flat
// settings do not hold. The comments name its properties.
struct VideoGeometry {
  struct Frame {
    FixedSize size;
    stdvideo::Size track;
    PixelAspect aspect;
    CleanAperture aperture;
  };

  Frame chosen;                // 'iwdt', 'ihgt', 'pwdt', 'phgt', 'pasp', 'clap'
  Frame ofEncoder;             // 'derw', 'derh', 'drpw', 'drph', 'derp', 'derc'
  Bool8 usesEncoderFrame = 1;  // 'uenf'
  Bool8 deinterlace = 0;       // 'dint'
  FourCC scalingMode = 0;      // 'scam'

  const Frame& Output() const {
    return usesEncoderFrame && ofEncoder.size.Given() ? ofEncoder : chosen;
  }
};

// What it should know of the movie or track that is exported.
struct SourceGeometry {
  FourCC apertureMode = 0;  // from which 'dscm' follows
  stdvideo::Size size;      // 'swdt', 'shgt'
};

enum class SaveStyle : u16 { kPlain = 1, kCompressedHeader = 2, kHinted = 3 };

// What a client stores as settings atoms, and what the dialog edits. An export changes none of it.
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

// Throws std::bad_alloc.
inline ExportSettings CopyOf(const ExportSettings& settings) {
  return {
      .exportsVideo = settings.exportsVideo,
      .exportsSound = settings.exportsSound,
      .video = CopyOfHandle(settings.video.Get()),
      .sound = CopyOfHandle(settings.sound.Get()),
      .geometry = settings.geometry,
      .mayCopyVideo = settings.mayCopyVideo,
      .effects = {CopyOfHandle(settings.effects[0].Get()), CopyOfHandle(settings.effects[1].Get())},
      .movieTimeScale = settings.movieTimeScale,
      .fastStart = settings.fastStart,
      .saveStyle = settings.saveStyle,
      .hints = CopyOfHandle(settings.hints.Get())};
}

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
};

}  // namespace exporting
