/*
 * Runs libdv for the tests: it turns pictures into frames, puts sound into frames and decodes both
 * again. The library's state sits behind shared_ptr<void>, which keeps its types out of the header
 * and still calls the matching free function. Encode and Decode return spans of member buffers, so
 * the next call on the same object overwrites the earlier result.
 */
#include "codecs/dv/libdv_testing.h"

extern "C" {
#include <libdv/dv.h>
}

namespace dv {

LibdvEncoder::LibdvEncoder(System system)
    : encoder_(dv_encoder_new(0, 0, 0), dv_encoder_free), frame_(FrameBytes(system)) {
  auto* const encoder = static_cast<dv_encoder_t*>(encoder_.get());
  encoder->isPAL = system == System::k625x50;
  encoder->is16x9 = 0;
  encoder->vlc_encode_passes = 3;
  encoder->static_qno = 0;
  encoder->force_dct = DV_DCT_AUTO;
}

std::span<const u8> LibdvEncoder::Encode(std::span<const u8> picture) {
  auto* const encoder = static_cast<dv_encoder_t*>(encoder_.get());
  u8* planes[] = {const_cast<u8*>(picture.data()), nullptr, nullptr};
  dv_encode_full_frame(encoder, planes, e_dv_color_yuv, frame_.data());
  return frame_;
}

int LibdvEncoder::EncodeAudio(std::vector<i16>& left, std::vector<i16>& right, int rate,
                              std::span<u8> frame) {
  auto* const encoder = static_cast<dv_encoder_t*>(encoder_.get());
  // The count is that of frame 0 at this rate on every call; left and right have to hold at least
  // as many samples.
  encoder->samples_this_frame = dv_calculate_samples(encoder, rate, 0);
  i16* channels[] = {left.data(), right.data(), nullptr, nullptr};
  dv_encode_full_audio(encoder, channels, 2, rate, frame.data());
  return encoder->samples_this_frame;
}

LibdvDecoder::LibdvDecoder() : decoder_(dv_decoder_new(0, 0, 0), dv_decoder_free) {
  dv_set_quality(static_cast<dv_decoder_t*>(decoder_.get()), DV_QUALITY_BEST);
  constexpr int kFirstPairAlone = 16;  // else 12-bit sound is the mean of both pairs
  dv_set_mixing_level(static_cast<dv_decoder_t*>(decoder_.get()), kFirstPairAlone);
}

std::span<const u8> LibdvDecoder::Decode(std::span<const u8> frame) {
  auto* const decoder = static_cast<dv_decoder_t*>(decoder_.get());
  dv_parse_header(decoder, frame.data());
  // The size is known only once the header is parsed. The packed format takes two bytes per pixel,
  // here and in rowBytes.
  picture_.resize(std::size_t{2} * decoder->width * decoder->height);
  u8* planes[] = {picture_.data(), nullptr, nullptr};
  int rowBytes[] = {2 * decoder->width, 0, 0};
  dv_decode_full_frame(decoder, frame.data(), e_dv_color_yuv, planes, rowBytes);
  return picture_;
}

std::array<std::vector<i16>, 4> LibdvDecoder::DecodeAudio(std::span<const u8> frame) {
  auto* const decoder = static_cast<dv_decoder_t*>(decoder_.get());
  dv_parse_header(decoder, frame.data());
  std::array<std::vector<i16>, 4> channels;
  i16* buffers[4];
  for (int i = 0; i < 4; ++i) {
    // Room for the longest frame. The vectors keep this length, and samples that libdv doesn't
    // write stay 0.
    channels[i].resize(DV_AUDIO_MAX_SAMPLES);
    buffers[i] = channels[i].data();
  }
  dv_decode_full_audio(decoder, frame.data(), buffers);
  return channels;
}

}  // namespace dv
