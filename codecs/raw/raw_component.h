#pragma once

#include "codecs/shell/band_decompressor.h"

// What the decompressors of raw pictures have in common.
namespace raw {

void RegisterPixelFormat(FourCC format, u32 flags, i16 bitsPerPixel, Fixed gammaLevel = 0);

// Selector 8: the bytes of a frame without padding.
ComponentResult GetCompressedSize(BandDecompressor* decompressor, ImageDescHandle description,
                                  ParamSlot, ParamSlot, ParamSlot, u32* size);

// Selector 20: a new block for a whole picture becomes the request's destination. Selector 18
// releases it.
ComponentResult NewImageBuffer(BandDecompressor* decompressor, BandDecompressRequest* request,
                               ParamSlot, ParamSlot, ParamSlot);
ComponentResult ReleaseImageBuffer(BandDecompressor* decompressor, void* block);

// Rows: the format's own.
template <class... Rows>
using RawDecompressorTable =
    BandDecompressorTable<66, On<7, ForwardSelector7>, On<8, GetCompressedSize>,
                          On<18, ReleaseImageBuffer>, On<20, NewImageBuffer>, Accepted<516>,
                          Accepted<517>, Accepted<518>, Rows...>;

}  // namespace raw
