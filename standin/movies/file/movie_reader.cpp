/*
 * Builds a movie record from the contents of a 'moov' atom, whether they came from a file or from
 * a copy. ReadMovieAtom makes a new record, and ReadMovie works down from the movie header through
 * tracks to their media and sample tables. Require ends the whole reading at whatever cannot be
 * accepted, and the refusal becomes the returned status. Within a track the media comes before the
 * edits, which are checked against it. A null file means a copy, and decides how clips and places
 * are read.
 */
#include "standin/movies/file/movie_reader.h"

#include <set>

#include "standin/movies/file/movie_format.h"
#include "standin/movies/file/sample_entries.h"
#include "standin/movies/file/sample_table_reader.h"
#include "standin/movies/media_handlers.h"
#include "standin/movies/movie_times.h"

namespace movie_file {
namespace {

// An atom that begins with its version and flags.
class FullAtom : public ByteReader {
 public:
  explicit FullAtom(std::span<const u8> contents) : ByteReader(contents), first_(Big<u32>()) {}

  bool HasFlag(u32 flag) const { return first_ & flag; }
  // The version is the top byte, so comparing the whole word ignores the flags: 0x00FFFFFF still
  // gives 4 bytes, 0x01000000 gives 8.
  std::size_t TimeSize() const { return first_ >= kVersion1 ? 8 : 4; }
  void SkipTimes(std::size_t count) { Skip(count * TimeSize()); }

  // How 'mvhd' and 'mdhd' begin. The duration follows from edits and samples.
  i32 TakeTimeScale() {
    // Two times, the scale and the duration take 16 bytes in version 0 and 28 in version 1; the
    // caller reads on behind them.
    SkipTimes(2);
    const i32 scale = Big<i32>();
    SkipTimes(1);
    Require(scale > 0);
    return scale;
  }

  Matrix TakeMatrix() {
    Matrix matrix;
    for (auto& row : matrix.m) {
      for (i32& value : row) value = Big<i32>();
      // 1.0 is 0x40000000 in the file and becomes 0x10000 here.
      row[2] /= kMatrixColumnFactor;
    }
    return matrix;
  }

