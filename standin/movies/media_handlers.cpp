/*
 * Ties each media to an instance of its handler component, which is opened on demand and kept in
 * `media.handler`. OpenHandler and CloseHandler keep a map from instances back to media in step
 * with that field, so that a handler known only by its instance can find its media. Playing state,
 * drawing and the conversion of descriptions and atoms go out through the instance. DrawByHandler
 * expects it to be open already, while the calls that pass bytes open it themselves.
 */
#include "standin/movies/media_handlers.h"

#include "host/media_handler_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/movies/movie_times.h"
#include "support/scope_exit.h"

namespace {

std::map<Instance, MediaRecord*>& mediaOfHandlers = *new std::map<Instance, MediaRecord*>;

// Leaves the bytes as a call to the media's handler does.
template <class Call>
Status CallWithBytes(MediaRecord& media, std::vector<u8>& bytes, const Call& call) {
  const HeapHandle handle = NewHeapHandle(bytes);
  if (!handle) return kOutOfMemory;
  if (const Status status = OpenHandler(media)) return status;
  // Other answers of the handler are dropped. One that refuses without touching the handle thus
  // leaves the bytes as they were.
  if (call(media.handler, handle.get()) == kOutOfMemory) return kOutOfMemory;
  bytes = CopyOfContents(handle.get());
  return kSuccess;
}

void TellPlaying(const MovieRecord& movie, Instance handler) {
  CallMediaHandlerSetActive(handler, movie.active);
  CallMediaHandlerSetRate(handler, movie.rate);
}

}  // namespace

Status OpenHandler(MediaRecord& media) {
  if (media.handler != 0) return kSuccess;
  Component component = FirstComponent('mhlr', media.type);
  if (component == 0) component = FirstComponent('mhlr', 'gnrc');
  if (const Status status = registry.Open(component, &media.handler)) return status;
  // Entered before the initialisation, because a handler may set its capabilities during it, and
  // SetCapabilities then looks up its media here.
  mediaOfHandlers[media.handler] = &media;

  TrackRecord& track = media.track;
  const MediaHandlerInit init{0,  &track.movie, &track,       &media,
                              {}, track.width,  track.height, DisplayMatrixOf(track)};
  const auto status = static_cast<Status>(CallMediaHandlerInitialize(media.handler, &init));
  // On failure the field goes back to 0, so the next OpenHandler tries again from the start.
  if (status == kSuccess)
    TellPlaying(track.movie, media.handler);
  else
    CloseHandler(media);
  return status;
}

void CloseHandler(MediaRecord& media) {
  mediaOfHandlers.erase(media.handler);
  registry.Close(std::exchange(media.handler, 0));
}

MediaRecord* MediaOfHandler(Instance handler) {
  const auto found = mediaOfHandlers.find(handler);
  return found == mediaOfHandlers.end() ? nullptr : found->second;
}

void TellPlaying(const MovieRecord& movie) {
  for (const auto& track : movie.tracks)
    if (track->media && track->media->handler != 0) TellPlaying(movie, track->media->handler);
}

// A handler reads the movie's time itself. Movies are drawn whole, so it always has to draw.
Status DrawByHandler(TrackRecord& track, i64 time, const PortState& port) {
  const Instance handler = track.media->handler;
  const Matrix matrix = DisplayMatrixOf(track);
  CallMediaHandlerSetSize(handler, track.width, track.height);
  CallMediaHandlerSetMatrix(handler, &matrix);

  // Takes the old time and port before the lines below change them, and puts them back on return,
  // whatever the handler answers.
  const ScopeExit putBack(
      [&movie = track.movie, oldTime = track.movie.time, oldPort = CurrentPort()] {
        movie.time = oldTime;
        SetCurrentPort(oldPort);
      });
  track.movie.time = static_cast<i32>(time);
  SetCurrentPort(reinterpret_cast<Port>(const_cast<PortState*>(&port)));
  i32 done = 0;
  return static_cast<Status>(CallMediaHandlerDraw(
      handler, static_cast<i32>(MediaTimeAt(track, time)), kHandlerMustDraw, &done, nullptr));
}

Status TurnByHandler(MediaRecord& media, bool forFile, std::vector<u8>& description) {
  return forFile ? CallWithBytes(media, description, CallMediaHandlerDescriptionToStored)
                 : CallWithBytes(media, description, CallMediaHandlerDescriptionToNative);
}

Status GetAtomOfHandler(MediaRecord& media, std::vector<u8>& atom) {
  atom.clear();
  return CallWithBytes(media, atom, CallMediaHandlerWriteAtom);
}

Status GiveAtomToHandler(MediaRecord& media, std::span<const u8> atom) {
  std::vector<u8> copy(atom.begin(), atom.end());
  return CallWithBytes(media, copy, CallMediaHandlerReadAtom);
}
