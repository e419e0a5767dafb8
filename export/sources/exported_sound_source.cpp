/*
 * Delivers sound in portions by having the host's 'snd ' exporter write successive spans of movie
 * time into a handle. Opening finds that exporter, lets it validate the movie or track, and learns
 * the packet length to which portions are rounded. Each delivery chooses a span, exports it,
 * parses the resource header and points the request at memory that the source itself owns. That
 * memory is reused, so a portion's data hold only until the next delivery.
 */
#include "export/sources/exported_sound_source.h"

#include <algorithm>

#include "export/sound/movie_sound.h"
#include "export/sound/sound_resource_parser.h"
#include "export/sources/portion_order.h"
#include "export/times.h"
#include "host/handle_bytes.h"
#include "host/owned_instance.h"
#include "settings/record_chain.h"
#include "support/numbers.h"

namespace exporting {
namespace {

class ExportedSoundSource final : public MovieSource {
 public:
  explicit ExportedSoundSource(bool movieIsActive)
      : MovieSource('soun'), movieIsActive_(movieIsActive) {}

  // Needs movie_ and track_, so MovieSource::Open must have succeeded before; for an inactive
  // movie they are then those of the copy.
  Status OpenExporter() {
    constexpr u32 kWritesHandles = 8;
    // The same bit serves as flag and as mask, so only exporters that have it set will match.
    const ComponentSpec ofResources{'spit', 'snd ', 'soun', kWritesHandles, kWritesHandles};
    const Status opened =
        HostComponentOpenInstanceOut(HostComponentNextMatch(0, &ofResources), exporter_.Out());
    // Stays zero if validation fails for a reason other than memory, and so ends as kNoTrack.
    Bool8 valid = 0;
    if (opened == kOutOfMemory ||
        CallMovieExporterValidate(exporter_.Get(), movie_, track_, &valid) == kOutOfMemory)
      return kOutOfMemory;
    return valid ? GetLargestPacketFrames(movie_, packetFrames_) : kNoTrack;
  }

 private:
  bool NeedsOwnCopy() const override { return !movieIsActive_; }

  bool GoesOn(const ExportDataRequest& request) const override { return order_.GoesOn(request); }

  // The exporter counts in movie time.
  Status Deliver(i64 time, ExportDataRequest& request) override {
    const i32 movieScale = HostTimeScale(movie_);
    // A continued portion starts exactly where the last one ended. Converting its time anew could
    // round to a gap or an overlap.
    const i64 from = GoesOn(request) ? followingTime_ : RescaledUp(time, scale_, movieScale);
    const i64 left = Rescaled(end_, scale_, movieScale) - from;
    // Also keeps the clamp below valid, which needs left to be at least 1.
    if (left <= 0) return kEndOfData;

    // Without a requested count, a quarter of a second rounded up: 11025 at a time scale of 44100.
    // With packets of 1024 frames that becomes 11 packets, or 11264 frames, so that portions do
    // not ask for part of a packet.
    const i64 wanted = request.requestedSampleCount ? request.requestedSampleCount
                                                    : (i64{request.timeScale} + 3) / 4;
    const i64 inPackets = (wanted + packetFrames_ - 1) / packetFrames_ * packetFrames_;
    const i64 duration =
        std::clamp<i64>(Rescaled(inPackets, request.timeScale, movieScale), 1, left);

    ResourceSound sound;
    // HandOut locked the handle for the previous portion; the exporter has to be able to resize
    // it.
    HostHandleUnlock(resource_.Get());
    if (const Status status =
            CallMovieExporterToHandle(exporter_.Get(), resource_.Get(), movie_, track_,
                                      static_cast<i32>(from), static_cast<i32>(duration)))
      return AsFailure(status);
    if (const Status status = ParseSoundResourceHeader(resource_.Get(), std::endian::big, sound))
      return status;
    // Silence may differ in format from the track's sound, so it has a seed of its own by which
    // the change of description shows.
    request.descriptionSeed = sound.frames != 0 ? 1 : -1;
    if (sound.frames == 0) sound = MakeSilence(duration, movieScale, request.timeScale);
    HandOut(sound, request);

    // The rate is 16.16 fixed point, hence the division.
    order_.Follow(request, request.sampleCount, sound.description.sampleRate / 65536.0);
    followingTime_ = from + duration;
    return kSuccess;
  }

  // At a frame for each unit of the request's time, where a description can say that rate.
  ResourceSound MakeSilence(i64 duration, i32 movieScale, i32 requestScale) {
    constexpr u8 kUnsignedZero = 0x80;
    // The description has 16 bits for the whole part of the rate, so a time scale such as 90000
    // falls back to 48000.
    const i32 rate = requestScale <= UINT16_MAX ? requestScale : 48000;
    // Half a second, 300 units at movie scale 600, gives 22050 frames at 44100. One byte per frame
    // is enough, as the sound is 8-bit mono, whose unsigned zero is 0x80.
    const u32 frames = Saturate<u32>(Rescaled(duration, movieScale, rate));
    resource_ = NewHandle(std::vector<u8>(frames, kUnsignedZero));
    return {{sizeof(SoundFormatDesc), 'raw ', 0, 0, 0, 0, 0, 0, 1, 8, 0, 0,
             static_cast<u32>(rate) << 16},
            0,
            frames,
            1,
            1};
  }

  void HandOut(const ResourceSound& sound, ExportDataRequest& request) {
    // Made once and then overwritten in place, so successive requests get the same description
    // handle.
    if (!description_) description_ = NewHandle(settings::BytesOfValue(sound.description));
    *static_cast<SoundFormatDesc*>(*description_.Get()) = sound.description;
    // Locked before its address is taken, because the block of an unlocked handle may move.
    HostHandleLock(resource_.Get());
    request.data = HandleBytes(resource_.Get()).subspan(sound.dataOffset).data();
    request.dataSize = sound.frames * sound.bytesPerFrame;
    request.description = description_.Get();
    request.sampleCount = sound.frames * sound.samplesPerFrame;
    request.sampleDuration = 1;
    request.sampleFlags = 0;
  }

  const bool movieIsActive_;
  OwnedInstance exporter_;
  u32 packetFrames_ = 1;
  OwnedHandle resource_ = NewHandle({}), description_;
  PortionOrder order_;
  i64 followingTime_ = 0;  // where the last portion ended
};

}  // namespace

Status OpenExportedSoundSource(const Selection& selection, MovieSource::Manner manner,
                               SettingsQuery settings, OwnedSource& source) {
  auto made = std::make_unique<ExportedSoundSource>(HostMovieIsActive(selection.movie));
  if (const Status status = made->Open(selection, std::move(settings), {}, manner)) return status;
  if (const Status status = made->OpenExporter()) return status;
  // Handed over only when both steps succeeded; on failure the caller's source is untouched.
  source = std::move(made);
  return kSuccess;
}

}  // namespace exporting
