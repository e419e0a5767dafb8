/*
 * Gives each frame of a constant rate its own chunk, either copied from the source or decoded and
 * compressed anew. Begin reads the settings, lets the source override them and fetches the first
 * frame, so that stream_ is described before WriteFrame runs. A new sample description sets up the
 * picture, compressor and transcoder again as far as they are needed. Frames pass through
 * Compress, unless they are copied, then Transcode and AddChunk, which raises stream_.frames, the
 * number of the frame that Fetch asks for next.
 */
#include "formats/avi/video_export.h"

#include "codecs/shell/picture_colours.h"
#include "export/transcoding.h"
#include "formats/avi/codec_codes.h"
#include "formats/avi/movie_rate.h"
#include "formats/avi/plain_frames.h"
#include "formats/data_sources.h"
#include "host/drawing.h"
#include "host/movies.h"
#include "host/settings_calls.h"

namespace avi {
Status VideoExport::Begin(const Settings& settings, Fixed movieRate) {
  if (const Status status = ReadSettings(settings)) return status;
  if (const Status status = AskSource()) return status;
  const Fixed chosen = video_.temporal.frameRate;
  frameRate_ = chosen > 0 ? chosen : movieRate > 0 ? movieRate : kUsualRate;
  // In milliseconds, 40 at 25 frames a second, and at least 1 so that rates above 1000 do not give
  // 0.
  video_.rate.frameDuration =
      std::max(Saturate<u32>(exporting::FrameTime(1, 1000, frameRate_)), u32{1});
  stream_ = {.codec = video_.spatial.codecType,
             .width = size_.width,
             .height = size_.height,
             .depth = video_.spatial.depth,
             .frameMicroseconds = Saturate<u32>(exporting::FrameTime(1, 1'000'000, frameRate_))};
  // An empty source is no failure here; WriteFrame hands the kept kEndOfData to its caller.
  firstFetch_ = Fetch();
  return firstFetch_ == kEndOfData ? kSuccess : firstFetch_;
}

Status VideoExport::ReadSettings(const Settings& settings) {
  OwnedInstance instance;
  if (const Status status = OpenVideoSettings(settings, instance)) return status;
  const auto get = [&](FourCC type, void* value) -> Status {
    return CallStdCompressionGetInfo(instance.Get(), type, value);
  };
  if (const Status status = get('sptl', &video_.spatial)) return status;
  if (const Status status = get('tprl', &video_.temporal)) return status;
  exporting::Questions ask(get);  // settings may lack these two
  ask('drat', video_.rate);
  ask('cdec', video_.codecSettings);
  return ask.Failure();
}

Status VideoExport::AskSource() {
  exporting::Questions ask = formats::QuestionsTo(reader_.Source());
  ask('sptl', video_.spatial);
  const bool codecHasOwnSize = CodesOf(video_.spatial.codecType).width != 0;
  size_ = formats::OutputSize::AskedOf(ask, codecHasOwnSize);
  if (!Copies()) {
    // Without an answer the stored quality and data rate do not stay but become 0. A copy skips
    // both questions, as it has no compressor to tell.
    if (!ask('tprl', video_.temporal)) video_.temporal.temporalQuality = 0;
    if (!ask('drat', video_.rate)) video_.rate.dataRate = 0;
  }
  ask('cdec', video_.codecSettings);
  return ask.Failure();
}

// Up to the sample that the next frame shows.
Status VideoExport::Fetch() {
  // Samples on the way to the wanted one are decoded because later ones may build on them; the
  // wanted one is left for Compress to decode. kEndOfData from the reader goes out unchanged,
  // since it tells the caller that no frame is left.
  for (;;) {
    if (const Status status =
            reader_.FetchFrame(stream_.frames, exporting::FrameLength::AtRate(frameRate_)))
      return status;
    if (reader_.DescriptionIsNew())
      if (const Status status = BeginDescription()) return exporting::AsFailure(status);
    // A copy would need frames of other lengths.
    if (Copies() && (reader_.IsOnTheWay() || reader_.IsRepeated())) return kCodecCannotDo;
    if (!reader_.IsOnTheWay()) return kSuccess;
    if (const Status status = picture_.Decode(reader_.Data())) return exporting::AsFailure(status);
  }
}

Status VideoExport::BeginDescription() {
  transcoder_.Reset();
  ImageDescHandle frames = reader_.Description();
  if (!Copies())
    if (const Status status = BeginCompressing(frames)) return status;
  // Must come before the test of the codec, since for a copy it is Describe that replaces the
  // codec type 0.
  if (const Status status = Describe(frames)) return status;
  if (stream_.codec != 'raw ') return kSuccess;
  return HostImageTranscodeBegin(transcoder_.Out(), frames, 'WRAW', transcoded_.Out(), nullptr, 0);
}

Status VideoExport::BeginCompressing(ImageDescHandle& compressed) {
  // Goes before picture_.Begin, which replaces the pixels that its sequence was begun with.
  compressor_.Reset();
  // Fills only sides that are 0, so the size found with the first description stays and later ones
  // are scaled to it.
  size_.TakeMissingFrom(reader_.Description());
  if (const Status status = picture_.Begin(reader_.Description(), reader_.Data(), size_))
    return status;
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'imag', compressor_.Out()))
    return status;
  if (const Status status = GiveCompressionSettings(video_, compressor_.Get())) return status;
  return CallStdCompressionSequenceBegin(compressor_.Get(), picture_.Pixels(), nullptr,
                                         &compressed);
}

