/*
 * Keeps a zero-terminated list in a handle that is allocated once and then reused, so Start must
 * have succeeded before a format is added.
 */
#include "codecs/shell/band_decompressor.h"

#include "host/image_codecs.h"

bool WantedFormats::Start() {
  if (!list_) list_.Reset(HostHandleNewZeroedChecked(kRoom * sizeof(FourCC)));
  if (!list_) return false;
  count_ = 0;
  Formats()[0] = 0;
  return true;
}

void WantedFormats::Add(FourCC format) {
  // One slot stays free for the 0, so 32 formats fit.
  if (count_ + 1 == kRoom) return;
  Formats()[count_++] = format;
  Formats()[count_] = 0;
}

void WantedFormats::AddOfDepth(u32 depth, FourCC preferred) {
  FourCC* cursor = Formats() + count_;
  HostPixelFormatListAdd(depth, &cursor, preferred);
  count_ = static_cast<int>(cursor - Formats());
  Formats()[count_] = 0;
}
