/*
 * Walks the top atoms of a movie file and rebuilds each track as a list of single samples. The
 * atoms of a track are first gathered into a map by path, so their order in the file does not
 * matter. Samples are then placed by chunks and sizes, and only afterwards timed, since timing
 * fills in the samples that placing has made. Whether they lie in 'mdat' is checked at the end,
 * because that atom may follow 'moov'.
 */
#include "standin/movies/file_walk_testing.h"

#include <algorithm>
#include <fstream>
#include <span>
#include <stdexcept>

namespace file_walk {
namespace {

void Require(bool holds, const std::string& rule) {
  if (!holds) throw std::runtime_error("movie file: " + rule);
}

std::vector<u8> ReadAt(std::istream& file, u64 offset, u64 size) {
  std::vector<u8> bytes(static_cast<std::size_t>(size));
  file.seekg(static_cast<std::streamoff>(offset));
  file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size));
  // A read that comes up short sets the failure bits of the stream.
  Require(file.good(), "it ends too early");
  return bytes;
}

// A cursor over bytes that it does not own. A copy moves on its own, which serves to peek.
struct Fields {
  std::span<const u8> rest;

  std::span<const u8> Take(std::size_t count) {
    Require(count <= rest.size(), "an atom ends too early");
    const std::span<const u8> taken = rest.first(count);
    rest = rest.subspan(count);
    return taken;
  }
  u64 Number(int bytes) {
    u64 value = 0;
    // The most significant byte comes first: 01 02 gives 258.
    for (const u8 byte : Take(bytes)) value = value << 8 | byte;
    return value;
  }
  u32 U32() { return static_cast<u32>(Number(4)); }
  // Version 1 of an atom has its times in 64 bits.
  int TimeWidth() { return U32() >> 24 ? 8 : 4; }

  std::pair<std::string, std::span<const u8>> Atom() {
    const u32 size = U32();
    // The size includes these 8 bytes. The special sizes 0 and 1 are accepted at the top level
    // only, by `Walk`.
    Require(size >= 8, "an atom below 8 bytes");
    const std::span<const u8> type = Take(4);
    return {{type.begin(), type.end()}, Take(size - 8)};
  }
};

void Gather(Fields atoms, const std::string& path, Track& track) {
  while (!atoms.rest.empty()) {
    const auto [type, contents] = atoms.Atom();
    // Atoms that hold others are entered and leave no entry themselves. 'tmcd' is one of them only
    // inside 'gmhd'; elsewhere it is kept as it is.
    if (std::string("edts mdia minf stbl dinf tref gmhd").find(type) != std::string::npos ||
        (type == "tmcd" && path.ends_with("gmhd/")))
      Gather({contents}, path + type + "/", track);
    else
      track.atoms[path + type].assign(contents.begin(), contents.end());
  }
}

Fields AtomOf(const Track& track, const std::string& path) {
  Require(track.atoms.contains(path), "no " + path);
  return {track.atoms.at(path)};
}

// Hands over each entry of a table, which is left out when it is not there.
template <class ReadEntry>
bool ForEntries(const Track& track, const std::string& type, ReadEntry read) {
  const std::string path = type == "elst" ? "edts/elst" : "mdia/minf/stbl/" + type;
  if (!track.atoms.contains(path)) return false;
  Fields table = AtomOf(track, path);
  // Reads the version word of any table, though only the edits make use of the width.
  const int timeWidth = table.TimeWidth();
  for (u32 count = table.U32(); count > 0; --count) read(table, timeWidth);
  // Holds only if `read` took each entry whole, so the callbacks must read even the fields they do
  // not need.
  Require(table.rest.empty(), "bytes behind the entries of " + type);
  return true;
}

void ReadScaleAndDuration(Fields header, u32& timeScale, u64& duration) {
  const int width = header.TimeWidth();
  // The times of creation and modification.
  header.Take(2 * width);
  timeScale = header.U32();
  duration = header.Number(width);
}

void PlaceSamples(Track& track) {
  std::vector<u64> chunks;
  // A missing table adds nothing, so offsets of either width end up in the same list.
  ForEntries(track, "stco", [&](Fields& table, int) { chunks.push_back(table.Number(4)); });
  ForEntries(track, "co64", [&](Fields& table, int) { chunks.push_back(table.Number(8)); });
  std::map<u32, std::pair<u32, u32>> fromChunk;  // samples in each, and their description
  ForEntries(track, "stsc", [&](Fields& table, int) {
    const u32 first = table.U32();
    // Braces evaluate from left to right, so the samples are read before the description.
    fromChunk[first] = {table.U32(), table.U32()};
  });
  Fields sizes = AtomOf(track, "mdia/minf/stbl/stsz");
  sizes.Take(4);
  const u32 commonSize = sizes.U32(), count = sizes.U32();
  // Stays in force for chunks without an entry of their own. If none covers chunk 1, the
  // description is still 0 and fails the check below.
  std::pair<u32, u32> layout;
  for (u32 chunk = 1; chunk <= chunks.size(); ++chunk) {
    if (fromChunk.contains(chunk)) layout = fromChunk[chunk];
    Require(layout.second >= 1 && layout.second <= track.descriptions.size(), "no description");
    u64 offset = chunks[chunk - 1];
    for (u32 i = 0; i < layout.first; ++i) {
      const u32 size = commonSize ? commonSize : sizes.U32();
      track.samples.push_back(
          {.offset = offset, .size = size, .description = layout.second, .chunk = chunk});
      // Samples of a chunk lie back to back: a chunk at 1000 with sizes 30 and 20 puts them at
      // 1000 and 1030.
      offset += size;
    }
  }
  // The list must be used up exactly; with a common size there must be none.
  Require(track.samples.size() == count && sizes.rest.empty(), "chunks and sizes disagree");
}

