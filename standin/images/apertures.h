#pragma once

#include "host/image_records.h"

// The part of a picture's pixels that is meant to be seen, and the shape that it is meant to have.
struct Aperture {
  Rect clean;
  f64 aspect;  // width by height of that part on the screen
};

// All pixels, and square ones.
Aperture WholeAperture(const Rect& bounds);
// By 'clap' and 'pasp'. One that makes no sense counts as absent.
Aperture ApertureOf(ImageDescHandle description);

// A part of the source, and where it goes; that may reach beyond the destination.
struct Placement {
  Rect from, to;
};

// Puts one clean aperture onto the other: 'sc2c' stretches it; 'lett' keeps its shape and shows all
// of it, 'trim' keeps its shape and leaves nothing free.
bool PlacesByAperture(FourCC scalingMode);
Placement Place(const Aperture& source, const Aperture& destination, FourCC scalingMode);
