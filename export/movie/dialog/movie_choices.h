#pragma once

#include "dialogs/media_groups.h"
#include "export/movie/exporter.h"

// The rules of the export dialog, apart from what its buttons open.
namespace exporting {

enum MovieItem : i16 {
  kVideoButton = 3,
  kFilterButton,
  kSizeButton,
  kSoundButton,
  kVideoBox,
  kSoundBox,
  kVideoPane,
  kSoundPane,
  kTranscodeBox,
  kVideoFrame,
  kSoundFrame,
  kFastStartBox,
  kStylePopup,  // its entries are the values of SaveStyle
  kHintsButton,
  kSavingFrame,
};

struct MovieChoices {
  MovieChoices(ExportSettings copy, bool hasVideo, bool hasSound);

  ItemStates Show() const;
  void Apply(const Hit& hit);

  ExportSettings settings;  // but for which kinds are exported, which the groups say
  MediaGroups groups;
  bool canTranscode = false;
};

}  // namespace exporting
