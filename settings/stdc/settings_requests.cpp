#include "settings/kept_settings.h"
#include "settings/stdc/default_settings.h"
#include "settings/stdc/handlers.h"
#include "support/scope_exit.h"

namespace stdc {

namespace {

// The dialog for images leaves a 'tprl' of zeros, with which that for sequences cannot be left.
bool AreForImages(const Settings& settings) {
  return settings.chain.Read<TprlRecord>('tprl') == TprlRecord{} &&
         !(settings.prefFlags & kPrefAnyFrameRate);
}

ComponentResult AskUser(Settings* settings, bool sequence) {
  settings->sequenceRequest = sequence;
  return CallStdCompressionRunDialog(settings->self, nullptr, {-1, -1}, nullptr, nullptr, nullptr,
                                     nullptr);
}

// Runs the settings dialog, which opens on the main screen, with something in it.
ComponentResult Request(Settings* settings, bool sequence) {
  const ScopeExit restore([device = HostDeviceGetCurrent()] { HostDeviceSetCurrent(device); });
  HostDeviceSetCurrent(HostDeviceGetMain());

  const bool missing = SettingsMissing(*settings, sequence);
  if (!missing && !(sequence && AreForImages(*settings))) return AskUser(settings, sequence);

  const settings::KeptSettings before(settings->self);
  const TestImage& image = settings->testImage;
  const bool ignored = !sequence && (image.flags & kNoDefaultsFromIt);
  if (const auto result = DefaultsFrom(settings, ignored ? Source() : image.source, sequence))
    return result;
  if (!missing)  // the dialog opens on the compressor of the images
    if (const ComponentResult failure = before.PutBackCompressor()) return failure;

  const ComponentResult answer = AskUser(settings, sequence);
  if (answer != 0)
    if (const ComponentResult failure = before.PutBack()) return failure;
  return answer;
}

}  // namespace

ComponentResult RequestImageSettings(Settings* settings) { return Request(settings, false); }

ComponentResult RequestSequenceSettings(Settings* settings) { return Request(settings, true); }

}  // namespace stdc
