#pragma once

#include <string>

#include "export/movie/exporter.h"

// The buttons of the export dialog behind which the settings components stand. Each opens an
// instance for itself, and changes the settings only when the user confirms.
namespace exporting {

struct CodecDialogs {
  // Empty without the component.
  std::string VideoSummary() const;
  std::string SoundSummary() const;
  FourCC VideoCodec() const;  // 0 likewise

  void AskForVideo();
  void AskForSize();
  void AskForSound();

  const MovieExporter& exporter;
  Movie movie;  // may be 0
  Track track;
  DialogExtras owner;        // the export dialog
  ExportSettings& settings;  // its working copy
};

}  // namespace exporting
