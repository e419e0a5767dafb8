/*
 * Finds, reads and adds a movie's atom in a file, and writes or reads one alone as a copy in
 * memory. A file is walked from one top atom to the next by their headers, without loading the
 * media data. StoreMovie prepares the new atom in memory before it changes the file. Then it
 * closes the media data, appends the atom and finally renames the earlier ones, in an order that
 * matters.
 */
#include "standin/movies/file/movie_storage.h"

#include <algorithm>

#include "host/movie_file_header.h"
#include "standin/movies/file/movie_reader.h"
#include "standin/movies/file/movie_writer.h"
#include "support/atoms.h"

namespace movie_file {
namespace {

constexpr u32 kSizeToTheEnd = 0, kSizeFollows = 1;

// An atom of a file, which may be too large for AtomWalker and for memory.
struct TopAtom {
  FourCC type;
  u64 begin, contents, end;
  bool leftOpen;
};

// kNoMovieInFile where no whole atom begins.
Status ReadTopAtom(DataPlace& file, u64 begin, u64 fileSize, TopAtom& atom) {
  u8 bytes[16];
  // Near the end of the file fewer than 16 bytes may be left, and an atom of 8 is still whole.
  const std::span header(bytes,
                         static_cast<std::size_t>(std::min<u64>(sizeof bytes, fileSize - begin)));
  if (file.Read(begin, header) != kSuccess) return kReadFailed;
  ByteReader reader(header);
  const u32 shortSize = reader.Big<u32>();
  const FourCC type = reader.Big<FourCC>();
  const bool leftOpen = shortSize == kSizeToTheEnd;
  const u64 size = leftOpen                    ? fileSize - begin
                   : shortSize == kSizeFollows ? reader.Big<u64>()
                                               : shortSize;
  // Comparing with what is left, instead of adding to begin, cannot overflow. A size below the 8
  // or 16 bytes of the header is refused, so each atom found moves a walk forward.
  if (!reader.Ok() || size < reader.Position() || size > fileSize - begin) return kNoMovieInFile;
  atom = {type, begin, begin + reader.Position(), begin + size, leftOpen};
  return kSuccess;
}

bool LieIn(const MovieRecord& movie, const DataPlace& file) {
  // A description without a place fails too, since its samples are missing.
  for (const auto& track : movie.tracks)
    if (track->media)
      for (const SampleDescription& description : track->media->descriptions)
        if (!description.place || !description.place->IsSame(file)) return false;
  return true;
}

// Of a file that begins with kMovieFileHeader; others are left alone.
Status CloseMediaData(DataPlace& file, u64 fileSize) {
  if (fileSize < kMovieFileHeader.size()) return kSuccess;
  std::array<u8, kMovieFileHeader.size() - kWideAtomOffset> found;
  if (file.Read(kWideAtomOffset, found) != kSuccess) return kReadFailed;
  if (!std::ranges::equal(found, std::span(kMovieFileHeader).last(found.size()))) return kSuccess;
  const std::vector<u8> header = MediaDataHeader(fileSize - kMovieFileHeader.size());
  // The header is written to end where the samples begin: it starts 8 bytes before that point, or
  // 16 when the size needs 64 bits.
  return file.Write(kMovieFileHeader.size() - header.size(), header);
}

// Also makes sure that a reader will find an atom that is added at the end.
Status FindMovieAtoms(DataPlace& file, u64 fileSize, std::vector<TopAtom>& movies) {
  for (TopAtom atom{}; atom.end < fileSize;) {
    const Status status = ReadTopAtom(file, atom.end, fileSize, atom);
    if (status == kReadFailed) return status;
    // An atom left open reaches to the end of the file, and would take in whatever is appended.
    if (status != kSuccess || atom.leftOpen) return kDamagedMovie;
    if (atom.type == 'moov') movies.push_back(atom);
  }
  return kSuccess;
}

Status FindMovieAtom(DataPlace& file, TopAtom& atom) {
  u64 fileSize;
  if (const Status status = file.Size(fileSize)) return status;
  // Starts from an empty atom at offset 0, and each turn begins where the last atom ended. When no
  // further atom can be read, ReadTopAtom's status ends the search.
  for (atom = {}; atom.type != 'moov';)
    if (const Status status = ReadTopAtom(file, atom.end, fileSize, atom)) return status;
  return kSuccess;
}

}  // namespace

bool HoldsMovie(DataPlace& file) {
  TopAtom atom;
  return FindMovieAtom(file, atom) == kSuccess;
}

Status OpenMovie(const SharedPlace& file, OwnedObject<MovieRecord>& movie) {
  TopAtom atom;
  if (const Status status = FindMovieAtom(*file, atom)) return status;
  if (atom.end - atom.contents > INT32_MAX) return kOutOfMemory;
  std::vector<u8> contents(atom.end - atom.contents);
  if (file->Read(atom.contents, contents) != kSuccess) return kReadFailed;
  return ReadMovieAtom(contents, file, movie);
}

Status StoreMovie(const MovieRecord& movie, PacketSizer sizer, DataPlace& file) {
  if (!LieIn(movie, file)) return kSamplesElsewhere;
  std::vector<StoredRuns> samples;
  if (const Status status = StoreSamples(movie, sizer, samples)) return status;
  std::vector<u8> added;
  if (const Status status = WriteMovieAtom(movie, samples, Form::kFile, 0, added)) return status;
  u64 fileSize;
  std::vector<TopAtom> earlier;
  if (const Status status = file.Size(fileSize)) return status;
  // Must come before the search, which refuses an atom left open. It writes only inside the
  // existing header, so fileSize still holds.
  if (const Status status = CloseMediaData(file, fileSize)) return status;
  if (const Status status = FindMovieAtoms(file, fileSize, earlier)) return status;
  if (const Status status = file.Write(fileSize, added)) return status;
  constexpr u8 kFree[] = {'f', 'r', 'e', 'e'};
  // Comes last, so a failed append leaves the earlier movies as they were. Only the type behind
  // the 4 bytes of size changes, so the walk from atom to atom still works.
  for (const TopAtom& atom : earlier)
    if (const Status status = file.Write(atom.begin + 4, kFree)) return status;
  return kSuccess;
}

Status WriteCopy(const MovieRecord& movie, PacketSizer sizer, std::vector<u8>& bytes) {
  std::vector<StoredRuns> samples;
  if (const Status status = StoreSamples(movie, sizer, samples)) return status;
  return WriteMovieAtom(movie, samples, Form::kCopy, 0, bytes);
}

Status ReadCopy(std::span<const u8> bytes, OwnedObject<MovieRecord>& movie) {
  // Only the first atom counts; bytes behind it are ignored.
  const auto atom = AtomWalker(bytes).Next();
  return atom && atom->type == 'moov' ? ReadMovieAtom(atom->data, nullptr, movie) : kDamagedMovie;
}

std::vector<u8> MediaDataHeader(u64 sampleBytes) {
  // 4294967287 bytes of samples still fit, with a size of 4294967295. One byte more needs the long
  // header and a size of 4294967304.
  const bool wide = sampleBytes + 8 > UINT32_MAX;
  AtomBuilder header;
  header.Append(wide ? kSizeFollows : static_cast<u32>(sampleBytes + 8));
  header.Append(FourCC{'mdat'});
  if (wide) header.Append(sampleBytes + 16);
  return header.Bytes();
}

}  // namespace movie_file
