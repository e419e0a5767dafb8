/*
 * Tests opening, copying, storing and flattening of movies through the host's calls. Results are
 * checked in two ways: by opening them again and comparing what clients can ask, and by walking
 * the atoms of the file apart from the library's reader. Several tests save a good movie,
 * overwrite a number at a known distance from an atom's type, and open the changed file. The
 * fixture gives each test a folder of its own and two paths in it.
 */
#include <fstream>

#include "host/data_handler_calls.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/media_handler_calls.h"
#include "host/movie_file_header.h"
#include "host/owned_instance.h"
#include "host/sound.h"
#include "standin/host_testing.h"
#include "standin/movies/file_walk_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/byte_order.h"
#include "support/code_text.h"
#include "support/program_testing.h"
#include "support/same_bytes_testing.h"
#include "support/temporary_folder.h"

namespace {

namespace fs = std::filesystem;
using Samples = std::vector<TestSamples>;
using TopAtoms = std::vector<std::pair<FourCC, u64>>;

std::vector<u8> BytesOfFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Replaces the whole file, so that fewer bytes also make it shorter.
void WriteFile(const fs::path& path, const std::vector<u8>& bytes) {
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
}

// Where the contents of the first atom of a type begin.
std::size_t ContentsOf(const std::vector<u8>& file, std::string_view type) {
  // The search ends right behind the four letters of the type, so -4 from here is the type itself
  // and -8 the atom's size. The letters are looked for anywhere in the file, which works because
  // the movie's atom comes before the sample bytes.
  return std::ranges::search(file, type).end() - file.begin();
}

// A failed opening leaves the movie null, so what is disposed of here is never an unset pointer.
Status OpenStatus(const fs::path& path) {
  Movie movie;
  const Status status = HostMovieFromDataRef(&movie, 0, nullptr, AliasOf(path).Get(), 'alis');
  HostMovieDispose(movie);
  return status;
}

// The call answers a movie and not a status, so the status is asked for afterwards. It is read
// before `flat` is disposed of at the end of the function.
Status Flatten(Movie movie, Handle alias) {
  const OwnedMovie flat(HostMovieFlattenToDataRef(movie, 0x41, alias, 'alis', 'VWER', -1, 0));
  return HostMovieError();
}

// All that clients can ask a track, as numbers.
std::vector<i64> FactsOf(Track track) {
  Fixed width, height;
  Matrix matrix;
  HostTrackGetDimensions(track, &width, &height);
  HostTrackMatrix(track, &matrix);
  // A referenced track is compared by its id, since the track itself is another object in the
  // other movie.
  std::vector<i64> facts{HostTrackGetId(track),
                         HostTrackIsEnabled(track),
                         HostTrackGetVolume(track),
                         HostTrackGetLayer(track),
                         width,
                         height,
                         HostTrackGetId(HostTrackGetReference(track, 'chap', 1))};
  for (const auto& row : matrix.m) facts.insert(facts.end(), row, row + 3);
  // Asking for each time unit compares edits by what they show, whatever way they are cut.
  for (i32 time = 0; time < HostTrackGetDuration(track); ++time)
    facts.push_back(HostTrackMapTimeToMedia(time, track));
  if (const Media media = HostTrackMedia(track)) {
    i16 balance;
    CallMediaHandlerGetBalance(HostMediaGetHandler(media), &balance);
    facts.insert(facts.end(), {balance, HostMediaGetTimeScale(media)});
  }
  return facts;
}

void ExpectSameMovie(Movie movie, Movie other) {
  EXPECT_EQ(HostTimeScale(other), HostTimeScale(movie));
  EXPECT_EQ(HostMovieGetVolume(other), HostMovieGetVolume(movie));
  EXPECT_EQ(HostUserDataCountItems(HostMovieGetUserData(other), 'LOOP'),
            HostUserDataCountItems(HostMovieGetUserData(movie), 'LOOP'));
  // Unequal counts end the comparison here, as the loop below would ask for tracks that one movie
  // lacks.
  ASSERT_EQ(HostMovieGetTrackCount(other), HostMovieGetTrackCount(movie));
  for (i32 index = 1; index <= HostMovieGetTrackCount(movie); ++index) {
    SCOPED_TRACE(index);
    const Track a = HostMovieGetTrackAt(movie, index), b = HostMovieGetTrackAt(other, index);
    EXPECT_EQ(FactsOf(b), FactsOf(a));
    // If only the other track had media, the facts above would already differ in length.
    if (!HostTrackMedia(a)) continue;
    EXPECT_EQ(SamplesOf(b, 1 << 20), SamplesOf(a, 1 << 20));
    for (i32 i = 1; i <= HostMediaGetSampleDescriptionCount(HostTrackMedia(a)); ++i)
      EXPECT_EQ(SampleDescriptionOf(b, i), SampleDescriptionOf(a, i));
  }
}

// What the tests share: a movie with two kinds of tracks, a way to store a movie through a data
// handler as exporters do, and paths that vanish with the folder.
class MovieFiles : public HostTest {
 protected:
  // Two seconds of pictures and of 'ima4' sound.
  static OwnedMovie PicturesAndSound() {
    OwnedMovie movie = NewTestMovie();
    AddPictureTrack(movie.get(), {.width = 8, .height = 6, .count = 50});
    // A packet of two channels has 68 bytes for 64 frames. The two parts have 70 and 130 packets,
    // together 200 * 64 = 12800 frames, which is two seconds at 6400.
    AddTrackOf(
        movie.get(), 'soun', 6400, TestSoundDescription('ima4', 2, 16, 6400),
        {{CountingBytes(0, 70 * 68), 1, 70 * 64}, {CountingBytes(9, 130 * 68), 1, 130 * 64}});
    return movie;
  }

