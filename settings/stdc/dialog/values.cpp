/*
 * Moves the dialog's values between Values and its two homes: a settings instance, one information
 * type at a time, and a caller's StdCParamRecord, member by member. ForEachRecord names the types
 * once for both directions, so reading and writing the instance visit the same records in the same
 * order. Reading a StdCParamRecord leaves drat, hard, psfr and ends untouched.
 */
#include "settings/stdc/dialog/values.h"

#include "settings/image_compressors.h"

namespace stdc {

namespace {

// Calls use(type, address) for each record of the chain that the values hold.
template <class AnyValues, class Use>
void ForEachRecord(AnyValues& values, Use use) {
  use('sptl', &values.sptl);
  use('tprl', &values.tprl);
  use('drat', &values.drat);
  use('cmfr', &values.manufacturer);
  use('psfr', &values.psfr);
  use('bfra', &values.reorderFrames);
  use('mpes', &values.mpes);
  use('hard', &values.hard);
  use('ends', &values.ends);
}

}  // namespace

void ReadValues(Instance settings, Values* values) {
  // A type that the instance lacks writes nothing, so without this a manufacturer from an earlier
  // read would remain.
  values->manufacturer = 0;
  ForEachRecord(
      *values, [&](FourCC type, void* value) { CallStdCompressionGetInfo(settings, type, value); });
  // A manufacturer stays only while a compressor of this codec type can be found for it.
  if (!FindImageCompressor(values->sptl.codecType, values->manufacturer)) values->manufacturer = 0;
}

ComponentResult StoreValues(Instance settings, const Values& values, Handle codecSettings) {
  ComponentResult result = 0;
  const auto store = [&](FourCC type, const void* value) {
    // After the first error the remaining types are skipped, 'cdec' too; those stored before it
    // stay stored.
    if (result == 0) result = CallStdCompressionSetInfo(settings, type, value);
  };
  ForEachRecord(values, store);
  store('cdec', &codecSettings);
  return result;
}

void ReadValues(const StdCParamRecord& record, Values* values) {
  values->sptl = {record.codecType, record.codec, record.depth, record.spatialQuality};
  values->tprl = {record.temporalQuality, record.frameRate, record.keyFrameRate};
  // No manufacturer is taken from the record, so an old one must not linger beside the new codec
  // type.
  values->manufacturer = 0;
  values->reorderFrames = static_cast<u8>(record.frameReordering);
  values->mpes.option = static_cast<u8>(record.option);
}

void StoreValues(StdCParamRecord* record, const Values& values) {
  *record = {.flags = record->flags,
             .codecType = values.sptl.codecType,
             .codec = values.sptl.codec,
             .spatialQuality = values.sptl.spatialQuality,
             .temporalQuality = values.tprl.temporalQuality,
             .depth = values.sptl.depth,
             .frameRate = values.tprl.frameRate,
             .keyFrameRate = values.tprl.keyFrameRate,
             .frameReordering = values.reorderFrames,
             .option = values.mpes.option};
}

}  // namespace stdc
