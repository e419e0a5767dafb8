#pragma once

#include "host/types.h"

// Moves a rectangle into others as alerts are placed: centred, a third of the free height above it.
void CentreRectAlertStyle(Rect* rect, const Rect& bounds);
