/*
 * Reads and changes a converter's properties, which clients name by four-character codes. Property
 * answers from the kept fields or from the chain, and an empty answer means that this converter
 * lacks the property. SetProperty first asks IsWritable, then hands the value to a setter, and the
 * stream formats are brought up to date with the chain afterwards. The setters take optionals, so
 * a value that could not be read arrives as nothing and turns into an error there.
 */
#include "standin/sound/audio_converter.h"
#include "standin/sound/known_formats.h"
#include "support/scope_exit.h"

namespace {

using Answer = PropertyAnswer;

MaybeAnswer UnlessEmpty(const std::vector<u8>& bytes) {
  return bytes.empty() ? MaybeAnswer() : Answer::OfList(bytes);
}

// A value of the wrong size leaves the kept number as it was.
Status Keep(u32& kept, std::span<const u8> value) {
  const std::optional<u32> number = ValueIn<u32>(value);
  if (number) kept = *number;
  return number ? kSuccess : kPropertySizeWrong;
}

}  // namespace

MaybeAnswer AudioConverterRecord::Property(FourCC id) {
  constexpr u32 kMostBytesOfVaryingSample = 4;
  const bool varies = output_.bytesPerPacket == 0;
  switch (id) {
    case 'acid':
      return Answer::Of(input_);
    case 'acod':
      return Answer::Of(output_);
    // Both branches have the type f64, so the answer keeps its size when it is 0.
    case 'ajsr':
      return Answer::Of(followsInputRate_ ? 0 : output_.sampleRate);
    case 'aesr':
      return EncodesAac() ? Answer::Of(FindKnownFormat(output_.format)->rates) : MaybeAnswer();
    case 'icl ':
      return Answer::OfList(inputLayout_.Bytes());
    case 'ocl ':
      return Answer::OfList(outputLayout_.Bytes());
    case 'chmp':
      return Answer::OfList(ChannelMap());
    case 'dmgc':
      return UnlessEmpty(inputCookie_);
    case 'cmgc':
      return UnlessEmpty(OutputCookie());
    case 'acps':
      if (!EncodesAac()) return std::nullopt;
      // The settings are copied into the function, so the array does not depend on later changes
      // to aac_.
      return Answer::OfObject([settings = aac_] { return AacSettingsArray(settings); });
    case 'gcsc':
      // The pointer is only lent: older_ keeps owning the converter.
      return Answer::Of<SoundConverter>(Chain().Encoder().Codec() ? older_.get() : nullptr);
    case 'brat':
      return Answer::Of(EncodesAac() ? aac_.bitRate : BitRateOf(output_));
    case 'acbf':
      return Answer::Of(varies ? kVariableBitRate : 0);
    case 'xops':
      // Varying packets get an upper bound: 1024 frames of 2 channels at 4 bytes make 8192.
      return Answer::Of(varies ? output_.framesPerPacket * output_.channelsPerFrame *
                                     kMostBytesOfVaryingSample
                               : output_.bytesPerPacket);
    case 'lmrc':
      return Answer::Of<u32>(0);
    case 'srcq':
      return Answer::Of(rateQuality_);
    case 'cdqu':
      return Answer::Of(codecQuality_);
    default:
      return std::nullopt;
  }
}

bool AudioConverterRecord::IsWritable(FourCC id) const {
  constexpr FourCC kAlways[] = {'ajsr', 'icl ', 'ocl ', 'srcq', 'cdqu', 'ofmt'};
  return std::ranges::count(kAlways, id) > 0 || (id == 'dmgc' && !IsPcm(input_)) ||
         (id == 'cmgc' && !IsPcm(output_)) || (id == 'acps' && EncodesAac());
}

