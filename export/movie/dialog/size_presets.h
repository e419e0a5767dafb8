#pragma once

#include "dialogs/popup_values.h"
#include "settings/stdvideo/geometry.h"

namespace exporting {

// The size of frames, and how they are to be shown. All zeros follow the source.
struct FrameShape {
  stdvideo::Size size = {};
  PixelAspect aspect = {};
  CleanAperture aperture = {};

  bool operator==(const FrameShape&) const = default;
};

// Entries of the size pop-up.
enum SizeEntry : i16 {
  kSourceSize = 1,
  kEncoderSize = 2,
  kFirstVideoFormat = 13,  // these have a pixel aspect and a clean aperture
  kLastVideoFormat = 21,
  kCustomSize = 23,
};

constexpr std::nullopt_t kNoPreset =
    std::nullopt;  // a separator, or an entry with rules of its own
constexpr CleanAperture Centred(CleanAperture::Fraction width, u32 height) {
  return {width, {height, 1}, {0, 1}, {0, 1}};
}

constexpr PopupValues<std::optional<FrameShape>, kCustomSize> kSizePresets{{
    FrameShape{},
    kNoPreset,
    kNoPreset,
    FrameShape{{160, 120}},
    FrameShape{{176, 144}},
    FrameShape{{320, 240}},
    FrameShape{{352, 288}},
    FrameShape{{640, 480}},
    FrameShape{{768, 576}},
    FrameShape{{1280, 720}},
    FrameShape{{1920, 1080}},
    kNoPreset,
    FrameShape{{720, 480}, {10, 11}, Centred({704, 1}, 480)},
    FrameShape{{720, 480}, {40, 33}, Centred({704, 1}, 480)},
    FrameShape{{720, 486}, {10, 11}, Centred({704, 1}, 480)},
    FrameShape{{720, 486}, {40, 33}, Centred({704, 1}, 480)},
    FrameShape{{720, 576}, {59, 54}, Centred({41472, 59}, 576)},
    FrameShape{{720, 576}, {118, 81}, Centred({41472, 59}, 576)},
    FrameShape{{1280, 720}, {1, 1}, Centred({1248, 1}, 702)},
    FrameShape{{1440, 1080}, {4, 3}, Centred({1416, 1}, 1062)},
    FrameShape{{1920, 1080}, {1, 1}, Centred({1888, 1}, 1062)},
    kNoPreset,
    kNoPreset,
}};

}  // namespace exporting
