/*
 * Does the exporter component's part for sound files: it accepts a data source, names the type and
 * extension, and gives the produced sound a destination. The table kFileNames decides which types
 * are known. WriteToDataRef receives the writing itself as a function and runs it on a
 * SoundOutput, which collects the sound in memory for a resource file and goes to the data
 * reference for types with a header.
 */
#include "formats/sound/exporter.h"

#include <algorithm>

#include "formats/client_resources.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "host/resources.h"

namespace soundfile {
namespace {

using exporting::FileType;

struct FileNames {
  FourCC fileType, extension;
  FileType name;
};
constexpr FileNames kFileNames[] = {{kAiff, 'aif ', FileType::kAiff},
                                    {kWave, 'wav ', FileType::kWave},
                                    {kSunAudio, 'au  ', FileType::kSunAudio},
                                    {kResourceFile, 'sfil', FileType::kSoundResource}};

// Null for an unknown type, which ExportToFile refuses, while GetExtension and GetTypeName succeed
// with an empty answer.
const FileNames* NamesOf(FourCC fileType) {
  const FileNames* const found = std::ranges::find(kFileNames, fileType, &FileNames::fileType);
  return found != std::end(kFileNames) ? found : nullptr;
}

Status WriteResourceFile(Handle alias, const SoundProducer& produce) {
  constexpr i16 kResourceId = 128;
  // The sound is completed in memory first, so a failure while producing it leaves the file
  // unopened.
  OwnedHandle resource = NewHandle({});
  SoundOutput output(resource.Get());
  if (const Status status = produce(output)) return status;

  formats::ClientResources resources;
  if (const Status status = resources.Open(alias, formats::ClientResources::kReadAndWrite))
    return status;
  const ResFile file = resources.File();
  u8 name[kTextFieldSize];
  if (HostAliasGetInfo(alias, 0, name) != kSuccess) StoreText("?", name);

  // Resources are added to the current file, so this one has to be made current first.
  HostUseResourceFile(file);
  HostResourceAdd(resource.Get(), kResource, kResourceId, name);
  // Adding returns no status, so the error is asked for before another call can replace it. Until
  // the handle is added, resource still owns it and frees it on failure.
  if (const Status status = HostResourceError()) return status;
  HostResourceWrite(resource.Take());  // it is the file's now
  if (const Status status = HostResourceError()) return status;
  HostResourceFileUpdate(file);
  return HostResourceError();
}

}  // namespace

Status WriteToDataRef(FourCC fileType, exporting::DataRef file, const SoundProducer& produce) {
  if (fileType == kResourceFile && file.type == 'alis')
    return WriteResourceFile(file.handle, produce);
  if (!HasFileHeader(fileType)) return kBadParameter;
  SoundOutput output(file, fileType, SoundOutput::kIsFollowed);
  return produce(output);
}

ComponentResult ExportToFile(Exporter* exporter, const FileSpec* file, Movie movie, Track track,
                             i32 start, i32 duration) {
  if (!NamesOf(exporter->fileType)) return kBadParameter;
  return exporting::ExportToFile(exporter, file, movie, track, start, duration);
}

ComponentResult AddDataSource(Exporter* exporter, FourCC kind, i32 timeScale, i32* trackId,
                              DataPropertyProc property, DataFetchProc fetch, void* refCon) {
  // The exporter holds one source at a time. One that has been released makes room for another,
  // while one still in use makes the call fail below.
  if (exporter->source && exporting::WasReleased(*exporter->source)) exporter->source.reset();
  if (kind != 'soun' || timeScale <= 0 || !fetch || exporter->source) return kBadParameter;
  // Stands in for a missing property function, so that the source can be asked without a test for
  // null. Each question then gets kBadParameter.
  const DataPropertyProc knowsNothing = [](void*, i32, FourCC, void*) { return kBadParameter; };
  exporter->source = {kind, timeScale, property ? property : knowsNothing, fetch, refCon};
  // The number is derived from the stored source, so it can be set only after the assignment.
  exporter->source->number = exporting::MovieSource::NumberOf(*exporter->source);
  if (trackId) *trackId = exporter->source->trackId;
  return kSuccess;
}

ComponentResult GetExtension(Exporter* exporter, FourCC* extension) {
  if (!extension) return kBadParameter;
  const FileNames* const names = NamesOf(exporter->fileType);
  *extension = names ? names->extension : 0;
  return kSuccess;
}

ComponentResult GetTypeName(Exporter* exporter, u8* name) {
  if (!name) return kBadParameter;
  *name = 0;
  const FileNames* const names = NamesOf(exporter->fileType);
  return names ? exporting::LoadTypeName(exporter->self, names->name, name) : kSuccess;
}

}  // namespace soundfile
