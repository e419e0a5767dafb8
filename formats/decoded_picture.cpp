/*
 * Settles how large pictures are to be and decodes frames into an offscreen of that size. Begin
 * ties a decoder to one description, one offscreen and one scaling matrix; Decode then draws each
 * frame into the same pixels, which a later Begin replaces.
 */
#include "formats/decoded_picture.h"

#include <algorithm>

#include "host/arithmetic.h"
#include "host/drawing.h"

namespace formats {
namespace {

i16 PixelsOf(exporting::Questions& source, FourCC code) {
  Fixed value = 0;
  source(code, value);  // the movie exporter answers these with a value and an error
  // 0x01400000 becomes 320; a negative size becomes 0, which stands for not known.
  return std::max<i16>(HostFixedRound(value), 0);
}

}  // namespace

OutputSize OutputSize::AskedOf(exporting::Questions& source, bool keepsStoredSize) {
  OutputSize size{PixelsOf(source, 'wdth'), PixelsOf(source, 'hegt')};
  if (keepsStoredSize) return size;
  // Each side falls back by itself: a 'wdth' of 320 without a 'hegt', but with a 'shgt' of 240,
  // gives 320 by 240.
  if (size.width == 0) size.width = PixelsOf(source, 'swid');
  if (size.height == 0) size.height = PixelsOf(source, 'shgt');
  return size;
}

OutputSize OutputSize::ShownBy(exporting::Questions& source) {
  return {PixelsOf(source, 'swid'), PixelsOf(source, 'shgt')};
}

void OutputSize::TakeMissingFrom(ImageDescHandle description) {
  if (width == 0) width = DescriptionOf(description).width;
  if (height == 0) height = DescriptionOf(description).height;
}

Status DecodedPicture::Begin(ImageDescHandle description, std::span<const u8> first,
                             OutputSize size, u32 depth, ColourTable colours) {
  // The old decoder goes first, since it was begun with the description and the offscreen that are
  // replaced below.
  decoder_.Reset();
  description_.Reset(HostHandleDuplicateChecked(description));
  if (!description_) return kOutOfMemory;
  const Rect whole{0, 0, DescriptionOf(description).height, DescriptionOf(description).width};
  const Rect bounds = size.Bounds();
  if (whole.right <= 0 || whole.bottom <= 0) return kBadSampleDescription;

  if (const Status status = HostOffscreenNewForFormat(world_.Out(), depth, &bounds, colours,
                                                      nullptr, kOffscreenForCodecs))
    return status;
  // The pixels stay locked after this call, since each later Decode draws into them.
  HostPixelsLock(Pixels());
  Matrix scaling{};
  // For a size of 320 by 240, frames of 640 by 480 are halved each way.
  HostMatrixFromRects(&scaling, &whole, &bounds);
  return HostSequenceDecompressBeginWithData(
      decoder_.Out(), description_.Get(), first.data(), static_cast<u32>(first.size()),
      world_.Get(), nullptr, nullptr, &scaling, kDitherMode, nullptr, 0, kHighAccuracy, 0);
}

Status DecodedPicture::Deinterlace() {
  return HostSequenceSetFlags(decoder_.Get(), kSequenceDeinterlaces, kSequenceDeinterlaces);
}

Status DecodedPicture::Decode(std::span<const u8> frame) {
  return HostSequenceDecompressFrame(decoder_.Get(), frame.data(), static_cast<u32>(frame.size()),
                                     0, nullptr, nullptr);
}

}  // namespace formats
