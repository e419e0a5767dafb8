/*
 * Compresses a film frame by frame through the standard compression component and decodes each
 * result with a reference decoder, to measure what a viewer would see. CompressFilm runs one
 * sequence and chooses the decoder when that has begun. The decoder and the last decoded luma live
 * through the whole loop, because difference frames build on earlier ones.
 */
#include "codecs/shell/film_compression_testing.h"

#include <cmath>
#include <functional>

#include "codecs/decompressor_testing.h"
#include "codecs/h261/reference_decoder_testing.h"
#include "codecs/h263/reference_decoder_testing.h"
#include "codecs/svq1/decoding_testing.h"
#include "codecs/svq3/reference_decoder_testing.h"
#include "codecs/vq/reference_decoder_testing.h"
#include "host/handle_bytes.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"
#include "settings/records.h"

namespace {

using LumaDecoder = std::function<reference::Plane(std::span<const u8>)>;

template <class Decoder>
LumaDecoder Decoding(Decoder decoder) {
  // The closure owns its copy of the decoder; mutable lets Decode carry state from one frame to
  // the next.
  return [decoder](std::span<const u8> data) mutable { return decoder.Decode(data).planes[0]; };
}

LumaDecoder DecodingVq() {
  return [decoder = reference::vq::Decoder()](std::span<const u8> data) mutable {
    const reference::vq::Picture& picture = decoder.Decode(data);
    reference::Plane luma(picture.width, picture.height);
    std::ranges::transform(picture.pixels, luma.samples.begin(), &reference::vq::Pixel::y);
    return luma;
  };
}

LumaDecoder DecoderOf(FourCC codecType, ImageDescHandle description) {
  switch (codecType) {
    case 'h261':
      return Decoding(reference::h261::Decoder());
    case 'h263':
      return Decoding(reference::h263::Decoder());
    case 'SVQ1':
      return Decoding(svq1::NewDecoder());
    case 'cvid':
      return DecodingVq();
    default:
      break;
  }
  // Every other codec type is treated as SVQ3, whose decoder needs the header from the
  // description's 'SMI ' extension, so the sequence must have begun by now.
  OwnedHandle extension;
  HostImageDescGetExtension(description, extension.Out(), 'SMI ', 1);
  return Decoding(
      reference::svq3::Decoder(reference::svq3::HeaderInExtension(HandleBytes(extension.Get()))));
}

// As large as the source, whatever the decoder's picture has beside it.
reference::Plane LumaOf(const film::Frame& frame) {
  reference::Plane luma(frame.width, frame.height);
  macroblocks::Copy(macroblocks::Converted(frame).luma, {luma.samples.data(), luma.width},
                    luma.width, luma.height);
  return luma;
}

}  // namespace

SeenFilm CompressFilm(std::span<const film::TimedFrame> film, const FilmSettings& settings) {
  const OwnedInstance component(HostComponentOpenDefault('scdi', 'imag'));
  const auto set = [&](FourCC type, const auto& value) {
    CallStdCompressionSetInfo(component.Get(), type, &value);
  };
  set('sptl', settings::SptlRecord{settings.codecType, 0, 24, 1024});
  set('tprl', settings::TprlRecord{settings.keyFrameRate > 0 ? 512u : 0, 0, settings.keyFrameRate});

  SeenFilm seen;
  f64 bytes = 0, allowed = 0;
  ImageDescHandle description = nullptr;
  LumaDecoder decode;
  reference::Plane luma;
  for (const auto& [frame, seconds, isSettled] : film) {
    std::vector<u8> pixels = frame.bytes;
    PixMap map = MapOf(pixels, 32, static_cast<i16>(frame.width), static_cast<i16>(frame.height));
    PixMap* source = &map;
    if (seen.frames.empty()) {
      // This fills in the description that DecoderOf reads. It happens once: a refusal leaves the
      // loop, and after a success seen.frames is no longer empty.
      if (CallStdCompressionSequenceBegin(component.Get(), &source, nullptr, &description)) break;
      decode = DecoderOf(settings.codecType, description);
    }
    set('drat', settings::DratRecord{settings.bytesPerSecond,
                                     static_cast<u32>(std::lround(1000 * seconds)), 0, 0});
    Handle data = nullptr;
    u32 size = 0;
    i16 isDifference = 0;
    if (CallStdCompressionSequenceFrame(component.Get(), &source, nullptr, &data, &size,
                                        &isDifference))
      break;
    bytes += size;
    allowed += settings.bytesPerSecond * seconds;
    // With size 0 the earlier luma stays, and is compared with the new source frame.
    if (size > 0) luma = decode(HandleBytes(data).first(size));
    seen.frames.push_back({!isDifference, macroblocks::Psnr(luma, LumaOf(frame))});
  }
  CallStdCompressionSequenceEnd(component.Get());
  // At 10000 bytes per second, ten frames of 0.1 s allow 10000 bytes; 9000 used give 0.9. A
  // refused frame adds to neither sum.
  seen.usedRate = bytes / allowed;
  return seen;
}
