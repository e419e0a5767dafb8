/*
 * Opens a sound exporter, sets its format, exports a piece of a movie into a resource and measures
 * how far written sound is from the expected one. Choose and ExportPiece work on the exporter that
 * was opened last.
 */
#include "formats/sound/sound_export_testing.h"

#include "export/sound/sound_resource_parser.h"

void SoundExportTest::Open(FourCC fileType, FourCC componentType) {
  std::filesystem::remove(file_);
  ASSERT_EQ(HostComponentOpenDefaultOut(componentType, fileType, exporter_.Out()), kSuccess);
}

ComponentResult SoundExportTest::Choose(FourCC format, i16 sampleSize, i16 channels, i32 rate) {
  const OwnedHandle description =
      NewHandle(TestSoundDescription(format, channels, sampleSize, rate));
  return CallMovieExporterSetSampleDescription(Exporter(), description.Get(), 'soun');
}

std::vector<u8> SoundExportTest::ExportPiece(Movie movie, i32 start, i32 duration) {
  const OwnedHandle resource = NewHandle({});
  EXPECT_EQ(CallMovieExporterToHandle(Exporter(), resource.Get(), movie, nullptr, start, duration),
            kSuccess);
  return SamplesInResource(resource.Get());
}

f64 LargestError(const audio::SoundFileContents& file, std::span<const i16> sound) {
  // Keeps the loop within the samples of the file. Two 16-bit values differ by 65535 at most, so
  // 65536 stands out from a real error. Samples beyond the expected ones are not looked at.
  if (file.samples.size() < sound.size()) return 65536;
  f64 largest = 0;
  for (std::size_t i = 0; i < sound.size(); ++i)
    largest = std::max(largest, std::abs(file.samples[i] * 32768 - sound[i]));
  return largest;
}

std::vector<u8> SamplesInResource(Handle resource) {
  exporting::ResourceSound sound{};
  if (exporting::ParseSoundResourceHeader(resource, std::endian::little, sound) != kSuccess)
    return {};
  const std::span<const u8> samples = HandleBytes(resource).subspan(sound.dataOffset);
  // Whole frames must fill the rest of the resource exactly: 10 frames of 4 bytes need 40.
  EXPECT_EQ(samples.size(), sound.frames * sound.bytesPerFrame);
  return {samples.begin(), samples.end()};
}

std::vector<u8> LittleEndianBytes(std::span<const i16> sound) {
  const auto* bytes = reinterpret_cast<const u8*>(sound.data());
  return {bytes, bytes + sound.size_bytes()};
}

ScriptedSource SeededSound(std::span<const i16> sound, i16 channels, i32 rate) {
  ScriptedSource source = ScriptedSource::Sound(sound, channels, rate);
  // The copy gives description 1 something to refer to, and the sound stays the same.
  source.descriptions.push_back(source.descriptions.front());
  for (ScriptedSource::Sample& sample : source.samples) sample.description = 1;
  return source;
}
