#pragma once

#include <string>

#include "support/types.h"

// A code for people to read: its four characters, or eight digits where it is no text.
std::string CodeText(FourCC code);
