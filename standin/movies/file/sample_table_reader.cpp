/*
 * Turns the sample tables of a track into runs whose samples share size, duration, display offset,
 * key flag and description. A cursor for each table tells how far its current value reaches; the
 * shortest reach bounds the next run, and the cursors then move on by its length. `Ahead` loads
 * the entry that `Take` or `IsKey` uses afterwards, so it has to be called first. Sound whose
 * sizes contradict its description is measured anew by its packets.
 */
#include "standin/movies/file/sample_table_reader.h"

#include "standin/movies/file/stored_samples.h"
#include "standin/movies/track_sound.h"
#include "standin/sound/stream_format.h"

namespace movie_file {
namespace {

ByteReader EntriesOf(std::span<const u8> table, std::size_t entrySize) {
  ByteReader atom(table);
  // Version and flags.
  atom.Skip(4);
  return TakeEntries(atom, entrySize);
}

// The tables are walked side by side. `Ahead` tells for how many of the next samples a value stays.

// 'stts' and 'ctts'. Without the table all values are 0.
class Repeats {
 public:
  // Without a table one value of 0 reaches over UINT32_MAX samples, as many as a 32-bit count can
  // name, so it does not run out too early.
  explicit Repeats(std::optional<std::span<const u8>> table)
      : entries_(table ? EntriesOf(*table, 8) : ByteReader({})), left_(table ? 0 : UINT32_MAX) {}

  u32 Ahead() {
    // A loop, since entries for 0 samples may come in between. A table that covers too few samples
    // fails here.
    while (left_ == 0) {
      Require(!entries_.AtEnd());
      left_ = entries_.Big<u32>();
      value_ = entries_.Big<u32>();
    }
    return left_;
  }
  // `samples` must not exceed what `Ahead` last returned, or `left_` would wrap around.
  u32 Take(u32 samples) {
    left_ -= samples;
    return value_;
  }

 private:
  ByteReader entries_;
  u32 left_, value_ = 0;
};

// 'stss'. Without the table all samples are key frames.
class KeyFrames {
 public:
  explicit KeyFrames(std::optional<std::span<const u8>> table)
      : numbers_(table ? EntriesOf(*table, 4) : ByteReader({})), all_(!table) {}

  // Moves to the first key frame not yet passed. With key frames 1 and 5 the answers are 1 at 0
  // samples before, 3 at 1 (samples 2 to 4) and 1 at 4: a listed key frame gets a run of its own.
  // Behind the last one nothing bounds the run.
  u32 Ahead(u32 samplesBefore) {
    while (next_ <= samplesBefore && !numbers_.AtEnd()) next_ = numbers_.Big<u32>();
    if (next_ <= samplesBefore) return UINT32_MAX;
    return std::max(next_ - samplesBefore - 1, 1u);
  }
  bool IsKey(u32 samplesBefore) const { return all_ || next_ == samplesBefore + 1; }

 private:
  ByteReader numbers_;
  bool all_;
  u32 next_ = 0;  // from 1
};

// 'stsz'
class Sizes {
 public:
  explicit Sizes(std::span<const u8> table) : sizes_(table) {
    sizes_.Skip(4);
    common_ = sizes_.Big<u32>();
    count_ = sizes_.Big<u32>();
    // With a common size no list follows and the count stands alone; otherwise each sample needs 4
    // bytes in the table.
    Require(sizes_.Ok() && (common_ != 0 || count_ <= sizes_.Remaining() / 4));
  }

  u32 Count() const { return count_; }

  // How many stretches of one size there are: nearly the number of runs, where that is large.
  std::size_t Stretches() const {
    // Counts on a copy, so that this cursor stays where it is. `Take` lowers `samples` to the
    // length of each stretch: sizes 10, 10, 7 make 2.
    Sizes rest = *this;
    std::size_t stretches = 0;
    for (u32 left = count_, samples; (samples = left) > 0; left -= samples, ++stretches)
      rest.Take(samples);
    return stretches;
  }

  // Takes up to that many samples of one size, and leaves their number in `samples`.
  u32 Take(u32& samples) {
    if (common_ != 0) return common_;
    const u32 size = sizes_.Big<u32>();
    u32 equal = 1;
    // Looks ahead through a copy, so that the first different size is left for the next call.
    for (; equal < samples && ByteReader(sizes_).Big<u32>() == size; ++equal) sizes_.Skip(4);
    samples = equal;
    return size;
  }

 private:
  ByteReader sizes_;
  u32 common_, count_;
};

struct Chunk {
  u64 offset = 0;
  u32 samples = 0, description = 0;  // description from 1
};

// 'stsc' with 'stco' or 'co64'
class Chunks {
 public:
  // `wide_` is declared before the readers and so is set before their initializers use it.
  explicit Chunks(const Children& tables)
      : wide_(tables.Find('co64')),
        offsets_(EntriesOf(tables.Get(wide_ ? 'co64' : 'stco'), wide_ ? 8 : 4)),
        contents_(EntriesOf(tables.Get('stsc'), 12)) {}

