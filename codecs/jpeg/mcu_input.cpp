/*
 * Turns the source pixels of one MCU into 16-bit samples centred on zero, at twice the 8-bit
 * scale. The Pick functions choose a routine by format, sampling and gray, preferring AVX2 where
 * the processor and the format allow it. Colour routines fill the luminance first, then go over
 * the same pixels again for chrominance, averaged over the area that one sample covers.
 */
#include "codecs/jpeg/mcu_input.h"

#include <algorithm>
#include <array>

#include "support/cpu.h"

namespace jpeg {
namespace {

// The weights of all colour formulas are fractions of 65536.

int ArgbLuminance(const u8* pixel) {
  // A shift by 15 instead of 16 doubles the result: black gives -256 and white 254.
  return ((19589 * pixel[1] + 38443 * pixel[2] + 7497 * pixel[3] + 16384) >> 15) - 256;
}

// The weights add up to 0, so every gray gives 0, while pure blue gives 255 and pure yellow -255.
// ArgbCr balances its weights in the same way.
int ArgbCb(const u8* pixel) {
  return (65536 * pixel[3] - 22112 * pixel[1] - 43424 * pixel[2] + 32768) >> 16;
}

int ArgbCr(const u8* pixel) {
  return (65536 * pixel[1] - 54880 * pixel[2] - 10656 * pixel[3] + 32768) >> 16;
}

// The source is inverted: 0 gives 254 and 255 gives -256, the same ends as ArgbLuminance has.
void ReadGray(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  for (auto& row : mcu.luminance[0].rows) {
    for (int x = 0; x < 8; ++x) row[x] = static_cast<i16>(2 * (127 - pixels[x]));
    pixels += rowBytes;
  }
}

void ReadArgbAsGray(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  for (auto& row : mcu.luminance[0].rows) {
    for (int x = 0; x < 8; ++x) {
      const u8* pixel = pixels + 4 * x;
      // Rounds to 8 bits before doubling, so results are always even. A pixel with red 1 and
      // nothing else gives -256 here, but -255 in ArgbLuminance.
      const int gray = (19589 * pixel[1] + 38443 * pixel[2] + 7497 * pixel[3] + 32768) >> 16;
      row[x] = static_cast<i16>(2 * gray - 256);
    }
    pixels += rowBytes;
  }
}

template <Sampling kSampling>
void ReadArgb(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  // A row holds 8 samples of the left block, then 8 of the right one, so x runs across both while
  // y / 8 picks the pair.
  for (int y = 0; y < McuHeight(kSampling); ++y)
    for (int x = 0; x < McuWidth(kSampling); ++x)
      mcu.luminance[y / 8].rows[y % 8][x] =
          static_cast<i16>(ArgbLuminance(pixels + y * rowBytes + 4 * x));

  for (auto& row : mcu.chrominance.rows) {
    for (int x = 0; x < 8; ++x) {
      int cb, cr;
      if constexpr (kSampling == Sampling::k444) {
        cb = ArgbCb(pixels + 4 * x);
        cr = ArgbCr(pixels + 4 * x);
      } else if constexpr (kSampling == Sampling::k422) {
        const u8 *left = pixels + 8 * x, *right = left + 4;
        cb = (ArgbCb(left) + ArgbCb(right) + 1) >> 1;
        cr = (ArgbCr(left) + ArgbCr(right) + 1) >> 1;
      } else {
        const u8 *upper = pixels + 8 * x, *lower = upper + rowBytes;
        int sum[4];  // of each channel, rounded for a division by 4
        // The main channel uses its sum unreduced, as 16384 x sum is 65536 x mean with the
        // quarters kept. The 2 then supplies the rounding, 16384 x 2 = 32768. Four grays of 100
        // give sums of 402 and means of 100, and so 32768 >> 16 = 0.
        for (int i = 1; i < 4; ++i) sum[i] = upper[i] + upper[i + 4] + lower[i] + lower[i + 4] + 2;
        const int red = sum[1] >> 2, green = sum[2] >> 2, blue = sum[3] >> 2;
        cb = (16384 * sum[3] - 22112 * red - 43424 * green) >> 16;
        cr = (16384 * sum[1] - 54880 * green - 10656 * blue) >> 16;
      }
      row[x] = static_cast<i16>(cb);
      row[x + 8] = static_cast<i16>(cr);
    }
    pixels += rowBytes * (McuHeight(kSampling) / 8);
  }
}

// Video range (black at 16, white at 235) to full range: 2 x (y - 16) x 255 / 219 - 256 to the
// nearest, and 2 x (c - 128) x 255 / 224 rounded down. Indices past 255 serve 'r408', whose
// luminance lacks the 16.
constexpr int FloorDivide(int a, int b) { return a >= 0 ? a / b : -((b - 1 - a) / b); }
// 16 gives -256 and 235 gives 254. Values outside the video range are not clamped: 0 gives -294
// and 255 gives 300, which the extra entries repeat. FloorDivide is needed below 16, where plain
// division would round towards zero.
constexpr auto kVideoLuminance = [] {
  std::array<i16, 256 + 16> table{};
  for (int y = 0; y < 256; ++y) table[y] = 2 * FloorDivide((y - 16) * 510 + 219, 438) - 256;
  for (int y = 256; y < 272; ++y) table[y] = 300;
  return table;
}();
// 128 gives 0, 16 gives -256 and 240 gives 254.
constexpr auto kVideoChrominance = [] {
  std::array<i16, 256> table{};
  for (int c = 0; c < 256; ++c) table[c] = 2 * FloorDivide((c - 128) * 255, 224);
  return table;
}();

// Where a Y'CbCr format keeps the samples of the pixel at column x.
template <SourceFormat kFormat>
struct YcbcrPixel {
  int y, cb, cr;

