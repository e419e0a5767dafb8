#pragma once

#include "codecs/audio/sound_file_testing.h"
#include "export/export_testing.h"

// Tests of the exporters of sound files, which open the one that they need.
class SoundExportTest : public ExportTest {
 protected:
  SoundExportTest() : ExportTest('AIFF') {}

  // Removes the file too.
  void Open(FourCC fileType, FourCC componentType = 'spit');
  ComponentResult Choose(FourCC format, i16 sampleSize = 16, i16 channels = 2, i32 rate = 8000);

  // As libsndfile reads it.
  audio::SoundFileContents FileContents() const {
    return audio::SoundFileInMemory(FileBytes()).Contents();
  }
  // The bytes behind the header of the resource that selector 128 makes.
  std::vector<u8> ExportPiece(Movie movie, i32 start = 0, i32 duration = INT32_MAX);
};

// In steps of 16-bit sound; 65536 when the file has fewer samples.
f64 LargestError(const audio::SoundFileContents& file, std::span<const i16> sound);

std::vector<u8> SamplesInResource(Handle resource);
std::vector<u8> LittleEndianBytes(std::span<const i16> sound);

// As ScriptedSource::Sound, with a seed other than 0, which audio settings refuse.
ScriptedSource SeededSound(std::span<const i16> sound, i16 channels = 2, i32 rate = 8000);
