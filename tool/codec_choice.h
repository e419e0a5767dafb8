#pragma once

#include <optional>

#include "host/owned_movie.h"

// The codecs that a user asks of an export; what is 0 or missing stays as the exporter has it.
struct CodecChoice {
  FourCC video = 0;
  std::optional<u32> quality;
  FourCC sound = 0;
  Fixed frameRate = 0;
  FourCC system = 0;  // of television: 'ntsc' or 'pal '

  // The source, whose sound a user expects to stay as it is, and as much of that as sound settings
  // can say. The movie is null when there is none.
  Movie movie = nullptr;
  u32 sampleRate = 0;  // 16.16
  i16 channels = 0;
};

// Whether the exporter writes a numbered image for each picture.
bool WritesSeries(Instance exporter);

// The first option of the choice for which the exporter's settings have no place; null for none.
const char* OptionWithoutPlace(const CodecChoice& choice, Instance exporter);

// Changes the exporter's settings as any client would: through the settings components.
Status ApplyChoice(const CodecChoice& choice, Instance exporter);
