#pragma once

#include "host/components.h"

// The component libraries that lie beside the host (NAME.lmx) are taken in at the first search
// for a component: each is loaded, its resource file opened and its NINI_Proc called, which
// asks the host to register what the file lists. When the program ends, each gets its TINI_Proc.
Component NextComponent(Component previous, const ComponentSpec& search);
Component FirstComponent(FourCC type, FourCC subtype, FourCC manufacturer = 0);  // 0 = none

// Registers the components of a resource file of the library that is being taken in.
Status RegisterResourceFile(ResFile file);