Status AudioConverterRecord::SetProperty(FourCC id, std::span<const u8> value) {
  // Property tells a read-only code from an unknown one: 'acid' is not settable, while 'acps' is
  // unknown unless the output is AAC.
  if (!IsWritable(id)) return Property(id) ? kPropertyNotSettable : kPropertyUnknown;
  // Runs on each return below, after the setter, since a new rate or cookie can change what the
  // formats must say.
  const ScopeExit update([this] { UpdateFormats(); });
  switch (id) {
    case 'ajsr':
      return SetOutputRate(ValueIn<f64>(value));
    case 'icl ':
      return SetLayout(inputLayout_, value);
    case 'ocl ':
      return SetLayout(outputLayout_, value);
    case 'dmgc':
      return SetInputCookie(value);
    case 'cmgc':
      return SetOutputCookie(value);
    case 'acps':
      // A value of the wrong size is passed on as null.
      return SetAacSettings(ReadAacSettings(ValueIn<KWObject>(value).value_or(nullptr)));
    case 'srcq':
      return Keep(rateQuality_, value);
    case 'cdqu':
      return Keep(codecQuality_, value);
    default:
      return kSuccess;  // 'ofmt': the encoder has its options already
  }
}

// The chain encodes PCM in place of AAC, so its encoder has no AAC cookie to give.
std::vector<u8> AudioConverterRecord::OutputCookie() {
  return EncodesAac() ? AacCookie(output_, aac_.bitRate) : Chain().Encoder().Settings();
}

// Holds the source of each output channel; swapped stereo gives {1, 0}.
std::vector<i32> AudioConverterRecord::ChannelMap() {
  std::vector<i32> map;
  for (u32 c = 0; c < output_.channelsPerFrame; ++c) map.push_back(Chain().Mix().SourceOf(c));
  return map;
}

Status AudioConverterRecord::SetOutputRate(std::optional<f64> asked) {
  if (!asked) return kPropertySizeWrong;
  const std::optional<f64> rate = OutputRateFor(*asked);
  if (const Status status = rate ? Chain().SetOutputRate(*rate) : kBadSoundFormat) return status;
  // Set only once the chain has taken the rate, so a refused rate changes nothing. UpdateFormats
  // fetches the new rate for output_.
  followsInputRate_ = *asked == 0;
  return kSuccess;
}

Status AudioConverterRecord::SetLayout(ChannelLayout& layout, std::span<const u8> value) {
  const std::optional<ChannelLayout> given = ChannelLayout::Read(value);
  // The channel count is fixed when the converter opens; a layout may only rename or reorder
  // channels.
  if (!given || given->Channels() != layout.Channels()) return kBadParameter;
  layout = *given;
  return UpdateMix();
}

// A format without settings has no use for a cookie, which is no failure.
Status AudioConverterRecord::SetInputCookie(std::span<const u8> cookie) {
  std::vector<u8> copy(cookie.begin(), cookie.end());
  const Status status = Chain().SetInputSettings(copy);
  if (status != kSuccess && status != kSoundInfoUnknown) return status;
  // Kept only after the chain has accepted it or has no use for it, so 'dmgc' reads back the last
  // cookie that did not fail.
  inputCookie_ = std::move(copy);
  return kSuccess;
}

Status AudioConverterRecord::SetOutputCookie(std::span<const u8> cookie) {
  // For AAC only the bit rate is taken from the cookie.
  if (EncodesAac()) return SetBitRate(BitRateInAacCookie(cookie));
  const Status status = Chain().SetOutputSettings(cookie);
  return status == kSoundInfoUnknown ? kSuccess : status;
}

Status AudioConverterRecord::SetBitRate(std::optional<u32> bitRate) {
  if (bitRate) aac_.bitRate = *bitRate;
  return bitRate ? kSuccess : kBadParameter;
}

Status AudioConverterRecord::SetAacSettings(std::optional<AacSettings> settings) {
  // Replaces the bit rate and the other options together, or nothing at all.
  if (settings) aac_ = *settings;
  return settings ? kSuccess : kBadParameter;
}
