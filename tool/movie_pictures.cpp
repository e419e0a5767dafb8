#include "tool/movie_pictures.h"

#include <cmath>

#include "host/images.h"
#include "host/rectangles.h"
#include "host/tracks.h"
#include "tool/track_description.h"

namespace {

// Width by height.
constexpr f64 kNarrow = 4.0 / 3, kWide = 16.0 / 9;

// Nobody sees smaller differences, and sizes in whole blocks have them.
bool AreAlike(f64 shape, f64 other) { return std::abs(shape / other - 1) < 0.03; }

// Some leave out the ends of the rows, which television does not show, or have six rows more.
bool IsSizeOfTape(i32 width, i32 height) {
  return (width == 720 || width == 704) && (height == 480 || height == 486 || height == 576);
}

f64 ShapeOf(const MoviePictures& pictures) {
  const i32 width = pictures.width, height = pictures.height;
  const PixelAspect pixel = pictures.pixel;
  if (width <= 0 || height <= 0) return kNarrow;
  // The pixels of a tape are not square. Of the 720 in a row television shows 704.
  const bool isTape = IsSizeOfTape(width, height);
  if (!pixel.Given()) return isTape ? kNarrow : f64(width) / height;
  const f64 square = isTape ? 704.0 / (height == 576 ? 576 : 480) : f64(width) / height;
  return square * pixel.horizontal / pixel.vertical;
}

}  // namespace

MoviePictures PicturesOf(Movie movie) {
  Rect box{};
  HostMovieGetBox(movie, &box);
  MoviePictures pictures{.width = WidthOf(box), .height = HeightOf(box)};
  const OwnedHandle description = DescriptionIn(
      HostMovieTrackWithCharacteristic(movie, 1, 'vide', kTrackByMediaType | kTrackEnabledOnly));
  if (!description) return pictures;

  const auto read = [&](FourCC id, auto& value) {
    HostImageDescGetProperty(description.Get(), 'idsc', id, sizeof value, &value, nullptr);
  };
  const ImageFormatDesc stored = DescriptionOf(description.Get());
  const FourCC codec = pictures.codec = stored.codecType;
  pictures.are625x50 = (IsSizeOfTape(stored.width, stored.height) && stored.height == 576) ||
                       codec == 'dvcp' || codec == 'dvpp' || codec == 'dv5p';
  if (stored.height != pictures.height) return pictures;
  read('fiel', pictures.fields);
  if (stored.width == pictures.width) read('pasp', pictures.pixel);
  return pictures;
}

TelevisionShape ShapeOnTelevision(const MoviePictures& pictures) {
  const f64 shape = ShapeOf(pictures);
  const bool isWide = shape > (kNarrow + kWide) / 2;
  return {isWide, AreAlike(shape, isWide ? kWide : kNarrow)};
}
