#pragma once

#include "export/questions.h"
#include "export/sound/movie_sound.h"

namespace exporting {

// In which form a movie's sound is read.
enum class SoundForm {
  kForSettings,  // 16 bits, up to two channels; floats for audio settings ('hrau')
  kShort,        // 16 bits, up to two channels, in small portions
  kShortStereo,
};

struct ReaderFormat {
  StreamFormatRecord stream;
  ChannelLayout layout;
};

// Chooses interleaved linear PCM of that form, and has the reader deliver it. Sound that is panned
// becomes stereo, unless the settings want one channel.
Status SetUpReader(MovieAudioReader reader, SoundForm form, bool isPanned,
                   const SettingsQuery& settings, ReaderFormat& format);

}  // namespace exporting
