/*
 * Takes the place of libdv where it is missing: objects can be built, but each call ends in
 * SkipForLackOf, which must not return, as no value follows it.
 */
#include "codecs/dv/libdv_testing.h"

#include "support/yardstick_testing.h"

namespace dv {

LibdvEncoder::LibdvEncoder(System) {}
std::span<const u8> LibdvEncoder::Encode(std::span<const u8>) { SkipForLackOf("libdv"); }
int LibdvEncoder::EncodeAudio(std::vector<i16>&, std::vector<i16>&, int, std::span<u8>) {
  SkipForLackOf("libdv");
}

LibdvDecoder::LibdvDecoder() = default;
std::span<const u8> LibdvDecoder::Decode(std::span<const u8>) { SkipForLackOf("libdv"); }
std::array<std::vector<i16>, 4> LibdvDecoder::DecodeAudio(std::span<const u8>) {
  SkipForLackOf("libdv");
}

}  // namespace dv
