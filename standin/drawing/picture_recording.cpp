/*
 * Keeps the one recording that can be under way and gathers drawing into it as atoms.
 * BeginRecording hands out a handle with room for a header only, and EndRecording fills it.
 * Between them the Record functions tell their callers whether the drawing was taken or still has
 * to be drawn.
 */
#include "standin/drawing/picture_recording.h"

#include <algorithm>

#include "standin/drawing/picture_format.h"
#include "standin/memory/heap.h"

namespace {

struct Recording {
  Rect frame;
  AtomBuilder atoms;
  PictureHandle picture;
};
std::optional<Recording> recording;
// A count and not a flag, so that pauses can be nested: recording goes on when the last one ends.
int pauses = 0;

bool IsRecording() { return recording && pauses == 0; }

}  // namespace

PictureHandle BeginRecording(const Rect& frame) {
  const PictureHandle picture = heap.NewHandle(kPictureHeaderSize, true);
  if (picture) recording = Recording{frame, {}, picture};
  return picture;
}

std::optional<Status> EndRecording() {
  if (!recording) return std::nullopt;
  const std::vector<u8> bytes = PictureBytes(recording->frame, recording->atoms.Bytes());
  // If the handle cannot grow nothing is copied, but the recording ends all the same and the
  // heap's error is returned.
  if (heap.ResizeHandle(recording->picture, static_cast<u32>(bytes.size())))
    std::ranges::copy(bytes, heap.Contents(recording->picture).begin());
  recording.reset();
  return heap.LastError();
}

bool RecordRect(FourCC kind, const Rect& rect) {
  if (!IsRecording()) return false;
  recording->atoms.Open(kind);
  AppendRect(&recording->atoms, rect);
  recording->atoms.Close();
  return true;
}

bool RecordPixels(const PixMap& source, const Rect& sourceRect, const Rect& destinationRect,
                  i16 mode) {
  if (IsRecording()) StorePixels(&recording->atoms, source, sourceRect, destinationRect, mode);
  // False during a pause too, which makes the caller draw for real.
  return IsRecording();
}

bool RecordCompressedImage(std::span<const u8> data, ImageDescHandle description,
                           const Rect& source, const Rect& destination, i16 mode) {
  if (IsRecording())
    StoreCompressed(&recording->atoms, data, heap.Contents(description), source, destination, mode);
  return IsRecording();
}

RecordingPause::RecordingPause() { ++pauses; }
RecordingPause::~RecordingPause() { --pauses; }
