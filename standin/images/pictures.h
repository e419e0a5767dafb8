#pragma once

#include <span>

#include "host/drawing.h"

// What is done with a recorded picture (drawing/picture_format.h) and needs codecs.

// A compressed image while its picture is drawn.
struct ImageSourceRecord {
  ImageDescHandle description;
  std::span<const u8> data;
  Rect source, destination;
  i16 mode;
};

// The standard drawing procedures of a port.
void DrawBits(const PixMap* bits, const Rect* source, const Rect* destination, i16 mode,
              RegionHandle);
void DrawCompressedImage(ImageSource image);

// Walks a picture; a status that a drawing procedure sets stands until the next picture.
void DrawPicture(PictureHandle picture, const Rect* rect);
void DrawPictureBytes(std::span<const u8> picture, const Rect* rect);

// Decodes 'gfxp', a frame that is a picture: over all of the pixels, on white.
Status DrawPictureFrame(ImageDescHandle, std::span<const u8> frame, const PixMap& pixels);

// The picture with each of its images compressed.
Status CompressPicture(PictureHandle source, PictureHandle destination, i16 depth,
                       ColourTable table, u32 quality, bool recompress,
                       const CodecProgressRecord* progress, FourCC codecType, Component codec);
