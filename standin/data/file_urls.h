#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// "file:" URLs (RFC 8089) and the paths that they name.

std::string UrlOfPath(const std::filesystem::path& path);
// Nothing for another scheme, another machine, or a broken escape.
std::optional<std::filesystem::path> PathOfUrl(std::string_view url);
