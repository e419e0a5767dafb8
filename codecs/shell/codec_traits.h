#pragma once

#include "host/image_records.h"

// What an image codec answers to selector 0: the 72 bytes of the 'cdci' resource of that id.
ComponentResult CopyCodecTraits(Instance self, i16 resourceId, CodecTraits* traits);