// A file has one format for all its frames: that of the first.
Status VideoExport::Describe(ImageDescHandle frames) {
  const ImageFormatDesc format = DescriptionOf(frames);
  if (stream_.frames > 0) {
    const bool same = format.codecType == stream_.codec && format.width == stream_.width &&
                      format.height == stream_.height && format.depth == stream_.depth;
    // A copy cannot adapt frames that differ, while compressed ones were already scaled to one
    // size.
    return same || !Copies() ? kSuccess : kDescriptionMismatch;
  }
  if (Copies()) stream_.codec = format.codecType;
  // Its frames need the sequence header in their description, for which the file has no place.
  if (stream_.codec == 'SVQ3') return kUnsupportedType;
  if (Copies() || IsUncompressed(stream_.codec)) stream_.depth = format.depth;
  stream_.width = format.width;
  stream_.height = format.height;
  return stream_.BitCount() <= 8 ? ReadPictureColours(frames, stream_.colours) : kSuccess;
}

Status VideoExport::WriteFrame(FileWriter& file) {
  if (const Status status = stream_.frames == 0 ? firstFetch_ : Fetch()) return status;
  return exporting::AsFailure(
      Copies() ? Transcode(file, reader_.Data(), reader_.Sample().sampleFlags) : Compress(file));
}

Status VideoExport::Compress(FileWriter& file) {
  // The picture of a repeated sample is still in place, but it is compressed again, as each frame
  // needs its own chunk.
  if (!reader_.IsRepeated())
    if (const Status status = picture_.Decode(reader_.Data())) return status;
  Handle data = nullptr;
  u32 size = 0;
  i16 flags = 0;
  if (const Status status = CallStdCompressionSequenceFrame(compressor_.Get(), picture_.Pixels(),
                                                            nullptr, &data, &size, &flags))
    return status;
  // The lock keeps the block in place while the span is in use; only its first size bytes are the
  // frame.
  const HandleLock lock(data);
  return Transcode(file, lock.Bytes().first(size), static_cast<u16>(flags));
}

Status VideoExport::Transcode(FileWriter& file, std::span<const u8> frame, u16 sampleFlags) {
  if (!transcoder_) return AddChunk(file, frame, sampleFlags);
  return exporting::WithTranscodedFrame(transcoder_.Get(), frame, [&](std::span<const u8> turned) {
    return AddChunk(file, turned, sampleFlags);
  });
}

Status VideoExport::AddChunk(FileWriter& file, std::span<const u8> frame, u16 sampleFlags) {
  const u32 flags = sampleFlags & kSampleNotKeyFrame ? kWholeChunk : kWholeChunk | kKeyFrame;
  ++stream_.frames;
  if (!IsUncompressed(stream_.codec)) return file.AddChunk(kCompressedFrameChunk, flags, frame);
  // Rows in AVI end at multiples of 4 bytes: 5 pixels of 24 bits take 16 bytes, not 15.
  frame = WithAlignedRows(frame, stream_, alignedFrame_);
  return frame.empty() ? kDamagedData : file.AddChunk(kPlainFrameChunk, flags, frame);
}

}  // namespace avi