 private:
  u32 first_;
};

void ReadMovieHeader(FullAtom header, MovieRecord& movie) {
  movie.timeScale = header.TakeTimeScale();
  header.Skip(4);
  movie.volume = header.Big<i16>();
  header.Skip(10);
  movie.matrix = header.TakeMatrix();
  header.Skip(24);
  movie.nextTrackId = std::max(header.Big<i32>(), 1);
  Require(header.Ok());
}

TrackRecord& ReadTrackHeader(FullAtom header, MovieRecord& movie) {
  header.SkipTimes(2);
  const i32 id = header.Big<i32>();
  Require(id > 0 && id < INT32_MAX);
  TrackRecord* track = AddTrack(movie, id);
  Require(track, kOutOfMemory);
  track->enabled = header.HasFlag(kTrackEnabled);
  // A reserved word, the duration and two more reserved words: 16 bytes in version 0, 20 in
  // version 1.
  header.Skip(4 + header.TimeSize() + 8);
  track->layer = header.Big<i16>();
  header.Skip(2);
  track->volume = header.Big<i16>();
  header.Skip(2);
  track->matrix = header.TakeMatrix();
  track->width = header.Big<Fixed>();
  track->height = header.Big<Fixed>();
  Require(header.Ok());
  return *track;
}

Region ReadClip(ByteReader parts) {
  Region clip;
  // The braces fix the order of the four reads from left to right, matching the order in
  // WriteClip. A rest shorter than a rectangle is ignored.
  while (parts.Remaining() >= sizeof(Rect))
    clip.Add(Rect{parts.Big<i16>(), parts.Big<i16>(), parts.Big<i16>(), parts.Big<i16>()});
  return clip;
}

void ReadReferences(const Children& kinds, TrackRecord& track) {
  for (const AtomView& kind : kinds.All()) {
    std::vector<i32>& ids = track.references[kind.type];
    for (ByteReader list(kind.data); list.Remaining() >= 4;) ids.push_back(list.Big<i32>());
  }
}

void ReadEdits(FullAtom list, TrackRecord& track) {
  const bool wide = list.TimeSize() == 8;
  for (ByteReader entries = TakeEntries(list, 2 * list.TimeSize() + 4); !entries.AtEnd();) {
    const i64 duration = wide ? entries.Big<i64>() : entries.Big<u32>();
    // Signed in both widths, so a negative time survives the widening: 0xFFFFFFFF becomes -1.
    const i64 mediaTime = wide ? entries.Big<i64>() : entries.Big<i32>();
    const Fixed rate = entries.Big<Fixed>();
    // An edit without a media time needs no media. Any other must start within the longest
    // possible sample list and cannot have a negative rate.
    Require(mediaTime == kNoMediaTime ||
            (track.media && mediaTime >= 0 && mediaTime <= SampleList::kLongest && rate >= 0));
    Require(track.edits.Insert(track.edits.End(), duration, mediaTime, rate, ScalesOf(track)) ==
            kSuccess);
  }
}

// The atoms that follow version, flags and count in 'dref' and 'stsd'.
Children ListedAtoms(std::span<const u8> contents) {
  // subspan(8) would be undefined for shorter contents. The stored count is not consulted: the
  // atoms themselves decide how many there are.
  Require(contents.size() >= 8);
  return Children(contents.subspan(8));
}

SharedPlace ReadPlace(const AtomView& entry, const SharedPlace& file) {
  FullAtom reference(entry.data);
  // An entry without the flag gives null rather than a refusal, so the rest of the movie can still
  // be read.
  if (file) return reference.HasFlag(kInThisFile) ? file : nullptr;
  const u64 number = reference.Big<u64>();
  Require(entry.type == kNumberedPlace && reference.Ok());
  SharedPlace place = PlaceOfNumber(number);
  // Number 0 was written for a place that was already missing, so it passes as null. Any other
  // number without a place refuses the copy.
  Require(place || number == 0, kSamplesElsewhere);
  return place;
}

std::vector<SharedPlace> ReadPlaces(const Children& information, const SharedPlace& file) {
  const Children entries = ListedAtoms(Children(information.Get('dinf')).Get('dref'));
  std::vector<SharedPlace> places;
  for (const AtomView& entry : entries.All()) places.push_back(ReadPlace(entry, file));
  // ReadMedia takes the first place as the media's own, so there must be one.
  Require(!places.empty());
  return places;
}

void ReadDescriptions(const Children& entries, const std::vector<SharedPlace>& places,
                      MediaRecord& media) {
  for (const AtomView& atom : entries.All()) {
    AtomBuilder whole;
    whole.Add(atom.type, atom.data);
    auto entry = DescriptionOfEntry(media.type, whole.Bytes());
    // References count from 1: with two places, 1 and 2 pass, while 0 and 3 are refused before
    // they can become an index.
    Require(entry && entry->dataReference >= 1 && entry->dataReference <= places.size());
    const SharedPlace& place = places[entry->dataReference - 1];
    if (place) NoteSamplesIn(*place);
    media.descriptions.push_back({std::move(entry->description), place});
  }
}

void ReadForHandler(const Children& information, MediaRecord& media) {
  const auto check = [](Status status) { Require(status == kSuccess, status); };
  for (SampleDescription& description : media.descriptions)
    check(TurnByHandler(media, false, description.bytes));
  const auto header = information.Find('gmhd');
  if (const auto own = header ? Children(*header).Find(media.type) : std::nullopt)
    check(GiveAtomToHandler(media, *own));
}

void ReadMedia(const Children& atoms, const SharedPlace& file, TrackRecord& track) {
  FullAtom header(atoms.Get('mdhd')), handler(atoms.Get('hdlr'));
  handler.Skip(4);
  const Children information(atoms.Get('minf')), tables(information.Get('stbl'));
  const std::vector<SharedPlace> places = ReadPlaces(information, file);
  // The two reads among the arguments may run in either order, which does not matter because they
  // use separate readers.
  MediaRecord* media = AddMedia(track, handler.Big<FourCC>(), header.TakeTimeScale(), places[0]);
  Require(media, kOutOfMemory);
  media->language = header.Big<i16>();
  Require(header.Ok() && handler.Ok());
  // The file has 8 bits of fraction, so 256 is 1.0 and becomes 128. Larger values are clamped to
  // that.
  if (const auto sound = information.Find('smhd'))
    media->balance = static_cast<i16>(std::clamp(FullAtom(*sound).Big<i16>() / 2, -128, 128));
  ReadDescriptions(ListedAtoms(tables.Get('stsd')), places, *media);
  ReadSampleTables(tables, *media);
  if (HandlerStoresItself(*media)) ReadForHandler(information, *media);
}

i32 ReadTrack(const Children& atoms, const SharedPlace& file, MovieRecord& movie) {
  TrackRecord& track = ReadTrackHeader(FullAtom(atoms.Get('tkhd')), movie);
  if (const auto clip = atoms.Find('clip'); clip && !file) track.clip = ReadClip(ByteReader(*clip));
  if (const auto references = atoms.Find('tref')) ReadReferences(Children(*references), track);
  if (const auto media = atoms.Find('mdia')) ReadMedia(Children(*media), file, track);

  // A list with no entries leaves the track empty, while a missing list shows the whole media at
  // normal rate from time 0.
  const auto edits = atoms.Find('edts');
  if (const auto list = edits ? Children(*edits).Find('elst') : std::nullopt)
    ReadEdits(FullAtom(*list), track);
  else if (track.media)
    Require(InsertMedia(track, 0, {0, track.media->samples.Duration()}, kNormalRate) == kSuccess);
  return track.id;
}

void ReadMovie(const Children& atoms, const SharedPlace& file, MovieRecord& movie) {
  // The samples of a fragmented file are listed elsewhere, and would be lost unnoticed.
  Require(!atoms.Find('mvex'), kUnsupportedType);
  ReadMovieHeader(FullAtom(atoms.Get('mvhd')), movie);
  std::set<i32> ids;
  // insert reports false for an id already seen, so two tracks with one id refuse the movie.
  for (const AtomView& atom : atoms.All())
    if (atom.type == 'trak')
      Require(ids.insert(ReadTrack(Children(atom.data), file, movie)).second);
  if (const auto userData = atoms.Find('udta'))
    movie.userData->bytes.assign(userData->begin(), userData->end());
}

}  // namespace

Status ReadMovieAtom(std::span<const u8> contents, const SharedPlace& file,
                     OwnedObject<MovieRecord>& movie) {
  // The caller's movie is replaced only once everything has been read, so a refusal leaves it as
  // it was.
  OwnedObject<MovieRecord> read = NewMovieRecord();
  if (!read) return kOutOfMemory;
  try {
    ReadMovie(Children(contents), file, *read);
  } catch (const Refusal& refusal) {
    return refusal.status;
  }
  movie = std::move(read);
  return kSuccess;
}

}  // namespace movie_file
