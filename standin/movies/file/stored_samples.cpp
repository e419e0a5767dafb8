/*
 * Rewrites runs between the counting of memory and that of a file. On the way out frames become
 * packets, and other runs whose bytes do not divide evenly fall apart into single samples. The way
 * back multiplies samples by their duration. Both ways ask `CountsFrames`, so a change to its rule
 * affects files already written.
 */
#include "standin/movies/file/stored_samples.h"

#include "host/sound.h"

namespace movie_file {
namespace {

// The rule by which writers choose between frames and packets when they add sound.
bool CountsFrames(const MediaRecord& media, u32 description) {
  if (media.type != 'soun') return false;
  const auto sound = RecordOfDescription<SoundFormatDesc>(media.descriptions[description].bytes);
  return sound.version < 2 && sound.compressionId != kPacketsVary && sound.format != 'samr';
}

SampleRun InPackets(SampleRun run, PacketSize packet) {
  const u32 frames = run.samples;
  // 960 frames in 510 bytes, with packets of 64 frames and 34 bytes, become 15 samples of duration
  // 64. Frames that do not fit, or packets that nobody knows, become one sample that lasts for all
  // of them.
  if (packet.frames != 0 && frames % packet.frames == 0 &&
      u64{frames / packet.frames} * packet.bytes == run.bytes) {
    run.samples = frames / packet.frames;
    run.duration = packet.frames;
  } else {
    run.samples = 1;
    run.duration = frames;
    run.flags |= kLooseFrames;
  }
  return run;
}

Status StoreSamplesOf(const MediaRecord& media, PacketSizer sizer, StoredRuns& stored) {
  std::vector<std::optional<PacketSize>> packets(media.descriptions.size());
  stored.reserve(media.samples.Runs().size());
  for (SampleRun run : media.samples.Runs()) {
    // Drops the other flags, so that `kLooseFrames` can only come from `InPackets`.
    run.flags &= kSampleNotKeyFrame;
    if (run.duration == 1 && CountsFrames(media, run.description)) {
      // Asked once for each description, as the answer may have to come from a codec.
      std::optional<PacketSize>& packet = packets[run.description];
      if (!packet)
        if (const Status status =
                sizer(media.descriptions[run.description].bytes, packet.emplace()))
          return status;
      stored.push_back(InPackets(run, *packet));
    } else if (run.bytes % run.samples == 0) {
      stored.push_back(run);
    } else {
      for (u32 index = 0; index < run.samples; ++index) stored.push_back(run.Part(index, 1));
    }
  }
  return kSuccess;
}

}  // namespace

Status StoreSamples(const MovieRecord& movie, PacketSizer sizer, std::vector<StoredRuns>& stored) {
  stored.clear();
  for (const auto& track : movie.tracks) {
    // A track without media gets an empty list, which keeps the lists in step with the tracks.
    StoredRuns& runs = stored.emplace_back();
    if (!track->media) continue;
    if (const Status status = StoreSamplesOf(*track->media, sizer, runs)) return status;
  }
  return kSuccess;
}

std::optional<SampleRun> RunOfStored(const MediaRecord& media, SampleRun stored) {
  if (stored.duration <= 1 || !CountsFrames(media, stored.description)) return stored;
  // Checked by division, before the product could wrap. 15 samples of duration 64 become 960 of
  // duration 1.
  if (stored.samples > UINT32_MAX / stored.duration) return std::nullopt;
  stored.samples *= stored.duration;
  stored.duration = 1;
  return stored;
}

}  // namespace movie_file
