#pragma once

#include "export/video/video_settings.h"
#include "formats/decoded_picture.h"
#include "formats/dv/stream_kind.h"

// What becomes of a picture's shape, and of its fields, where it is fitted into a DV frame.
namespace dv {

using exporting::KeepsShape;

// Whether the pixels have the shape of the stream's own, or do not tell theirs.
bool HasShapeOf(ImageDescHandle description, const StreamKind& kind);

// A description that tells of no pixels but square ones, as many programs write it whatever the
// shape, gets the shape in which the source shows its pictures.
Status DescribeShape(ImageDescHandle description, formats::OutputSize shown);

// A clean aperture as high as the frame keeps its rows. The stream shows the lower field first, so
// it has to begin with the field that comes second.
Status KeepFieldOrder(ImageDescHandle description, const StreamKind& kind);

// Whether pictures of two fields get another height. That would mix lines of both, and all that
// moves would be there twice.
bool MixesFields(ImageDescHandle description, const StreamKind& kind, FourCC scaling);

}  // namespace dv
