#pragma once

#include "settings/stdaudio/dialog/view.h"

// A codec's settings are an array with a dictionary for each of its converters, which lists that
// one's parameters. Any part of it may be missing, or of another kind.
namespace stdaudio {

struct ParameterFilter {
  bool showsAdvanced = false, showsHidden = false;
  bool showsDuplicates = false;  // what the dialog has controls of its own for
};

// Adds a group for each converter that has something to show.
void AddCodecGroups(KWArray codecSettings, const ParameterFilter& filter, const DialogTexts& texts,
                    Panel& panel);

// A parameter that is not there changes nothing, which is no failure.
Status SetParameter(KWArray codecSettings, const ParameterName& name, i32 value);

}  // namespace stdaudio
