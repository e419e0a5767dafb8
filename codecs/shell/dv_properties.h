#pragma once

#include "codecs/dv/frame_headers.h"
#include "host/image_records.h"

// What an image description says about DV pictures beyond their size.
namespace dv {

#pragma pack(push, 2)
struct ColourSpace {
  FourCC kind;
  u16 primaries, transferFunction, matrix;
};
#pragma pack(pop)

constexpr PictureFields FieldsOf(PictureFlags flags) {
  return flags.progressive ? PictureFields{1, 0} : PictureFields{2, 14};
}

constexpr PixelAspect PixelAspectOf(System system, PictureFlags flags) {
  if (system == System::k625x50) return flags.wide ? PixelAspect{118, 81} : PixelAspect{59, 54};
  return flags.wide ? PixelAspect{40, 33} : PixelAspect{10, 11};
}

constexpr CleanAperture CleanApertureOf(System system) {
  if (system == System::k625x50) return {{41472, 59}, {576, 1}, {0, 1}, {0, 1}};
  return {{704, 1}, {480, 1}, {0, 1}, {0, 1}};
}

constexpr ColourSpace ColourSpaceOf(System system) {
  const u16 primaries = system == System::k625x50 ? 5 : 6;
  return {'nclc', primaries, 1, 6};
}

// Calls visit(id, value) for each extension of a description, as long as it answers true.
void VisitPictureProperties(System system, PictureFlags flags, auto visit) {
  visit('fiel', FieldsOf(flags)) && visit('pasp', PixelAspectOf(system, flags)) &&
      visit('clap', CleanApertureOf(system)) && visit('nclc', ColourSpaceOf(system));
}

}  // namespace dv
