/*
 * Keeps the settings of an instance and those of the client in whose dialog they are shown in
 * step. Loading reads the client's values and puts them into the chain as records; later changes
 * go the other way, one record at a time or all together. panelClient decides whether changes are
 * passed on, so it is 0 during loading and set afterwards. The panel calls at the end use both
 * directions to write the settings to user data and to read them from it.
 */
#include "settings/stdc/panel_client.h"

#include "dialogs/resource_files.h"
#include "host/settings_panel_calls.h"
#include "settings/stdc/dialog/items.h"
#include "settings/stdc/handlers.h"

namespace stdc {

namespace {

// The values that the client keeps together; they can only be set all at once.
struct PanelValues {
  FourCC codecType = 0;
  Component codec = 0;
  i16 depth = 0;
  u32 spatialQuality = 0, temporalQuality = 0, keyFrameRate = 0;
  Fixed frameRate = 0;

  void Take(const SptlRecord& sptl) {
    codecType = sptl.codecType;
    codec = sptl.codec;
    depth = sptl.depth;
    spatialQuality = sptl.spatialQuality;
  }

  void Take(const TprlRecord& tprl) {
    temporalQuality = tprl.temporalQuality;
    frameRate = tprl.frameRate;
    keyFrameRate = tprl.keyFrameRate;
  }

  // The results of the calls are not looked at; a value that the client does not fill in stays 0.
  static PanelValues Of(Instance client) {
    PanelValues values;
    CallPanelClientGetCompressor(client, &values.depth, &values.codec, &values.spatialQuality,
                                 &values.temporalQuality, &values.keyFrameRate);
    CallPanelClientGetCompressorType(client, &values.codecType);
    CallPanelClientGetFrameRate(client, &values.frameRate);
    return values;
  }

  void SendTo(Instance client) const {
    SendCompressorTo(client);
    CallPanelClientSetFrameRate(client, frameRate);
  }
  void SendCompressorTo(Instance client) const {
    // The type goes first, and the compressor with its depth and qualities follows.
    CallPanelClientSetCompressorType(client, codecType);
    CallPanelClientSetCompressor(client, depth, codec, spatialQuality, temporalQuality,
                                 keyFrameRate);
  }
};

}  // namespace

// The client takes the fields of 'sptl' and 'tprl' in one call, so its present values are fetched
// and only those of the changed record replaced: a new 'tprl' leaves the spatial quality as the
// client has it. The changed record must be in the chain, for it is read without a check.
void TellPanelClient(const Settings& settings, FourCC changedType) {
  const Instance client = settings.panelClient;
  if (changedType == 'drat') {
    CallPanelClientSetDataRate(client, settings.chain.Read<DratRecord>('drat')->dataRate);
  } else if (changedType == 'sptl' || changedType == 'tprl') {
    PanelValues values = PanelValues::Of(client);
    if (changedType == 'sptl')
      values.Take(*settings.chain.Read<SptlRecord>('sptl'));
    else
      values.Take(*settings.chain.Read<TprlRecord>('tprl'));
    values.SendTo(client);
  }
}

void SendToPanelClient(const Settings& settings) {
  const auto sptl = settings.chain.Read<SptlRecord>('sptl');
  const auto tprl = settings.chain.Read<TprlRecord>('tprl');
  // The compressor call needs fields from both records, so with one of them missing nothing is
  // sent at all.
  if (!sptl || !tprl) return;
  PanelValues values;
  values.Take(*sptl);
  values.Take(*tprl);
  const Instance client = settings.panelClient;
  values.SendCompressorTo(client);
  // Without options of its own it gets empty ones, for the client may still have another's.
  const std::span<const u8> options = settings.chain.Find('cdec').value_or(std::span<const u8>());
  // The handle lives only until the end of this statement, so the client has to copy the bytes.
  CallPanelClientSetCodecData(client, NewHandle(options).Get());
  CallPanelClientSetFrameRate(client, values.frameRate);
  if (const auto drat = settings.chain.Read<DratRecord>('drat'))
    CallPanelClientSetDataRate(client, drat->dataRate);
}

// Reads everything from the client before it changes the chain. When a record is refused, the ones
// before it stay set, but panelSettingsLoaded does not become true here, so a later
// PanelSettingsToUserData can load again.
ComponentResult LoadPanelClientSettings(Settings* settings, Instance client) {
  const PanelValues values = PanelValues::Of(client);
  u32 dataRate = 0;
  CallPanelClientGetDataRate(client, &dataRate);
  OwnedHandle owned;
  CallPanelClientGetCodecData(client, owned.Out());
  // 'cdec' is set through a pointer to a handle, which is why the plain handle needs a variable.
  // The owner above keeps it alive until the loop is done.
  const Handle codecSettings = owned.Get();
  ComponentSpec codec{};
  HostComponentGetDescription(values.codec, &codec);

  const SptlRecord sptl{values.codecType, values.codec, values.depth, values.spatialQuality};
  const TprlRecord tprl{values.temporalQuality, values.frameRate, values.keyFrameRate};
  const DratRecord drat{dataRate, 1, values.spatialQuality, values.temporalQuality};

  settings->panelClient = 0;  // which keeps these changes from going back to it
  for (const auto& [type, value] : {
           std::pair<FourCC, const void*>{'sptl', &sptl},
           {'tprl', &tprl},
           {'drat', &drat},
           {'cdec', &codecSettings},
           {'cmfr', &codec.manufacturer},
       })
    if (const ComponentResult result = SetInformation(settings, type, value)) return result;
  settings->panelClient = client;
  settings->panelSettingsLoaded = true;
  return 0;
}

ComponentResult GetPanelItems(Settings* settings, Handle* items) {
  if (!items) return kBadParameter;
  std::optional<OpenResourceFiles> files;
  // The instance's own files are opened only if the items are not found without them, and they
  // stay open until the function returns, past the second lookup.
  if (!HostResourceGet('DITL', kDialog)) files.emplace(settings->self);
  *items = HostResourceGet('DITL', kDialog);
  if (!*items) return HostResourceError();
  // Detached, the items no longer belong to the resource file and stay valid for the caller once
  // it is closed.
  HostResourceDetach(*items);
  return 0;
}

ComponentResult GetPanelItemsOfKind(Settings* settings, Handle* items, const Point* kind) {
  if (!kind) return kBadParameter;
  return kind->h == -1 || kind->h == -2 ? GetPanelItems(settings, items) : kSelectorUnsupported;
}

ComponentResult PanelSettingsToUserData(Settings* settings, Instance client, UserData* userData,
                                        u32) {
  if (!userData) return kBadParameter;
  // The client's values are taken over only once. Later calls write what the chain holds by then,
  // even if it differs from what the client first gave.
  if (!settings->panelSettingsLoaded)
    if (const ComponentResult result = LoadPanelClientSettings(settings, client)) return result;
  settings->panelClient = client;
  return HostUserDataFromHandle(NewHandle(settings->chain.Flat()).Get(), userData);
}

ComponentResult PanelSettingsFromUserData(Settings* settings, Instance client, UserData userData) {
  // Set before the records are read, so that the client is told of them too.
  settings->panelClient = client;
  // An empty handle for the host to fill with the flat settings.
  const OwnedHandle flat = NewHandle({});
  if (const Status status = HostUserDataToHandle(userData, flat.Get())) return status;
  const Handle handle = flat.Get();
  return SetInformation(settings, 'ssta', &handle);
}

}  // namespace stdc
