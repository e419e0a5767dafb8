#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "host/types.h"

// What a dialog's call answered, and the summary of the settings afterwards, where there is one.
struct DialogAnswer {
  ComponentResult result;
  std::string summary = {};
};

struct KnownDialog {
  // Without the spaces that end a code; behind a colon the name of one of several: "imag:size". An
  // empty subtype stands for every component of the type.
  std::string_view type, subtype;
  // The file, or null, is what the dialog is about. Nothing when it cannot be used, which is told.
  std::optional<DialogAnswer> (*open)(Instance component, const char* file);
};

std::span<const KnownDialog> KnownDialogs();