  // A file as exporters write it: the header, one sample at an offset, the movie.
  static Status StoreOneSample(Handle dataRef, FourCC type, i64 offset) {
    const OwnedMovie movie = NewTestMovie();
    const OwnedHandle description = NewHandle(TestImageDescription('rpza', 4, 4, 16));
    const Instance handler = OpenToWrite(dataRef, type);
    CallDataHandlerCreateFile(handler, 0, 0);
    HostMovieSetDefaultDataRef(movie.get(), dataRef, type);
    const Track track = HostMovieAddTrack(movie.get(), 4 << 16, 4 << 16, 0);
    // Three bytes that last 600 units, a second at the media's scale. The movie only names their
    // offset here; the bytes are written further down, before the movie is stored.
    const SampleReference sample{offset, 3, 600, 1, 0};
    HostMediaAddSampleReferences(HostTrackCreateMedia(track, 'vide', 600, nullptr, 0),
                                 description.Get(), 1, &sample, nullptr);
    HostTrackInsertMedia(track, 0, 0, 600, kNormalRate);

    // Each step runs only if the one before succeeded, so that the first failure is what the
    // caller gets. The handler is closed either way.
    ComponentResult result =
        CallDataHandlerWrite(handler, kMovieFileHeader.data(), 0, 48, nullptr, nullptr);
    if (result == 0) result = CallDataHandlerWrite64(handler, "abc", &offset, 3, nullptr, nullptr);
    if (result == 0) result = CallDataHandlerStoreMovie(handler, movie.get(), 0);
    HostComponentCloseInstance(handler);
    return static_cast<Status>(result);
  }

  // The caller has to close the instance.
  static Instance OpenToWrite(Handle dataRef, FourCC type) {
    Instance handler;
    HostDataHandlerOpenWithRef(dataRef, type, nullptr, nullptr, nullptr, nullptr, kDataWrite,
                               &handler);
    CallDataHandlerOpenForWrite(handler);
    return handler;
  }

