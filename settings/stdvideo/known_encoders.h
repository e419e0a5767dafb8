#pragma once

#include "settings/stdvideo/geometry.h"

// What is known of compressors that do not answer for themselves.
namespace stdvideo {

struct KnownWidth {
  FourCC codecType;
  u32 width;
};
constexpr KnownWidth kKnownWidths[] = {
    {'dvh5', 1440}, {'dvh6', 1280}, {'dvhp', 960}, {'dvhq', 960}};

struct KnownShape {
  FourCC codecType;
  Size frame;
  PixelAspect aspect;
  CleanAperture aperture;
};
constexpr KnownShape kKnownShapes[] = {
    {'icod', {1280, 720}, {1, 1}, {{1248, 1}, {702, 1}, {0, 1}, {0, 1}}},
    {'icod', {1440, 1080}, {4, 3}, {{1416, 1}, {1062, 1}, {0, 1}, {0, 1}}},
};

}  // namespace stdvideo
