#pragma once

#include "host/components.h"
#include "host/owned.h"

using OwnedInstance = Owned<Instance, HostComponentCloseInstance>;
