#pragma once

#include <functional>

#include "settings/stdaudio/dialog/preferences.h"
#include "settings/stdaudio/dialog/preview.h"

namespace stdaudio {

// One run of the dialog, but for its window. Choices go into the instance at once; the session
// hears of all changes, also the client's, and can take them back.
class Session {
 public:
  // Shows the dialog until the user ends it: 0 for OK, else -128 or why it could not be shown.
  using Show = std::function<ComponentResult(Session&)>;
  // After any answer but 0 the settings are as before.
  static ComponentResult Run(Audio& audio, const Show& show);

  Audio& audio;
  const FourCC firstFormat;  // of the output
  DialogTexts texts;
  DialogPreferences preferences;
  Preview preview;
  std::function<void()> onChange;  // of what a view is made of; it must not throw

 private:
  explicit Session(Audio& audio);
  ~Session();

  ComponentResult Begin();
  static void Hear(Instance, FourCC, FourCC, void* self);
};

}  // namespace stdaudio
