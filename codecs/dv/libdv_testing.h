#pragma once

// libdv, another codec of the same standard, as a yardstick for tests and benchmarks.

extern "C" {
#include <libdv/dv.h>
}

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <span>
#include <vector>

#include "codecs/dv/frame_headers.h"

namespace dv {

// A 'yuvs' picture with smooth parts, edges and grain.
inline std::vector<u8> TestPicture(System system, int grain) {
  std::mt19937 random(1);
  std::uniform_int_distribution<int> noise(-grain, grain);
  std::vector<u8> picture;
  for (int y = 0; y < PictureHeight(system); ++y)
    for (int x = 0; x < kPictureWidth; ++x) {
      const f64 shade = 118 + 50 * std::sin(x * .03 + y * .01) + ((x / 40 + y / 30) % 5 ? 0 : 30);
      const f64 chroma = 128 + 40 * std::sin((x & ~1) * .01 + y * .02 + x % 2);
      picture.push_back(static_cast<u8>(shade + noise(random)));
      picture.push_back(static_cast<u8>(chroma));
    }
  return picture;
}

// The same as '2vuy'.
inline std::vector<u8> As2vuy(std::span<const u8> yuvs) {
  std::vector<u8> swapped(yuvs.size());
  for (std::size_t i = 0; i < yuvs.size(); ++i) swapped[i] = yuvs[i ^ 1];
  return swapped;
}

// A frame with headers alone.
inline std::vector<u8> FrameWithoutSound(System system) {
  std::vector<u8> frame(FrameBytes(system));
  const Sampling sampling = system == System::k625x50 ? Sampling::k420 : Sampling::k411;
  WriteFrameHeaders(frame, {system, sampling}, {}, 0);
  return frame;
}

class LibdvEncoder {
 public:
  explicit LibdvEncoder(System system) : frame_(FrameBytes(system)) {
    encoder_->isPAL = system == System::k625x50;
    encoder_->is16x9 = 0;
    encoder_->vlc_encode_passes = 3;
    encoder_->static_qno = 0;
    encoder_->force_dct = DV_DCT_AUTO;
  }

  std::span<const u8> Encode(std::span<const u8> picture) {
    u8* planes[] = {const_cast<u8*>(picture.data()), nullptr, nullptr};
    dv_encode_full_frame(encoder_.get(), planes, e_dv_color_yuv, frame_.data());
    return frame_;
  }

  // Puts sound into a frame; answers how many samples of each channel.
  int EncodeAudio(std::vector<i16>& left, std::vector<i16>& right, int rate, std::span<u8> frame) {
    encoder_->samples_this_frame = dv_calculate_samples(encoder_.get(), rate, 0);
    i16* channels[] = {left.data(), right.data(), nullptr, nullptr};
    dv_encode_full_audio(encoder_.get(), channels, 2, rate, frame.data());
    return encoder_->samples_this_frame;
  }

 private:
  std::unique_ptr<dv_encoder_t, decltype(&dv_encoder_free)> encoder_{dv_encoder_new(0, 0, 0),
                                                                     dv_encoder_free};
  std::vector<u8> frame_;
};

// Decodes to 'yuvs'.
class LibdvDecoder {
 public:
  LibdvDecoder() { dv_set_quality(decoder_.get(), DV_QUALITY_BEST); }

  std::span<const u8> Decode(std::span<const u8> frame) {
    dv_parse_header(decoder_.get(), frame.data());
    picture_.resize(std::size_t{2} * decoder_->width * decoder_->height);
    u8* planes[] = {picture_.data(), nullptr, nullptr};
    int rowBytes[] = {2 * decoder_->width, 0, 0};
    dv_decode_full_frame(decoder_.get(), frame.data(), e_dv_color_yuv, planes, rowBytes);
    return picture_;
  }

  std::array<std::vector<i16>, 4> DecodeAudio(std::span<const u8> frame) {
    dv_parse_header(decoder_.get(), frame.data());
    std::array<std::vector<i16>, 4> channels;
    i16* buffers[4];
    for (int i = 0; i < 4; ++i) {
      channels[i].resize(DV_AUDIO_MAX_SAMPLES);
      buffers[i] = channels[i].data();
    }
    dv_decode_full_audio(decoder_.get(), frame.data(), buffers);
    return channels;
  }

 private:
  std::unique_ptr<dv_decoder_t, decltype(&dv_decoder_free)> decoder_{dv_decoder_new(0, 0, 0),
                                                                     dv_decoder_free};
  std::vector<u8> picture_;
};

}  // namespace dv
