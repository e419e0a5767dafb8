/*
 * Appends frames to the destination file and tells the track's media where they lie, chunk by
 * chunk. Write stores the bytes at once but keeps the newest sample in last_, where LengthenLast
 * and EndStream can still change its duration or size; the next Write, or a Flush, moves it into
 * chunk_. A chunk goes to the media when the rules begin another one or on Flush, as a sample
 * table for sessions and as sample references otherwise. Describe has to come before Write, and
 * Flush before the caller lets the description go.
 */
#include "export/video/video_output.h"

#include <algorithm>
#include <bit>

#include "export/video/mpeg4_stream.h"
#include "host/image_codec_calls.h"
#include "host/media.h"
#include "host/tracks.h"
#include "support/numbers.h"

namespace exporting {

Status VideoOutput::MakeTrack() {
  if (track_) return kSuccess;
  const FixedSize size = video_.TrackSize();
  return track_.Create(destination_.movie, 'vide', timeScale_, size.width, size.height);
}

Status VideoOutput::Describe(ImageDescHandle description) {
  if (const Status status = MakeTrack()) return status;
  description_ = description;
  // limitsCodec_ is empty at first, so the first description always asks; later ones ask only when
  // the codec changes. The rules start afresh either way.
  if (limitsCodec_ != DescriptionOf(description).codecType)
    if (const Status status = AskForChunkLimits()) return status;
  rules_ = ChunkRules(limits_);
  return kSuccess;
}

// Chunks suit every decompressor of the codec: the smallest size, and the largest alignment.
Status VideoOutput::AskForChunkLimits() {
  constexpr i32 kUsualChunkBytes = 0x100000;
  limitsCodec_ = DescriptionOf(description_).codecType;
  limits_ = {.duration = ofSession_ ? timeScale_ : timeScale_ / 2};

  MemoryWatch watch;
  const ComponentSpec decompressors{'imdc', *limitsCodec_, 0, 0, 0};
  for (Component found = 0; (found = HostComponentNextMatch(found, &decompressors)) != 0;) {
    OwnedInstance codec;
    u32 bytes = 0, alignment = 0;
    if (!watch(HostComponentOpenInstanceOut(found, codec.Out())) ||
        !watch(CallImageCodecGetBufferRequirements(codec.Get(), description_,
                                                   video_.temporal.frameRate, video_.rate.dataRate,
                                                   &bytes, &alignment)))
      continue;
    if (static_cast<i32>(bytes) > 0 && (limits_.bytes == 0 || bytes < limits_.bytes))
      limits_.bytes = bytes;
    // Rounding up to powers of two, 3 to 4 for instance, makes the largest alignment a multiple of
    // all the others. The sign test also keeps std::bit_ceil within u32, where its result is
    // defined.
    if (static_cast<i32>(alignment) > 0)
      limits_.alignment = std::max({limits_.alignment, std::bit_ceil(alignment), 2u});
  }
  HostMediaSetPreferredChunkSize(
      track_.media, limits_.bytes ? static_cast<i32>(limits_.bytes) : kUsualChunkBytes);
  return watch.Failure();
}

Status VideoOutput::Write(const Frame& frame) {
  FileAppender& file = destination_.file;
  std::vector<u8> configuration;
  // Outside sessions last_ is empty for the very first frame and again after a Flush, so the first
  // frame of a new description opens a stream too.
  const bool opensStream = ofSession_ ? !(frame.flags & kSampleNotKeyFrame) : !last_;
  if (video_.prependsConfiguration && opensStream && IsMpeg4())
    if (const Status status = GetMpeg4DecoderConfiguration(description_, configuration))
      return status;

  const u32 size = static_cast<u32>(configuration.size() + frame.data.size());
  // The place may lie beyond the end of the file, to align a chunk; zeros fill the gap. From an
  // end of 10000, an alignment of 4096 can lead to 12288, after 2288 bytes of padding.
  const i64 offset = rules_.Place(file.End(), size);
  const std::vector<u8> padding(static_cast<std::size_t>(offset - file.End()));
  if (const Status status = file.Append(padding)) return status;
  if (const Status status = file.Append(configuration)) return status;
  if (const Status status = file.Append(frame.data)) return status;
  if (const Status status = AdmitLast()) return status;
  last_ = {offset, frame.duration, frame.displayOffset, size, frame.flags};
  return kSuccess;
}

void VideoOutput::LengthenLast(i64 duration) {
  if (last_) last_->duration += duration;
}

// The end code joins the last frame, unless another track has written in between.
Status VideoOutput::EndStream() {
  // last_ is tested before IsMpeg4, which reads the description: after a Flush both are gone, so
  // the end code can only be added before it.
  if (!video_.appendsEndCode || !last_ || !IsMpeg4() ||
      last_->offset + last_->size != destination_.file.End())
    return kSuccess;
  last_->size += kMpeg4EndCode.size();
  return destination_.file.Append(kMpeg4EndCode);
}

bool VideoOutput::IsMpeg4() const { return DescriptionOf(description_).codecType == 'mp4v'; }

Status VideoOutput::AdmitLast() {
  if (!last_) return kSuccess;
  // The sample's duration is final by now. A sample that begins a chunk first sends off the one
  // before it, then becomes the first of the next.
  if (rules_.BeginsChunk(last_->offset, last_->size, last_->duration))
    if (const Status status = CloseChunk()) return status;
  chunk_.push_back(*last_);
  last_.reset();
  return kSuccess;
}

Status VideoOutput::CloseChunk() {
  if (chunk_.empty()) return kSuccess;
  const Status status = ofSession_ ? AddAsTable() : AddAsReferences();
  chunk_.clear();
  return status;
}

Status VideoOutput::AddAsReferences() const {
  std::vector<SampleReference> references;
  for (const Sample& sample : chunk_)
    references.push_back(
        {sample.offset, sample.size, Saturate<u32>(sample.duration), 1, sample.flags});
  return HostMediaAddSampleReferences(
      track_.media, description_, static_cast<u32>(references.size()), references.data(), nullptr);
}

Status VideoOutput::AddAsTable() const {
  Owned<SampleTable, HostSampleTableRelease> table;
  u32 description = 0;
  if (const Status status = HostSampleTableNew(nullptr, timeScale_, 0, table.Out())) return status;
  if (const Status status =
          HostSampleTableAddDescription(table.Get(), description_, 0, &description))
    return status;
  for (const Sample& sample : chunk_)
    if (const Status status = HostSampleTableAddReferences(table.Get(), sample.offset, sample.size,
                                                           sample.duration, sample.displayOffset, 1,
                                                           sample.flags, description, nullptr))
      return status;
  return HostMediaAddSampleTable(track_.media, table.Get(), 1, std::ssize(chunk_), nullptr);
}

Status VideoOutput::Flush() {
  if (const Status status = AdmitLast()) return status;
  // CloseChunk still hands over the description, so it is forgotten only afterwards.
  const Status status = CloseChunk();
  description_ = nullptr;
  return status;
}

Status VideoOutput::Finish() {
  if (!track_) return kSuccess;
  if (const Status status = Flush()) return status;
  if (ofSession_)
    if (const Status status = HostMediaEditsPrepareClose(track_.media, 0)) return status;
  if (const Status status = track_.Place()) return status;
  HostTrackPrepareInsert(track_.track, 0);
  if (video_.isChapterTrack) HostTrackSetEnabled(track_.track, false);
  return kSuccess;
}

}  // namespace exporting
