#pragma once

#include "host/owned_movie.h"
#include "support/byte_reader.h"

// A small movie by a recipe of any bytes: time scales, stills and moving pictures, difference
// frames, one or two tracks, sound that begins and ends elsewhere, gaps, pieces and other speeds.
// Each picture has a colour of its own, each 50 ms of sound a level.
OwnedMovie MovieOfRecipe(ByteReader& recipe);

// Prints what a movie is made of.
void Describe(Movie movie);
