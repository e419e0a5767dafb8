#pragma once

#include "dialogs/item_states.h"
#include "export/movie/dialog/size_presets.h"

// The rules of the size dialog.
namespace exporting {

enum SizeItem : i16 {
  kSizePopup = 4,
  kWidthField,
  kHeightField,
  kKeepShapeBox,
  kScalingPopup,
  kDeinterlaceBox,
  kTimesSign,
  kFormatNote,
  kEncoderNote,
};

struct SizeSettings {
  FrameShape shape = {};
  bool usesEncoderFrame = false;
  FourCC scalingMode = 0;
  bool deinterlace = false;

  bool operator==(const SizeSettings&) const = default;
};

class SizeChoices {
 public:
  // What the dialog tells, but cannot change.
  struct Facts {
    stdvideo::Size source;
    std::optional<FrameShape> ofEncoder = {};   // where the compressor has a size of its own
    std::vector<std::string> formatNotes = {};  // from kFirstVideoFormat on
    std::string encoderNote = {};               // that it has none
  };

  SizeChoices(const SizeSettings& stored, Facts facts);

  ItemStates Show() const;
  Reaction Apply(const Hit& hit);
  // The items cannot show all that may be stored, so size and scaling stay until theirs are used.
  SizeSettings Settings() const;

 private:
  void ChooseEntry(int entry);
  bool CanScale() const;
  bool CanFit() const;
  std::string FormatNote() const;
  ItemStates ShowSize() const;

  SizeSettings stored_;
  Facts facts_;
  int entry_ = kSourceSize;
  std::string width_, height_;  // of kCustomSize
  bool keepsShape_;
  FourCC scalingMode_;
  bool sizeWasUsed_ = false, scalingWasUsed_ = false;
};

}  // namespace exporting
