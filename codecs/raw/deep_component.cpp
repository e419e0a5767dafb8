/*
 * Connects the deep band drawing to the calls of a band decompressor component. Preflight tells
 * the caller which destination formats and abilities there are, BeginBand reads the request into a
 * DeepBand, and DrawBand adds the destination's address and draws. The DeepBand lives in the
 * frame's record and goes on from band to band, so a first band has to come before the others; the
 * scaler belongs to the instance and is shared by its frames.
 */
#include <algorithm>

#include "codecs/raw/deep_band.h"
#include "codecs/raw/raw_component.h"
#include "codecs/shell/codec_traits.h"
#include "support/exported.h"

// SixteenDeep_CD: draws pictures of 16 bits a sample. One component serves all four formats; the
// subtype that an instance was opened for says which it draws.
namespace raw {
namespace {

struct Decompressor : BandDecompressor {
  WantedFormats formats;
  std::optional<DeepRowScaler> scaler;
};

// The storage parameter goes unused, because OpenBandDecompressor makes the instance's storage.
// The registrations give bits per pixel: 64 is four samples of 16 bits, 48 three, 32 two.
ComponentResult Open(Decompressor*, Instance self) {
  const ComponentResult result = OpenBandDecompressor<Decompressor>(nullptr, self);
  if (result != kSuccess) return result;
  RegisterPixelFormat(kArgb16, PixelFormatRegistration::kAlpha, 64);
  RegisterPixelFormat(kRgb16, 0, 48);
  RegisterPixelFormat(kGrayAlpha16,
                      PixelFormatRegistration::kGray | PixelFormatRegistration::kAlpha, 32);
  RegisterPixelFormat(kGray16, PixelFormatRegistration::kGray, 16);
  return kSuccess;
}

ComponentResult GetCodecInfo(Decompressor* decompressor, CodecTraits* traits) {
  // Each subtype has a resource of its own; the last one is for kArgb16, the only format left
  // after the three tests.
  const FourCC format = decompressor->subtype;
  const i16 resource = format == kGray16        ? -19060
                       : format == kGrayAlpha16 ? -19061
                       : format == kRgb16       ? -19062
                                                : -19063;
  return CopyCodecTraits(decompressor->self, resource, traits);
}

// The codec draws a scaled picture itself when nothing but scaling is asked for, and not mirrored.
bool IsScaled(const BandDecompressRequest& request) {
  // The kind is tested first, so the transform is read just for the two scaling kinds. A factor of
  // zero or below, which would flatten or mirror the picture, is turned down.
  return (request.matrixKind == BandDecompressRequest::kScaled ||
          request.matrixKind == BandDecompressRequest::kScaledAndMoved) &&
         request.transform->m[0][0] > 0 && request.transform->m[1][1] > 0;
}

// 8-bit gray is also named by its depth alone, where the picture has no table but the standard one.
bool IsStandardGray(const PixMap& map, const ImageFormatDesc& picture) {
  // Both sides must name table 40, the destination by its table's seed and the picture by its
  // table id. A destination without a table fails before the table is read.
  return map.pixelSize == 8 && map.colours &&
         static_cast<const ColourTableRecord*>(*map.colours)->seed == 40 &&
         picture.colourTableId == 40;
}

ComponentResult Preflight(Decompressor* decompressor, BandDecompressRequest* request) {
  BandCapabilities& capabilities = *request->capabilities;
  // A band may be a single row, since the reading position is kept between bands.
  capabilities.bandHeight = capabilities.bandIncrement = 1;
  capabilities.wantedDepth = 0;
  capabilities.extraWidth = capabilities.extraHeight = 0;
  // Each ability is claimed when this request needs it, and flags that are set already stay.
  if (request->mask) capabilities.flags |= BandCapabilities::kDrawsMasked;
  if (IsScaled(*request)) capabilities.flags |= BandCapabilities::kDrawsScaled;
  if (request->dataLoad.proc) capabilities.flags |= BandCapabilities::kLoadsInPieces;

  const FourCC source = decompressor->subtype, destination = FormatOf(request->destination);
  WantedFormats& formats = decompressor->formats;
  // The list is begun anew for each request. Its order differs by case: a destination in the
  // picture's own format puts that format first, so the pixels can be copied, while for others the
  // 8-bit formats come before it.
  if (!formats.Start()) return kOutOfMemory;
  if (source == kGray16) {
    if (destination == source) {
      formats.Add(source);
      formats.Add(40);
    } else {
      if (IsStandardGray(request->destination, DescriptionOf(request->description))) formats.Add(8);
      formats.Add(40);
      formats.Add(source);
    }
  } else if (destination == source) {
    formats.Add(source);
    formats.AddOfDepth(32, source);
  } else {
    // These are the 32-bit orders that the row converter can write. With another destination, such
    // as '24BG', 0 is passed in place of a format.
    const bool isDrawn = destination == 32 || destination == 'BGRA' || destination == 'ABGR' ||
                         destination == 'RGBA';
    formats.AddOfDepth(32, isDrawn ? destination : 0);
    formats.Add(source);
  }
  request->wantedFormats = formats.List();
  return kSuccess;
}

ComponentResult BeginBand(Decompressor* decompressor, BandDecompressRequest* request,
                          BandDrawRecord* draw, u32) {
  DeepBand& band = FrameRecordOf<DeepBand>(draw);
  const DataLoader loader{request->dataLoad.proc, request->dataLoad.refCon};
  // The first band sets up the picture and the reading position. Later bands take only a new
  // loader from their request and read on from where the record stands.
  if (request->conditionFlags & BandDecompressRequest::kFirstBand) {
    const ImageFormatDesc& description = DescriptionOf(request->description);
    Picture picture{decompressor->subtype, description.width, description.height, 0};
    // The row length comes from the data size, so padding is included: 6000 bytes in 10 rows make
    // 600 a row. A size of zero, or one smaller than the height, gives 0, and the rows are then
    // taken as packed. The height is tested first because it is the divisor.
    if (picture.height > 0) picture.rowBytes = description.dataSize / picture.height;
    if (picture.rowBytes == 0) picture.rowBytes = picture.width * BytesPerPixel(picture.format);
    // A negative size counts as no data; cast as it is, it would become an enormous length.
    const std::span data(draw->data, static_cast<std::size_t>(std::max(request->bufferSize, 0)));
    if (const Status status = BeginDeepFrame(band, picture, data, loader)) return status;
  } else {
    band.rows.data.LoadWith(loader);
  }
  if (band.picture.height == 0) return kBadParameter;  // no first band came before

  const PixMap& map = request->destination;
  const Rect& place = request->destinationRect;
  band.format = FormatOf(map);
  band.dithered = (request->transferMode & kDitherMode) != 0;
  // The record still holds the mask of the band before, which must not apply when this request has
  // none.
  band.mask = {};
  if (const BitMap* mask = request->mask) {
    band.mask = {static_cast<const u8*>(mask->base), mask->rowBytes, mask->bounds.top,
                 mask->bounds.bottom};
  }
  // The lines are the picture's, the width and height those of the destination rectangle, and the
  // last value the height of the whole destination map.
  const BandPlace bandPlace{request->startLine, request->stopLine, place.right - place.left,
                            place.bottom - place.top, map.bounds.bottom - map.bounds.top};
  IsScaled(*request) ? PlaceScaledDeepBand(band, bandPlace) : PlaceDeepBand(band, bandPlace);
  draw->frameType = 1;
  return kSuccess;
}

ComponentResult DrawBand(Decompressor* decompressor, BandDrawRecord* draw) {
  // BeginBand has filled in everything else in this record; only the address and row length arrive
  // with this call.
  DeepBand& band = FrameRecordOf<DeepBand>(draw);
  band.base = draw->base;
  band.rowBytes = draw->rowBytes;
  return DrawDeepBand(band, decompressor->scaler);
}

using Selectors = RawDecompressorTable<On<-1, Open>, On<-2, CloseBandDecompressor<Decompressor>>,
                                       Version<0x00030016>, On<0, GetCodecInfo>, On<512, Preflight>,
                                       On<513, SetUpFrameRecord<DeepBand, 1>>, On<514, BeginBand>,
                                       On<515, DrawBand>>;

}  // namespace
}  // namespace raw

EXPORTED ComponentResult SixteenDeep_CDComponentDispatch(ComponentParamBlock* block,
                                                         void* storage) {
  return DispatchDelegating<raw::Selectors, &BandDecompressor::baseCodec>(block, storage);
}
