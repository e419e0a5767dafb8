/*
 * Connects the DV importer to the host's component calls. Each instance has an Importer record,
 * made when it is opened and freed when it is closed, and the dispatcher leads each selector to
 * its method. The extent setters only note which part of the data to read; a later import uses it
 * and leaves a description of the sound in the record. The properties are answered from that
 * description, so they have no values before an import has found sound.
 */
#include "formats/dv/stream_import.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "runtime/property_table.h"
#include "support/exported.h"

// EatDVC: opens DV streams as movies, without a copy.
namespace dv {
namespace {

struct Importer {
  Instance self;
  // Stays set after an import, so it also holds for the next one until a setter changes it.
  StreamExtent extent;
  std::optional<ImportedSound> sound;  // of the last import
};

// The first parameter goes unused, as the record is only made here.
ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Importer>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Importer* importer, Instance) { return FreeInstanceRecord(importer); }

ComponentResult GetPropertyInfo(Importer* importer, FourCC propertyClass, FourCC id, FourCC* type,
                                u32* size, u32* flags) {
  const auto& sound = importer->sound;
  // The properties are known from the start, but until there is sound they are described as
  // readable later, which matches the kPropertyNotReady of GetProperty.
  const u32 access = sound ? Property::kReadable : Property::kReadableLater;
  // The size of 'dvst' depends on the sound: a cycle of 15 frames takes 60 bytes, and without
  // sound it is 0.
  const auto cycleBytes = static_cast<u32>(sound ? sound->cadence.Cycle().size_bytes() : 0);
  const Property properties[] = {{'eat ', 'lock', 'bool', 1, access},
                                 {'eat ', 'ntsc', 'bool', 1, access},
                                 {'eat ', 'fidx', 'ui32', 4, access},
                                 {'eat ', 'dvst', 'u32#', cycleBytes, access}};
  const Property* const property = FindProperty(properties, propertyClass, id);
  if (property) DescribeProperty(*property, type, size, flags);
  return property ? kSuccess : kPropertyUnknown;
}

ComponentResult GetProperty(Importer* importer, FourCC propertyClass, FourCC id, u32 bufferSize,
                            void* value, u32* sizeUsed) {
  if (!value) return kBadParameter;
  u32 size = 0;
  // Takes the size from the same table that callers are told of, so the two cannot differ. Asked
  // before the test for sound, so that an unknown id is told apart from a value that is not there
  // yet.
  if (const auto result = GetPropertyInfo(importer, propertyClass, id, nullptr, &size, nullptr))
    return result;
  if (!importer->sound) return kPropertyNotReady;
  // The size must match exactly, so a caller has to ask for that of 'dvst' first. The copy below
  // relies on it.
  if (bufferSize != size) return kPropertySizeWrong;

  const ImportedSound& sound = *importer->sound;
  // The lookup has already settled the class, so the id alone is enough, and just one of the four
  // lines stores something.
  if (id == 'lock') StorePropertyValue(value, Bool8{sound.kind.locked});
  if (id == 'ntsc') StorePropertyValue(value, Bool8{sound.system == System::k525x60});
  if (id == 'fidx') StorePropertyValue(value, static_cast<u32>(sound.cadence.Position()));
  if (id == 'dvst') std::memcpy(value, sound.cadence.Cycle().data(), size);
  if (sizeUsed) *sizeUsed = size;
  return kSuccess;
}

ComponentResult FromDataRef(Importer* importer, Handle dataRef, FourCC refType, Movie movie,
                            Track target, Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                            u32* resultFlags) {
  formats::ImportOutcome outcome;
  const Status status = ImportStream({dataRef, refType}, importer->extent,
                                     {movie, target, time, flags}, outcome, importer->sound);
  // Done whatever the status, so the caller's results are filled in after a failure too.
  outcome.Tell(usedTrack, addedDuration, resultFlags);
  return status;
}

ComponentResult GetMimeTypes(Importer* importer, Handle* types) {
  return types ? HostComponentLoadResource(importer->self, 'mime', -18572, types) : kBadParameter;
}

ComponentResult SetExtent(Importer* importer, u32 offset, u32 limit) {
  // Widening from unsigned keeps large values positive: 0xFFFFFFFF becomes 4294967295 and not -1.
  const i64 wideOffset = offset, wideLimit = limit;
  // Goes through the component call with the instance, so the extent is stored in one place only,
  // by SetExtent64.
  return CallMovieImporterSetExtent64(importer->self, &wideOffset, &wideLimit);
}

ComponentResult SetExtent64(Importer* importer, const i64* offset, const i64* limit) {
  if (!offset || !limit) return kBadParameter;
  importer->extent = {static_cast<u64>(*offset), static_cast<u64>(*limit)};
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-12, GetProperty>, On<-11, GetPropertyInfo>,
                  Version<formats::kImporterVersion>, CanDo, On<-2, Close>, On<-1, Open>,
                  On<2, formats::ImportFile<Importer>>, On<16, FromDataRef>, On<18, GetMimeTypes>,
                  On<19, SetExtent>, On<22, SetExtent64>>;

}  // namespace
}  // namespace dv

// Callers know the methods only by selector number, so a number in the table must stay with its
// method.
EXPORTED ComponentResult EatDVCComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<dv::Selectors>(block, storage);
}
