#pragma once

#include "host/components.h"

// The image compressors that are registered with the host, as the settings components choose and
// list them.

// The first one of a codec type by a manufacturer, 0 for none. A type or manufacturer of 0 is any.
Component FindImageCompressor(FourCC codecType, FourCC manufacturer);

// The one that settings mean, and that a session opens: the component that they name, else the
// first of the type by the manufacturer, else by anybody. 0 when there is none.
Component ChosenImageCompressor(Component named, FourCC codecType, FourCC manufacturer);

// Whether the number, which may come from settings stored long ago, is such a compressor.
bool IsImageCompressor(Component codec, FourCC codecType, FourCC manufacturer);

// What a compressor publishes about its place in dialogs ('thui'), 0 when it says nothing.
u32 GetCodecUIFlags(Component codec);
bool CodecHiddenUnlessChosen(Component codec);

// Whether a list leaves the compressor out: it wants to be hidden unless chosen, and the settings
// name another one.
bool CodecChoiceDiffers(Instance settings, Component codec, FourCC componentType);

// The user's wish to see in lists what is hidden otherwise.
bool ReadLegacyPreference();
