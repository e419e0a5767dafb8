#pragma once

#include "host/sound.h"

// What a sound component finds behind itself in a chain of this host: a source that hands out one
// record, and after it the same without frames, which means nothing now.
struct SoundFeed {
  ExtendedSoundBufferRecord record{};
  bool isNew = false;
};

// The feed has to outlive the instance.
Status OpenSoundFeed(SoundFeed& feed, Instance& instance);