void TimeSamples(Track& track) {
  std::size_t timed = 0, shifted = 0;
  u64 sum = 0;
  ForEntries(track, "stts", [&](Fields& table, int) {
    const u32 count = table.U32(), duration = table.U32();
    // Sets the duration and adds it to the sum in one step.
    for (u32 i = 0; i < count; ++i) sum += track.samples.at(timed++).duration = duration;
  });
  // The durations must cover each sample and add up to the duration in 'mdhd'.
  Require(timed == track.samples.size() && sum == track.mediaDuration, "durations disagree");
  ForEntries(track, "ctts", [&](Fields& table, int) {
    const u32 count = table.U32(), offset = table.U32();
    // The conversion to a signed number keeps the bits, so negative offsets come out right.
    for (u32 i = 0; i < count; ++i) track.samples.at(shifted++).displayOffset = offset;
  });
  // Without the table all are key frames; with it, only those that it lists.
  for (Sample& sample : track.samples) sample.key = !track.atoms.contains("mdia/minf/stbl/stss");
  ForEntries(track, "stss",
             [&](Fields& table, int) { track.samples.at(table.U32() - 1).key = true; });
}

Track ReadTrack(Fields atoms) {
  Track track;
  Gather(atoms, "", track);
  ReadScaleAndDuration(AtomOf(track, "mdia/mdhd"), track.timeScale, track.mediaDuration);
  Fields handler = AtomOf(track, "mdia/hdlr");
  // Two words lie before the type of the handler.
  handler.Take(8);
  track.kind = handler.U32();
  ForEntries(track, "elst", [&](Fields& table, int width) {
    const u64 duration = table.Number(width), time = table.Number(width);
    // A 32-bit time must become signed before it is widened: FFFFFFFF is -1 and not 4294967295.
    track.edits.push_back({duration, width == 8 ? i64(time) : i32(time), Fixed(table.U32())});
  });
  ForEntries(track, "stsd", [&](Fields& table, int) {
    // The size is peeked through a copy, so that the entry is taken together with its own size
    // field.
    const std::span<const u8> entry = table.Take(Fields(table).U32());
    track.descriptions.emplace_back(entry.begin(), entry.end());
  });
  // Needs the descriptions from above, against whose number it checks the chunks.
  PlaceSamples(track);
  TimeSamples(track);
  return track;
}

void ReadMovie(Fields atoms, File& file) {
  while (!atoms.rest.empty()) {
    const auto [type, contents] = atoms.Atom();
    if (type == "mvhd") ReadScaleAndDuration({contents}, file.timeScale, file.duration);
    if (type == "trak") file.tracks.push_back(ReadTrack({contents}));
  }
}

}  // namespace

File Walk(const std::filesystem::path& path) {
  File file;
  file.path = path;
  // Opened at its end, so that the position tells the length.
  std::ifstream stream(path, std::ios::binary | std::ios::ate);
  Require(stream.good(), "it cannot be opened");
  const u64 end = static_cast<u64>(stream.tellg());
  std::vector<std::pair<u64, u64>> data;
  for (u64 at = 0, size; at < end; at += size) {
    const std::vector<u8> header = ReadAt(stream, at, 8);
    Fields fields{header};
    size = fields.U32();
    const FourCC type = fields.U32();
    // A size of 1 stands for a 64-bit size behind the type, which makes the header 16 bytes long.
    // A size of 0 reaches to the end of the file.
    const u64 headerSize = size == 1 ? 16 : 8;
    if (size == 1) size = Fields{ReadAt(stream, at + 8, 8)}.Number(8);
    if (size == 0) size = end - at;
    // The lower bound also makes the loop move on, and the upper one keeps `at` within the file.
    Require(size >= headerSize && size <= end - at, "atoms do not fill it");
    file.topAtoms.emplace_back(type, at);
    if (type == 'mdat') data.emplace_back(at + headerSize, at + size);
    // The bytes are a temporary that lasts until the call returns; the tracks copy what they keep.
    if (type == 'moov') ReadMovie({ReadAt(stream, at + headerSize, size - headerSize)}, file);
  }
  Require(std::ranges::count(file.topAtoms, FourCC{'moov'}, &std::pair<FourCC, u64>::first) == 1,
          "not one 'moov' atom");
  for (const Track& track : file.tracks)
    for (const Sample& sample : track.samples) {
      const auto holds = [&](const std::pair<u64, u64>& range) {
        // A sample has to lie in one atom as a whole: with data from 48 to 1000, 10 bytes at 990
        // fit and 11 do not.
        return range.first <= sample.offset && sample.offset + sample.size <= range.second;
      };
      Require(sample.size == 0 || std::ranges::any_of(data, holds), "a sample outside 'mdat'");
    }
  return file;
}

std::vector<u8> File::Bytes(const Sample& sample) const {
  // Opens the file again, so it must still lie unchanged at `path`.
  std::ifstream stream(path, std::ios::binary);
  return ReadAt(stream, sample.offset, sample.size);
}

std::vector<u8> File::Bytes(const Track& track) const {
  std::ifstream stream(path, std::ios::binary);
  std::vector<u8> joined;
  for (auto sample = track.samples.begin(); sample != track.samples.end();) {
    const Sample first = *sample;
    u64 size = 0;
    // One read for each chunk is enough, because `PlaceSamples` laid its samples out without gaps.
    for (; sample != track.samples.end() && sample->chunk == first.chunk; ++sample)
      size += sample->size;
    const std::vector<u8> chunk = ReadAt(stream, first.offset, size);
    joined.insert(joined.end(), chunk.begin(), chunk.end());
  }
  return joined;
}

}  // namespace file_walk
