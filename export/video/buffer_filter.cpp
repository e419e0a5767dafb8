#include "export/video/buffer_filter.h"

#include <algorithm>

#include "export/video/session_options.h"
#include "support/scope_exit.h"

namespace exporting {

Status BufferFilter::Begin(const VideoSettings& video, const Rect& bounds) {
  if (const Status status = filter_.Begin(video.filter.Get(), 32, bounds)) return status;
  sourceDescription_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  if (!sourceDescription_) return kOutOfMemory;
  OwnedKW<KWDictionary> attributes;
  if (const Status status = NewBufferAttributes(bounds, attributes)) return status;
  return HostPixelBufferPoolNew(nullptr, nullptr, attributes.get(), pool_.Out());
}

Status BufferFilter::Render(PixelBuffer source, i32 time, i32 duration, OwnedPixelBuffer& result) {
  Bool8 changed = 0;
  if (const Status status =
          HostImageDescFromPixelBuffer(source, sourceDescription_.Get(), &changed))
    return status;
  if (changed)
    if (const Status status = filter_.SetSource(sourceDescription_.Get())) return status;

  if (const Status status = HostPixelBufferLock(source)) return status;
  const ScopeExit unlock([&] { HostPixelBufferUnlock(source); });
  const std::span pixels(
      static_cast<const u8*>(HostPixelBufferBaseAddress(source)),
      std::size_t{HostPixelBufferRowBytes(source)} * HostPixelBufferHeight(source));
  if (const Status status = filter_.Render(pixels, time, duration)) return status;

  if (const Status status = HostPixelBufferPoolCreateBuffer(nullptr, pool_.Get(), result.Out()))
    return status;
  return CopyResultTo(result.Get());
}

Status BufferFilter::CopyResultTo(PixelBuffer buffer) const {
  if (const Status status = HostPixelBufferLock(buffer)) return status;
  const auto* from = static_cast<const u8*>(HostPixmapBaseAddress(filter_.Result()));
  auto* to = static_cast<u8*>(HostPixelBufferBaseAddress(buffer));
  const u32 fromRow = static_cast<u32>(HostPixmapRowBytes(*filter_.Result()));
  const u32 toRow = HostPixelBufferRowBytes(buffer);
  for (u32 rows = HostPixelBufferHeight(buffer); rows > 0; --rows, from += fromRow, to += toRow)
    std::copy_n(from, std::min(fromRow, toRow), to);
  return HostPixelBufferUnlock(buffer);
}

}  // namespace exporting
