#pragma once

#include <string_view>

#include "formats/media_link/link_settings.h"

namespace media_link {

// The whole file.
std::string LinkText(const LinkSettings& settings);

// Any bytes as the value of an attribute. Valid UTF-8 stays, other bytes above 127 are taken for
// Latin-1, and the control characters that XML cannot hold are left out.
std::string Escaped(std::string_view text);

}  // namespace media_link
