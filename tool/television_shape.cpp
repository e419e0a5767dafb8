/*
 * Chooses between 4:3 and 16:9 for an exporter, and whether it adds bars. The shape comes from the
 * movie's box, except at the sizes of tape frames, where the pixel aspect in the sample
 * description decides. Exporters without a '16x9' property are left alone, which counts as
 * success.
 */
#include "tool/television_shape.h"

#include <cmath>

#include "host/atom_values.h"
#include "host/component_calls.h"
#include "host/images.h"
#include "host/media.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_handle.h"
#include "host/rectangles.h"
#include "host/tracks.h"
#include "settings/stdvideo/geometry.h"

namespace {

// Width by height.
constexpr f64 kNarrow = 4.0 / 3, kWide = 16.0 / 9;

// Nobody sees smaller differences, and sizes in whole blocks have them.
bool AreAlike(f64 shape, f64 other) { return std::abs(shape / other - 1) < 0.03; }

// The pixels of a tape are not square. Of the 720 in a row television shows 704.
f64 ShapeOfTape(Movie movie, i32 height) {
  const Track track =
      HostMovieTrackWithCharacteristic(movie, 1, 'vide', kTrackByMediaType | kTrackEnabledOnly);
  const OwnedHandle description(HostHandleNewA(0));
  HostMediaGetSampleDescription(HostTrackMedia(track), 1, description.Get());
  PixelAspect pixel{};
  // Without a usable aspect the tape counts as 4:3, which also keeps a zero out of the division.
  if (HostMovieError() != kSuccess ||
      HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', sizeof pixel, &pixel, nullptr) !=
          kSuccess ||
      pixel.horizontal == 0 || pixel.vertical == 0)
    return kNarrow;
  // At a height of 480, pixels of 10:11 give 704 / 480 * 10 / 11 = 1.333, and those of 40:33 give
  // 1.778.
  return 704.0 / height * pixel.horizontal / pixel.vertical;
}

f64 ShapeOf(Movie movie) {
  Rect box{};
  HostMovieGetBox(movie, &box);
  const i32 width = WidthOf(box), height = HeightOf(box);
  if (width <= 0 || height <= 0) return kNarrow;
  const bool isTape = width == 720 && (height == 480 || height == 576);
  return isTape ? ShapeOfTape(movie, height) : f64(width) / height;
}

}  // namespace

Status KeepShapeOf(Movie movie, Instance exporter) {
  if (CallComponentGetPropertyInfo(exporter, 'dvco', '16x9', nullptr, nullptr, nullptr) != kSuccess)
    return kSuccess;
  const f64 shape = ShapeOf(movie);
  // The border lies halfway, at about 1.556. A picture of 3:2 is thus narrow, but 12.5% off 4:3,
  // so it gets bars.
  const bool isWide = shape > (kNarrow + kWide) / 2,
             fills = AreAlike(shape, isWide ? kWide : kNarrow);

  OwnedHandle atoms;
  if (const Status status = HostAtomContainerCreate(atoms.Out())) return status;
  if (const Status status = AddNumberAtom(atoms.Get(), 0, '16x9', u8{isWide})) return status;
  if (const Status status = AddNumberAtom(atoms.Get(), 0, 'scam', fills ? FourCC{0} : 'lett'))
    return status;
  return static_cast<Status>(CallMovieExporterSetSettings(exporter, atoms.Get()));
}
