/*
 * Makes a video track out of the PICT resources of the open resource file, one sample for each.
 * Import checks the request, takes the stage from the first picture and has Choices::Complete
 * settle the compression, then picks or adds the track. FillTrack sends each picture through a
 * Compositor, which draws it over the earlier ones and compresses the whole, and puts the samples
 * into the track at the end. The settings live in the compression component, so they must be
 * complete before the compositor begins its sequence.
 */
#include "formats/pics/pics_import.h"

#include "dialogs/drawing_in.h"
#include "dialogs/test_picture.h"
#include "export/offscreen.h"
#include "export/times.h"
#include "export/track_search.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/media.h"
#include "host/rectangles.h"
#include "host/resources.h"
#include "host/settings_calls.h"
#include "host/tracks.h"
#include "settings/records.h"
#include "support/byte_reader.h"
#include "support/scope_exit.h"

namespace pics {
namespace {

using settings::SptlRecord;
using settings::TprlRecord;

// Zeros for a setting that is not there yet.
template <class Record>
Record Setting(Instance compression, FourCC type) {
  Record record{};
  // Whatever a failed call has left in the record is dropped.
  return CallStdCompressionGetInfo(compression, type, &record) == kSuccess ? record : Record{};
}

struct Picture {
  Status Load(i16 index) {
    handle.Reset(HostResourceGetIndexed('PICT', index));
    if (!handle) return HostResourceError();
    ByteReader reader(HandleBytes(handle.Get()));
    reader.Skip(sizeof(u16));
    // The frame follows the two bytes skipped above, so a picture needs at least ten. The braces
    // matter: they make the four reads happen from left to right, which the arguments of a call
    // would not.
    frame = {reader.Big<i16>(), reader.Big<i16>(), reader.Big<i16>(), reader.Big<i16>()};
    return reader.Ok() ? kSuccess : kBadParameter;
  }

  // Null stands for no picture, so an empty one gets the defaults and the dialog of none.
  PictureHandle IfVisible() const { return IsEmpty(frame) ? nullptr : handle.Get(); }

  Owned<PictureHandle, HostResourceRelease> handle;
  Rect frame{};
};

// Those for few colours name compressors that a host may lack; those for no picture are in full
// colour.
Status SetDefaults(Instance compression, PictureHandle model) {
  ComponentResult result = CallStdCompressionDefaultsFromPicture(compression, model, 1);
  const FourCC codec = Setting<SptlRecord>(compression, 'sptl').codecType;
  if (Component found = 0; result == kSuccess && HostFindCodec(codec, 0, &found, nullptr))
    result = CallStdCompressionDefaultsFromPicture(compression, nullptr, 1);
  return static_cast<Status>(result);
}

// Finds the stage, on which the frames of all pictures lie, and completes the settings.
Status LookAtFirstPicture(const Choices& choices, Rect& stage) {
  Picture first;
  if (const Status status = first.Load(1)) return status;
  stage = IsEmpty(first.frame) ? RectOfSize(160, 120) : first.frame;
  // Sizes are shifted left by 16 later on, which an i32 bears up to 32,767. Edges at -20,000 and
  // 20,000 are valid as i16, but lie 40,000 apart.
  if (WidthOf(stage) > INT16_MAX || HeightOf(stage) > INT16_MAX) return kBadParameter;
  return choices.Complete(first.IfVisible());
}

Status AddTrack(const Choices& choices, const Rect& stage, Movie movie,
                formats::AddedTrack& track) {
  // A single size given without the other does not count.
  const bool sized = choices.width != 0 && choices.height != 0;
  track.Reset(HostMovieAddTrack(movie, sized ? choices.width : WidthOf(stage) << 16,
                                sized ? choices.height : HeightOf(stage) << 16, 0));
  if (!track) return HostMovieError();
  const i32 scale = HostTimeScale(movie);
  // If the media cannot be made with the chosen file, a second try does without it.
  if (!HostTrackCreateMedia(track.Get(), 'vide', scale, choices.mediaFile.Get(), 'alis') &&
      !HostTrackCreateMedia(track.Get(), 'vide', scale, nullptr, 0))
    return HostMovieError();
  HostTrackSetEnabled(track.Get(), true);
  return HostMovieError();
}

i32 FrameDuration(Instance compression, Media media) {
  constexpr Fixed kUsualRate = 12 << 16;
  const Fixed rate = Setting<TprlRecord>(compression, 'tprl').frameRate;
  // The usual 12 frames a second also stand in for a rate of zero or less; in a scale of 600 a
  // frame then lasts 50.
  return exporting::FrameDurationAt(rate > 0 ? rate : kUsualRate, HostMediaGetTimeScale(media));
}

// Draws pictures over one another and compresses what stands after each.
class Compositor {
 public:
  Compositor(const Choices& choices, const Rect& stage)
      : choices_(choices), compression_(choices.compression.Get()), stage_(stage) {}
  Compositor(const Compositor&) = delete;
  // Ends the sequence on every way out of FillTrack, a failed Begin included.
  ~Compositor() { CallStdCompressionSequenceEnd(compression_); }

