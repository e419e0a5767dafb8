#pragma once

#include <array>

#include "support/types.h"

// What a writer puts at the beginning of a movie file, before the samples. The size of the last
// atom is left open; CallDataHandlerStoreMovie fills it in, and from 4 GB on takes the 'wide' atom
// for the longer header that it then needs.
// clang-format off
constexpr std::array<u8, 48> kMovieFileHeader = {
    0, 0, 0, 32, 'm', 'd', 'a', 't',
    'f', 't', 'y', 'p', 'f', 't', 'y', 'p', 'f', 't', 'y', 'p',
    'f', 't', 'y', 'p', 'f', 't', 'y', 'p', 'f', 't', 'y', 'p',
    0, 0, 0, 8, 'w', 'i', 'd', 'e',
    0, 0, 0, 0, 'm', 'd', 'a', 't'};
// clang-format on
constexpr std::size_t kWideAtomOffset = 32;
