/*
 * Derives a set of settings from an image, or from none, and stores them in the settings' chain.
 * The entry points wrap their argument in a Source; DefaultsFrom turns that into traits and
 * perhaps a colour table, and SetDefaults writes the records for them. The compressor then
 * corrects the qualities, which needs the 'sptl' record to be in the chain already. A failed scan
 * returns before the settings are changed.
 */
#include "settings/stdc/default_settings.h"

#include "settings/stdc/handlers.h"
#include "settings/stdc/picture_scan.h"

namespace stdc {

namespace {

// Lets the compressor correct the qualities to what it can do.
void AdjustQualities(Settings* settings) {
  auto sptl = *settings->chain.Read<SptlRecord>('sptl');
  auto tprl = settings->chain.Read<TprlRecord>('tprl');
  u32 spatialQuality = sptl.spatialQuality, temporalQuality = tprl ? tprl->temporalQuality : 0;
  // On failure both records stay as they are; without 'tprl' the temporal quality goes in as 0 and
  // its result is dropped.
  if (HostCodecChooseSettings(nullptr, nullptr, sptl.depth, sptl.codecType, sptl.codec,
                              &spatialQuality, &temporalQuality, nullptr) != kSuccess)
    return;
  sptl.spatialQuality = spatialQuality;
  SetInformation(settings, 'sptl', &sptl);
  if (tprl) {
    tprl->temporalQuality = temporalQuality;
    SetInformation(settings, 'tprl', &*tprl);
  }
}

SourceTraits TraitsOf(const PixMap& map) {
  // The seed of a standard gray table is its depth + 32.
  const u32 seed = map.colours ? static_cast<ColourTableRecord*>(*map.colours)->seed & 0xFFFF : 0;
  // An 8 bit map whose table has seed 40 counts as gray, one with seed 8 as coloured.
  return {.depth = map.pixelSize, .gray = map.pixelSize <= 8 && seed >= 33 && seed <= 40};
}

}  // namespace

// Whether an 'sptl' record exists must be asked before the new one is set, else options that a
// client stored beforehand would be removed as well.
void SetDefaults(Settings* settings, const SourceTraits& traits, bool sequence) {
  // Options and maker were another compressor's, unless a client has set them first.
  if (settings->chain.Find('sptl'))
    for (const FourCC type : {'cdec', 'cmfr'}) settings->chain.Remove(type);
  if (sequence) {
    constexpr Fixed kFrameRate = 12 << 16;
    constexpr u32 kNothing = 0;
    constexpr u8 kReorderFrames = 1;
    constexpr HardRecord kNoLimits{};
    const SequenceRecords records =
        DefaultSequenceRecords(traits, settings->prefFlags & kPrefAnyFrameRate ? 0 : kFrameRate);
    SetInformation(settings, 'sptl', &records.sptl);
    SetInformation(settings, 'tprl', &records.tprl);
    SetInformation(settings, 'drat', &records.drat);
    SetInformation(settings, 'mpso', &kNothing);
    SetInformation(settings, 'mfra', &kNothing);
    SetInformation(settings, 'psfr', &kNothing);
    SetInformation(settings, 'bfra', &kReorderFrames);
    SetInformation(settings, 'mpes', &kNothing);
    SetInformation(settings, 'hard', &kNoLimits);
    SetInformation(settings, 'ends', &kNothing);
  } else {
    const SptlRecord record = DefaultImageRecord(traits);
    SetInformation(settings, 'sptl', &record);
    for (const FourCC type : settings::kSequenceRecordTypes) settings->chain.Remove(type);
  }
  AdjustQualities(settings);
}

ComponentResult DefaultsFrom(Settings* settings, const Source& source, bool sequence) {
  // Depth 32 holds when there is no source, or when the test image's flags forbid deriving
  // defaults from a picture.
  PictureScan found{.traits = {.depth = 32}, .colours = {}};
  if (source.kind == Source::kPixMap) {
    found.traits = TraitsOf(**source.pixMap);
  } else if (source.kind != Source::kNone && !(settings->testImage.flags & kNoDefaultsFromIt)) {
    found.traits = {};
    if (const Status status = ScanPicture(source, &found)) return status;
  }
  SetDefaults(settings, found.traits, sequence);
  // Also empties the colour table when none was found, so that the colours of an earlier image do
  // not linger.
  settings->colourTable = std::move(found.colours);
  return 0;
}

ComponentResult DefaultsFromPicture(Settings* settings, PictureHandle picture, i16 motion) {
  return DefaultsFrom(settings, Source::Picture(picture), motion != 0);
}

ComponentResult DefaultsFromPictureFile(Settings* settings, i16 file, i16 motion) {
  return DefaultsFrom(settings, Source::File(file), motion != 0);
}

ComponentResult DefaultsFromPixMap(Settings* settings, PixMapHandle map, i16 motion) {
  return DefaultsFrom(settings, Source::Pixels(map), motion != 0);
}

}  // namespace stdc
