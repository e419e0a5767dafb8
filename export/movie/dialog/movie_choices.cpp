/*
 * Holds the state of the export dialog apart from the host: Show turns it into the states of the
 * items, and Apply puts a hit into it. The switches for video and sound start from the settings
 * but then live in the groups, so the settings are out of date on those two until the caller
 * stores them back.
 */
#include "export/movie/dialog/movie_choices.h"

namespace exporting {

MovieChoices::MovieChoices(ExportSettings copy, bool hasVideo, bool hasSound)
    : settings(std::move(copy)),
      groups{
          {{kVideoBox, kVideoFrame, kVideoPane, {kVideoButton, kFilterButton, kSizeButton}},
           hasVideo,
           settings.exportsVideo},
          {{kSoundBox, kSoundFrame, kSoundPane, {kSoundButton}}, hasSound, settings.exportsSound}} {
}

ItemStates MovieChoices::Show() const {
  // With fast start off the style keeps its value, but its popup and the hints button are both
  // dimmed.
  const bool isHinted = settings.fastStart && settings.saveStyle == SaveStyle::kHinted;
  ItemStates states = {{.item = kTranscodeBox,
                        .value = settings.mayCopyVideo != 0,
                        .dimmed = !groups.video.isOn || !canTranscode},
                       {.item = kFastStartBox, .value = settings.fastStart},
                       {.item = kSavingFrame, .title = kFastStartBox},
                       {.item = kStylePopup,
                        .value = static_cast<u16>(settings.saveStyle),
                        .dimmed = !settings.fastStart},
                       {.item = kHintsButton, .dimmed = !isHinted}};
  Append(states, groups.Show());
  return states;
}

void MovieChoices::Apply(const Hit& hit) {
  groups.Apply(hit);
  if (hit.item == kTranscodeBox) settings.mayCopyVideo = hit.value != 0;
  if (hit.item == kFastStartBox) settings.fastStart = hit.value;
  if (hit.item == kStylePopup) settings.saveStyle = static_cast<SaveStyle>(hit.value);
}

}  // namespace exporting
