#pragma once

// From now on this process alone sees a registry of the values in a text file, which has the form
// that win32/registry.cpp describes. Without such a file it is empty.
void UseRegistry(const char* file);
