/*
 * Writes a movie record as a 'moov' atom in the layout that the reader expects. One MovieWriter
 * goes through header, tracks and media, and all parts go into one AtomBuilder, so atoms nest by
 * the order of Open and Close, and each one opened must be closed in turn. The form decides
 * whether clips are kept and how places are named. A failing handler does not stop the writing:
 * its status is kept and returned at the end.
 */
#include "standin/movies/file/movie_writer.h"

#include <algorithm>

#include "standin/movies/file/sample_entries.h"
#include "standin/movies/file/sample_table_writer.h"
#include "standin/movies/media_handlers.h"
#include "standin/movies/movie_times.h"
#include "support/numbers.h"

namespace movie_file {
namespace {

class MovieWriter {
 public:
  MovieWriter(Form form, u64 shift) : form_(form), shift_(shift) {}

  Status Write(const MovieRecord& movie, std::span<const StoredRuns> samples,
               std::vector<u8>& atom) {
    atoms_.Open('moov');
    WriteMovieHeader(movie);
    // There must be an entry of samples for each track, in the same order.
    for (std::size_t i = 0; i < movie.tracks.size(); ++i) WriteTrack(*movie.tracks[i], samples[i]);
    if (!movie.userData->bytes.empty()) atoms_.Add('udta', movie.userData->bytes);
    atoms_.Close();
    // The bytes are handed over even when a handler failed, so callers must go by the status.
    atom = atoms_.Bytes();
    return ofHandlers_;
  }

 private:
  // Opens an atom that begins with its version and flags.
  void Open(FourCC type, u32 versionAndFlags = 0) {
    atoms_.Open(type);
    atoms_.Append(versionAndFlags);
  }
  // The type of each argument sets how many bytes it takes, hence the casts and typed zeros at the
  // calls.
  template <class... Numbers>
  void Put(Numbers... numbers) {
    (atoms_.Append(numbers), ...);
  }
  void PutZeros(std::size_t count) { atoms_.Append(std::vector<u8>(count)); }
  // Cut to 32 bits, -1 becomes 0xFFFFFFFF, which ReadEdits takes as -1 again.
  void PutTime(i64 time, bool wide) { wide ? Put(time) : Put(static_cast<u32>(time)); }
  void PutMatrix(const Matrix& matrix) {
    // The product is made in 64 bits: 1.0 gives 0x40000000, but 2.0 gives 0x80000000, more than an
    // i32 holds.
    for (const auto& row : matrix.m)
      Put(row[0], row[1], Saturate<i32>(i64{row[2]} * kMatrixColumnFactor));
  }

  // How 'mvhd' and 'mdhd' begin.
  void OpenWithTimes(FourCC type, i32 timeScale, i64 duration) {
    // A duration above 4294967295 needs version 1, and then the two zero times take 16 bytes
    // instead of 8. The atom stays open for the caller to finish.
    const bool wide = duration > UINT32_MAX;
    Open(type, wide ? kVersion1 : 0);
    PutZeros(wide ? 16 : 8);
    Put(timeScale);
    PutTime(duration, wide);
  }

  void WriteMovieHeader(const MovieRecord& movie) {
    OpenWithTimes('mvhd', movie.timeScale, DurationOf(movie));
    Put(kNormalRate, movie.volume);
    PutZeros(10);
    PutMatrix(movie.matrix);
    PutZeros(24);
    Put(movie.nextTrackId);
    atoms_.Close();
  }

  void WriteTrack(const TrackRecord& track, const StoredRuns& samples) {
    atoms_.Open('trak');
    WriteTrackHeader(track);
    if (track.clip && form_ == Form::kCopy) WriteClip(*track.clip);
    WriteEdits(track.edits.Edits());
    WriteReferences(track);
    if (track.media) WriteMedia(*track.media, samples);
    atoms_.Close();
  }

  void WriteTrackHeader(const TrackRecord& track) {
    Open('tkhd', track.enabled ? kTrackInMovie | kTrackEnabled : kTrackInMovie);
    PutZeros(8);
    Put(track.id, u32{0}, static_cast<u32>(track.edits.End()));
    PutZeros(8);
    Put(track.layer, u16{0}, track.volume, u16{0});
    PutMatrix(track.matrix);
    Put(track.width, track.height);
    atoms_.Close();
  }

  void WriteClip(const Region& clip) {
    atoms_.Open('clip');
    for (const Rect& part : clip.Parts()) Put(part.top, part.left, part.bottom, part.right);
    atoms_.Close();
  }

  // Also when there are none: a track without this atom shows all of its media.
  void WriteEdits(std::span<const TrackEdit> edits) {
    // Media times are signed, so 32 bits end at INT32_MAX. The version holds for the whole list:
    // one edit beyond that turns all entries from 12 bytes into 20.
    const bool wide = std::ranges::any_of(
        edits, [](const TrackEdit& edit) { return edit.mediaTime > INT32_MAX; });
    atoms_.Open('edts');
    Open('elst', wide ? kVersion1 : 0);
    Put(static_cast<u32>(edits.size()));
    for (const TrackEdit& edit : edits) {
      PutTime(edit.span.Length(), wide);
      PutTime(edit.mediaTime, wide);
      Put(edit.rate);
    }
    atoms_.Close();
    atoms_.Close();
  }

