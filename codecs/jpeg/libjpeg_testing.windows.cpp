/*
 * Replaces the libjpeg helpers where libjpeg is lacking: both functions only call SkipForLackOf.
 */
#include "codecs/jpeg/decoder_testing.h"
#include "codecs/jpeg/motion_jpeg_field_testing.h"
#include "support/yardstick_testing.h"

DecodedJpeg DecodeJpeg(std::span<const u8>) { SkipForLackOf("libjpeg"); }
std::vector<u8> jpeg::TestField::Make(u8 (*)(int, int, int)) const { SkipForLackOf("libjpeg"); }
