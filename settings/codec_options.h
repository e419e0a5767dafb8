#pragma once

#include "host/events.h"
#include "host/owned_instance.h"

// A compressor's own options in a settings dialog: a dialog of its own behind a button, or a panel
// of items that are appended.
namespace settings {

enum class CodecOptions { kNone, kDialog, kPanel };

CodecOptions CodecOptionsOf(Component codec);

// Runs the compressor's dialog over the current port's; 0 = the handle has new settings.
ComponentResult RunCodecDialog(Component codec, Handle codecSettings, DialogFilterProc filter);

// Without a panel, each call does nothing. It must go before its dialog does.
class CodecPanel {
 public:
  CodecPanel() = default;
  CodecPanel(const CodecPanel&) = delete;
  ~CodecPanel() { Remove(); }

  // Appends the items at the top left of the area item, with settings that may be null or empty.
  // After an error nothing is left of the panel.
  ComponentResult Install(Dialog dialog, i16 areaItem, Component codec, Handle codecSettings);
  // What the items hold goes into the handle, if one is given.
  void Remove(Handle codecSettings = nullptr);

  bool IsInstalled() const { return count_ != 0; }
  // The panel's items follow the dialog's own, up to this number.
  i16 LastItem() const { return first_ + count_; }

  // Both answer whether it was the panel's.
  bool HandleEvent(Event* event, i16* item) const;
  bool HandleHit(i16 item) const;

  // Whether the compressor accepts what its items hold.
  bool IsValid() const;
  // Puts that into the handle; answers whether it could.
  bool Save(Handle codecSettings) const;

 private:
  ComponentResult AppendItems(i16 areaItem);
  // Calls the compressor with its resource file current, where it finds the texts of its items.
  template <class Call, class... Arguments>
  ComponentResult Ask(const Call& call, Arguments... arguments) const;
  void Close();

  Dialog dialog_ = nullptr;
  OwnedInstance codec_;
  ResFile resources_ = -1;
  i16 first_ = 0, count_ = 0;
};

}  // namespace settings