  Status Begin(Track track) {
    constexpr u32 kInTemporaryMemory = 4;
    // Large pictures may not fit into the ordinary memory, so a second try asks for temporary
    // memory.
    if (NewWorld(track, 0) != kSuccess)
      if (const Status status = NewWorld(track, kInTemporaryMemory)) return status;
    HostPixelsLock(Pixels());
    bounds_ = (*Pixels())->bounds;
    const DrawingIn drawing(world_.Get());
    // Pictures need not cover the whole stage, and what they leave free must not show what the
    // memory held before.
    HostRectErase(&bounds_);
    return static_cast<Status>(
        CallStdCompressionSequenceBegin(compression_, Pixels(), &bounds_, &description_));
  }

  Status Draw(i16 index) {
    Picture picture;
    if (const Status status = picture.Load(index)) return status;
    // Nothing to draw, but not a failure: the caller still adds a sample, which repeats what
    // stands there, so the frames keep their times.
    if (IsEmpty(picture.frame)) return kSuccess;
    // Moves the frame from the stage to the pixels and scales it. From a stage of 32 by 16 at
    // (100, 50) to 64 by 32, a square of 8 at (116, 58) becomes one of 16 at (32, 16).
    HostRectMap(&picture.frame, &stage_, &bounds_);
    const DrawingIn drawing(world_.Get());
    HostPictureDraw(picture.handle.Get(), &picture.frame);
    return HostDrawError();
  }

  Status AddSample(Media media, i32 duration, i32* sampleTime) {
    Handle data = nullptr;
    u32 size = 0;
    i16 flags = 0;
    if (const ComponentResult result =
            CallStdCompressionSequenceFrame(compression_, Pixels(), &bounds_, &data, &size, &flags))
      return static_cast<Status>(result);
    // The description belongs to the sequence, so samples can be added only between Begin and the
    // destructor.
    return HostMediaAddSampleDataFromHandle(media, data, 0, size, duration, description_, 1,
                                            static_cast<u16>(flags), sampleTime);
  }

 private:
  PixMapHandle Pixels() const { return HostOffscreenPixmap(world_.Get()); }

  Status NewWorld(Track track, u32 flags) {
    // A description from the client decides the kind of world. Otherwise it is as large as the
    // track, which for a named track may differ from the stage; Draw then scales the pictures to
    // fit.
    if (choices_.description)
      return HostOffscreenNewForImageDesc(world_.Out(), choices_.description.Get(), flags);
    Fixed width = 0, height = 0;
    HostTrackGetDimensions(track, &width, &height);
    const Rect size = RectOfSize(width >> 16, height >> 16);
    return static_cast<Status>(
        CallStdCompressionNewOffscreen(compression_, world_.Out(), &size, flags));
  }

