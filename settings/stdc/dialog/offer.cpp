/*
 * Collects the compressors, depths, frame rates and texts that a settings dialog or panel can
 * show. FillOffer merges the installed compressors with the client's own, gives each its depth
 * menu and then adds the frame rates, which come from the resource file like the texts of
 * ReadTexts. The offer's flags must be set before FillOffer, which reads them for the best depth
 * and for free frame rates.
 */
#include "settings/stdc/dialog/offer.h"

#include "dialogs/number_text.h"
#include "dialogs/resource_texts.h"
#include "host/settings_panel_calls.h"
#include "settings/compressor_list.h"
#include "settings/stdc/handlers.h"

namespace stdc {

namespace {

// The values are positions in the text resource, so a name put in between would shift those after
// it. The rates start at 21 and run on without names.
enum Text : i16 {
  kTemporalQuality = 8,
  kSpatialQuality,
  kPanelTemporalQuality,
  kPanelSpatialQuality,
  kFrames,
  kKilobytes,
  kKilobits,
  kOptions,
  kFrameRate,
  kOtherRate = 19,
  kSourceRate,
  kFirstRate,
};

std::string Read(i16 text) {
  constexpr i16 kTexts = -19070;
  return ResourceText(kTexts, text);
}

ComponentResult ListAll(const Settings& settings, std::vector<CompressorEntry>* list) {
  OwnedHandle clientTypes;
  if (const Instance client = settings.panelClient)
    if (const auto result = CallPanelClientGetCompressorTypeList(client, clientTypes.Out()))
      return result;
  // A panel's client decides which types are listed; without one the settings do.
  const OwnedHandle& types = settings.panelClient ? clientTypes : settings.allowedTypes;
  if (const Status status = settings::ListCompressors(settings.self, types.Get(), list))
    return status;
  for (const ClientCompressor& own : settings.clientCompressors)
    list->push_back({own.codec, own.codecType, 0, std::string(TextOf(own.name)), own.depthFlags,
                     own.capabilityFlags});
  // Sorting comes after the client's own are added, so they stand among the others by name.
  settings::SortByName(*list);
  return list->empty() ? kNoDialog : kSuccess;
}

}  // namespace

ComponentResult FillOffer(const Settings& settings, Offer* offer) {
  std::vector<CompressorEntry> list;
  if (const ComponentResult result = ListAll(settings, &list)) return result;
  for (const CompressorEntry& entry : list)
    offer->compressors.push_back(
        {entry, settings::DepthMenu(entry.depthFlags, offer->Has(kPrefBestDepth))});

  if (offer->Has(kPrefAnyFrameRate)) offer->frameRates.emplace_back();
  // The first empty text ends the list, so the resource can have no gaps between rates. Turning
  // each text into a number and back gives it the form in which FixedToText writes rates.
  for (i16 text = kFirstRate; !Read(text).empty(); ++text)
    offer->frameRates.push_back(FixedToText(TextToFixed(Read(text))));
  return 0;
}

Appearance ReadTexts(u32 flags, bool forPanel) {
  return {.spatialQuality = Read(forPanel ? kPanelSpatialQuality : kSpatialQuality),
          .temporalQuality = Read(forPanel ? kPanelTemporalQuality : kTemporalQuality),
          .frameRate = Read(kFrameRate),
          .otherRate = Read(kOtherRate),
          .sourceRate = Read(kSourceRate),
          .frames = Read(kFrames),
          .unit = Read(flags & kPrefKilobits ? kKilobits : kKilobytes),
          .options = Read(kOptions),
          .clientButton = {}};
}

}  // namespace stdc
