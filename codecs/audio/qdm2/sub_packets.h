#pragma once

#include "codecs/audio/qdm2/envelope.h"
#include "codecs/audio/qdm2/payload.h"
#include "codecs/audio/qdm2/tone_selection.h"

// How envelope and tones are written as bits.
namespace audio::qdm2 {

void WriteEnvelope(std::span<const Envelope::Row> rows, Payload& payload);

// Writes those tones that have the level, each with its voices that are selected.
void WriteTones(SelectedTones selected, int level, int channels, Payload& payload);

}  // namespace audio::qdm2