  const Choices& choices_;
  const Instance compression_;
  const Rect stage_;
  OwnedOffscreen world_;
  Rect bounds_{};
  ImageDescHandle description_ = nullptr;  // the sequence's
};

Status FillTrack(const Choices& choices, const Rect& stage, Track track,
                 const formats::ImportRequest& request, exporting::ProgressClient client,
                 i32& addedDuration) {
  const i16 count = HostResourceCount('PICT');
  const Media media = HostTrackMedia(track);
  const i32 duration = FrameDuration(choices.compression.Get(), media);
  Compositor compositor(choices, stage);
  if (const Status status = compositor.Begin(track)) return status;
  if (const Status status = HostMediaEditsOpen(media)) return status;
  const ScopeExit closeEdits([&] { HostMediaEditsClose(media); });

  const formats::ImportProgress progress(client, request.movie);
  i32 firstTime = 0;
  // An int, as an i16 could never get past a count of 32,767 and the loop would not end.
  for (int index = 1; index <= count; ++index) {
    if (const Status status = compositor.Draw(static_cast<i16>(index))) return status;
    if (const Status status =
            compositor.AddSample(media, duration, index == 1 ? &firstTime : nullptr))
      return status;
    if (const Status status = progress.Report(index, count)) return status;
  }

  HostTrackPrepareDuration(track);
  // Multiplied in 64 bits: 32,767 pictures of 100,000 units each make 3,276,700,000, too much for
  // an i32.
  return formats::InsertSamples(track, request.time, firstTime, i64{count} * duration,
                                addedDuration);
}

}  // namespace

// The defaults replace all settings, so those that the client has named one by one come after them.
Status Choices::Complete(PictureHandle first) const {
  // Settings from the user or a container are complete already, and the defaults would wipe them
  // out.
  if (compressionChosen) return kSuccess;
  if (const Status status = SetDefaults(compression.Get(), first)) return status;
  if (const Status status = ApplyDescription()) return status;
  return frameRate != 0 ? ApplyFrameRate() : kSuccess;
}

Status Choices::ApplyFrameRate() const {
  // The record is read first, so that its other fields survive the change of rate.
  auto temporal = Setting<TprlRecord>(compression.Get(), 'tprl');
  temporal.frameRate = frameRate;
  return static_cast<Status>(CallStdCompressionSetInfo(compression.Get(), 'tprl', &temporal));
}

Status Choices::ApplyDescription() const {
  if (!description) return kSuccess;
  const ImageFormatDesc wanted = DescriptionOf(description.Get());
  auto spatial = Setting<SptlRecord>(compression.Get(), 'sptl');
  auto temporal = Setting<TprlRecord>(compression.Get(), 'tprl');
  // A particular compressor stays chosen only if it is for the wanted codec; one for another codec
  // would contradict the type.
  spatial = {wanted.codecType, spatial.codecType == wanted.codecType ? spatial.codec : 0,
             wanted.depth, wanted.spatialQuality};
  temporal.temporalQuality = wanted.temporalQuality;
  ComponentResult result = CallStdCompressionSetInfo(compression.Get(), 'sptl', &spatial);
  if (result == kSuccess) result = CallStdCompressionSetInfo(compression.Get(), 'tprl', &temporal);
  return static_cast<Status>(result);
}

ComponentResult AskForCompression(Choices& choices, bool showsPicture) {
  constexpr i16 kTestImageFlags = 2;
  Picture first;
  // The dialog can do without a picture. Load may have kept a handle before it failed, so
  // everything is cleared.
  if (showsPicture && first.Load(1) != kSuccess) first = {};
  if (const Status status = choices.Complete(first.IfVisible())) return status;
  const ComponentResult result = RequestSettingsWithPicture(
      choices.compression.Get(), first.IfVisible(), &first.frame, kTestImageFlags);
  // After a cancelled dialog the mark stays as it was. If it was not set, the next Complete starts
  // from the defaults again.
  if (result == kSuccess) choices.compressionChosen = true;
  return result;
}

Status Import(const Choices& choices, const formats::ImportRequest& request,
              exporting::ProgressClient client, formats::ImportOutcome& outcome) {
  const bool namesTarget = request.flags & kImportIntoTarget;
  if (namesTarget && (request.flags & kImportIntoFreeSpan)) return kBadParameter;
  const bool usesTarget = namesTarget && !(request.flags & kImportIntoNewTrack);
  if (usesTarget && exporting::MediaTypeOf(request.target) != 'vide') return kNoTrack;

  Rect stage{};
  // Comes before any track is added, so a file without a usable first picture leaves the movie as
  // it was.
  if (const Status status = LookAtFirstPicture(choices, stage)) return status;
  // Takes its track out of the movie again unless Take is reached, so failures from here on leave
  // none behind.
  formats::AddedTrack added;
  if (!usesTarget)
    if (const Status status = AddTrack(choices, stage, request.movie, added)) return status;
  const Track track = usesTarget ? request.target : added.Get();
  i32 duration = 0;
  if (const Status status = FillTrack(choices, stage, track, request, client, duration))
    return status;
  // Take gives the track up to the movie. For a named target there is nothing to take, and the
  // flags stay 0.
  outcome = {track, duration, added.Take() ? kImportAddedTrack : 0u};
  return kSuccess;
}

}  // namespace pics