  // It has to be declared before the paths, which are made from it.
  const TemporaryFolder folder_;
  const fs::path file_ = folder_ / "a.mov", second_ = folder_ / "b.mov";
};

TEST_F(MovieFiles, CopiesAndFilesKeepEverythingAndSaveTheSameOnBothBuilds) {
  const OwnedMovie movie = VariedTestMovie();
  const OwnedMovie copy = CopyOfMovie(movie.get());
  ExpectSameMovie(movie.get(), copy.get());
  // The copy is saved and not the original, so that whatever copying loses would be missing in the
  // file too.
  ExpectSameMovie(movie.get(), SaveMovie(copy.get(), file_).get());
  // Opening a file and saving it again must give the same bytes, so nothing may be lost or
  // reordered on the way.
  SaveMovie(OpenMovieFile(file_).get(), second_);
  EXPECT_EQ(BytesOfFile(second_), BytesOfFile(file_));
  ExpectSameOnBothBuilds("movie", BytesOfFile(file_));

  // A fault that writer and reader share would cancel out in the comparisons above. The walk finds
  // the bytes by the file's own tables; it counts tracks from 0, the host from 1.
  const file_walk::File walked = file_walk::Walk(file_);
  for (std::size_t i = 0; i < walked.tracks.size(); ++i) {
    std::vector<u8> bytes;
    for (const TestSamples& samples : SamplesOf(HostMovieGetTrackAt(movie.get(), i + 1), 1 << 20))
      bytes.insert(bytes.end(), samples.bytes.begin(), samples.bytes.end());
    EXPECT_EQ(walked.Bytes(walked.tracks[i]), bytes) << i;
  }
  // A display offset may be negative and must keep its sign.
  EXPECT_EQ(walked.tracks[0].samples.back().displayOffset, -24);
  // The id for the next new track is kept as well. This comes last because it changes both movies.
  EXPECT_EQ(HostTrackGetId(HostMovieAddTrack(copy.get(), 0, 0, 0)),
            HostTrackGetId(HostMovieAddTrack(movie.get(), 0, 0, 0)));
}

TEST_F(MovieFiles, ACopyOutlivesItsOriginalButItsBytesDoNot) {
  OwnedMovie movie = PicturesAndSound();
  const Samples pictures = SamplesOf(HostMovieGetTrackAt(movie.get(), 1));
  // The rectangles touch at one corner only, so a clip that holds the first must not hold the
  // second.
  const Rect kept{1, 1, 3, 3}, beside{3, 3, 5, 5};
  RegionHandle clip = HostRegionNew();
  HostRegionOfRect(clip, &kept);
  StandInSetTrackClip(HostMovieGetTrackAt(movie.get(), 1), clip);
  // The region is released at once, so the track's clip must not depend on it.
  HostRegionRelease(clip);
  HostMovieAddTrack(movie.get(), 0, 0, 0);
  // The stored form is made while the movie lives, but read only after the movie and its copy are
  // gone.
  const OwnedHandle stored(HostHandleNewA(0));
  ASSERT_EQ(HostMovieIntoHandle(movie.get(), stored.Get()), kSuccess);
  OwnedMovie copy = CopyOfMovie(movie.get());
  ExpectSameMovie(movie.get(), copy.get());

  // The copy must keep the sample bytes in memory alive on its own.
  movie.reset();
  EXPECT_EQ(SamplesOf(HostMovieGetTrackAt(copy.get(), 1)), pictures);
  clip = HostTrackGetClip(HostMovieGetTrackAt(copy.get(), 1));
  EXPECT_TRUE(HostRectInRegion(&kept, clip) && !HostRectInRegion(&beside, clip));
  HostRegionRelease(clip);
  EXPECT_EQ(HostTrackGetClip(HostMovieGetTrackAt(copy.get(), 2)), nullptr);

  // With the copy goes the last movie that held the bytes. The stored form only names them, so it
  // can no longer be opened.
  copy.reset();
  Movie late;
  EXPECT_EQ(HostMovieFromHandle(&late, stored.Get(), 0, nullptr), kSamplesElsewhere);
  EXPECT_EQ(late, nullptr);
}

TEST_F(MovieFiles, AFlatFileHasItsMovieFirstThenHalfSecondsInTurnWithSoundInPackets) {
  SaveMovie(PicturesAndSound().get(), file_);
  const file_walk::File walked = file_walk::Walk(file_);
  ASSERT_EQ(walked.topAtoms.size(), 2u);
  EXPECT_EQ(walked.topAtoms[0].first, FourCC{'moov'});
  const auto &pictures = walked.tracks[0].samples, &packets = walked.tracks[1].samples;
  ASSERT_EQ(packets.size(), 200u);
  // Half a second is 3200 frames or 50 packets, so packets 0 to 49 lie in chunk 1, 50 to 99 in
  // chunk 2, and so on.
  for (std::size_t i = 0; i < packets.size(); ++i)
    EXPECT_EQ(std::tuple(packets[i].size, packets[i].duration, packets[i].chunk),
              std::tuple(68, 64, i / 50 + 1));
  // A picture lasts 40 ms. Picture 12 begins at 480 ms and is the last of the first half second;
  // the sound of that half second follows, then picture 13, which begins at 520 ms. Picture 24
  // begins at 960 ms and ends the second turn.
  EXPECT_EQ(packets[0].offset, pictures[12].offset + pictures[12].size);
  EXPECT_EQ(pictures[13].offset, packets[49].offset + 68);
  EXPECT_EQ(packets[50].offset, pictures[24].offset + pictures[24].size);
}

TEST_F(MovieFiles, AChunkEndsAtAMegabyte) {
  const OwnedMovie movie = NewTestMovie();
  // Six channels of 16 bits make frames of 12 bytes, 1200000 bytes in all.
  AddTrackOf(movie.get(), 'soun', 48000, TestSoundDescription('twos', 6, 16, 48000),
             {{CountingBytes(0, 12 * 100000), 1, 100000}});
  SaveMovie(movie.get(), file_);
  const auto frames = file_walk::Walk(file_).tracks[0].samples;
  // Half seconds of a lone track lie end to end and join into one chunk up to the limit: 1048576 /
  // 12 = 87381 whole frames. The other 12619 go into the second chunk.
  EXPECT_EQ(std::ranges::count(frames, 1u, &file_walk::Sample::chunk), 0x100000 / 12);
  EXPECT_EQ(frames.back().chunk, 2u);
}

TEST_F(MovieFiles, SamplesOfUnevenSizeAndTimesBeyond32BitsAreKept) {
  constexpr i32 kScale = 2000000000;
  const OwnedMovie movie = NewTestMovie();
  // Three samples of 2000000000 units last 6000000000, more than 32 bits hold. Ten bytes do not
  // divide by three, so the samples have 3, 3 and 4.
  AddTrackOf(movie.get(), 'vide', kScale, TestImageDescription('rpza', 4, 4, 16),
             {{CountingBytes(0, 10), kScale, 3}});
  // Cutting two of three seconds leaves 600 units of movie time, which begin at media time 2 *
  // 2000000000.
  HostMovieDeleteSegment(movie.get(), 0, 1200);
  SaveMovie(CopyOfMovie(movie.get()).get(), file_);
  const file_walk::File walked = file_walk::Walk(file_);
  const file_walk::Track& track = walked.tracks[0];
  EXPECT_EQ(track.mediaDuration, 6000000000u);
  EXPECT_EQ(std::pair(track.edits[0].duration, track.edits[0].mediaTime),
            std::pair(u64{600}, i64{4000000000}));
  EXPECT_EQ(walked.Bytes(track.samples[1]), CountingBytes(3, 3));
  EXPECT_EQ(walked.Bytes(track.samples[2]), CountingBytes(6, 4));
}

TEST_F(MovieFiles, AnotherProgramReadsWhatTheyHold) {
  SaveMovie(PicturesAndSound().get(), file_);
  ASSERT_EQ(StoreOneSample(AliasOf(second_).Get(), 'alis', 48), kSuccess);
  // With -s3 exiftool prints bare values, one a line in the order asked. It leaves out what a file
  // lacks, so the second file, which has no sound, gives only six lines.
  const std::string ask =
      "exiftool -n -s3 -Duration -SourceImageWidth -SourceImageHeight -CompressorID -BitDepth "
      "-VideoFrameRate -AudioFormat -AudioChannels -AudioSampleRate ";
  EXPECT_EQ(RunCommand(ask + Quote(file_)).output, "2\n8\n6\nraw\n24\n25\nima4\n2\n6400\n");
  EXPECT_EQ(RunCommand(ask + Quote(second_)).output, "1\n4\n4\nrpza\n16\n1\n");
}

TEST_F(MovieFiles, StoringClosesTheMediaDataAlsoBehindFourGigabytes) {
  // The media data atom begins at 40, so its size is offset + 3 - 40. The second offset makes that
  // exactly UINT32_MAX, the largest size that fits 32 bits; the third is one more and needs the
  // wide form.
  for (const i64 offset : {i64{48}, i64{UINT32_MAX} + 37, i64{UINT32_MAX} + 38}) {
    ASSERT_EQ(StoreOneSample(AliasOf(file_).Get(), 'alis', offset), kSuccess);
    const file_walk::File walked = file_walk::Walk(file_);
    const bool wide = offset + 3 - 40 > UINT32_MAX;
    // The wide form needs 8 more bytes for its size. It takes them from the 'wide' atom in front,
    // so it begins at 32 and the samples stay where they are.
    EXPECT_EQ(walked.topAtoms,
              wide ? (TopAtoms{{'mdat', 0}, {'mdat', 32}, {'moov', offset + 3}})
                   : (TopAtoms{{'mdat', 0}, {'wide', 32}, {'mdat', 40}, {'moov', offset + 3}}));
    EXPECT_EQ(walked.Bytes(walked.tracks[0]), CountingBytes('a', 3));
    // Reading through a copy shows that offsets beyond 32 bits survive both the file and the
    // copying.
    EXPECT_EQ(SamplesOf(HostMovieGetTrackAt(CopyOfMovie(OpenMovieFile(file_).get()).get(), 1)),
              (Samples{{CountingBytes('a', 3), 600}}));
  }
  // The last round left a file of more than four gigabytes, whose size this call cannot give in 32
  // bits.
  const Instance handler = OpenToWrite(AliasOf(file_).Get(), 'alis');
  u32 size;
  EXPECT_EQ(CallDataHandlerGetFileSize(handler, &size), kFileOffsetTooLarge);
  HostComponentCloseInstance(handler);
}

TEST_F(MovieFiles, AHandleServesAsAFile) {
  const OwnedHandle memory(HostHandleNewA(0)), reference = ReferenceTo(memory.Get());
  // The offset of 50 leaves two bytes between the header and the sample. The opening below needs
  // the last run to have stored the movie.
  FailEachWrite([&] { return StoreOneSample(reference.Get(), 'hndl', 50); });
  Movie opened;
  ASSERT_EQ(HostMovieFromDataRef(&opened, 0, nullptr, reference.Get(), 'hndl'), kSuccess);
  const OwnedMovie movie(opened);
  EXPECT_EQ(SamplesOf(HostMovieGetTrackAt(opened, 1)), (Samples{{CountingBytes('a', 3), 600}}));
  Handle own;
  FourCC type;
  // The opened movie has to name the place that it came from as its default.
  ASSERT_EQ(HostMovieGetDefaultDataRef(opened, &own, &type), kSuccess);
  EXPECT_TRUE(type == 'hndl' && std::ranges::equal(HandleBytes(own), HandleBytes(reference.Get())));
}

TEST_F(MovieFiles, AMovieIsStoredOnlyWhereItsSamplesLieAndWillBeFound) {
  SaveMovie(PicturesAndSound().get(), file_);
  const OwnedInstance writer(OpenToWrite(AliasOf(file_).Get(), 'alis'));
  const OwnedMovie movie = OpenMovieFile(file_);
  // Only the edits change, so the samples stay in the file and the movie can be stored over its
  // old self.
  HostMovieDeleteSegment(movie.get(), 0, 600);
  ASSERT_EQ(HostMovieStoreViaHandler(movie.get(), writer.Get()), kSuccess);
  EXPECT_EQ(file_walk::Walk(file_).duration, 600u);

  const std::vector<u8> before = BytesOfFile(file_);
  // The new track's samples do not lie in the file, so storing must refuse before it changes a
  // byte. Saving to another file takes the samples along and still works.
  AddPictureTrack(movie.get());
  EXPECT_EQ(HostMovieStoreViaHandler(movie.get(), writer.Get()), kSamplesElsewhere);
  EXPECT_EQ(BytesOfFile(file_), before);
  ExpectSameMovie(movie.get(), SaveMovie(movie.get(), second_).get());

  // As an atom these bytes would claim a size of 0x01020304, far more than the 30 there are. Even
  // a movie without samples must not be stored behind them.
  WriteFile(file_, CountingBytes(1, 30));
  EXPECT_EQ(HostMovieStoreViaHandler(NewTestMovie().get(), writer.Get()), kDamagedMovie);
}

TEST_F(MovieFiles, FlatteningThatFailsLeavesNoFileAndSparesItsSource) {
  const OwnedMovie movie = SaveMovie(PicturesAndSound().get(), file_);
  const std::vector<u8> whole = BytesOfFile(file_);
  const OwnedHandle alias = AliasOf(second_);
  const auto flatten = [&] {
    // The file of the run before has to go, or a failed run would seem to have left one.
    fs::remove(second_);
    const Status status = Flatten(movie.get(), alias.Get());
    // A run that succeeds must give the very bytes of the source, which was itself saved this way.
    // A run that fails must leave nothing.
    EXPECT_TRUE(status == kSuccess ? BytesOfFile(second_) == whole : !exists(second_)) << status;
    return status;
  };
  FailEachWrite(flatten);
  FailEachAllocation(flatten);

  std::vector<std::pair<int, Fixed>> told;
  // It answers every message with kCancelled, but only the answer to an update stops the work. The
  // closing message still comes.
  const auto cancel = [](Movie, i16 message, i16, Fixed done, void* list) {
    static_cast<decltype(told)*>(list)->emplace_back(message, done);
    return kCancelled;
  };
  HostMovieSetProgressCallback(movie.get(), cancel, &told);
  EXPECT_EQ(flatten(), kCancelled);
  // The samples fit into one buffer, so there is a single update, and it already tells that all is
  // done.
  EXPECT_EQ(told, (decltype(told){{0, 0}, {1, 0x10000}, {2, 0x10000}}));

  // The detour through "." names the source itself, so the file has to be recognised whatever the
  // spelling of its path.
  EXPECT_EQ(Flatten(movie.get(), AliasOf(folder_ / "." / "a.mov").Get()), kFileInUse);
  EXPECT_EQ(BytesOfFile(file_), whole);
}

TEST_F(MovieFiles, CopyingSurvivesEveryLackOfMemory) {
  const OwnedMovie movie = VariedTestMovie();
  const OwnedHandle stored(HostHandleNewA(0));
  FailEachAllocation([&] {
    Movie copy = nullptr;
    Status status = HostMovieIntoHandle(movie.get(), stored.Get());
    if (status == kSuccess) status = HostMovieFromHandle(&copy, stored.Get(), 0, nullptr);
    // The error that the host remembers has to agree with the status that the call returned, for
    // each allocation that fails.
    EXPECT_EQ(HostMovieError(), status);
    HostMovieDispose(copy);
    return status;
  });
}

TEST_F(MovieFiles, SamplesThatAreCutOffOrNamedElsewhereAreMissing) {
  SaveMovie(PicturesAndSound().get(), file_);
  const std::vector<u8> whole = BytesOfFile(file_);
  // One file lacks its last byte, which belongs to the last sound packet, so frame 12799 of track
  // 2 cannot be read. In the other, clearing the flags of 'url ' takes away the mark that the
  // samples lie in this same file.
  std::vector<u8> cut(whole.begin(), whole.end() - 1), elsewhere = whole;
  StoreBig(&elsewhere[ContentsOf(whole, "url ")], 0);
  for (const auto& [bytes, index, time] : {std::tuple(cut, 2, 12799), {elsewhere, 1, 0}}) {
    WriteFile(file_, bytes);
    // Opening and copying succeed all the same; only reading the samples or flattening them fails.
    const OwnedMovie movie = CopyOfMovie(OpenMovieFile(file_).get());
    EXPECT_EQ(
        HostMediaGetSample(HostTrackMedia(HostMovieGetTrackAt(movie.get(), index)), nullptr, 0,
                           nullptr, time, nullptr, nullptr, nullptr, nullptr, 1, nullptr, nullptr),
        kReadFailed);
    EXPECT_EQ(Flatten(movie.get(), AliasOf(second_).Get()), kReadFailed);
  }
}

TEST_F(MovieFiles, SamplesOfUncompressedSoundAreNoSmallerThanTheirFrames) {
  const OwnedMovie movie = NewTestMovie();
  const Track track = AddSoundTrack(movie.get(), TestTone(1000));
  SaveMovie(movie.get(), file_);
  std::vector<u8> bytes = BytesOfFile(file_);
  // The number at 4 is the size that all samples share. A size of 1 is less than a frame of this
  // sound, so the reader has to go by the description instead.
  StoreBig(&bytes[ContentsOf(bytes, "stsz") + 4], 1);
  WriteFile(file_, bytes);
  const OwnedMovie read = OpenMovieFile(file_);
  EXPECT_EQ(SamplesOf(HostMovieGetTrackAt(read.get(), 1), 1000), SamplesOf(track, 1000));
}

// Programs of old wrote a sample of one byte for each frame, whatever the coding.
TEST_F(MovieFiles, CompressedSoundThatIsCountedInFramesKeepsItsPackets) {
  const struct {
    FourCC format;
    i16 channels;
    u32 frames, packetFrames, packetBytes;
  } cases[] = {{'ima4', 2, 100, 64, 68}, {'ima4', 1, 6400, 64, 34},
               {'KOV3', 2, 13, 6, 4},    {'KOV6', 1, 12, 6, 1},
               {'ulaw', 2, 7, 1, 2},     {0x6D730002, 1, 1001, 500, 256}};
  for (const auto& c : cases) {
    SCOPED_TRACE(CodeText(c.format));
    Samples packets;
    std::vector<u8> sound;
    // The last packet keeps its full bytes but may count fewer frames: 100 frames in packets of 64
    // give one of 64 and one of 36.
    for (u32 frame = 0; frame < c.frames; frame += c.packetFrames) {
      packets.push_back({CountingBytes(static_cast<u8>(frame), c.packetBytes), 1,
                         std::min(c.packetFrames, c.frames - frame)});
      sound.insert(sound.end(), packets.back().bytes.begin(), packets.back().bytes.end());
    }
    const OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'soun', 8000, TestSoundDescription(c.format, c.channels, 16, 8000),
               {{sound, 1, c.frames}});
    SaveMovie(movie.get(), file_);
    std::vector<u8> bytes = BytesOfFile(file_);
    // Makes the tables say what such programs wrote: as many samples as frames, each of duration 1
    // and size 1, all in one chunk. The sound bytes stay as they are.
    for (const auto& [atom, at, value] : {std::tuple("stts", 8, c.frames),
                                          {"stts", 12, 1},
                                          {"stsc", 12, c.frames},
                                          {"stsz", 4, 1},
                                          {"stsz", 8, c.frames}})
      StoreBig(&bytes[ContentsOf(bytes, atom) + at], value);
    WriteFile(file_, bytes);
    // For 100 frames of 'ima4' in stereo the reader must find two packets of 68 bytes again, not
    // 100 samples of one byte.
    const OwnedMovie read = OpenMovieFile(file_);
    EXPECT_EQ(SamplesOf(HostMovieGetTrackAt(read.get(), 1), static_cast<i32>(c.packetFrames)),
              packets);
  }
}

