/*
 * Exports a movie as a small text file that points at it. The settings come from the first
 * exported movie, from a container or from the dialog, and from then on hasSettings keeps later
 * movies from being asked how they want to be played. MakeLink completes a copy of the settings
 * with the movie's place just before it is needed, so that the place does not slip into what is
 * kept. Exports to a data reference first find the file and then go the same way as those to a
 * file.
 */
#include "export/exporter_selectors.h"
#include "formats/media_link/link_dialog.h"
#include "formats/media_link/link_text.h"
#include "formats/media_link/movie_facts.h"
#include "formats/root_atoms.h"
#include "host/data_handler_calls.h"
#include "host/owned_instance.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// SpitEmbed: writes a media link that points at the movie, whose samples it never reads.
namespace media_link {
namespace {

struct LinkExporter {
  Instance self;
  LinkSettings settings;  // without a place, unless one was chosen: each movie has its own
  bool hasSettings;       // of the first movie or of a container; they serve every later movie

  LinkSettings SettingsFor(Movie movie) const { return hasSettings ? settings : PlaybackOf(movie); }
  void Keep(LinkSettings kept) {
    settings = std::move(kept);
    hasSettings = true;
  }
};

// A chosen place also switches off the search for the MIME type, because TakeLocation finds both.
Status MakeLink(const LinkSettings& settings, Movie movie, LinkSettings& link) {
  link = settings;
  return link.url.empty() ? TakeLocation(movie, link) : kSuccess;
}

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<LinkExporter>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(LinkExporter* exporter, Instance) { return FreeInstanceRecord(exporter); }

Status SetFileType(const FileSpec* file) {
  FileTypeInfo info{};
  if (const Status status = HostFileGetTypeInfo(file, &info)) return status;
  info = {'lmlk', 'VWER'};
  return HostFileSetTypeInfo(file, &info);
}

Status WriteText(const FileSpec* file, const std::string& text) {
  constexpr i8 kToWrite = 3;
  i16 opened = 0;
  if (const Status status = HostFileOpen(file, kToWrite, &opened)) return status;
  u32 count = static_cast<u32>(text.size());
  const Status written = HostFileWrite(opened, &count, text.data());
  const Status closed = HostFileClose(opened);
  // The file is closed even after a failed write, whose status then goes before that of closing.
  return written ? written : closed;
}

ComponentResult ExportToFile(LinkExporter* exporter, const FileSpec* file, Movie movie, Track, i32,
                             i32) {
  LinkSettings settings = exporter->SettingsFor(movie), link;
  if (const Status status = MakeLink(settings, movie, link)) return status;
  if (link.url.empty()) return kNoMovie;
  // Keeps the settings and not the link, which now holds this movie's place. It happens before
  // writing, so they stay even if the file cannot be written.
  exporter->Keep(std::move(settings));

  const Status status = WriteText(file, LinkText(link));
  return status ? status : SetFileType(file);
}

// An alias is resolved directly. For other types, such as a URL, a data handler is given the
// reference and asked for it as an alias.
Status FindFile(Handle dataRef, FourCC refType, FileSpec& file) {
  if (refType == 'alis') return HostAliasResolve(dataRef, &file);
  OwnedInstance handler;
  OwnedHandle alias;
  if (const Status status = HostDataHandlerOpen(dataRef, refType, kDataRead, handler.Out()))
    return status;
  if (const Status status = CallDataHandlerSetDataRef(handler.Get(), dataRef)) return status;
  if (const Status status = CallDataHandlerGetDataRefAs(handler.Get(), 'alis', alias.Out()))
    return status;
  return HostAliasResolve(alias.Get(), &file);
}

ComponentResult ExportToDataRef(LinkExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                                Track track, i32 start, i32 duration) {
  FileSpec file;
  if (const Status status = FindFile(dataRef, refType, file)) return status;
  return ExportToFile(exporter, &file, movie, track, start, duration);
}

Status AskUser(LinkExporter& exporter, Movie movie, Track) {
  const LinkSettings settings = exporter.SettingsFor(movie);
  LinkSettings shown;
  if (const Status status = MakeLink(settings, movie, shown)) return status;
  // Both versions are needed below: comparing them tells what the user has changed.
  LinkSettings chosen = shown;
  if (const Status status = RunExportDialog(exporter.self, chosen)) return status;
  // A place left as it was shown is put back to what the settings held, mostly nothing, so that
  // the next movie gets its own. A type left as shown goes with it. If the place was changed, the
  // shown type stays, since nothing will look for one later.
  if (chosen.url == shown.url) {
    chosen.url = settings.url;
    if (chosen.mimeType == shown.mimeType) chosen.mimeType = settings.mimeType;
  }
  exporter.Keep(std::move(chosen));
  return kSuccess;
}

ComponentResult SetSettings(LinkExporter* exporter, AtomContainer container) {
  const ComponentResult result = formats::SetRootAtoms(exporter, container);
  // Set only on success. Even an empty container counts, and stops later movies from supplying
  // their playback settings.
  if (result == kSuccess) exporter->hasSettings = true;
  return result;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010009>, On<129, ExportToFile>,
                  On<134, exporting::DoUserDialog<LinkExporter, AskUser>>, On<136, ExportToDataRef>,
                  On<140, formats::GetRootAtoms<LinkExporter>>, On<141, SetSettings>,
                  On<142, exporting::AnswerCode<'lml '>>>;

}  // namespace
}  // namespace media_link

EXPORTED ComponentResult SpitEmbedComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<media_link::Selectors>(block, storage);
}
