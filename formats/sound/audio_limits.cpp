/*
 * Restricts the audio settings component to what a type of file can carry, by setting properties
 * of its class 'scda'. LimitAudioSettings makes one setting for all types and then branches to a
 * helper that sets formats, flags of linear PCM and, depending on the type, layouts, sample sizes
 * and rates. The first failure ends the sequence, and what was set before it stays set. The
 * layouts of AIFF are offered separately, as they depend on the source's channels.
 */
#include "formats/sound/audio_limits.h"

#include <functional>
#include <vector>

#include "export/offers.h"
#include "formats/sound/file_headers.h"
#include "formats/sound/format_fitting.h"
#include "host/audio_converters.h"
#include "host/component_calls.h"

namespace soundfile {
namespace {

using enum StreamFormatRecord::FormatFlag;
using enum ChannelLayoutRecord::Tag;

// Which flags of linear PCM are prescribed, and their values.
struct PcmFlags {
  // A flag outside the mask is left open. One in the mask but not in the values has to be clear.
  u32 mask, values;
};
// Leaves float open, so big-endian files may hold integers or floats. The two sets that add kFloat
// to the mask rule floats out.
constexpr u32 kButFloat = kBigEndian | kSigned | kNonInterleaved;
constexpr PcmFlags kBigAndSigned{kButFloat, kBigEndian | kSigned};
constexpr PcmFlags kLittleIntegers{kButFloat | kFloat, 0};
constexpr PcmFlags kBigIntegers{kButFloat | kFloat, kBigEndian};

// The property's size is in bytes, so two tags of type u32 make 8. Value can't be deduced from a
// braced list, so such calls name it.
template <class Value>
Status Set(Instance settings, FourCC id, const std::vector<Value>& values) {
  return static_cast<Status>(CallComponentSetProperty(
      settings, 'scda', id, static_cast<u32>(values.size() * sizeof(Value)), values.data()));
}

// A host may decode a format without a component for it.
bool HasDecoder(FourCC format) {
  constexpr u32 kIsMissing = 0x20000000;
  // With the flags 0 and kIsMissing in the mask, only components that have this flag clear match.
  const ComponentSpec decoder{'sdec', format, 0, 0, kIsMissing};
  return format == 'lpcm' || HostComponentNextMatch(0, &decoder) != 0 ||
         CheckReadable({44100, format, 0, 0, 0, 0, 1, 0, 0}) != kNoHandler;
}

// AIFC takes every format of a constant rate that can be read again.
Status LimitToAiff(Instance settings) {
  if (const Status status = Set<Bool8>(settings, '!vbr', {1})) return status;
  if (const Status status = Set<PcmFlags>(settings, 'crlp', {kBigAndSigned})) return status;
  // The component's own list is read, narrowed to what HasDecoder accepts and set as the permitted
  // one, so that no fixed list of codecs is needed here.
  u32 size = 0;
  CallComponentGetPropertyInfo(settings, 'scda', 'acf#', nullptr, &size, nullptr);
  std::vector<FourCC> formats(size / sizeof(FourCC));
  if (const Status status =
          CallComponentGetProperty(settings, 'scda', 'acf#', size, formats.data(), nullptr))
    return status;
  std::erase_if(formats, std::not_fn(HasDecoder));
  return Set(settings, 'crf#', formats);
}

Status LimitToStereo(Instance settings, const std::vector<FourCC>& formats, PcmFlags flags) {
  if (const Status status = Set(settings, 'crf#', formats)) return status;
  if (const Status status = Set<PcmFlags>(settings, 'crlp', {flags})) return status;
  return Set<u32>(settings, 'crl#', {kMono, kStereo});
}

// Float samples have neither size, so that integers are prescribed first.
Status LimitToResource(Instance settings) {
  if (const Status status =
          LimitToStereo(settings, {'lpcm', 'ulaw', 'alaw', 'KOV3', 'KOV6', 'ima4'}, kBigIntegers))
    return status;
  if (const Status status = Set<u32>(settings, 'crb#', {8, 16})) return status;
  // 65535 is the highest whole rate that fits the upper half of a 16.16 number.
  return Set<AudioRateRange>(settings, 'crr#', {{0, 65535}});
}

}  // namespace

Status LimitAudioSettings(FourCC fileType, Instance settings) {
  if (const Status status = Set<u32>(settings, 'chlp', {StreamFormatRecord::kNonInterleaved}))
    return status;
  switch (fileType) {
    case kAiff:
      return LimitToAiff(settings);
    case kWave:
      return LimitToStereo(settings, {'lpcm'}, kLittleIntegers);
    case kSunAudio:
      return LimitToStereo(settings, {'lpcm', 'ulaw', 'alaw'}, kBigAndSigned);
    case kResourceFile:
      return LimitToResource(settings);
    default:
      return kSuccess;
  }
}

Status OfferAiffLayouts(Instance settings, u32 discreteChannels) {
  std::vector<u32> tags = exporting::LayoutsToOffer(discreteChannels);
  std::erase(tags, exporting::kFourWithCentreSurround);
  return Set(settings, 'crl#', tags);
}

}  // namespace soundfile
