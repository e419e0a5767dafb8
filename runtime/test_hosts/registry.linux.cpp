#include "runtime/test_hosts/registry.h"

#include <cstdlib>

void UseRegistry(const char* file) { setenv("LUMETRA_REGISTRY", file, 1); }
