#pragma once

#include "host/sound.h"

// Opens the older mixer, a component, for linear PCM of that form.
Status OpenMixer(const SoundBufferRecord& output, Instance& mixer);
