#pragma once

#include <span>

#include "codecs/film_testing.h"
#include "codecs/macroblocks/pictures_testing.h"

// What people see of a film that the settings component compresses within a data rate.

struct FilmSettings {
  FourCC codecType;
  u32 bytesPerSecond;
  u32 keyFrameRate;  // 0: key frames only, as dialogs store it
};

struct SeenFilm {
  struct Frame {
    bool isKey;
    f64 psnr;  // of the luma that is there when its time ends
  };

  std::vector<Frame> frames;  // up to the first that was refused
  f64 usedRate = 0;           // 1 is all
};

SeenFilm CompressFilm(std::span<const film::TimedFrame> film, const FilmSettings& settings);
