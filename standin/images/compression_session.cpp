/*
 * Runs one compression sequence for a client's session. Begin has to succeed first, as it makes
 * the description, the sequence and the output buffer that the other methods use. Encode fits a
 * picture to the frame, compresses it and holds the result back, so that a following frame without
 * changes can be dropped by lengthening it. Complete and EndPass hand over the frame that still
 * waits. What each pass is for comes from a plan that all sessions share.
 */
#include "standin/images/compression_session.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "standin/drawing/pixel_copying.h"
#include "standin/images/image_descriptions.h"
#include "standin/system/fixed_point.h"

namespace {

constexpr u32 kNormalQuality = 512;
constexpr Fixed kUsualFrameRate = 30 * kFixedOne;
constexpr u8 kSameAsBefore = 255;  // a similarity
constexpr FourCC kAllowsDifferences = 'temp', kAllowsDropping = 'drop';

i32 passesBeforeLast = 1;
std::vector<PlannedPass> plannedPasses;

}  // namespace

// Clears the plan, which would otherwise take precedence in Planned.
void WantLastPassAfter(i32 passes) {
  passesBeforeLast = passes;
  plannedPasses.clear();
}

void PlanPasses(std::span<const PlannedPass> passes) {
  plannedPasses.assign(passes.begin(), passes.end());
}

CompressionSessionRecord::CompressionSessionRecord(const Setup& setup)
    : setup_(setup), options_(RetainObject(setup.options)) {}

Status CompressionSessionRecord::Begin() {
  // The time scale must be positive because Compress divides durations by it.
  if (!IsMapSize(setup_.width, setup_.height) || setup_.timeScale <= 0 || !setup_.callback.proc)
    return kBadParameter;
  description_ = HeapHandle(heap.NewHandle(0, false));
  sequence_.reset(NewObject<CompressionSequence>(setup_.codecType, Option<Component>('imco', 0)));
  if (!description_ || !sequence_) return kOutOfMemory;
  FrameCompressor& compressor = sequence_->compressor;
  if (const Status status = compressor.OpenStatus()) return status;
  // Has to come before Describe, which begins the compressor.
  if (const Handle settings = Option<Handle>('cost', nullptr))
    if (const Status status = compressor.SetCodecSettings(settings)) return status;

  // Where differences are allowed, a quality of 0 is raised to 1. Where they are not, the key
  // frame rate of 1 asks for key frames only.
  if (Allows(kAllowsDifferences))
    sequence_->temporalQuality = std::max(Option('qual', kNormalQuality), 1u);
  sequence_->keyFrameRate = Allows(kAllowsDifferences) ? Option('kyfr', 0u) : 1;
  return Describe(32, static_cast<i16>(Option<i32>('deep', 0)));
}

// Clients want the description before they have a frame, so the codec is shown a blank one.
Status CompressionSessionRecord::Describe(FourCC sourceFormat, i16 depth) {
  // Runs in Begin and again from Compress when video arrives in its own format. The output buffer
  // is therefore sized anew each time.
  PixelStore blank(sourceFormat, setup_.width, setup_.height);
  FrameCompressor& compressor = sequence_->compressor;
  if (const Status status =
          compressor.Begin(setup_.codecType, blank.Map(), nullptr,
                           {sequence_.get(), Description(), Option('qual', kNormalQuality),
                            sequence_->temporalQuality, depth}))
    return status;
  output_ = ZeroedBytes(compressor.LargestFrameSize());

  // Those of zeros are what clients set when nobody chose any.
  if (const auto clap = Option<std::array<u32, 8>>('clap', {}); clap[0] != 0 && clap[1] != 0)
    if (const Status status =
            SetDescriptionProperty(Description(), 'idsc', 'clap', sizeof clap, &clap))
      return status;
  if (const auto pasp = Option<std::array<u32, 2>>('pasp', {}); pasp[0] != 0 && pasp[1] != 0)
    return SetDescriptionProperty(Description(), 'idsc', 'pasp', sizeof pasp, &pasp);
  return kSuccess;
}

// The compressor stretches whatever it gets over the whole frame.
const PixMap& CompressionSessionRecord::Scaled(const PixelBufferRecord& buffer) {
  const PixMap& source = buffer.pixels.Map();
  const FourCC mode = Option<FourCC>('scam', 0);
  // In other modes the picture goes on unchanged, and the compressor does the stretching.
  if (!PlacesByAperture(mode)) return source;
  Aperture aperture = buffer.aperture;
  if (const Fixed scale = Option<Fixed>('exsf', 0); scale > 0)
    aperture.aspect *= f64(scale) / kFixedOne;
  const Placement placement = Place(aperture, ApertureOf(Description()), mode);

  const Rect frame = BoundsOf(Description());
  const bool asItIs = SameRect(placement.from, placement.to) && SameRect(source.bounds, frame);
  if (asItIs) return source;
  if (!canvas_) canvas_.emplace(32, WidthOf(frame), HeightOf(frame));
  // The canvas is reused from frame to frame, so bars and old pixels must be painted over before
  // each copy. The result is valid until the next call.
  FillPixels(canvas_->Map(), frame, {255, 0, 0, 0});
  CopyPixels(source, placement.from, canvas_->Map(), placement.to);
  return canvas_->Map();
}