  YcbcrPixel(const u8* row, int x) {
    if constexpr (BytesPerPixel(kFormat) == 4) {
      const u8* pixel = row + 4 * x;
      constexpr bool kAlphaFirst = kFormat == SourceFormat::kR408;
      y = pixel[1];
      cb = pixel[kAlphaFirst ? 2 : 0];
      cr = pixel[kAlphaFirst ? 3 : 2];
    } else {
      // Two pixels share 4 bytes and one Cb and Cr. Column 5 has its pair at byte 8, and its
      // luminance at byte 10, or at 11 when chrominance comes first.
      const u8* pair = row + x / 2 * 4;
      constexpr bool kChrominanceFirst = kFormat == SourceFormat::k2vuy;
      // Flipping the top bit turns a signed byte into one centred on 128: 0 becomes 128, and -1
      // becomes 127.
      constexpr u8 kSign = kFormat == SourceFormat::kYuvu ? 0x80 : 0;
      y = pair[x % 2 * 2 + kChrominanceFirst];
      cb = pair[!kChrominanceFirst] ^ kSign;
      cr = pair[2 + !kChrominanceFirst] ^ kSign;
    }
  }
};

template <SourceFormat kFormat, Sampling kSampling>
void ReadYcbcr(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  using Pixel = YcbcrPixel<kFormat>;
  constexpr int kAcross = McuWidth(kSampling) / 8, kDown = McuHeight(kSampling) / 8;
  constexpr int kArea = kAcross * kDown;
  constexpr bool kFullRange = kFormat == SourceFormat::kYuvu;

  const auto luminance = [](int y) {
    if constexpr (kFullRange) return 2 * y - 256;
    return int{kVideoLuminance[y + (kFormat == SourceFormat::kR408 ? 16 : 0)]};
  };
  // Full range doubles before dividing and so keeps half steps: a sum of 515 over 4 pixels gives
  // 257 - 256 = 1. Video range needs a whole table index, here 517 / 4 = 129, which gives 2.
  const auto chrominance = [](int sum) {
    if constexpr (kFullRange) return 2 * sum / kArea - 256;
    return int{kVideoChrominance[(sum + kArea / 2) / kArea]};
  };

  for (int y = 0; y < McuHeight(kSampling); ++y)
    for (int x = 0; x < McuWidth(kSampling); ++x)
      mcu.luminance[y / 8].rows[y % 8][x] =
          static_cast<i16>(luminance(Pixel(pixels + y * rowBytes, x).y));

  for (auto& row : mcu.chrominance.rows) {
    for (int x = 0; x < 8; ++x) {
      int cb = 0, cr = 0;
      for (int down = 0; down < kDown; ++down)
        for (int across = 0; across < kAcross; ++across) {
          // In formats with 2 bytes a pixel both columns of a pair yield the same chrominance.
          // 4:4:4 thus repeats each sample, and 4:2:2 averages two equal ones.
          const Pixel pixel(pixels + down * rowBytes, x * kAcross + across);
          cb += pixel.cb;
          cr += pixel.cr;
        }
      row[x] = static_cast<i16>(chrominance(cb));
      row[x + 8] = static_cast<i16>(chrominance(cr));
    }
    pixels += rowBytes * kDown;
  }
}

template <Sampling kSampling>
InputRoutine PickFor(SourceFormat format) {
  switch (format) {
    case SourceFormat::kYuvs:
      return ReadYcbcr<SourceFormat::kYuvs, kSampling>;
    case SourceFormat::kYuvu:
      return ReadYcbcr<SourceFormat::kYuvu, kSampling>;
    case SourceFormat::k2vuy:
      return ReadYcbcr<SourceFormat::k2vuy, kSampling>;
    case SourceFormat::kV408:
      return ReadYcbcr<SourceFormat::kV408, kSampling>;
    case SourceFormat::kR408:
      return ReadYcbcr<SourceFormat::kR408, kSampling>;
    // Reads 4 bytes a pixel, so a kGray source must come with gray set, which keeps it from
    // getting here.
    default:
      return ReadArgb<kSampling>;
  }
}

}  // namespace

InputRoutine PickPlainInputRoutine(SourceFormat format, Sampling sampling, bool gray) {
  // Sampling plays no part here, as both routines fill a single 8 x 8 block.
  if (gray) return format == SourceFormat::kGray ? ReadGray : ReadArgbAsGray;
  switch (sampling) {
    case Sampling::k444:
      return PickFor<Sampling::k444>(format);
    case Sampling::k422:
      return PickFor<Sampling::k422>(format);
    default:
      return PickFor<Sampling::k420>(format);
  }
}

InputRoutine PickJpegInputRoutine(SourceFormat format, Sampling sampling, bool gray) {
  // A null from the AVX2 choice means that it has no routine for the format, and the plain one
  // serves.
  if (CpuLevel() >= Cpu::kAvx2)
    if (const InputRoutine routine = PickAvx2InputRoutine(format, sampling, gray)) return routine;
  return PickPlainInputRoutine(format, sampling, gray);
}

}  // namespace jpeg
