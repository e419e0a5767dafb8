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

}  // namespace

PictureHandle BeginRecording(const Rect& frame) {
  const PictureHandle picture = heap.NewHandle(kPictureHeaderSize, true);
  if (picture) recording = Recording{frame, {}, picture};
  return picture;
}

std::optional<Status> EndRecording() {
  if (!recording) return std::nullopt;
  const std::vector<u8> bytes = PictureBytes(recording->frame, recording->atoms.Bytes());
  if (heap.ResizeHandle(recording->picture, static_cast<u32>(bytes.size())))
    std::ranges::copy(bytes, heap.Contents(recording->picture).begin());
  recording.reset();
  return heap.LastError();
}

bool RecordRect(FourCC kind, const Rect& rect) {
  if (!recording) return false;
  recording->atoms.Open(kind);
  AppendRect(&recording->atoms, rect);
  recording->atoms.Close();
  return true;
}

bool RecordPixels(const PixMap& source, const Rect& sourceRect, const Rect& destinationRect,
                  i16 mode) {
  if (recording) StorePixels(&recording->atoms, source, sourceRect, destinationRect, mode);
  return recording.has_value();
}

bool RecordCompressedImage(std::span<const u8> data, ImageDescHandle description,
                           const Rect& source, const Rect& destination, i16 mode) {
  if (recording)
    StoreCompressed(&recording->atoms, data, heap.Contents(description), source, destination, mode);
  return recording.has_value();
}
