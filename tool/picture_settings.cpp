#include "tool/picture_settings.h"

#include "host/settings_calls.h"
#include "tool/movie_pictures.h"

Status KeepPicturesOf(Movie movie, Instance video) {
  const PixelAspect pixel = PicturesOf(movie).pixel;
  if (!pixel.Given() || pixel.horizontal == pixel.vertical) return kSuccess;
  return CallStdCompressionSetInfo(video, 'pasp', &pixel);
}
