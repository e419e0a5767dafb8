#pragma once

#include <string>
#include <string_view>

// One line of the texts in which settings are described: the template with its first "^0" replaced
// by the value, and a carriage return.
std::string ReplaceCaretZero(std::string_view pattern, std::string_view value);
