#pragma once

#include <optional>

#include "export/data_source.h"
#include "export/questions.h"
#include "export/sound/movie_sound.h"

namespace exporting {

// The output of a sound track in the terms of a sound description. What is 0 is the source's.
struct DescribedSound {
  FourCC format = 0;          // 'ssct'
  u32 sampleRate = 0;         // 'ssrt', 16.16
  u32 encoderRate = 0;        // 'ssir': counts where the codec changes the rate
  i16 sampleSize = 0;         // 'ssss'
  i16 channels = 0;           // 'sscc'
  Bool8 mayVary = 0;          // 'cvbr': in the size of its packets
  OwnedHandle codecSettings;  // 'cdec'
};

// The same as audio settings give it ('hrau').
struct StreamSound {
  StreamFormatRecord format{};  // 'osbd'
  std::vector<u8> cookie;       // 'mcsz', 'kuki'
  ChannelLayout layout;         // 'clsz', 'clay'
  u32 quality = 0;              // 'qlty'
};

struct SoundSettings {
  DescribedSound described;
  std::optional<StreamSound> stream;  // counts instead, when it is there
  i32 kilobitsPerSecond = 0;
};

// Bytes whose number is a question of its own; they stay as they are when that has no answer.
void AskBytes(Questions& ask, FourCC sizeCode, FourCC code, std::vector<u8>& bytes);

// Asks the exporter, if the source wishes it ('ucfg'), and then the source, whose word is the last.
// Only audio converters can take a StreamSound.
Status AskSoundSettings(const DataSource& source, const SettingsQuery& exporter,
                        bool forAudioConverters, SoundSettings& sound);

// A description of the output for a source of that format, with the codec's settings: its encoder's
// own where none were chosen and a decoder needs them.
Status DescribeOutput(const DescribedSound& output, const SoundFormatDesc& source,
                      OwnedHandle& description);

}  // namespace exporting
