#pragma once

#include "tool/codec_choice.h"

// Has an exporter of DV streams, if it is one, keep of the movie what such a stream can: the system
// of television and the shape of its pictures, and the rate and depth of its sound.
Status ChooseStream(const CodecChoice& choice, Instance exporter);
