#pragma once

#include "host/components.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_handle.h"
#include "host/preferences.h"

// Handlers that the tables of all movie exporters share. An Exporter is a component's own record.
namespace exporting {

// For selector -1: the host can ask that the exporter of type 'spt1' does all the work.
inline bool HostWantsOverride() {
  constexpr u32 kUsesOverride = 2;
  u32 setting = 0;
  return HostGlobalSettingRead('lges', 'snda', sizeof setting, &setting) == kSuccess &&
         (setting & kUsesOverride);
}

// Selector 129.
template <class Exporter>
ComponentResult ExportToFile(Exporter* exporter, const FileSpec* file, Movie movie, Track track,
                             i32 start, i32 duration) {
  OwnedHandle alias;
  if (const Status status = HostAliasFromFileSpec(file, alias.Out(), 1)) return status;
  return CallMovieExporterToDataRef(exporter->self, alias.Get(), 'alis', movie, track, start,
                                    duration);
}

// Selector 132, for a record with a member `ProgressClient progress`.
template <class Exporter>
ComponentResult SetProgressProc(Exporter* exporter, ProgressCallback proc, void* refCon) {
  exporter->progress = {proc, refCon};
  return kSuccess;
}

// Selector 134. Ask(exporter, movie, track) runs the dialog, and answers kCancelled after Cancel.
template <class Exporter, auto Ask>
ComponentResult DoUserDialog(Exporter* exporter, Movie movie, Track track, i32, i32,
                             Bool8* cancelled) {
  if (!cancelled) return kBadParameter;
  *cancelled = false;
  const ComponentResult result = Ask(*exporter, movie, track);
  *cancelled = result == kCancelled;
  return *cancelled ? kSuccess : result;
}

// Selector 142 (the extension of its files) and 144 (the type of media that it takes, 0 for any).
template <FourCC Code>
ComponentResult AnswerCode(void*, FourCC* code) {
  if (!code) return kBadParameter;
  *code = Code;
  return kSuccess;
}

// Places in the list of names in export.lmr.
enum class FileType : i16 {
  kSoundResource = 1,
  kWave = 2,
  kAiff = 3,
  kSunAudio = 4,
  kDv = 5,
  kMovie = 7,
  kAvi = 11,
  kFlic = 12,
};

inline Status LoadTypeName(Instance exporter, FileType type, u8* name) {
  return HostComponentLoadIndexedString(exporter, name, -19174, static_cast<i16>(type));
}

// Selector 143.
template <class Exporter, FileType Type>
ComponentResult GetTypeName(Exporter* exporter, u8* name) {
  if (!name) return kBadParameter;
  return LoadTypeName(exporter->self, Type, name);
}

}  // namespace exporting
