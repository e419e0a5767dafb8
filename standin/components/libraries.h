#pragma once

#include "host/types.h"

// Takes in the component libraries that lie beside the host (NAME.lmx), at the first call that
// looks for a component: each is loaded, its resource file opened and its NINI_Proc called, which
// asks the host to register what the file lists. When the program ends, each gets its TINI_Proc.
void TakeInLibraries();

// Registers the components of a resource file of the library that is being taken in.
Status RegisterResourceFile(ResFile file);
