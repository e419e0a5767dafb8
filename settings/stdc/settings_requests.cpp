#include "settings/kept_compressor.h"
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

// Runs the settings dialog, which opens on the main screen, with something in it.
ComponentResult Request(Settings* settings, bool sequence) {
  const ScopeExit restore([device = HostDeviceGetCurrent()] { HostDeviceSetCurrent(device); });
  HostDeviceSetCurrent(HostDeviceGetMain());

  const bool missing = SettingsMissing(*settings, sequence);
  if (missing || (sequence && AreForImages(*settings))) {
    const settings::KeptCompressor ofImages(settings->self);
    const TestImage& image = settings->testImage;
    const bool ignored = !sequence && (image.flags & kNoDefaultsFromIt);
    const ComponentResult result =
        DefaultsFrom(settings, ignored ? Source() : image.source, sequence);
    if (result != 0) return result;
    if (!missing)
      if (const ComponentResult failure = ofImages.PutBack()) return failure;
  }
  settings->sequenceRequest = sequence;
  return CallStdCompressionRunDialog(settings->self, nullptr, {-1, -1}, nullptr, nullptr, nullptr,
                                     nullptr);
}

}  // namespace

ComponentResult RequestImageSettings(Settings* settings) { return Request(settings, false); }

ComponentResult RequestSequenceSettings(Settings* settings) { return Request(settings, true); }

}  // namespace stdc
