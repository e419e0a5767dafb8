/*
 * Shows the test image in a dialog item as it looks once compressed with the current settings. The
 * preview calls back into Compress when it needs an image, and that asks for the settings afresh
 * each time, so a redraw follows their changes. A failed attempt is remembered with its time, and
 * Idle tries again later.
 */
#include "settings/stdc/preview/preview_item.h"

#include "codecs/progress.h"
#include "dialogs/dialog_items.h"
#include "host/image_codec_calls.h"
#include "host/owned_instance.h"

namespace stdc {

namespace {

using settings::preview::CompressedImage;

constexpr u32 kTicksToNextTry = 2 * kTicksPerSecond;
constexpr u32 kCompressionFlags = 0x8000;

Status StopForInput(i16 message, Fixed, void*) {
  Event event;
  // Input is looked for only when progress is reported, and a waiting click or key then ends the
  // compression early, so that the dialog does not hang on a slow codec.
  const bool stops = message == Progress::kFractionDone &&
                     HostEventPending(MaskOf(Event::kMouseDown) | MaskOf(Event::kKeyDown), &event);
  return stops ? kStoppedByProgress : kSuccess;
}

Status CompressWith(const PreviewSettings& settings, PixMapHandle pixels, CompressedImage* image) {
  const SptlRecord& sptl = settings.sptl;
  OwnedInstance own;
  // Codec settings need an open instance to hold them. If it cannot be opened, the compression
  // goes on with the component and without these settings.
  if (settings.codecSettings && HostComponentOpenInstanceOut(sptl.codec, own.Out()) == kSuccess)
    CallImageCodecSetSettings(own.Get(), settings.codecSettings);
  const Component codec = own ? own.Get() : sptl.codec;

  u32 size = 0;
  const Rect all = (*pixels)->bounds;
  if (const Status status = HostImageMaxCompressionSize(
          pixels, &all, sptl.depth, sptl.spatialQuality, sptl.codecType, codec, &size))
    return status;
  image->description.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  image->data.Reset(HostHandleNewChecked(size));
  if (!image->description || !image->data) return kOutOfMemory;

  constexpr CodecProgressRecord progress{StopForInput, nullptr};
  // The compressor writes through a plain pointer, so the handle must not move until it is done.
  const HandleLock data(image->data.Get());
  return HostImageCompress(pixels, &all, sptl.depth, sptl.spatialQuality, sptl.codecType, codec,
                           nullptr, kCompressionFlags, 0, nullptr, &progress,
                           image->description.Get(), data.Bytes().data());
}

}  // namespace

// frame_ has to be initialised before preview_, which is placed one pixel inside it. The callback
// holds this, so the item must stay at its address.
PreviewItem::PreviewItem(Dialog dialog, i16 item, TestImage* image,
                         std::function<PreviewSettings()> settings)
    : frame_(GetDialogItemRect(dialog, item)),
      image_(image),
      settings_(std::move(settings)),
      preview_(dialog, Inset(frame_, 1, 1), settings::preview::KeepHalving::kIfItFills,
               std::bind_front(&PreviewItem::Compress, this)) {
  preview_.Take(image_);
}

Status PreviewItem::Compress(PixMapHandle pixels, CompressedImage* image) {
  const Status status = CompressWith(settings_(), pixels, image);
  // Being stopped by input counts as a failure too, and success clears the time, which ends the
  // attempts in Idle.
  failedAt_ = status ? std::optional(HostEventTickCount()) : std::nullopt;
  return status;
}

void PreviewItem::Draw() {
  HostDialogDrawGroupFrame(&frame_);
  preview_.Draw();
}

void PreviewItem::Refresh() {
  if (image_->changed) preview_.Take(image_);
  preview_.Refresh();
}

void PreviewItem::FollowImage() {
  if (image_->changed) Refresh();
}

void PreviewItem::Idle() {
  // Tries only if an attempt has failed and two seconds have passed, so that a codec that keeps
  // failing does not take up all idle time.
  if (preview_.IsMissing() && failedAt_ && HostEventTickCount() - *failedAt_ >= kTicksToNextTry)
    preview_.Draw();
}

void PreviewItem::ShowCursor(Point mouse, u16 modifiers) const {
  if (image_->source.kind != Source::kNone) preview_.ShowCursor(mouse, modifiers);
}

}  // namespace stdc
