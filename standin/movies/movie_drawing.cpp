/*
 * Draws a movie or one track into a port, or records it as a picture. A Scene lists its tracks
 * from back to front. DrawScene first collects their layers, then fills what no picture covers
 * with the port's background, and then paints the layers in order. A track that fails does not
 * stop the others, and the first failure is returned. RecordScene runs the same drawing on pixels
 * of its own.
 */
#include "standin/movies/movie_drawing.h"

#include <algorithm>

#include "standin/drawing/picture_format.h"
#include "standin/drawing/shapes.h"
#include "standin/drawing/transforms.h"
#include "standin/movies/media_handlers.h"
#include "standin/movies/movie_times.h"

namespace {

// A track's picture and the pixels of the port that it covers.
struct Layer {
  TrackRecord& track;
  const PixMap* picture;  // null where its handler draws
  Region covered;
};

// Adds none in a gap, and for media that have no pictures, such as text.
Status AddLayer(TrackRecord& track, i64 time, const PortState& port, std::vector<Layer>& layers) {
  const std::optional<SampleRun> sample = SampleShownAt(track, time);
  // Its empty region takes nothing from the background, so the box is filled beneath what the
  // handler draws.
  if (sample && track.media->drawnByHandler) layers.push_back({track, nullptr, Region()});
  if (!sample || track.media->type != 'vide') return kSuccess;
  if (const Status status = track.decoder.MoveTo(*track.media, sample->first)) return status;
  if (!track.decoder.Picture()) return kSuccess;

  const Region shape = track.clip ? track.clip->Within(RectOf(track)) : Region(RectOf(track));
  layers.push_back(
      {track, &*track.decoder.Picture(),
       TransformRegion(shape, DisplayMatrixOf(track), port.pixels.bounds).Within(port.clip)});
  return kSuccess;
}

}  // namespace

// The highest layer number is sorted to the front of the list and painted first. Layers 0, -1, 0
// become 0, 0, -1, with the two zeros in their old order.
Scene Scene::Of(MovieRecord& movie) {
  Scene scene{movie, BoxOf(movie), {}};
  for (const auto& track : movie.tracks)
    if (IsSeen(*track)) scene.tracks.push_back(track.get());
  // Within a layer, later tracks lie in front.
  std::ranges::stable_sort(scene.tracks, std::greater(), &TrackRecord::layer);
  return scene;
}

// Takes the track even when it is not enabled.
Scene Scene::Of(TrackRecord& track) { return {track.movie, BoxOf(track), {&track}}; }

Status DrawScene(const Scene& scene, i64 time, const PortState& port) {
  // No sample begins at the very end, so the last moment is shown instead: 599 for a duration of
  // 600. An empty movie stays at 0 and does not become -1.
  if (time > 0 && time == DurationOf(scene.movie)) --time;
  Status failure = kSuccess;
  const auto note = [&failure](Status status) {
    if (failure == kSuccess) failure = status;
  };

  std::vector<Layer> layers;
  for (TrackRecord* track : scene.tracks) note(AddLayer(*track, time, port, layers));

  Region bare(scene.box);
  for (const Layer& layer : layers) bare.Remove(layer.covered);
  for (const Rect& part : bare.Parts()) FillRect(port, part, port.back);

  for (const Layer& layer : layers)
    note(!layer.picture
             ? DrawByHandler(layer.track, time, port)
             : TransformPixels(*layer.picture, RectOf(layer.track), DisplayMatrixOf(layer.track),
                               port.pixels, layer.covered, kDitherMode));
  return failure;
}

Status RecordScene(const Scene& scene, i64 time, HeapHandle& picture) {
  if (time < 0 || time > DurationOf(scene.movie)) return kBadTime;
  const Rect& box = scene.box;
  // Succeeds without touching `picture`.
  if (IsEmpty(box)) return kSuccess;
  const PixelStore pixels(32, WidthOf(box), HeightOf(box));
  PortState port(box);
  port.pixels = pixels.Map();
  // Gives the pixels the scene's coordinates, so that a box starting at left 100 has its column
  // 100 in the first column of the store.
  port.pixels.bounds = box;
  if (const Status status = DrawScene(scene, time, port)) return status;

  AtomBuilder atoms;
  StorePixels(&atoms, port.pixels, box, box, kDitherMode);
  picture = NewHeapHandle(PictureBytes(box, atoms.Bytes()));
  return picture ? kSuccess : kOutOfMemory;
}
