/*
 * Compresses a track with a host compression session, in one pass or in several whose number the
 * session's answers steer. BeginPass prepares a pass, BeginSource sets up filter and decoder for a
 * source description, and Take then sends frames along that path. EndOfFrames must drain the
 * decoder and the session before EndPass closes the pass. Two members tie the parts together:
 * passFlags_ says whether a pass needs pictures and delivers output, and failure_ carries an error
 * from the session's callback back to the calls that feed it.
 */
#include "export/video/buffer_filter.h"
#include "export/video/frame_decoder.h"
#include "export/video/passes.h"
#include "export/video/video_writer.h"
#include "host/arithmetic.h"
#include "support/no_throw.h"

namespace exporting {
namespace {

// A frame's way: as a pixel buffer or through the decoder, through the filter if there is one, into
// the session, and from its callback to the output.
class SessionWriter final : public VideoWriter {
 public:
  // When only one pass is allowed, the first must already be the final one, so wantsFinal_ starts
  // out true; otherwise EndPass decides.
  SessionWriter(const DataSource& source, TrackDestination destination, VideoSettings video,
                SessionChoice choice)
      : VideoWriter(source, destination, std::move(video), true),
        choice_(choice),
        wantsFinal_(video_.mostPasses == 1) {}

  // The session's callback holds a plain pointer to this object, so the session is invalidated
  // while the members that the callback uses still exist.
  ~SessionWriter() override {
    if (session_) HostCompressionSessionInvalidate(session_.Get());
  }

 private:
  // ---- Passes ----

  i32 MostPasses() const override { return video_.mostPasses; }
  bool WantsFinalPass() const override { return wantsFinal_; }
  f64 PassEnd() const override { return passEnd_; }

  // A new pass starts at the progress where the last one ended. If the frame's size is not known
  // yet, the session is left for BeginSource to open.
  Status BeginPass(bool final) override {
    Rewind();
    final_ = final;
    passStart_ = passEnd_;
    ++pass_;
    if (!session_ && video_.frame.Given())
      if (const Status status = OpenSession()) return status;
    return BeginSessionPass();
  }

  // Without a size there is no session yet, and this is done again at the first frame.
  Status BeginSessionPass() {
    // A session that still needs another analysing pass cannot be made to deliver now, so a forced
    // final pass fails here.
    if (final_ && (passFlags_ & kPassCannotDeliverYet)) return kCodecCannotDo;
    // Only the delivery bit is changed; the other bits are what the session asked for.
    passFlags_ = final_ ? passFlags_ | kPassDelivers : passFlags_ & ~u32{kPassDelivers};
    f64 share = final_ ? 1 : ShareOfPass(pass_);
    if (RunsPasses()) {
      if (const Status status = HostCompressionSessionBeginPass(session_.Get(), passFlags_, 0))
        return status;
      // The session's own figure, if it gives one, replaces the estimate from ShareOfPass.
      if (Fixed own = 0; HostCompressionSessionGetProperty(session_.Get(), 'h264', 'rpct',
                                                           sizeof own, &own, nullptr) == kSuccess)
        share = HostFixedToDoubleValue(own);
    }
    // A pass takes its share of what is left: starting at 0.5 with a share of 0.5 it ends at 0.75,
    // and a share of 1 ends at 1. Reckoning from passStart_ lets this method run twice in one pass
    // without advancing twice.
    passEnd_ = passStart_ + (1 - passStart_) * share;
    return kSuccess;
  }

  // Without multiple passes in the session there is nothing to ask, and the next pass is the final
  // one. Otherwise the session is queried until it has finished deciding; the flags it leaves in
  // passFlags_ say whether the next pass delivers and are used again to begin it. After a final
  // pass the loop is skipped.
  Status EndPass() override {
    if (!RunsPasses()) {
      wantsFinal_ = true;
      return kSuccess;
    }
    if (const Status status = HostCompressionSessionEndPass(session_.Get())) return status;
    for (Bool8 finished = final_; !finished;)
      if (const Status status =
              HostCompressionSessionPassQuery(session_.Get(), 0, &finished, &passFlags_))
        return status;
    wantsFinal_ = passFlags_ & kPassDelivers;
    return kSuccess;
  }

