/*
 * Writes the sample tables of a track from its stored runs. The samples are first packed into
 * chunks, and the tables of chunk contents and chunk offsets both come from that one list, so that
 * they agree. Times, key frames and sizes come from the runs themselves. Each run must have at
 * least one sample, as its bytes are divided by their number.
 */
#include "standin/movies/file/sample_table_writer.h"

#include <algorithm>
#include <array>

#include "standin/movies/file/movie_format.h"

namespace movie_file {
namespace {

template <std::size_t Words>
using Table = std::vector<std::array<u32, Words>>;

template <std::size_t Words>
void WriteTable(FourCC type, const Table<Words>& table, AtomBuilder& atoms, u32 version = 0) {
  atoms.Open(type);
  atoms.Append(version);
  atoms.Append(static_cast<u32>(table.size()));
  for (const auto& entry : table)
    for (const u32 word : entry) atoms.Append(word);
  atoms.Close();
}

// Entries of a number of samples and the value that they share.
template <class Value>
Table<2> Repeats(const StoredRuns& runs, Value SampleRun::*member) {
  Table<2> table;
  for (const SampleRun& run : runs) {
    const auto value = static_cast<u32>(run.*member);
    // Neighbours of one value fall together: runs of 3 and 2 samples with duration 10 and 1 with
    // 20 give {5, 10} and {1, 20}. Loose frames start a new entry even where the value is the
    // same.
    if (table.empty() || table.back()[1] != value || run.flags & kLooseFrames)
      table.push_back({0, value});
    table.back()[0] += run.samples;
  }
  return table;
}

void WriteTimes(const StoredRuns& runs, AtomBuilder& atoms) {
  WriteTable('stts', Repeats(runs, &SampleRun::duration), atoms);
  // A missing table means offsets of 0.
  if (std::ranges::none_of(runs, &SampleRun::displayOffset)) return;
  // Version 1 has signed offsets, version 0 unsigned ones.
  const bool negative = std::ranges::min(runs, {}, &SampleRun::displayOffset).displayOffset < 0;
  WriteTable('ctts', Repeats(runs, &SampleRun::displayOffset), atoms, negative ? kVersion1 : 0);
}

void WriteKeyFrames(const StoredRuns& runs, AtomBuilder& atoms) {
  // A missing table makes all samples key frames, so with no key frame at all an empty one must be
  // written.
  if (std::ranges::all_of(runs, &SampleRun::IsKey)) return;
  Table<1> numbers;
  u32 before = 0;
  for (const SampleRun& run : runs) {
    // Numbers count from 1 over all runs: 3 other samples and then 2 key frames give 4 and 5.
    for (u32 i = 0; run.IsKey() && i < run.samples; ++i) numbers.push_back({before + i + 1});
    before += run.samples;
  }
  WriteTable('stss', numbers, atoms);
}

u32 SampleSize(const SampleRun& run) { return run.bytes / run.samples; }

void WriteSizes(const StoredRuns& runs, AtomBuilder& atoms) {
  u32 common = runs.empty() ? 0 : SampleSize(runs[0]), count = 0;
  for (const SampleRun& run : runs) {
    // Once 0, it stays 0. Sizes of 100 and 80 thus end in 0, which announces a list with the size
    // of each sample.
    if (SampleSize(run) != common) common = 0;
    count += run.samples;
  }
  atoms.Open('stsz');
  for (const u32 word : {0u, common, count}) atoms.Append(word);
  if (common == 0)
    for (const SampleRun& run : runs)
      for (u32 i = 0; i < run.samples; ++i) atoms.Append(SampleSize(run));
  atoms.Close();
}

struct Chunk {
  u64 offset;
  u32 description;
  u32 samples = 0;
  u64 bytes = 0;

  // A sample joins only where the chunk ends, as a file stores no offsets within a chunk.
  bool Takes(u64 at, u32 size, u32 ofDescription) const {
    return at == offset + bytes && ofDescription == description && bytes + size <= kMostChunkBytes;
  }
};

std::vector<Chunk> ChunksOf(const StoredRuns& runs, u64 shift) {
  std::vector<Chunk> chunks;
  for (const SampleRun& run : runs) {
    const u32 size = SampleSize(run);
    for (u32 done = 0; done < run.samples;) {
      const u64 offset = shift + run.offset + u64{done} * size;
      // The flag counts for the first sample of a run only; a run that is split by size goes on
      // without it.
      if (chunks.empty() || (run.beginsChunk && done == 0) ||
          !chunks.back().Takes(offset, size, run.description))
        chunks.push_back({offset, run.description});
      Chunk& chunk = chunks.back();
      const u32 left = run.samples - done, room = static_cast<u32>(kMostChunkBytes - chunk.bytes);
      // If a chunk held 1000 bytes, 10 samples of 300 would be split into 3, 3, 3 and 1. A sample
      // above the limit still goes in, alone, since at least 1 is taken. Samples of 0 bytes take
      // no room and must not be divided by.
      const u32 taken = size == 0 ? left : std::clamp(room / size, 1u, left);
      chunk.samples += taken;
      chunk.bytes += u64{taken} * size;
      done += taken;
    }
  }
  return chunks;
}

void WriteChunkContents(const std::vector<Chunk>& chunks, AtomBuilder& atoms) {
  Table<3> table;  // first chunk, samples in each, description
  u32 number = 0;
  for (const Chunk& chunk : chunks) {
    const std::array entry{++number, chunk.samples, chunk.description + 1};
    // Only changes are written: chunks of 10, 10 and 4 samples give entries for chunks 1 and 3.
    if (table.empty() || table.back()[1] != entry[1] || table.back()[2] != entry[2])
      table.push_back(entry);
  }
  WriteTable('stsc', table, atoms);
}

void WriteChunkOffsets(const std::vector<Chunk>& chunks, AtomBuilder& atoms) {
  // One large offset widens the whole table. The offsets include `shift`, so a different shift can
  // change the size of this atom.
  const bool wide =
      std::ranges::any_of(chunks, [](const Chunk& c) { return c.offset > UINT32_MAX; });
  atoms.Open(wide ? 'co64' : 'stco');
  atoms.Append(0u);
  atoms.Append(static_cast<u32>(chunks.size()));
  for (const Chunk& chunk : chunks)
    wide ? atoms.Append(chunk.offset) : atoms.Append(static_cast<u32>(chunk.offset));
  atoms.Close();
}

}  // namespace

void WriteSampleTables(const StoredRuns& runs, u64 shift, AtomBuilder& atoms) {
  const std::vector<Chunk> chunks = ChunksOf(runs, shift);
  WriteTimes(runs, atoms);
  WriteKeyFrames(runs, atoms);
  WriteChunkContents(chunks, atoms);
  WriteSizes(runs, atoms);
  WriteChunkOffsets(chunks, atoms);
}

}  // namespace movie_file
