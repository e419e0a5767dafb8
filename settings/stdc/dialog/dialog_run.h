#pragma once

#include "dialogs/shown_items.h"
#include "host/menus.h"
#include "settings/codec_options.h"
#include "settings/stdc/dialog/appearance.h"
#include "settings/stdc/instance.h"
#include "settings/stdc/preview/preview_item.h"

namespace stdc {

// The items of the settings dialog while they are in use: in a window of their own (modal_run.cpp)
// or, when the instance has a panel client, in that one's dialog (panel.cpp).
//
// Values become Choices (choices.h), which the items show (appearance.h). Events (events.cpp) and
// hits (hits.cpp) change the choices, and fields.h makes values of them again.
class DialogRun {
 public:
  // Item numbers in what follows are the dialog's. It must outlast the run.
  DialogRun(Settings* settings, Dialog dialog, i16 firstItem);
  DialogRun(const DialogRun&) = delete;
  ~DialogRun();

  // A parameter record has no place for a data rate, nor for the compressor's own settings. The
  // library's resource file must be open.
  ComponentResult Install(u32 flags, const Values& values, bool forRecord);
  // Shows other values, and if asked for the options that are stored beside them.
  void Load(const Values& values, bool withStoredOptions);

  // As a dialog's filter.
  bool HandleEvent(Event* event, i16* item);
  // Whether the run had anything to do with it.
  bool HandleHit(i16 item);
  bool OpensCodecDialog(i16 item) const;
  // For a client that may have set another.
  void FollowTestImage();

  // When something cannot be stored it is selected, and the choices stay as they are.
  bool Validate();
  // What OK would store; of a field that it would refuse, the last valid number.
  Values CurrentValues();
  // Those of the chosen compressor, or null. They stay the run's.
  Handle CodecSettings() const { return codecSettings_[choices_.compressor].Get(); }

  // Takes the compressor's panel away, which keeps its settings.
  void RemoveCodecPanel();

 private:
  // The host calls these two without a word of the run, also when no call of StdC is running.
  static void DrawItem(Dialog dialog, i16 item);
  static Bool8 FilterCodecDialog(Dialog dialog, Event* event, i16* item);

  // dialog_run.cpp
  i16 Number(i16 item) const { return firstItem_ + item; }
  Status GiveMenus();
  void Draw(i16 item);
  void Show();
  void ReadFields();
  void Select(Item field);
  void PointAt(Item refusedField);
  Handle EnsureCodecSettings();
  void TakeStoredOptions(FourCC storedCodecType);
  void TakeCompressor();
  void AdjustQualities();
  void RefreshPreview();

  // hits.cpp
  bool Apply(i16 item, i16 value);
  void ChooseCompressor(std::size_t index);
  void RunCodecDialog();
  void Switch(Item field, bool on);
  void SetQuality(u32 quality, bool temporal);

  // events.cpp
  void FollowOptionKey(Point mouse, u16 modifiers);
  bool Click(Point mouse, u16 modifiers, i16* item);
  bool CommandKey(const Event& event, i16* item);
  bool QualityKey(const Event& event);
  bool PlainKey(char key);
  bool CanUse(Item item) const;

  Settings& settings_;
  const Instance client_;  // of a panel
  const Dialog dialog_;
  const i16 firstItem_;
  bool withCodecOptions_ = false, inCodecDialog_ = false;
  bool failedToDraw_ = false;  // for lack of memory, of which the next event tells

  Choices choices_;
  Appearance appearance_;
  ShownItems shown_;
  std::vector<Owned<Menu, HostMenuRelease>> menus_;
  std::vector<OwnedHandle> codecSettings_;  // for each compressor
  settings::CodecPanel codecPanel_;
  std::optional<PreviewItem> preview_;  // a panel has none
};

}  // namespace stdc
