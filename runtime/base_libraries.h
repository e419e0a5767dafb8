#pragma once

// Puts the folders of the base-types libraries, which the host itself links, in front of the
// process's PATH, unless they are loaded already.
void PrepareBaseLibraries();
