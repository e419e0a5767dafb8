#pragma once

#include "host/types.h"

namespace settings {

// Hands a text of the open resource file to a player component, if there is one.
void PlayerButtonHit(i16 index);

}  // namespace settings
