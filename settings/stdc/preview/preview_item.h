#pragma once

#include "settings/preview/preview.h"
#include "settings/stdc/short_names.h"

namespace stdc {

// What the preview is compressed with.
struct PreviewSettings {
  SptlRecord sptl;
  Handle codecSettings;  // may be null
};

// The framed preview of the settings dialog. Its compression gives way to the user: a click or a
// key stops it, and it is tried again two seconds later.
class PreviewItem {
 public:
  PreviewItem(Dialog dialog, i16 item, TestImage* image, std::function<PreviewSettings()> settings);
  PreviewItem(const PreviewItem&) = delete;

  void Draw();
  void Refresh();
  // Shows the test image anew if the client has set another.
  void FollowImage();

  // What is compressed, null without a test image.
  PixMapHandle Image() const { return preview_.Image(); }

  // For each event but updates.
  void Idle();
  void ShowCursor(Point mouse, u16 modifiers) const;
  void Click(Point mouse, u16 modifiers) { preview_.Click(mouse, modifiers); }

 private:
  Status Compress(PixMapHandle pixels, settings::preview::CompressedImage* image);

  Rect frame_;
  TestImage* image_;
  std::function<PreviewSettings()> settings_;
  settings::preview::Preview preview_;
  std::optional<u32> failedAt_;  // in ticks
};

}  // namespace stdc