Status CompressionSessionRecord::Compress(const Source& source, EncodedFrameRecord& frame,
                                          u8& similarity) {
  const PixMap& pixels = Scaled(*source.buffer);
  // Video need not go through RGB, if the codec takes it as it is.
  if (!sequence_->started && IsYcbcr(FormatOf(pixels)))
    if (const Status status = Describe(FormatOf(pixels), DescriptionOf(Description()).depth))
      return status;

  const Fixed frameRate = Option<Fixed>('fran', 0);
  // A duration of 20 at a time scale of 600 is 0.0333 seconds, which becomes 33 milliseconds
  // below. Without a duration the expected frame rate decides, and without that, 30 frames a
  // second.
  const f64 seconds = source.duration > 0
                          ? f64(source.duration) / setup_.timeScale
                          : f64(kFixedOne) / (frameRate > 0 ? frameRate : kUsualFrameRate);
  const i32 bytesPerSecond = Saturate<i32>(Option('aver', 0u));
  DataRateParams& rate = sequence_->dataRate;
  rate.dataRate = bytesPerSecond;
  rate.dataOverrun = Saturate<i32>(std::llround(overrun_));
  // The limits keep the value above zero and within 32 bits.
  rate.frameDuration = static_cast<u32>(std::clamp(seconds * 1000 + 0.5, 1.0, 1e9));
  rate.keyFrameRate = sequence_->keyFrameRate;

  FrameCompressor::Result result;
  const u32 flags = source.forcesKeyFrame ? u32{FrameCompressRequest::kForceKeyFrame} : 0;
  if (const Status status = sequence_->Compress(pixels, nullptr, flags, output_.data(),
                                                static_cast<i32>(output_.size()), result))
    return status;
  if (result.size > output_.size()) return kBufferTooSmall;
  DescriptionOf(Description()).dataSize = 0;  // the same description serves all frames
  // What quiet frames save is kept for a second at most.
  overrun_ = std::max<f64>(overrun_ + result.size - bytesPerSecond * seconds, -bytesPerSecond);

  frame.bytes.assign(output_.data(), output_.data() + result.size);
  frame.isKey = result.similarity == 0;
  similarity = result.similarity;
  return kSuccess;
}

Status CompressionSessionRecord::Encode(const Source& source) {
  if (!setup_.callback.proc) return kBadParameter;
  // Comes before the check of the buffer, since a pass that delivers nothing may be given none.
  if (!delivers_) return kSuccess;
  if (!source.buffer) return kBadParameter;

  CountedObject<EncodedFrameRecord> frame(NewObject<EncodedFrameRecord>());
  if (!frame) return kOutOfMemory;
  u8 similarity;
  if (const Status status = Compress(source, *frame, similarity)) return status;
  // Shared, so that the description outlives the session if the client keeps the frame.
  frame->description = description_;
  frame->duration = source.validTimes & kValidDisplayDuration ? source.duration : 0;
  frame->displayOffset = Planned().displayOffset;
  frame->validTimes = (source.validTimes & (kValidDisplayTime | kValidDisplayDuration)) |
                      kValidDecodeDuration | kValidDisplayOffset;

  const bool mayDrop = Allows(kAllowsDropping) && Allows(kAllowsDifferences);
  // Two equal frames of 20 become one of 40. With nothing waiting, as after a full Complete, even
  // an unchanged frame is kept, for there is none to lengthen. Otherwise the new frame takes its
  // place in waiting_ before the old one reaches the client, whose procedure may release this
  // session.
  if (mayDrop && waiting_ && !frame->isKey && similarity == kSameAsBefore)
    waiting_->duration += frame->duration;
  else
    Deliver(std::exchange(waiting_, std::move(frame)));
  return kSuccess;
}

// The parameter holds the frame while the procedure runs. Members may be touched afterwards only
// if the session is still alive. The first error is kept until Complete fetches it.
void CompressionSessionRecord::Deliver(CountedObject<EncodedFrameRecord> frame) {
  if (!frame) return;
  const Status status = setup_.callback.proc(setup_.callback.refCon, this, kSuccess, frame.get());
  if (Alive(this) && callbackError_ == kSuccess) callbackError_ = status;
}

Status CompressionSessionRecord::Complete(bool all) {
  if (all) Deliver(std::move(waiting_));
  // Reading the error also clears it. A session that its client released during delivery counts as
  // success.
  return Alive(this) ? std::exchange(callbackError_, kSuccess) : kSuccess;
}

Status CompressionSessionRecord::EndPass() {
  // Counted before Complete, after which the session may be gone. From here on Planned speaks of
  // the next pass.
  ++passes_;
  return Complete(true);
}

void CompressionSessionRecord::Invalidate() {
  // Drops the waiting frame undelivered, so that no later Complete calls the missing procedure.
  // Encode refuses work from now on.
  waiting_.reset();
  setup_.callback.proc = nullptr;
}

void CompressionSessionRecord::BeginPass(u32 flags) {
  delivers_ = flags & kPassDelivers;
  // Makes the sequence start afresh, so no frame of this pass builds on the one before. The data
  // rate and the count of queries start over too, but passes_ goes on.
  sequence_->started = false;
  waiting_.reset();
  overrun_ = 0;
  queries_ = 0;
}

PlannedPass CompressionSessionRecord::Planned() const {
  // The last entry serves all further passes: with a plan of two, the sixth pass uses the second.
  // Without a plan and with passesBeforeLast at 1, the first pass delivers nothing and later ones
  // deliver.
  if (!plannedPasses.empty())
    return plannedPasses[std::min<std::size_t>(passes_, plannedPasses.size() - 1)];
  return {passesBeforeLast > 0 && passes_ >= passesBeforeLast ? u32{kPassDelivers} : 0};
}
