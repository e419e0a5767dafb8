#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "tool/files.h"

template <class Request>
struct Option {
  std::string_view name;
  const char* values;  // that it takes, as "a number from 0 to 1024"
  bool (*read)(const char* value, Request& request);
};

// Reads a command's options, wherever they stand, and answers its other arguments. Nothing after a
// mistake, which has been told.
template <class Request, std::size_t kOptions>
std::optional<std::vector<const char*>> ReadArguments(std::span<char* const> arguments,
                                                      const Option<Request> (&options)[kOptions],
                                                      Request& request) {
  std::vector<const char*> others;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string_view name = arguments[i];
    if (!name.starts_with('-')) {
      others.push_back(arguments[i]);
      continue;
    }
    const auto option = std::ranges::find(options, name, &Option<Request>::name);
    if (option == std::end(options)) {
      Fail(name, "there is no such option");
      return std::nullopt;
    }
    const char* const value = ++i < arguments.size() ? arguments[i] : nullptr;
    if (!value || !option->read(value, request)) {
      Fail(name,
           std::string("needs ") + option->values + (value ? ", not " : "") + (value ? value : ""));
      return std::nullopt;
    }
  }
  return others;
}
