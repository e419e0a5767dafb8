/*
 * Produces the readable summary of the output settings. DescribeForSummary builds a sound
 * description, GetSummaryString has the host turn it into a string, and GetSummary encodes that
 * string into a handle. Both public functions clear the caller's result first, so an early failure
 * leaves null there.
 */
#include "host/handle_bytes.h"
#include "host/text.h"
#include "settings/stdaudio/descriptions.h"
#include "settings/stdaudio/instance.h"

namespace stdaudio {
namespace {

template <class T>
Status Extend(const OwnedHandle& description, FourCC type, T value) {
  return HostSoundDescriptionAddExtension(description.Get(), NewHandle(BytesOfValue(value)).Get(),
                                          type);
}

// The host words the summary; extensions tell it what the format does not.
AudioStatus DescribeForSummary(const Audio& audio, OwnedHandle& description) {
  constexpr u8 kYes = 1;
  const Side& output = audio.settings.output;
  if (const AudioStatus status = DescribeAs('mvv2', output, description)) return status;
  // The description was requested as 'mvv2'; its format field must name the output's own code for
  // the summary.
  static_cast<SoundFormatDesc*>(*description.Get())->format = output.format.format;

  const Converter& converter = audio.chain->Output();
  const u32 bitRate = converter.Value<u32>('brat').value_or(0);
  Status status = audio.settings.followsInputRate ? Extend(description, 'reco', kYes) : kSuccess;
  if (!status && bitRate > 0) status = Extend(description, 'brat', bitRate);
  // A missing value compares unequal, so a converter without 'acbf' gets no 'estb'. The status
  // checks keep the first error from being overwritten.
  if (!status && converter.Value<u32>('acbf') == kVariableBitRate)
    status = Extend(description, 'estb', kYes);
  return status;
}

}  // namespace

ComponentResult GetSummaryString(Audio* audio, KWString* string) {
  if (!string) return kBadParameter;
  *string = nullptr;
  OwnedHandle description;
  if (const AudioStatus status = DescribeForSummary(*audio, description)) return status;
  return HostSoundDescriptionGetProperty(description.Get(), 'sdes', 'smtx', sizeof *string, string,
                                         nullptr);
}

ComponentResult GetSummary(Audio* audio, Handle* text) {
  constexpr i32 kMostBytes = 2048;
  constexpr u8 kLossByte = 0xB5;
  if (!text) return kBadParameter;
  *text = nullptr;
  KWString string = nullptr;
  if (const ComponentResult result = GetSummaryString(audio, &string)) return result;
  const OwnedKW<KWString> owner(string);
  u8 bytes[kMostBytes];
  i32 size = 0;
  // Characters that the encoding lacks become kLossByte, and the text is limited to kMostBytes. If
  // nothing is converted, as with an empty string, *text stays null and the call still succeeds.
  if (KWStringEncodeRangeValue(string, {0, KWStringLength(string)}, HostTextSystemEncoding(),
                               kLossByte, 0, bytes, kMostBytes, &size) > 0)
    *text = NewHandle(ByteView(bytes).first(size)).Take();
  return kSuccess;
}

}  // namespace stdaudio