  Chunk Next() {
    Require(!offsets_.AtEnd());
    chunk_.offset = wide_ ? offsets_.Big<u64>() : offsets_.Big<u32>();
    ++number_;
    // An entry holds from its first chunk until the next entry's. With entries (1, 10 samples) and
    // (3, 4 samples), chunks 1 and 2 have 10 samples and all from 3 on have 4.
    while (!contents_.AtEnd() && ByteReader(contents_).Big<u32>() <= number_) {
      contents_.Skip(4);
      chunk_.samples = contents_.Big<u32>();
      chunk_.description = contents_.Big<u32>();
    }
    return chunk_;
  }

 private:
  bool wide_;
  ByteReader offsets_, contents_;
  u32 number_ = 0;
  Chunk chunk_;
};

// Of each description; zeros for all that is no sound.
std::vector<PacketSize> PacketSizes(const MediaRecord& media) {
  std::vector<PacketSize> sizes(media.descriptions.size());
  for (u32 index = 0; media.type == 'soun' && index < sizes.size(); ++index) {
    MediaSound sound;
    if (DescribeSound(media, index, sound) == kSuccess)
      sizes[index] = {sound.format.framesPerPacket, sound.format.bytesPerPacket};
  }
  return sizes;
}

// Old files count the frames of any sound, and say that each has one byte. Its description knows
// better.
bool IsMiscounted(u32 size, u32 duration, PacketSize packet) {
  // With at most one frame to a packet, a sample smaller than a packet is miscounted: 1 byte where
  // 16-bit stereo needs 4. Packets of unknown size are 0 here and pass.
  if (packet.frames <= 1) return size < packet.bytes;
  return size == 1 && duration == 1 && packet.bytes != 0;
}

}  // namespace

void ReadSampleTables(const Children& tables, MediaRecord& media) {
  Repeats durations(tables.Get('stts')), displayOffsets(tables.Find('ctts'));
  KeyFrames keys(tables.Find('stss'));
  Sizes sizes(tables.Get('stsz'));
  Chunks chunks(tables);
  const std::vector<PacketSize> packetSizes = PacketSizes(media);

  std::vector<SampleRun> runs;
  // An estimate: an eighth more for runs that the other tables cut.
  runs.reserve(sizes.Stretches() * 9 / 8);
  Chunk rest;  // of the current chunk
  for (u32 done = 0; done < sizes.Count();) {
    while (rest.samples == 0) rest = chunks.Next();
    // Each of the five is at least 1 here, so every round moves on.
    u32 samples = std::min({sizes.Count() - done, rest.samples, durations.Ahead(),
                            displayOffsets.Ahead(), keys.Ahead(done)});
    // Counted from 1; a description of 0 wraps to UINT32_MAX and fails as well.
    Require(rest.description - 1 < media.descriptions.size());
    // The sizes go first, since they may lower `samples`, by which the others then move on.
    const u32 size = sizes.Take(samples), duration = durations.Take(samples);
    const i32 displayOffset = static_cast<i32>(displayOffsets.Take(samples));
    const auto add = [&](u32 count, u64 bytes) {
      Require(bytes <= UINT32_MAX);
      const auto run = RunOfStored(media, {.offset = rest.offset,
                                           .bytes = static_cast<u32>(bytes),
                                           .samples = count,
                                           .duration = duration,
                                           .displayOffset = displayOffset,
                                           .flags = keys.IsKey(done) ? 0u : u32{kSampleNotKeyFrame},
                                           .description = rest.description - 1});
      Require(run.has_value());
      runs.push_back(*run);
      rest.offset += bytes;
      rest.samples -= count;
      done += count;
    };

    const PacketSize packet = packetSizes[rest.description - 1];
    if (!IsMiscounted(size, duration, packet)) {
      add(samples, u64{samples} * size);
    } else if (packet.frames <= 1) {
      // The duration of each sample counts its frames: 2 samples of 100 frames with packets of 4
      // bytes take 800 bytes.
      const u64 frames = u64{samples} * duration;
      Require(frames <= UINT32_MAX);
      add(samples, frames * packet.bytes);
    } else {
      // Each sample is a frame here. 1000 of them in packets of 64 frames and 34 bytes make 15
      // packets with 960 frames and 510 bytes; the 40 loose ones take one more packet of 34 bytes.
      const u32 packets = samples / packet.frames, loose = samples % packet.frames;
      if (packets > 0) add(packets * packet.frames, u64{packets} * packet.bytes);
      if (loose > 0) add(loose, packet.bytes);
    }
  }
  // Added all at once, so that tables which fail above leave the samples of the media alone.
  Require(media.samples.Add(std::move(runs)) == kSuccess);
}

}  // namespace movie_file
