/*
 * Serves pixel buffers and the pools that make them. Buffers come from a frame with an image
 * description, from a client's own bytes, or from a pool's attributes. The creating functions
 * check their input before allocating and attach the client's release procedure last, so a failed
 * call never runs it. Retaining and releasing count references, while the simple queries go
 * through MapOf.
 */
#include "host/pixel_buffers.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/pixel_buffers.h"
#include "standin/images/uncompressed_frames.h"
#include "standin/routine_table.h"

namespace {

Status NewOfFrame(KWAllocator, ImageDescHandle description, const void* data, u32 size, u32 copy,
                  PixelBufferReleaseProc release, void* refCon, KWDictionary, PixelBuffer* buffer) {
  if (buffer) *buffer = nullptr;
  if (!IsDescription(description)) return kBadParameter;
  if (PixelFormatOf(description) == 0) return kCodecCannotDo;
  // Without a place for the result the call just tells whether the description could be used, so
  // data is not asked for.
  if (!buffer) return kSuccess;
  if (!data) return kBadParameter;

  // The copy comes before all that allocates: the data may lie in a handle that is not locked.
  std::span<const u8> frame(static_cast<const u8*>(data), size);
  std::vector<u8> own;
  // 'frame' now views the copy. Moving the vector into the buffer later keeps its storage in
  // place, so the mapped pixels stay valid.
  if (copy) frame = own = std::vector(frame.begin(), frame.end());
  std::optional<PixelStore> pixels;
  if (const Status status = MapFrame(description, frame, pixels))
    return status == kDamagedData ? kBadParameter : status;
  // Empty when nothing was copied; the client's bytes must then last until the release procedure
  // is called.
  pixels->KeepFrame(std::move(own));

  *buffer = NewObject<PixelBufferRecord>(std::move(*pixels));
  if (!*buffer) return kOutOfMemory;
  (*buffer)->aperture = ApertureOf(description);
  (*buffer)->release = {release, refCon, data};
  return kSuccess;
}

Status NewWithBytes(KWAllocator, u32 width, u32 height, u32 format, void* base, u32 rowBytes,
                    PixelBufferReleaseProc release, void* refCon, KWDictionary,
                    PixelBuffer* buffer) {
  *buffer = nullptr;
  // A width of 0xFFFFFFFF becomes 2147483647 here, where a plain conversion would make it -1.
  const BufferAttributes shape{format, Saturate<i32>(width), Saturate<i32>(height)};
  if (const Status status = CheckAttributes(shape)) return status;
  // Rows may be longer than the pixels need but not shorter, and all of them together must fit 31
  // bits: with a height of 1080, rowBytes may be at most 2147483647 / 1080 = 1988410.
  if (!base || rowBytes < RowLength(format, shape.width) || rowBytes > INT32_MAX / height)
    return kBadParameter;
  *buffer = NewObject<PixelBufferRecord>(
      PixelStore::Over(base, static_cast<i32>(rowBytes), format, shape.width, shape.height));
  if (!*buffer) return kOutOfMemory;
  (*buffer)->release = {release, refCon, base};
  return kSuccess;
}

// Pixels never move.
Status LockOrUnlock(PixelBuffer buffer) { return Alive(buffer) ? kSuccess : kBadParameter; }

// An empty one for what is no buffer.
PixMap MapOf(PixelBuffer buffer) { return Alive(buffer) ? buffer->pixels.Map() : PixMap{}; }

Status NewPool(KWAllocator, KWDictionary, KWDictionary bufferAttributes, PixelBufferPool* pool) {
  *pool = nullptr;
  PixelBufferPoolRecord record;
  // Checked once for the pool, so a bad format or size shows up here and not when a buffer is
  // made.
  if (const Status status = ReadAttributes(bufferAttributes, record.attributes)) return status;
  *pool = NewObject<PixelBufferPoolRecord>(record);
  return *pool ? kSuccess : kOutOfMemory;
}

Status NewFromPool(KWAllocator, PixelBufferPool pool, PixelBuffer* buffer) {
  *buffer = nullptr;
  if (!Alive(pool)) return kBadParameter;
  *buffer = NewPixelBuffer(pool->attributes).release();
  // The attributes were checked with the pool, so null means a lack of memory. The buffer's one
  // reference is the caller's, and it keeps no link to the pool.
  return *buffer ? kSuccess : kOutOfMemory;
}

}  // namespace

void ServePixelBuffers(RoutineTable& host) {
  host.Serve(HostPixelBufferNew, NewOfFrame);
  host.Serve(HostPixelBufferNewWithBytes, NewWithBytes);
  host.Serve(HostPixelBufferRetain, RetainObject<PixelBufferRecord>);
  host.Serve(HostPixelBufferRelease, ReleaseObject<PixelBufferRecord>);
  host.Serve(HostPixelBufferLock, LockOrUnlock);
  // Both do no more than check the buffer, so one function serves for the two.
  host.ServeSame(HostPixelBufferUnlock, HostPixelBufferLock);
  // Null for what is no buffer, as the empty map has no base.
  host.Serve(HostPixelBufferBaseAddress, [](PixelBuffer buffer) { return MapOf(buffer).base; });
  host.Serve(HostPixelBufferRowBytes,
             [](PixelBuffer buffer) -> u32 { return RowBytesOf(MapOf(buffer)); });
  host.Serve(HostPixelBufferHeight,
             [](PixelBuffer buffer) -> u32 { return HeightOf(MapOf(buffer).bounds); });

  host.Serve(HostPixelBufferPoolNew, NewPool);
  host.Serve(HostPixelBufferPoolCreateBuffer, NewFromPool);
  // Deleted outright, since pools have no reference count; buffers made from one live on.
  host.Serve(HostPixelBufferPoolRelease, DeleteObject<PixelBufferPoolRecord>);
}
