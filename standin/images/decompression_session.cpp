/*
 * Turns frames into pixel buffers for a client's procedure. Begin settles the size and format of
 * the buffers and must succeed before the first Decode, which makes its buffers from those
 * attributes. Decode runs the decompressor, copies the picture to a buffer and calls the procedure
 * before it returns. The buffer is used again for the next frame unless someone else still holds a
 * reference to it.
 */
#include "standin/images/decompression_session.h"

#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/shapes.h"
#include "standin/images/image_descriptions.h"
#include "support/byte_order.h"

namespace {

constexpr Status kFrameIsDamaged = -1;  // only the procedure is told so

}  // namespace

Status DecompressionOptionsRecord::Set(FourCC propertyClass, FourCC id, u32 size,
                                       const void* value) {
  if (propertyClass != 'idso' || (id != 'acur' && id != 'fiel' && id != 'apmd'))
    return kPropertyUnknown;
  if (size != sizeof(u32)) return kPropertySizeWrong;
  const u32 number = LoadLittle<u32>(value);
  if (id == 'acur') wishes.accuracy = number;
  if (id == 'apmd') apertureMode = number;
  // Both wishes are set each time, so a later value replaces the earlier one, and a number that is
  // neither of the two clears both.
  if (id == 'fiel') {
    wishes.singleField = number == kDecodeSingleField;
    wishes.deinterlace = number == kDecodeDeinterlaced;
  }
  return kSuccess;
}

DecompressionSessionRecord::DecompressionSessionRecord(ImageDescHandle description,
                                                       const DecompressionOptionsRecord& options,
                                                       const DecodedFrameCallback& callback)
    : decompressor_(HeapHandle(DuplicateHandle(description)), options.wishes),
      apertureMode_(options.apertureMode),
      callback_(callback) {}

Status DecompressionSessionRecord::Begin(KWDictionary attributes) {
  if (const Status status = decompressor_.OpenStatus()) return status;
  const Rect bounds = BoundsOf(decompressor_.Description());
  if (IsEmpty(bounds)) return kBadParameter;
  attributes_ = {32, WidthOf(bounds), HeightOf(bounds)};
  return ReadAttributes(attributes, attributes_);
}

// A buffer of another size still knows the shape of its picture, for whoever letterboxes it.
Aperture DecompressionSessionRecord::ApertureOfBuffers() const {
  const Rect encoded = BoundsOf(decompressor_.Description());
  const Rect buffer = RectOfSize(attributes_.width, attributes_.height);
  const bool asEncoded = apertureMode_ == 'enco' || apertureMode_ == 'clas';
  const Aperture own = asEncoded ? WholeAperture(encoded) : ApertureOf(decompressor_.Description());
  // In a picture 640 wide, a clean part from 8 to 632 becomes 4 to 316 in a buffer 320 wide.
  const Rect clean = MapRect(own.clean, encoded, buffer);
  return {IsEmpty(clean) ? buffer : clean, own.aspect};
}

Status DecompressionSessionRecord::Decode(std::span<const u8> data, const FrameTimeRecord* time,
                                          void* sourceRefCon) {
  // Most clients are done with a frame when the next one comes.
  if (!buffer_ || buffer_->references > 1) buffer_ = NewPixelBuffer(attributes_);
  if (!buffer_) return kOutOfMemory;
  // This second reference keeps the buffer alive if the procedure releases the session. It also
  // makes a Decode called from within the procedure take a new buffer, since the count is then
  // above 1.
  const CountedObject<PixelBufferRecord> buffer(RetainObject(buffer_.get()));
  const PixMap& pixels = buffer->pixels.Map();
  const Status status = decompressor_.Decode(data, pixels, kCopyMode);
  const PixMap* picture = decompressor_.Picture();
  // A failed frame goes on only if the client asked for such frames and there is a picture to
  // show. Otherwise the caller gets the status and the procedure isn't called.
  if (status != kSuccess && (!deliversDamagedFrames || !picture || status == kOutOfMemory))
    return status;
  CopyPixels(*picture, pixels);
  buffer->aperture = ApertureOfBuffers();

  callback_.proc(callback_.refCon, status == kSuccess ? kSuccess : kFrameIsDamaged,
                 DecodedFrameCallback::kDoneWithSource | DecodedFrameCallback::kHasBuffer,
                 buffer.get(), time ? time->value : 0, time ? time->duration : 0,
                 time ? kValidDisplayTime | kValidDisplayDuration : 0, sourceRefCon);
  return kSuccess;
}
