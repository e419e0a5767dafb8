/*
 * Mixes tracks into one stream of packets and writes it to an output. Open prepares the stage and
 * then attaches a source for each track; Write pulls buffers from the stage, and looks at the
 * sources for failures before it passes a buffer on.
 */
#include "formats/sound/older/track_mix.h"

namespace soundfile::older {

Status TrackMix::Open(CodecParameters sound, const exporting::Tracks& tracks, i32 start, i32 end) {
  sound_ = std::move(sound);
  if (sound_.channels < 1 || sound_.sampleSize < 1 || sound_.sampleRate == 0) return kBadParameter;
  if (const Status status = stage_.Open(sound_)) return status;
  // The header has to state what the stage makes: 2 bytes per sample become 16 bits.
  sound_.sampleSize = static_cast<i16>(8 * stage_.Packets().bytesPerSample);
  for (const Track track : tracks)
    if (const Status status = AddTrack(track, start, end)) return status;
  return kSuccess;
}

Status TrackMix::AddTrack(Track track, i32 start, i32 end) {
  // The mixer keeps the address of the source's record, and a deque does not move its elements as
  // it grows.
  TrackSource& source = sources_.emplace_back(track, start, end);
  if (const Status status = source.Open()) return status;
  u32 sourceId = 0;
  if (const Status status = stage_.AddSource(source.Record(), sourceId)) return status;
  return source.BriefMixer(stage_.Mixer(), sourceId);
}

Status TrackMix::Write(i64 frames, const formats::WriteProgress& progress, SoundOutput& output,
                       i64& written) {
  constexpr u32 kBufferBytes = 32768;
  const u32 packetBytes = stage_.Packets().bytesPerFrame;
  const u32 packetFrames = stage_.Packets().samplesPerPacket;
  std::vector<u8> buffer(std::max(kBufferBytes, packetBytes));
  for (written = 0; written < frames;) {
    // Rounds up to whole packets: 100 frames left in packets of 64 ask for 99 / 64 + 1 = 2.
    const auto wanted = static_cast<u32>(
        std::min<i64>((frames - written - 1) / packetFrames + 1, buffer.size() / packetBytes));
    ByteWriter writer({buffer.data(), wanted * packetBytes});
    if (const Status status = stage_.Pull(writer)) return status;
    // To the mixer a source that fails has merely ended.
    for (const TrackSource& source : sources_)
      if (const Status status = source.Failure()) return status;

    const auto packets = static_cast<u32>(writer.Position() / packetBytes);
    // At least one packet was asked for, so none means that the sound has ended.
    if (packets == 0) break;
    if (const Status status = output.Write(writer.Written(), packets)) return status;
    written += i64{packets} * packetFrames;
    if (const Status status = progress.Report(written)) return status;
  }
  return kSuccess;
}

}  // namespace soundfile::older
