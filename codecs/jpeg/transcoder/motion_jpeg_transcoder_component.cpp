/*
 * Offers the two conversions as components, whose calls arrive as numbered selectors and are sent
 * on by a table. Begin describes the converted images and stores in the instance record how far
 * the source's field sizes hold, so it must come before the first frame of a sequence. Convert
 * then turns one frame at a time into a new block, which the caller gives back through the dispose
 * selector.
 */
#include <cstring>

#include "codecs/jpeg/transcoder/motion_jpeg_transcoder.h"
#include "codecs/shell/image_transcoder.h"
#include "host/image_records.h"
#include "host/images.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"
#include "support/numbers.h"
#include "support/scope_exit.h"

// The two transcoders between the formats A and B of Motion-JPEG.

namespace {

struct MjpegTranscoderGlobals {
  Instance self;
  jpeg::FieldSizes sizes;  // of the format B frames of the sequence under way
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<MjpegTranscoderGlobals>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(MjpegTranscoderGlobals* transcoder, Instance) {
  return FreeInstanceRecord(transcoder);
}

// Writers of the vendor 'rop1' before version 2.3 left wrong field sizes.
jpeg::FieldSizes FieldSizesOf(const ImageFormatDesc& source) {
  // Versions 1.9 and 2.2 count as old, 2.3 and 3.0 do not.
  const bool old = source.version < 2 || (source.version == 2 && source.revision < 3);
  return source.vendor == 'rop1' && old ? jpeg::FieldSizes::kWrong : jpeg::FieldSizes::kRight;
}

template <FourCC Target>
ComponentResult Begin(MjpegTranscoderGlobals* transcoder, ImageDescHandle source,
                      ImageDescHandle* target, const void*, u32) {
  if (const Status status = CopyDescription(source, Target, target)) return status;
  CodecTraits traits;
  const bool named = HostCodecGetTraits(&traits, Target, 0) == kSuccess;
  ImageFormatDesc& description = DescriptionOf(*target);
  // Without an answer from the host the name stays as CopyDescription left it.
  if (named) std::memcpy(description.name, traits.name, sizeof description.name);
  description.vendor = 'brnl';
  // Set in both directions, though just the way from B to A reads it.
  transcoder->sizes = FieldSizesOf(DescriptionOf(source));
  return kSuccess;
}

template <class Transcode>
ComponentResult Convert(const void* data, u32 size, void** converted, u32* convertedSize,
                        Transcode transcode) {
  if (size == 0) return kBadParameter;
  // Doubled in 64 bits and then capped: a size of 3,000,000,000 would wrap in 32 bits but gives
  // 4,294,967,295 here. Stuffing adds at most one byte for each byte of data, hence the factor.
  const u32 room = Saturate<u32>(2 * i64{size});
  void* block = HostBlockNewA(room);
  if (!block) return HostMemoryErrorA();
  // Frees the block when the frame turns out damaged. After the dismissal it belongs to the
  // caller.
  ScopeExit release([block] { HostBlockReleaseA(block); });
  const std::optional<std::size_t> written =
      transcode({static_cast<const u8*>(data), size}, {static_cast<u8*>(block), room});
  if (!written) return kDamagedData;
  release.Dismiss();
  *convertedSize = static_cast<u32>(*written);
  *converted = block;
  // Gives back the unused part of the room. The caller's pointer is set already, so the block has
  // to stay where it is.
  HostBlockResizeA(block, *convertedSize);
  return kSuccess;
}

using Frame = std::span<const u8>;
using Output = std::span<u8>;

ComponentResult TranscodeMjpegBToA(MjpegTranscoderGlobals* transcoder, const void* data, u32 size,
                                   void** converted, u32* convertedSize) {
  // The sizes are read at the time of the call, from what Begin stored for this sequence.
  return Convert(data, size, converted, convertedSize, [transcoder](Frame frame, Output output) {
    return jpeg::TranscodeMjpegBToA(frame, transcoder->sizes, output);
  });
}

ComponentResult TranscodeMjpegAToB(MjpegTranscoderGlobals*, const void* data, u32 size,
                                   void** converted, u32* convertedSize) {
  return Convert(data, size, converted, convertedSize, jpeg::TranscodeMjpegAToB);
}

// Begin allocates nothing for the transcoder itself, so a sequence leaves nothing to free.
ComponentResult End(MjpegTranscoderGlobals*) { return kSuccess; }

// Target is the format written into the new description, and Transcode is the function for one
// frame. They have to name the same direction.
template <FourCC Target, auto Transcode>
using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x0001000E>, On<1, Begin<Target>>,
                  On<2, Transcode>, On<3, DisposeTranscodedData>, On<4, End>>;

}  // namespace

EXPORTED ComponentResult MJPEGBTOATranscoderComponentDispatch(ComponentParamBlock* block,
                                                              void* storage) {
  return Dispatch<Selectors<'mjpa', TranscodeMjpegBToA>>(block, storage);
}

EXPORTED ComponentResult MJPEGATOBTranscoderComponentDispatch(ComponentParamBlock* block,
                                                              void* storage) {
  return Dispatch<Selectors<'mjpb', TranscodeMjpegAToB>>(block, storage);
}
