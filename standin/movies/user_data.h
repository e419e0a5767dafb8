#pragma once

#include <vector>

#include "support/types.h"

// User data in its flat form. Only whole sets are read and written here.
struct UserDataRecord {
  std::vector<u8> bytes;
};
