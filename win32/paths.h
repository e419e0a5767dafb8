#pragma once

#include <string>

// "Z:\folder\file" and "/folder/file" name the same file.
std::string ToNativePath(const std::string& windowsPath);
std::string ToWindowsPath(const std::string& nativePath);
