#pragma once

#include "codecs/audio/qdm2/envelope.h"
#include "codecs/audio/qdm2/packet.h"
#include "codecs/audio/qdm2/tone_selection.h"

namespace audio::qdm2 {

// Whether a packet has room for the least that it must say.
bool SilenceFits(const Settings& settings);

// Writes the envelope and as many of the tones as the packet has room for beside it. An envelope
// that is too large by itself loses detail, from the highest group down, and goes without tones.
void Fit(Envelope envelope, SelectedTones tones, const Settings& settings, Payloads& payloads);

}  // namespace audio::qdm2
