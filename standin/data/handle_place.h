#pragma once

#include "host/types.h"
#include "standin/data/places.h"

// A handle that stays a client's. Once the client has released it, it holds nothing.
SharedPlace NewHandlePlace(Handle handle, PlaceAccess access);