  bool RunsPasses() const { return session_ && video_.passes.multiPass; }
  // The flags start as 0, so pictures are wanted until a session says otherwise.
  bool NeedsPictures() const { return !(passFlags_ & kPassNeedsNoSource); }

  Status OpenSession() {
    if (const Status status = NewCompressionOptions(video_, choice_.folder, options_))
      return status;
    // The session hands this pointer back to Encoded, so the writer must not move or go away while
    // the session can still call.
    const EncodedFrameCallback callback{Encoded, this, nullptr};
    if (const Status status = HostCompressionSessionNew(
            nullptr, video_.frame.width >> 16, video_.frame.height >> 16, video_.spatial.codecType,
            source_.timeScale, options_.Get(), nullptr, &callback, session_.Out()))
      return status;
    // This overwrites the flags as a whole, so BeginSessionPass has to follow and set or clear the
    // delivery bit again.
    return RunsPasses() ? HostCompressionSessionFirstPassFlags(session_.Get(), 0, &passFlags_)
                        : kSuccess;
  }

  // ---- Source frames ----

  DataSource::Form RequestForm() const override {
    // Leaving out pictures is possible only once the size is known, because until then the first
    // description is needed to open the session.
    if (!choice_.fetchesTimesOnly || !video_.frame.Given()) return DataSource::kPlain;
    return NeedsPictures() ? DataSource::kWithFlags : DataSource::kTimesOnly;
  }

  Status BeginSource(const ExportDataRequest& frame) override {
    if (!session_)
      if (const Status status = OpenSessionFor(frame.description)) return status;
    // Frames still held by the old decoder go through the present filter, so they are flushed
    // before the filter or the description is replaced.
    if (const Status status = EndDecoding()) return status;
    if (!frame.description) return kSuccess;

    const Fixed scale = ApertureScale(video_, frame.description);
    if (scale != 0)
      if (const Status status = HostCompressionOptionsSetProperty(options_.Get(), 'icso', 'exsf',
                                                                  sizeof scale, &scale))
        return status;
    if (!NeedsPictures()) return kSuccess;
    if (const Status status = DescribeBuffers(video_, frame.description, scale, description_))
      return status;

    // A filter is kept across descriptions unless it works in the stored size, which may differ
    // with each description.
    if (video_.filter && (!filter_ || video_.FiltersStoredSize()))
      if (const Status status = filter_.emplace().Begin(video_, description_.Get())) return status;
    return FitsPixelBuffer() ? kSuccess : BeginDecoding(scale);
  }

  // Fills in the size from the source, fits it into the box and opens the session with it. If the
  // session then reports a description of its own, the frame size is cleared and taken from there,
  // so later steps use the size that the session really produces.
  Status OpenSessionFor(ImageDescHandle source) {
    TakeMissingSize(source);
    video_.FitIntoBox(video_.frame);
    if (const Status status = OpenSession()) return status;
    if (ImageDescHandle own = nullptr;
        HostCompressionSessionGetProperty(session_.Get(), 'icse', 'idsc', sizeof own, &own,
                                          nullptr) == kSuccess &&
        own) {
      video_.frame = {};
      TakeMissingSize(own);
    }
    return BeginSessionPass();
  }

  // Tells whether frames can skip the decoder. The filter takes only raw pixels of 32 bits;
  // without it, a trial call with neither data nor a place for the result shows whether the host
  // accepts the description.
  bool FitsPixelBuffer() const {
    const ImageFormatDesc& source = DescriptionOf(description_.Get());
    if (filter_) return source.codecType == 'raw ' && source.depth == 32;
    return HostPixelBufferNew(nullptr, description_.Get(), nullptr, 0, 0, nullptr, nullptr, nullptr,
                              nullptr) == kSuccess;
  }

