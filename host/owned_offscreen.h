#pragma once

#include "host/offscreens.h"
#include "host/owned.h"

using OwnedOffscreen = Owned<Offscreen, HostOffscreenRelease>;