TEST_F(MovieFiles, WhatCannotBeReadRightIsRefused) {
  EXPECT_EQ(OpenStatus(file_), kFileNotFound);
  SaveMovie(VariedTestMovie().get(), file_);
  const std::vector<u8> whole = BytesOfFile(file_);
  struct Case {
    const char* atom;
    int at;
    u32 value;
    Status status;
  };
  // Each case changes one number in a fresh copy of a good file. An atom 'moov' that is renamed or
  // reaches beyond the file counts as no movie, while a child that reaches beyond its parent
  // counts as damage. The count of 0x40000000 would need 2^32 bytes at four an entry, so a product
  // in 32 bits would wrap to 0.
  for (const auto& [atom, at, value, status] : {
           Case{"moov", -4, 'free', kNoMovieInFile}, Case{"moov", -8, 0x7FFFFFFF, kNoMovieInFile},
           Case{"udta", -4, 'mvex', kUnsupportedType}, Case{"udta", -8, 0x1000, kDamagedMovie},
           Case{"mvhd", 12, 0, kDamagedMovie},          // time scale
           Case{"tkhd", 12, 3, kDamagedMovie},          // the next track's id
           Case{"elst", 8, 0xFFFFFFFF, kDamagedMovie},  // duration
           Case{"stts", 8, 1, kDamagedMovie},           // samples without a duration
           Case{"stsc", 16, 9, kDamagedMovie},          // description
           Case{"stsz", 8, 0xFFFFFFFF, kDamagedMovie},  // count
           Case{"stco", 4, 0x40000000, kDamagedMovie},  // count
       }) {
    std::vector<u8> bytes = whole;
    StoreBig(&bytes[ContentsOf(whole, atom) + at], value);
    WriteFile(file_, bytes);
    EXPECT_EQ(OpenStatus(file_), status) << atom << " " << at;
  }
}