  // The decoder draws for whatever comes next: 32-bit buffers in the filter's bounds, or buffers
  // as the session wants them.
  Status BeginDecoding(Fixed apertureScale) {
    OwnedKW<KWDictionary> attributes;
    if (const Status status =
            filter_
                ? NewBufferAttributes(BufferFilter::Bounds(video_, description_.Get()), attributes)
                : CopyBufferAttributes(session_.Get(), attributes))
      return status;
    // Buffers keep the picture's own size only if the scale is known and is not 1 and the scaling
    // mode preserves shape. A scale of 0.889 can thus leave the size open, while 0x10000 keeps the
    // width and height in the attributes.
    const bool keepsOwnSize =
        apertureScale != 0 && apertureScale != 0x10000 && KeepsShape(video_.scalingMode);
    if (const Status status = AdaptForDecoding(attributes.get(), keepsOwnSize)) return status;
    decoder_.emplace(source_.timeScale, [this](PixelBuffer buffer, const TimedFrame& frame) {
      return FilterAndEncode(buffer, frame);
    });
    return decoder_->Begin(video_, description_.Get(), attributes.get());
  }

  // The decoder is dropped even if flushing fails, and that failure is still returned.
  Status EndDecoding() {
    const Status status = decoder_ ? decoder_->Flush() : kSuccess;
    decoder_.reset();
    return status;
  }

  Status Take(const ExportDataRequest& request, i32 duration) override {
    // The track is made only in a final pass and only once a frame arrives, so analysing passes
    // leave none behind.
    if (final_)
      if (const Status status = output_.MakeTrack()) return status;
    const TimedFrame frame{time_, duration, HasFlag(request, ExportDataRequest::kForceKeyFrame),
                           IsDifference(request)};
    // In a pass without pictures the session receives times alone.
    if (!NeedsPictures()) return Encode(nullptr, {time_, duration, false});
    const std::span<const u8> data = DataOf(request);
    // A repeated source frame is not decoded again; the decoder hands out its last picture with
    // the new times.
    if (decoder_) return IsRepeated() ? decoder_->Repeat(frame) : decoder_->Decode(data, frame);

    OwnedPixelBuffer buffer;
    if (const Status status = HostPixelBufferNew(nullptr, description_.Get(), data.data(),
                                                 static_cast<u32>(data.size()), 1, nullptr, nullptr,
                                                 nullptr, buffer.Out()))
      return status;
    return FilterAndEncode(buffer.Get(), frame);
  }

  // A frame passed over in the output still has to reach the decoder, since later difference
  // frames build on it. Without a decoder each buffer stands alone and nothing is needed.
  Status TakeOnTheWay(const ExportDataRequest& request, i64) override {
    if (!NeedsPictures() || !decoder_) return kSuccess;
    return decoder_->Decode(DataOf(request), {.time = time_,
                                              .duration = 1,
                                              .isKey = false,
                                              .isDifference = IsDifference(request),
                                              .isOnTheWay = true});
  }

  Status EndOfFrames() override {
    // The decoder comes first, because its last frames must be in the session before that is told
    // to deliver everything, and because they count in the check for damage.
    if (const Status status = EndDecoding()) return status;
    if (sawDamage_ && !sawWholeFrame_) return kDamagedData;
    const Status status = HostCompressionSessionDeliverFramesValue(session_.Get(), 1, 0, 0, time_);
    // The callback's error goes first, as the delivery status may merely follow from it.
    return failure_ ? failure_ : status;
  }

  // ---- The session ----

  Status FilterAndEncode(PixelBuffer buffer, const TimedFrame& frame) {
    (frame.isDamaged ? sawDamage_ : sawWholeFrame_) = true;
    if (!filter_) return Encode(buffer, frame);
    OwnedPixelBuffer filtered;
    if (const Status status =
            filter_->Render(buffer, static_cast<i32>(frame.time), FilterDuration(), filtered))
      return status;
    return Encode(filtered.Get(), frame);
  }

