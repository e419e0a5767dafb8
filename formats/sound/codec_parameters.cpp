/*
 * Moves sound between descriptions, CodecParameters and an instance of StdSound1. A stream is
 * described in version 2 and converted to version 1, from which ReadParameters takes the fields.
 * GiveToSettings puts them into an instance, and DescribeSettings asks an instance for the same
 * values to build a description of the output.
 */
#include "formats/sound/codec_parameters.h"

#include <cstring>

#include "export/offers.h"
#include "export/sound/encoder_settings.h"
#include "formats/sound/descriptions.h"
#include "formats/sound/file_headers.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"

namespace soundfile {
namespace {

// An empty list stands for no restriction, and LimitOfferedFormats then leaves the instance alone.
std::vector<FourCC> OfferedFormats(FourCC fileType) {
  if (fileType == kWave) return {'raw '};
  if (fileType == kSunAudio) return {'raw ', 'ulaw', 'fl32', 'fl64', 'alaw'};
  if (fileType == kResourceFile) return {'raw ', 'ulaw', 'alaw', 'KOV3', 'KOV6', 'ima4', 'twos'};
  return {};
}

}  // namespace

Status ReadParameters(SoundDescHandle description, CodecParameters& sound) {
  const std::span<const u8> bytes = HandleBytes(description);
  SoundFormatDesc base{};
  // A description shorter than the fixed fields is refused before the copy could read past its
  // end.
  if (bytes.size() < sizeof base) return kBadParameter;
  std::memcpy(&base, bytes.data(), sizeof base);
  // The whole struct is replaced, so settings is empty before the 'wave' extension is put there.
  sound = {base.format, base.channels, base.sampleSize, base.sampleRate};
  return HostSoundDescriptionExtension(description, sound.settings.Out(), 'wave');
}

Status ParametersOfStream(const exporting::StreamSound& stream, CodecParameters& sound) {
  OwnedHandle described, version1;
  if (const Status status = DescribeInVersion2(stream, described)) return status;
  if (const Status status = ConvertToVersion1(described.Get(), version1)) return status;
  return ReadParameters(version1.Get(), sound);
}

Status GiveToSettings(const CodecParameters& sound, Instance settings) {
  // The watch collects the results, so a call that fails doesn't keep the later ones from being
  // made.
  exporting::MemoryWatch watch;
  // The call takes the address of a handle, hence the local variable. The chain still belongs to
  // sound.
  const Handle chain = sound.settings.Get();
  watch(CallStdCompressionSetInfo(settings, 'ssrt', &sound.sampleRate));
  watch(CallStdCompressionSetInfo(settings, 'ssss', &sound.sampleSize));
  watch(CallStdCompressionSetInfo(settings, 'sscc', &sound.channels));
  watch(CallStdCompressionSetInfo(settings, 'ssct', &sound.format));
  watch(CallStdCompressionSetInfo(settings, 'cdec', &chain));
  return watch.Failure();
}

Status DescribeSettings(Instance settings, OwnedHandle& description) {
  // Lets the instance answer the questions that a data source would otherwise be asked.
  exporting::Questions ask([&](FourCC code, void* value) {
    return static_cast<Status>(CallStdCompressionGetInfo(settings, code, value));
  });
  exporting::DescribedSound sound;
  ask('ssrt', sound.sampleRate);
  ask('ssss', sound.sampleSize);
  ask('sscc', sound.channels);
  ask('ssct', sound.format);
  exporting::AskCodecSettings(ask, sound.codecSettings);
  if (const Status status = ask.Failure()) return status;
  return exporting::DescribeOutput(sound, {}, description);
}

Status LimitOfferedFormats(FourCC fileType, Instance settings) {
  const std::vector<FourCC> formats = OfferedFormats(fileType);
  return formats.empty() ? kSuccess : exporting::OfferOnly(formats, settings);
}

}  // namespace soundfile