  void WriteReferences(const TrackRecord& track) {
    if (track.references.empty()) return;
    atoms_.Open('tref');
    for (const auto& [kind, ids] : track.references) {
      atoms_.Open(kind);
      for (const i32 id : ids) Put(id);
      atoms_.Close();
    }
    atoms_.Close();
  }

  void WriteMedia(MediaRecord& media, const StoredRuns& samples) {
    atoms_.Open('mdia');
    OpenWithTimes('mdhd', media.timeScale, media.samples.Duration());
    Put(media.language, u16{0});
    atoms_.Close();

    Open('hdlr');
    // The first word is the one that ReadMedia skips to reach the type.
    Put(FourCC{'mhlr'}, media.type);
    PutZeros(12 + 1);  // and an empty name
    atoms_.Close();

    atoms_.Open('minf');
    WriteKindHeader(media);
    // The data references and the descriptions must use the same list, since descriptions name a
    // place by its position there.
    const std::vector<SharedPlace> places = PlacesOf(media);
    WriteDataReferences(places);
    atoms_.Open('stbl');
    WriteDescriptions(media, places);
    WriteSampleTables(samples, shift_, atoms_);
    atoms_.Close();
    atoms_.Close();
    atoms_.Close();
  }

  void WriteKindHeader(MediaRecord& media) {
    if (media.type == 'vide') {
      Open('vmhd', 1);
      PutZeros(8);  // drawn as it is, without a colour
    } else if (media.type == 'soun') {
      Open('smhd');
      Put(static_cast<i16>(2 * media.balance), u16{0});  // -1.0 to 1.0, with 8 bits of fraction
    } else if (HandlerStoresItself(media)) {
      // Stays open until the Close at the end, like the atom of each other branch. The handler's
      // own part goes into it under the media's type, where ReadForHandler looks for it.
      atoms_.Open('gmhd');
      Open('gmin');
      PutZeros(12);  // drawn as it is, without a colour or a balance
      atoms_.Close();
      std::vector<u8> own;
      Note(GetAtomOfHandler(media, own));
      atoms_.Add(media.type, own);
    } else {
      Open('nmhd');
    }
    atoms_.Close();
  }

  // One for each data reference; the media's own is the first.
  std::vector<SharedPlace> PlacesOf(const MediaRecord& media) const {
    std::vector<SharedPlace> places{media.place};
    if (form_ == Form::kCopy)
      for (const SampleDescription& description : media.descriptions)
        if (std::ranges::find(places, description.place) == places.end())
          places.push_back(description.place);
    return places;
  }

  void WriteDataReferences(const std::vector<SharedPlace>& places) {
    atoms_.Open('dinf');
    Open('dref');
    Put(static_cast<u32>(places.size()));
    for (const SharedPlace& place : places) {
      if (form_ == Form::kFile) {
        Open('url ', kInThisFile);
      } else {
        Open(kNumberedPlace);
        // A missing place becomes number 0, which ReadPlace accepts as null.
        Put(place ? NumberOfPlace(place) : u64{0});
      }
      atoms_.Close();
    }
    atoms_.Close();
    atoms_.Close();
  }

  void WriteDescriptions(MediaRecord& media, const std::vector<SharedPlace>& places) {
    Open('stsd');
    Put(static_cast<u32>(media.descriptions.size()));
    for (const auto& [bytes, place] : media.descriptions) {
      // In a copy, PlacesOf has listed the place of each description, so the search succeeds. The
      // second place has index 1 and is written as 2.
      const auto index =
          form_ == Form::kFile ? 0 : std::ranges::find(places, place) - places.begin();
      // The handler works on a duplicate, because it changes the bytes in place and the movie must
      // stay as it is.
      std::vector<u8> own = bytes;
      if (HandlerStoresItself(media)) Note(TurnByHandler(media, true, own));
      atoms_.Append(EntryOfDescription(media.type, own, static_cast<u16>(index + 1)));
    }
    atoms_.Close();
  }

  void Note(Status status) {
    // Later results do not replace the first failure.
    if (ofHandlers_ == kSuccess) ofHandlers_ = status;
  }

  Form form_;
  u64 shift_;
  AtomBuilder atoms_;
  Status ofHandlers_ = kSuccess;
};

}  // namespace

Status WriteMovieAtom(const MovieRecord& movie, std::span<const StoredRuns> samples, Form form,
                      u64 shift, std::vector<u8>& atom) {
  // Each call needs a new writer, since atoms_ and ofHandlers_ are not reset.
  return MovieWriter(form, shift).Write(movie, samples, atom);
}

}  // namespace movie_file