  Status Encode(PixelBuffer buffer, const TimedFrame& frame) {
    Owned<FrameOptions, HostFrameOptionsRelease> options;
    // Options are made only for a forced key frame; otherwise the session gets null and chooses
    // for itself.
    if (frame.isKey && (video_.keyFramesFollowSource & 0xFF)) {
      const Bool8 forced = 1;
      if (const Status status = HostFrameOptionsNew(nullptr, session_.Get(), options.Out()))
        return status;
      if (const Status status =
              HostFrameOptionsSetProperty(options.Get(), 'icfo', 'keyf', 1, &forced))
        return status;
    }
    // This extra reference is meant for the session. Once the call succeeds, Take gives it up here
    // and DoneWith releases it later; if the call fails, forSession releases it on return.
    OwnedPixelBuffer forSession(HostPixelBufferRetain(buffer));
    const FrameReleaseRecord release{DoneWith, nullptr};
    if (const Status status = HostCompressionSessionEncodeFrameValue(
            session_.Get(), buffer, frame.time, frame.duration,
            kValidDisplayTime | kValidDisplayDuration, options.Get(), buffer ? &release : nullptr,
            buffer))
      return status;
    forSession.Take();
    // The callback may have failed during this call or an earlier one, and this is how the feeding
    // loop learns of it.
    return failure_;
  }

  static void DoneWith(void*, u32 flags, void* buffer) {
    // The buffer's reference is dropped only when the flag says that the session has finished with
    // it.
    if (flags & FrameReleaseRecord::kDoneWithBuffer)
      HostPixelBufferRelease(static_cast<PixelBuffer>(buffer));
  }

  static Status Encoded(void* refCon, CompressionSession, Status status, EncodedFrame frame) {
    SessionWriter& writer = *static_cast<SessionWriter*>(refCon);
    // After the first failure later frames are discarded, so that error is kept. Exceptions are
    // turned into a status because they must not pass through the host's code that called this.
    if (writer.failure_ == kSuccess)
      writer.failure_ = status ? status : WithoutThrowing([&] { return writer.Write(frame); });
    return writer.failure_;
  }

  Status Write(EncodedFrame frame) {
    // The first encoded frame supplies the track's description, which must be set before any
    // sample is written.
    if (!output_.IsDescribed()) {
      ImageDescHandle description = nullptr;
      if (const Status status = HostEncodedFrameImageDesc(frame, &description)) return status;
      if (const Status status = output_.Describe(description)) return status;
    }
    // Times that the session does not mark as valid are written as 0 instead of being read.
    const u32 valid = HostEncodedFrameValidTimes(frame);
    return output_.Write(
        {.data = {static_cast<const u8*>(HostEncodedFrameData(frame)), HostEncodedFrameSize(frame)},
         .duration = valid & kValidDecodeDuration ? HostEncodedFrameDecodeDuration(frame) : 0,
         .flags = static_cast<u16>(HostEncodedFrameSampleFlags(frame)),
         .displayOffset = valid & kValidDisplayOffset ? HostEncodedFrameDisplayOffset(frame) : 0});
  }

  const SessionChoice choice_;
  bool wantsFinal_, final_ = false;
  i32 pass_ = 0;
  u32 passFlags_ = 0;
  // Progress through all passes as fractions from 0 to 1: where the current pass begins and where
  // it should end.
  f64 passStart_ = 0, passEnd_ = 0;
  Status failure_ = kSuccess;  // the first in the session's callback, which cannot stop it

  // A damaged frame is written as far as it was drawn, but not a track of nothing else.
  bool sawDamage_ = false, sawWholeFrame_ = false;

  OwnedHandle description_;  // of the source's pixel buffers
  OwnedCompressionOptions options_;
  Owned<CompressionSession, HostCompressionSessionRelease> session_;
  std::optional<BufferFilter> filter_;
  // Declared after the filter and the session, so it is destroyed before them; its callback uses
  // both.
  std::optional<FrameDecoder> decoder_;
};

}  // namespace

OwnedTrackWriter NewSessionWriter(const DataSource& source, TrackDestination destination,
                                  VideoSettings video, SessionChoice choice) {
  return std::make_unique<SessionWriter>(source, destination, std::move(video), choice);
}

}  // namespace exporting
