/*
 * Connects the size dialog to the exporter's geometry. RunSizeDialog converts the 16.16 sizes to
 * whole pixels, lets SizeChoices answer the dialog through Show and Apply, and writes the result
 * back after success. The choices work on their own copy, so cancelling needs no undoing.
 */
#include "export/movie/dialog/size_dialog.h"

#include "dialogs/dialog_runner.h"
#include "dialogs/key_filters.h"
#include "dialogs/resource_texts.h"
#include "export/movie/dialog/size_choices.h"

namespace exporting {
namespace {

constexpr i16 kDialog = -19178, kEncoderNotes = -18563, kFormatNotes = -18564;

// The shift drops fractions: 0x02CF8000, which is 719.5, becomes 719.
FrameShape ShapeOf(const VideoGeometry::Frame& frame) {
  return {{static_cast<u32>(frame.size.width >> 16), static_cast<u32>(frame.size.height >> 16)},
          frame.aspect,
          frame.aperture};
}

void Store(const SizeSettings& settings, VideoGeometry& geometry) {
  // No item shows a size of the track, which would overrule the one that the user has chosen.
  if (settings.shape != ShapeOf(geometry.chosen)) geometry.chosen.track = {};
  // The old shape has been compared by now; writing the new size any earlier would make the two
  // look equal and keep the track's size.
  const auto& [size, aspect, aperture] = settings.shape;
  // SideOf limits typed sides to 32767, so they fit the upper 16 bits.
  geometry.chosen.size = {static_cast<Fixed>(size.width << 16),
                          static_cast<Fixed>(size.height << 16)};
  geometry.chosen.aspect = aspect;
  geometry.chosen.aperture = aperture;
  geometry.usesEncoderFrame = settings.usesEncoderFrame;
  geometry.scalingMode = settings.scalingMode;
  geometry.deinterlace = settings.deinterlace;
}

bool TakeDigitsOnly(Dialog, Event* event, i16* item) {
  return RefuseOtherCharacters(kDigits, *event, item);
}

}  // namespace

Status RunSizeDialog(Instance exporter, stdvideo::Size source,
                     const VideoGeometry::Frame& ofEncoder, VideoGeometry& geometry) {
  ModalDialog dialog(exporter, kDialog, nullptr, kVideoDialog);
  SizeChoices choices(
      {ShapeOf(geometry.chosen), geometry.usesEncoderFrame != 0, geometry.scalingMode,
       geometry.deinterlace != 0},
      {.source = source,
       .ofEncoder = ofEncoder.size.Given() ? std::optional(ShapeOf(ofEncoder)) : std::nullopt,
       .formatNotes = ResourceTexts(kFormatNotes),
       .encoderNote = ResourceText(kEncoderNotes, 1)});
  const Status status = RunDialog(dialog, choices, std::mem_fn(&SizeChoices::Show),
                                  std::mem_fn(&SizeChoices::Apply), {.filter = TakeDigitsOnly});
  // Any other status, such as that of a cancelled dialog, leaves the geometry as the caller passed
  // it.
  if (status == kSuccess) Store(choices.Settings(), geometry);
  return status;
}

}  // namespace exporting