TEST_F(MovieFiles, AFewBytesNameThousandsOfMillionsOfSamples) {
  const OwnedMovie movie = NewTestMovie();
  AddTrackOf(movie.get(), 'soun', 48000, TestSoundDescription('raw ', 1, 8, 48000),
             {{{1, 2}, 1, 2}});
  SaveMovie(movie.get(), file_);
  std::vector<u8> bytes = BytesOfFile(file_);
  // The duration table, the chunk table and the size table have to agree on the count. It fits 32
  // bits only without a sign.
  for (const auto& [atom, at] : {std::pair("stts", 8), {"stsc", 12}, {"stsz", 8}})
    StoreBig(&bytes[ContentsOf(bytes, atom) + at], 4000000000u);
  // Renaming the atom hides the edits, so that the movie's length has to come from the media.
  StoreBig(&bytes[ContentsOf(bytes, "edts") - 4], 'free');
  WriteFile(file_, bytes);
  // Neither opening nor copying may need memory for each sample.
  const OwnedMovie huge = CopyOfMovie(OpenMovieFile(file_).get());
  EXPECT_EQ(HostMediaGetDuration64(HostTrackMedia(HostMovieGetTrackAt(huge.get(), 1))), 4000000000);
  // 4000000000 frames at 48000 a second, in movie units of 600 a second, give 50000000.
  EXPECT_EQ(HostMovieGetDuration(huge.get()), 50000000) << "without edits all of the media counts";
}

}  // namespace
