/*
 * Offers the import of sound resources as a component with one record per instance. Setters store
 * the place of the media, chunk size, progress callback and duration in that record, where they
 * hold for all later imports until set again. FromFile only finds and loads a resource and then
 * goes the way of FromHandle, so both share the import and the reporting of results.
 */
#include "formats/client_resources.h"
#include "formats/sound/resource_import.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// EatSound: the importer of sound resources, in a handle or in a file.
namespace sound_resource {
namespace {

struct Importer {
  Instance self;
  ImportSettings settings;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Importer>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Importer* importer, Instance) { return FreeInstanceRecord(importer); }

ComponentResult FromHandle(Importer* importer, Handle resource, Movie movie, Track target,
                           Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                           u32* resultFlags) {
  formats::ImportOutcome outcome;
  const Status status =
      ImportSound(resource, importer->settings, {movie, target, time, flags}, outcome);
  // Flags that the caller has already set stay set, after a failure too; a caller who wants only
  // those of this import must clear them first.
  if (resultFlags) outcome.flags |= *resultFlags;
  outcome.Tell(usedTrack, addedDuration, resultFlags);
  return status;
}

// It is loaded in a step of its own, which tells a lack of memory from a lack of sounds.
Status LoadFirstSound(Handle& resource) {
  // With loading off, a null handle can only mean that no such resource was found. Loading is
  // switched on again before the first return, as the setting outlasts this function.
  HostResourceSetLoading(0);
  resource = HostResourceGetIndexed('snd ', 1);
  HostResourceSetLoading(1);
  if (!resource) return kResourceMissing;
  HostResourceLoad(resource);
  if (const Status status = HostResourceError()) return status;
  if (!*resource) return kOutOfMemory;
  HostHandleSetResidentA(resource);  // until its file is closed
  return kSuccess;
}

ComponentResult FromFile(Importer* importer, const FileSpec* spec, Movie movie, Track target,
                         Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                         u32* resultFlags) {
  // Has to live until FromHandle returns, for the resource belongs to the file opened here.
  formats::ClientResources resources;
  if (const Status status = resources.OpenToRead(spec)) return status;
  Handle resource;
  if (const Status status = LoadFirstSound(resource)) return status;
  return FromHandle(importer, resource, movie, target, usedTrack, time, addedDuration, flags,
                    resultFlags);
}

ComponentResult SetMediaDataRef(Importer* importer, Handle alias) {
  return formats::KeepCopy(alias, importer->settings.mediaPlace);
}

ComponentResult SetMediaDataRefOfType(Importer* importer, Handle dataRef, FourCC type) {
  return type == 'alis' ? CallMovieImporterSetMediaDataRef(importer->self, dataRef) : kBadParameter;
}

// Sizes up to 512, negative ones included, leave the former size in force and still succeed. The
// comparison is signed and comes before the conversion to u32, which would make -1 a huge chunk.
ComponentResult SetChunkSize(Importer* importer, i32 bytes) {
  constexpr i32 kTooFewBytes = 512;
  if (bytes > kTooFewBytes) importer->settings.chunkBytes = bytes;
  return kSuccess;
}

ComponentResult SetProgressProc(Importer* importer, ProgressCallback proc, void* refCon) {
  importer->settings.progress = {proc, refCon};
  return kSuccess;
}

// In units of the movie, and of effect only for imports into a free span; 0 goes back to the
// length of the sound itself.
ComponentResult SetDuration(Importer* importer, i32 duration) {
  importer->settings.duration = duration;
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<formats::kImporterVersion>,
                  On<1, FromHandle>, On<2, FromFile>, On<5, SetMediaDataRef>, On<7, SetChunkSize>,
                  On<8, SetProgressProc>, On<12, SetDuration>, On<33, SetMediaDataRefOfType>>;

}  // namespace
}  // namespace sound_resource

EXPORTED ComponentResult EatSoundComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<sound_resource::Selectors>(block, storage);
}
