/*
 * Keeps the settings dialog's items working inside a dialog that a client owns. InstallPanel reads
 * the client's settings and builds a DialogRun, the client then passes on events and hits, and
 * RemovePanel stores the values and sends them to the client. The run lives in settings->panel,
 * and without one events go unhandled, validation succeeds and removal does nothing.
 */
#include "dialogs/resource_files.h"
#include "host/settings_panel_calls.h"
#include "host/sound.h"
#include "settings/stdc/dialog/dialog_run.h"
#include "settings/stdc/handlers.h"
#include "settings/stdc/panel_client.h"
#include "support/byte_reader.h"
#include "support/scope_exit.h"

// The items of the settings dialog as a panel in a client's dialog, whose events and hits that
// client passes on.

namespace stdc {

namespace {

constexpr u32 kPanelFlags = kPrefSequence | kPrefAnyFrameRate | kPrefBestDepth;

void AddCompressorsOfOwner(Settings* settings, Instance client) {
  Instance owner = 0;
  const OwnedHandle list = NewHandle({});
  if (CallPanelClientGetOwner(client, &owner) || CallPanelOwnerGetCompressorList(owner, list.Get()))
    return;
  // The list is a plain row of records. Reading stops at the first one that is not complete, so
  // two and a half records give two compressors.
  for (ByteReader reader(HandleBytes(list.Get()));;) {
    PanelOwnerCompressor entry;
    const std::span<const u8> bytes = reader.Take(sizeof entry);
    if (!reader.Ok()) return;
    std::memcpy(&entry, bytes.data(), sizeof entry);
    if (!entry.hidden && entry.codecType != 0)
      AddClientCompressor(settings, 0, entry.codecType, entry.name, entry.alternativeName,
                          entry.depthFlags, entry.capabilityFlags);
  }
}

// The settings chain is what the next panel begins with, and what a client gets as user data.
ComponentResult KeepInChain(Settings* settings, DialogRun& run) {
  // No panel client is set while the values are stored; it is back on each way out.
  const ScopeExit restore([settings, client = std::exchange(settings->panelClient, 0)] {
    settings->panelClient = client;
  });
  Values values = run.CurrentValues();
  // The panel has no items for these two.
  values.reorderFrames = settings->chain.Read<u8>('bfra').value_or(0);
  values.mpes = settings->chain.Read<MpesRecord>('mpes').value_or(MpesRecord{});
  return StoreValues(settings->self, values, run.CodecSettings());
}

}  // namespace

ComponentResult InstallPanel(Settings* settings, Instance client, Dialog dialog, i16 firstItem) {
  if (!client || !dialog) return kBadParameter;
  // An old panel goes first, so a failed installation leaves none.
  settings->panel.reset();
  // The client is asked for its settings only until they are loaded; after that a new panel begins
  // with the chain.
  if (!settings->panelSettingsLoaded)
    if (const ComponentResult result = LoadPanelClientSettings(settings, client)) return result;
  // Needed before Install, since listing the compressors asks this client for its types.
  settings->panelClient = client;

  const OpenResourceFiles files(settings->self);
  auto run = std::make_shared<DialogRun>(settings, dialog, firstItem);
  // Has to come before Install as well, so that the owner's compressors are in the list.
  AddCompressorsOfOwner(settings, client);
  Values values;
  ReadValues(settings->self, &values);
  if (const ComponentResult result = run->Install(kPanelFlags, values, false)) return result;
  // Set only after success: no event can reach a run that is half installed.
  settings->panel = std::move(run);
  return 0;
}

ComponentResult PanelEvent(Settings* settings, Instance, Dialog, i16, Event* event, i16* item,
                           Bool8* handled) {
  if (!event || !item || !handled) return kBadParameter;
  // This copy keeps the run alive even if handling the event removes the panel.
  const auto run = settings->panel;
  *handled = run && run->HandleEvent(event, item);
  return 0;
}

ComponentResult PanelItemHit(Settings* settings, Instance, Dialog, i16, i16 item) {
  const auto run = settings->panel;
  return run && run->HandleHit(item);
}

ComponentResult RemovePanel(Settings* settings, Instance client, Dialog, i16) {
  // Taking the run out first makes a second removal find nothing and answer 0.
  const auto run = std::move(settings->panel);
  if (!run) return 0;
  // The compressor's panel is closed before its settings are read and stored.
  run->RemoveCodecPanel();
  if (const ComponentResult result = KeepInChain(settings, *run)) return result;
  settings->panelClient = client;
  SendToPanelClient(*settings);
  return 0;
}

ComponentResult ValidatePanel(Settings* settings, Bool8* valid) {
  if (!valid) return kBadParameter;
  // An invalid panel is reported through valid, not as an error. Valid values go into the chain
  // here, but reach the client on removal.
  const auto run = settings->panel;
  *valid = !run || run->Validate();
  if (!*valid) HostSoundBeep(1);
  return run && *valid ? KeepInChain(settings, *run) : 0;
}

}  // namespace stdc
