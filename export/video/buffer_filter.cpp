/*
 * Takes pixel buffers through a track's filter. Begin prepares the filter and the description of
 * its results and must succeed before Render, which turns one source buffer into one new buffer.
 * The source description is kept between frames, so that the filter is told about its source only
 * when that changes.
 */
#include "export/video/buffer_filter.h"

#include "host/handle_bytes.h"
#include "support/scope_exit.h"

namespace exporting {
namespace {

Status CopyExtension(ImageDescHandle from, FourCC type, ImageDescHandle to) {
  OwnedHandle data;
  const Status status = HostImageDescGetExtension(from, data.Out(), type, 1);
  // A source without this extension is no failure: the results go without it as well.
  if (status == kPropertyUnknown) return kSuccess;
  return status ? status : HostImageDescAddExtension(to, data.Get(), type);
}

}  // namespace

Rect BufferFilter::Bounds(const VideoSettings& video, ImageDescHandle source) {
  const ImageFormatDesc& stored = DescriptionOf(source);
  // A Rect lists top, left, bottom, right, hence the height in front of the width.
  return video.FiltersStoredSize() ? Rect{0, 0, stored.height, stored.width} : video.FrameRect();
}

Status BufferFilter::Begin(const VideoSettings& video, ImageDescHandle source) {
  if (const Status status = filter_.Begin(video.filter.Get(), 32, Bounds(video, source)))
    return status;
  sourceDescription_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  if (!sourceDescription_) return kOutOfMemory;
  if (const Status status = HostImageDescFromPixmap(filter_.Result(), resultDescription_.Out()))
    return status;
  const Status status = CopyExtension(source, 'clap', resultDescription_.Get());
  return status ? status : CopyExtension(source, 'pasp', resultDescription_.Get());
}

Status BufferFilter::Render(PixelBuffer source, i32 time, i32 duration, OwnedPixelBuffer& result) {
  Bool8 changed = 0;
  if (const Status status =
          HostImageDescFromPixelBuffer(source, sourceDescription_.Get(), &changed))
    return status;
  if (changed)
    if (const Status status = filter_.SetSource(sourceDescription_.Get())) return status;

  // The base address may be used only while the buffer is locked; the scope exit unlocks it on
  // each way out below.
  if (const Status status = HostPixelBufferLock(source)) return status;
  const ScopeExit unlock([&] { HostPixelBufferUnlock(source); });
  const std::span pixels(
      static_cast<const u8*>(HostPixelBufferBaseAddress(source)),
      std::size_t{HostPixelBufferRowBytes(source)} * HostPixelBufferHeight(source));
  if (const Status status = filter_.Render(pixels, time, duration)) return status;

  // The filter's pixmap serves for the next frame again, so a result that only pointed to it would
  // change later.
  constexpr u32 kCopiesPixels = 1;
  return HostPixelBufferNew(nullptr, resultDescription_.Get(),
                            HostPixmapBaseAddress(filter_.Result()),
                            static_cast<u32>(DescriptionOf(resultDescription_.Get()).dataSize),
                            kCopiesPixels, nullptr, nullptr, nullptr, result.Out());
}

}  // namespace exporting
