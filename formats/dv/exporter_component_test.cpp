/*
 * Drives the exporter through its component calls and checks the bytes of the file it writes.
 * Pictures and sound come from scripted sources, from small clients written in a test, or from
 * movies built track by track. The result is read back by the project's own decoder, by a second
 * decoder, or through the importer as pixels. The fixture holds one open exporter, which tests
 * reopen when they need fresh settings and sources. Frames are told apart by a byte that a test
 * plants in the compressed data, which survives only where frames are copied.
 */
#include <set>

#include "codecs/dv/audio_decoder.h"
#include "codecs/shell/dv_properties.h"
#include "formats/dv/frame_reading.h"
#include "formats/dv/stream_testing.h"
#include "formats/import_testing.h"
#include "host/atom_containers.h"
#include "host/images.h"
#include "host/owned_keelwork.h"
#include "runtime/dispatch.h"
#include "settings/atom_group.h"
#include "support/exported.h"

EXPORTED ComponentResult DVC_CComponentDispatch(ComponentParamBlock* block, void* storage);

namespace dv {
namespace {

using Bytes = std::vector<u8>;

// Frames that are copied, so that tests of the sound need no compressor.
ScriptedSource Frames(const StreamKind& kind, std::size_t count) {
  const auto height = static_cast<i16>(PictureHeight(kind.system));
  ScriptedSource source{
      'vide', kind.TimeScale(), {TestImageDescription(kind.CodecType(), 720, height, 24)}};
  // A sample of 100 units lasts one frame, so count samples make a file of count frames.
  source.samples.assign(count, {StreamOf(kind, {}, {0}), 100});
  return source;
}

// By our decoder; frames without packs add nothing.
std::vector<i16> SoundIn(std::span<const u8> stream, std::size_t frameSize) {
  std::vector<i16> sound;
  std::array<i16, 2 * kMostAudioSamples> stereo;
  // Frames hold differing numbers of samples (1600 or 1602 at 525 lines and 48000 hertz), so only
  // the part of the buffer that was filled is added. The stream has to be a whole number of
  // frames, because each step cuts off frameSize bytes.
  for (; !stream.empty(); stream = stream.subspan(frameSize))
    if (ReadSoundOfFrame(stream.first(frameSize)))
      sound.insert(sound.end(), stereo.begin(),
                   stereo.begin() + 2 * DecodeAudio(stream, 0, stereo)->samples);
  return sound;
}

template <class Value>
void Describe(Bytes& description, FourCC id, const Value& value) {
  // Setting a property can change the size of the description, so it is done on a handle and the
  // bytes are copied back whole.
  const OwnedHandle handle = NewHandle(description);
  HostImageDescSetProperty(handle.Get(), 'idsc', id, sizeof value, &value);
  const std::span<const u8> described = HandleBytes(handle.Get());
  description.assign(described.begin(), described.end());
}

// A picture of 24 bits, four times as wide and as high.
Bytes FourTimes(const Bytes& picture, std::size_t width) {
  // A large row has 12 * width bytes, and four of them repeat one source row. With a width of 180,
  // byte 8665 lies in source row 8665 / 8640 = 1, column 25 / 12 = 2 and colour 8665 % 3 = 1, so
  // it is taken from byte 3 * (180 + 2) + 1 = 547.
  Bytes large(16 * picture.size());
  for (std::size_t i = 0; i < large.size(); ++i)
    large[i] = picture[3 * (i / (48 * width) * width + i % (12 * width) / 12) + i % 3];
  return large;
}

class DvExporter : public ExportTest {
 protected:
  DvExporter() : ExportTest('dvc!') {}
  // The preference and the global setting live outside the exporter, so without this they would
  // reach into the next test.
  void TearDown() override {
    StandInSetPreference("SpitDVUseSoundManager", 0);
    PutOlderExportersInPlace(false);
    ExportTest::TearDown();
  }

  static void PutOlderExportersInPlace(bool older) {
    const u32 setting = older ? 2 : 0;
    StandInSetGlobalSetting('lges', 'snda', sizeof setting, &setting);
  }
  // Open reads the preference once, so it has to be set before the instance is opened. The new
  // instance also starts without the sources and settings given to the former one.
  void Reopen(bool olderSound) {
    StandInSetPreference("SpitDVUseSoundManager", olderSound);
    ASSERT_EQ(HostComponentOpenDefaultOut('spit', 'dvc!', exporter_.Out()), kSuccess);
  }
  template <class Value>
  ComponentResult Put(FourCC propertyClass, FourCC id, Value value) {
    return CallComponentSetProperty(Exporter(), propertyClass, id, sizeof value, &value);
  }
  template <class Value>
  Value Get(FourCC propertyClass, FourCC id) {
    Value value{};
    EXPECT_EQ(
        CallComponentGetProperty(Exporter(), propertyClass, id, sizeof value, &value, nullptr),
        kSuccess);
    return value;
  }
  // Results are joined by | throughout these tests: kSuccess is 0, so one failure is enough to
  // make the whole differ from it.
  void Choose(const StreamKind& kind, f64 hertz) {
    ASSERT_EQ(Put('vide', 'frmt', kind.Is525() ? 'ntsc' : 'pal ') | Put('soun', 'srat', hertz),
              kSuccess);
  }
  OwnedMovie Imported(const std::filesystem::path& file) {
    OwnedMovie movie = NewTestMovie();
    const OwnedInstance importer(HostComponentOpenDefault('eat ', 'dvc!'));
    EXPECT_EQ(CallMovieImporterFromDataRef(importer.Get(), AliasOf(file).Get(), 'alis', movie.get(),
                                           nullptr, nullptr, 0, nullptr, 0, nullptr),
              kSuccess);
    return movie;
  }
};

TEST_F(DvExporter, AnotherDecoderHearsTheSound) {
  LibdvDecoder decoder;
  // The pairs are what that many frames hold. At 525 lines a frame lasts 1001/30000 second, so 5
  // frames at 48000 hertz hold 8008 pairs, and 15 frames at 44100 hertz hold 22072.05, cut to
  // 22072. At 625 lines, 25 frames a second give 1920, 1764 or 1280 pairs for each frame.
  for (const auto& [kind, hertz, frames, pairs] : {std::tuple(k525, 48000, 5, 8008),
                                                   {k525, 44100, 15, 22072},
                                                   {k525, 32000, 15, 16016},
                                                   {k625, 48000, 2, 3840},
                                                   {k625, 44100, 1, 1764},
                                                   {k625, 32000, 2, 2560}}) {
    SCOPED_TRACE(std::to_string(pairs) + " pairs");
    const std::vector<i16> sound = Noise(pairs + 500);  // less than half a frame's more
    ScriptedSource pictures = Frames(kind, frames), heard = ScriptedSource::Sound(sound, 2, hertz);
    Choose(kind, hertz);
    ASSERT_EQ(pictures.AddTo(Exporter()) | heard.AddTo(Exporter()) | ExportSources(), kSuccess);
    const Bytes file = FileBytes();
    ASSERT_EQ(file.size(), frames * kind.FrameSize());

    std::size_t at = 0;
    for (int n = 0; n < frames; ++n) {
      const auto frame = std::span(file).subspan(n * kind.FrameSize(), kind.FrameSize());
      const auto channels = decoder.DecodeAudio(frame);
      // The index runs on from frame to frame, so a sample lost or doubled at a seam shifts all
      // that follow and is noticed. At 48000 and 44100 hertz the values have to be exact. At 32000
      // the allowance grows with loudness: a sample of 2550 may be off by 2 + 10 = 12.
      for (u32 i = 0, count = 2 * ReadSoundOfFrame(frame)->samples; i < count; ++i, ++at)
        ASSERT_NEAR(channels[i % 2][i / 2], sound[at],
                    hertz == 32000 ? 2 + std::abs(sound[at]) / 255 : 0)
            << at;
    }
    EXPECT_EQ(at, 2u * pairs);
  }
}

TEST_F(DvExporter, NoSoundIsLostAtAChangeOfFormatOrAtItsEnd) {
  // Noise gives two values for each unit of its argument: here 2000 stereo pairs, and 2000 single
  // samples for the part in mono.
  const std::vector<i16> stereo = Noise(2000), mono = Noise(1000);
  std::vector<i16> expected = stereo;
  for (const i16 sample : mono) expected.insert(expected.end(), 2, sample);
  // The 4000 pairs end within the third frame, whose remaining 804 pairs are silence. Five frames
  // are written but sound is expected from three, so the last two must carry none.
  expected.resize(2 * (1600 + 1602 + 1602));

  OnePlace place;
  for (const auto& [older, shares] :
       {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
    Reopen(older);
    Choose(k525, 48000);
    ScriptedSource pictures = Frames(k525, 5), heard = ScriptedSource::Sound(stereo, 2, 48000);
    pictures.place = heard.place = shares ? &place : nullptr;
    heard.descriptions.push_back(TestSoundDescription('twos', 1, 16, 48000));
    heard.samples.push_back({BigEndianBytes(mono), 1, 2000, 1});
    ASSERT_EQ(heard.AddTo(Exporter()) | pictures.AddTo(Exporter()), kSuccess);
    // The second export uses the same sources again, and has to start from their beginning and
    // give the same sound.
    for (int write = 0; write < 2; ++write) {
      ASSERT_EQ(ExportSources(), kSuccess);
      EXPECT_EQ(FileBytes().size(), 5 * 120000u);
      EXPECT_TRUE(SoundIn(FileBytes(), 120000) == expected)
          << older << shares << ", write " << write;
    }
    // The sample in the second format now fails to be read. That error has to come back as the
    // result, not pass for the end of the sound.
    heard.samples[1].status = kReadFailed;
    EXPECT_EQ(ExportSources(), kReadFailed);
  }
}

TEST_F(DvExporter, AStreamComesThroughImportAndExportAsItWas) {
  for (const StreamKind& kind : {k525, k625}) {
    Choose(kind, 48000);
    // Sound of 20000 pairs outlasts the ten pictures, whose frames hold 16016 or 19200 pairs.
    ScriptedSource pictures = Frames(kind, 10),
                   heard = ScriptedSource::Sound(Noise(20000), 2, 48000);
    // Each frame is marked in another block, so frames that change places or are compressed anew
    // do not go unnoticed.
    for (int n = 0; n < 10; ++n) pictures.samples[n].bytes[VideoBlock(n) + 9] = 99;
    ASSERT_EQ(pictures.AddTo(Exporter()) | heard.AddTo(Exporter()) | ExportSources(), kSuccess);
    const Bytes first = FileBytes();
    EXPECT_EQ(first[9 * kind.FrameSize() + VideoBlock(9) + 9], 99);

    // The movie goes on reading from the file it was imported from, while the exports below write
    // to file_. Without the new name they would write over their own source.
    std::filesystem::rename(file_, folder_ / "tape");
    const OwnedMovie movie = Imported(folder_ / "tape");
    for (int again = 0; again < 2; ++again) {
      ASSERT_EQ(Export(movie.get()), kSuccess);
      EXPECT_TRUE(FileBytes() == first);
    }
  }
}

TEST_F(DvExporter, EachPictureOfAFilmInMillisecondsIsThere) {
  ScriptedSource pictures = Frames(k525, 60);
  pictures.timeScale = 1000;
  for (u8 n = 0; n < 60; ++n) {
    pictures.samples[n].bytes[VideoBlock(0) + 9] = n;
    // A frame lasts 33.37 milliseconds, which no whole duration can express. Rounding the ends
    // rather than the lengths keeps the error from adding up: the ends 0, 33, 67 and 100 give
    // durations of 33, 34 and 33.
    pictures.samples[n].duration =
        std::lround((n + 1) * 100'000 / 2997.0) - std::lround(n * 100'000 / 2997.0);
  }
  ASSERT_EQ(pictures.AddTo(Exporter()) | ExportSources(), kSuccess);
  const Bytes file = FileBytes();
  ASSERT_EQ(file.size(), 60 * 120000u);
  for (std::size_t n = 0; n < 60; ++n) EXPECT_EQ(file[n * 120000 + VideoBlock(0) + 9], n);
}

TEST_F(DvExporter, EachPictureOfASlowerFilmIsThere) {
  constexpr std::size_t kPictures = 100;
  // Of 600 units a second, 24 make 25 pictures a second to be spread over 29.97 frames, and 40
  // make 15 pictures spread over 25 frames. Some frames repeat a picture, but no picture may be
  // skipped.
  for (const auto& [kind, duration] : {std::pair(k525, 24), {k625, 40}}) {
    ScriptedSource pictures = Frames(kind, kPictures);
    pictures.timeScale = 600;
    for (u8 n = 0; n < kPictures; ++n) {
      pictures.samples[n].bytes[VideoBlock(0) + 9] = n;
      pictures.samples[n].duration = duration;
    }
    Choose(kind, 32000);
    ASSERT_EQ(pictures.AddTo(Exporter()) | ExportSources(), kSuccess);
    const Bytes file = FileBytes();
    // Repeats fall together in the set, so its size drops only when a picture is missing.
    std::set<u8> shown;
    for (std::size_t at = 0; at < file.size(); at += kind.FrameSize())
      shown.insert(file[at + VideoBlock(0) + 9]);
    EXPECT_EQ(shown.size(), kPictures) << duration;
  }
}

TEST_F(DvExporter, TheLastSlideOfAClientEndsWhenItHandsOverNoMore) {
  TimedPictures slides{{0, 0.5, 1.1}, 500};
  ASSERT_EQ(slides.AddTo(Exporter()) | ExportSources(), kSuccess);
  // These 33 frames last 1.101 seconds, so the file ends about where the third slide begins.
  EXPECT_EQ(FileBytes().size(), 33 * 120000u);
}

TEST_F(DvExporter, ASlideBehindAFadeIsAsLongAsItsClientTells) {
  TimedPictures film{.begins = {}, .tells = TimedPictures::kDuration};
  // Thirty-one pictures follow each other at a thirtieth of a second, and the next begins only at
  // 4 seconds. The one that begins at 1 second therefore has to stand for three seconds.
  for (i32 picture = 0; picture <= 30; ++picture) film.begins.push_back(picture / 30.0);
  film.begins.push_back(4);
  Choose(k625, 32000);
  ASSERT_EQ(film.AddTo(Exporter()) | ExportSources(), kSuccess);
  // Four seconds at 25 frames a second.
  EXPECT_EQ(FileBytes().size(), 100 * 144000u);
}

TEST_F(DvExporter, AClientMayHandOverTheNextPictureAtEachRequest) {
  struct Slides {
    OwnedHandle description = NewHandle(TestImageDescription('raw ', 16, 12, 24));
    Bytes picture = Bytes(3 * 16 * 12);
    int left;
    u32 duration;
    bool areEqual;
  } slides;
  // Each question about the source gets an error, so the exporter learns its length only from the
  // samples as they come.
  const DataPropertyProc knowsNothing = [](void*, i32, FourCC, void*) { return kBadParameter; };
  // The client ignores which time is asked for: it hands over its next picture and claims that it
  // begins just then. All pictures share one buffer that the next request writes over, so their
  // bytes hold only until then.
  const DataFetchProc fetch = [](void* refCon, ExportDataRequest* request) {
    Slides& slides = *static_cast<Slides*>(refCon);
    if (slides.left == 0) return kEndOfData;
    // The count of pictures left makes neighbours differ. With areEqual they are identical, and
    // must still count as separate samples, each with its own duration.
    slides.picture[0] = slides.areEqual ? 0 : static_cast<u8>(slides.left);
    --slides.left;
    request->descriptionType = 'vide';
    request->description = slides.description.Get();
    request->data = slides.picture.data();
    request->dataSize = static_cast<u32>(slides.picture.size());
    request->sampleDuration = slides.duration;
    request->actualTime = request->requestedTime;
    return kSuccess;
  };
  i32 trackId = 0;
  ASSERT_EQ(CallMovieExporterAddDataSource(Exporter(), 'vide', 600, &trackId, knowsNothing, fetch,
                                           &slides),
            kSuccess);
  // Each case lasts 6 seconds: 3 * 1200 / 600 or 72 * 50 / 600, which is about 180 frames. The
  // long slides have to come out exactly, while the short ones may be off by up to 36 frames.
  const struct {
    int count;
    u32 duration;
    bool areEqual;
    int off;  // frames at most
  } cases[] = {{3, 1200, false, 0}, {3, 1200, true, 0}, {72, 50, true, 36}};
  // The source is added once, so each case only refills the struct behind refCon.
  for (const auto& c : cases) {
    slides.left = c.count;
    slides.duration = c.duration;
    slides.areEqual = c.areEqual;
    ASSERT_EQ(ExportSources(), kSuccess);
    EXPECT_NEAR(FileBytes().size() / 120000, 180, c.off) << c.count;
  }
}

TEST_F(DvExporter, TheLastPictureStaysUntilTheSoundHasEnded) {
  // A frame holds 1920 pairs, so 48000 fill 25 frames. A rest of 900 pairs is less than half a
  // frame and adds none, while 1000 is more than half and adds a frame.
  for (const auto& [pairs, frames] :
       {std::pair(48000, 25), {48000 + 900, 25}, {48000 + 1000, 26}}) {
    const std::vector<i16> sound = Noise(pairs);
    ScriptedSource pictures = Frames(k625, 10), heard = ScriptedSource::Sound(sound, 2, 48000);
    // Only the last of the ten pictures bears the mark, so finding it in the last frame shows that
    // this picture was held.
    pictures.samples[9].bytes[VideoBlock(0) + 9] = 99;
    Choose(k625, 48000);
    ASSERT_EQ(Put('dvc!', 'lock', Bool8{1}) | pictures.AddTo(Exporter()) | heard.AddTo(Exporter()) |
                  ExportSources(),
              kSuccess);
    const Bytes file = FileBytes();
    ASSERT_EQ(file.size(), frames * 144000u);
    EXPECT_EQ(file[(frames - 1) * 144000 + VideoBlock(0) + 9], 99);
    const std::vector<i16> written = SoundIn(file, 144000);
    EXPECT_TRUE(std::equal(sound.begin(), sound.begin() + 96000, written.begin()));
  }
}

TEST_F(DvExporter, SoundBehindThePicturesIsRefusedNotLost) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 5});
  AddSoundTrack(movie.get(), TestTone(44100));
  // The range from 300 to 600 has sound but no picture. ExportMovie gets past the optional sound
  // and fails at the pictures, and no file may have been made by then.
  EXPECT_EQ(Export(movie.get(), nullptr, 300, 300), kNoTrack);
  EXPECT_EQ(FilesInFolder(), 0u);
}

TEST_F(DvExporter, AMovieIsHeardThroughEitherMovieExporter) {
  const std::vector<i16> sound = Noise(4000);
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  AddSoundTrack(movie.get(), sound, 2, 48000);
  for (const bool older : {false, true}) {
    PutOlderExportersInPlace(older);
    // Opened anew after the change of the global setting, so that no instance from before it takes
    // part.
    Reopen(false);
    Choose(k525, 48000);
    ASSERT_EQ(Export(movie.get()), kSuccess);
    const std::vector<i16> heard = SoundIn(FileBytes(), 120000);
    // The track has 4000 pairs, which are 8000 values. The last 100 values are not compared, so a
    // difference at the very end would pass.
    ASSERT_GE(heard.size(), 7900u);
    EXPECT_TRUE(std::equal(sound.begin(), sound.begin() + 7900, heard.begin())) << older;
  }
}

TEST_F(DvExporter, OtherPicturesAreCompressedOnBothRoadsAndRepeated) {
  const OwnedMovie movie = NewTestMovie();
  // Four times 180 by 144 is a full frame of 720 by 576. Each picture lasts 48 of 600 units, which
  // is two frames of 24, so two pictures make four frames.
  AddPictureTrack(movie.get(), {.width = 180, .height = 144, .count = 2, .duration = 48});
  Choose(k625, 32000);
  ASSERT_EQ(Put('dvc!', 'frmt', 'dvp ') | Put('dvco', '16x9', Bool8{1}), kSuccess);
  for (const Bool8 sequences : {0, 1}) {
    ASSERT_EQ(Set('vseq', sequences) | Export(movie.get()), kSuccess);
    const Bytes file = FileBytes();
    ASSERT_EQ(file.size(), 4 * 144000u);
    EXPECT_EQ(ReadStreamKind(file).CodecType(), FourCC{'dvpp'});
    EXPECT_TRUE(ReadStreamKind(file).picture.wide);
    EXPECT_FALSE(ReadSoundOfFrame(file));
    const OwnedMovie written = Imported(file_);
    // Frame 1 is the repeat of the first picture and frame 2 the start of the second, so a change
    // one frame too early or too late is caught.
    for (const i32 frame : {1, 2})
      EXPECT_LT(MeanDifference(PixelsShownAt(written.get(), 24 * frame),
                               FourTimes(::TestPicture(180, 144, frame / 2), 180)),
                4);
  }
  // A duration of 72 units is three frames, so the export stops halfway through the second
  // picture.
  ASSERT_EQ(Export(movie.get(), nullptr, 0, 72), kSuccess);
  EXPECT_EQ(FileBytes().size(), 3 * 144000u);
}

// Only sessions add bars.
TEST_F(DvExporter, AnExportChangesNothingForSourcesThatStay) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 1});
  AddSoundTrack(movie.get(), TestTone(100));
  // A square picture needs bars in a frame of 4:3, so the file shows which of the two roads it
  // came by.
  ScriptedSource square = ScriptedSource::Pictures({.width = 48, .height = 48, .count = 1});
  for (const Bool8 sequences : {0, 1}) {
    Reopen(false);
    SetAtom(0, 'scam', {'l', 'e', 't', 't'});
    ASSERT_EQ(Set('vseq', sequences) | square.AddTo(Exporter()) | ExportSources(), kSuccess);
    const Bytes file = FileBytes();
    // AddSource fixed the road of the square picture. Neither the reversed setting nor the export
    // of a movie may change what its file holds.
    ASSERT_EQ(Set('vseq', Bool8{!sequences}) | Export(movie.get()) | ExportSources(), kSuccess);
    EXPECT_TRUE(FileBytes() == file);
    // ExportMovie switches this on for its own work, and it has to be off again afterwards.
    EXPECT_FALSE(Get<Bool8>('spit', 'smss'));
  }
}

TEST_F(DvExporter, PicturesOfAnotherShapeAreFittedOnlyOnRequest) {
  // Without a scaling, frames are copied whatever their shape. With 'lett', a shape of 10:11 fits
  // the narrow frame of 525 lines and a horizontal of 0 means that no shape is told, so both are
  // copied. Only 40:33, the shape of wide pictures, has to be fitted and thus compressed anew.
  for (const auto& [scaling, horizontal, copied] : {std::tuple("\0\0\0\0", 40u, true),
                                                    {"lett", 10, true},
                                                    {"lett", 0, true},
                                                    {"lett", 40, false}}) {
    ScriptedSource pictures = Frames(k525, 1);
    const PixelAspect aspect{horizontal, horizontal == 10 ? 11u : 33u};
    if (horizontal != 0) Describe(pictures.descriptions[0], 'pasp', aspect);
    // The range is always four characters, because the text of zeros would count as empty if its
    // length were measured.
    SetAtom(0, 'scam', {scaling, scaling + 4});
    ASSERT_EQ(pictures.AddTo(Exporter()) | ExportSources(), kSuccess);
    EXPECT_EQ(FileBytes() == pictures.samples[0].bytes, copied) << horizontal;
  }
}

TEST_F(DvExporter, PicturesKeepTheShapeInWhichTheMovieShowsThem) {
  const auto expectRows = [&](std::initializer_list<std::pair<int, int>> levels) {
    const Bytes frame = PixelsShownAt(Imported(file_).get(), 0);
    for (const auto& [row, level] : levels)
      EXPECT_NEAR(frame.at(3 * (720 * row + 360)), level, 16) << row;
  };
  SetAtom(0, 'scam', {'l', 'e', 't', 't'});
  Bytes description = TestImageDescription('raw ', 16, 12, 24);
  const ScriptedSource::Sample white{Bytes(3 * 16 * 12, 255), 24};
  // The track shows the 16 by 12 pixels 32 wide, twice the width of a 4:3 picture. It therefore
  // fills half the height, about rows 120 to 360. A description that tells of square pixels must
  // not outweigh the shape given by the track.
  for (const bool tellsOfSquarePixels : {false, true}) {
    if (tellsOfSquarePixels) Describe(description, 'pasp', PixelAspect{1, 1});
    const OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'vide', 600, description, {{white.bytes, 24}}, 32);
    ASSERT_EQ(Export(movie.get()), kSuccess);
    expectRows({{60, 0}, {240, 255}, {420, 0}});
  }

  // Stored in whole blocks: what is shown is the clean aperture.
  Describe(description, 'clap', CleanAperture{{16, 1}, {10, 1}, {0, 1}, {0, 1}});
  ScriptedSource blocks{'vide', 600, {description}, {white}};
  // A shape of 16 by 10 across a 4:3 frame takes 480 * (4/3) / 1.6 = 400 rows, from 40 to 440. The
  // rows checked lie 20 to either side of each edge.
  blocks.Answer('swid', Fixed{16 << 16}).Answer('shgt', Fixed{10 << 16}).AddTo(Exporter());
  ASSERT_EQ(ExportSources(), kSuccess);
  expectRows({{20, 0}, {60, 255}, {420, 255}, {460, 0}});

  // A client may know the size of DV frames. Its pictures are square pixels all the same.
  ScriptedSource square{'vide', 600, {TestImageDescription('raw ', 64, 48, 24)}};
  square.samples = {{Bytes(3 * 64 * 48, 255), 24}};
  square.Answer('wdth', Fixed{720 << 16}).Answer('hegt', Fixed{480 << 16}).AddTo(Exporter());
  ASSERT_EQ(ExportSources(), kSuccess);
  // The 64 by 48 pixels are 4:3 and fill the frame. If 720 by 480 were taken for the shape of the
  // picture, it would get bars of about 27 rows, and rows 8 and 472 would be black.
  expectRows({{8, 255}, {240, 255}, {472, 255}});
}

// Whose even rows are black, and whose odd ones are white.
Bytes PictureOfTwoFields(i16 rows) {
  Bytes picture(3 * 720 * rows);
  for (std::size_t i = 0; i < picture.size(); ++i) picture[i] = i / (3 * 720) % 2 * 255;
  return picture;
}
// The same as 'rpza', in blocks of 4 x 4 pixels and two colours.
Bytes CompressedPictureOfTwoFields(i16 rows) {
  Bytes picture(4);
  // Rows are rounded up to whole blocks: 486 rows need (486 + 3) / 4 = 122 rows of 180 blocks. The
  // length goes into the head last, since it is known only when all blocks are in place.
  for (int block = 0; block < 720 / 4 * ((rows + 3) / 4); ++block)
    picture.insert(picture.end(), {0xC0, 0x7F, 0xFF, 0, 0, 0, 0xFF, 0, 0xFF});
  StoreBig(picture.data(), 0xE1000000 | static_cast<u32>(picture.size()));
  return picture;
}

TEST_F(DvExporter, FieldsAreNotMixedWhereATapeGetsAnotherHeight) {
  // The values are what the check at the end computes: the contrast between a lower row and the
  // one above it, divided by 128. A full contrast of 255 gives 1 or -1, and rows that were
  // blended, differing by less than 128, give 0.
  enum Lower { kBlack = -1, kMixed, kWhite };
  enum Way { kSessions, kCompressed, kSequences, kJoinedClips };
  constexpr u8 kLowerFirst = 14, kUpperFirst = 9;
  constexpr PixelAspect kUsual{10, 11}, kWide{40, 33}, kSquare{1, 1};
  const struct {
    const char* name;
    const StreamKind& kind;
    i16 rows;
    u8 order;
    PixelAspect aspect;
    const char* scaling;
    FourCC apertureMode;
    bool wide;
    Lower lowerRows;
  } cases[] = {
      {"another system", k625, 480, kLowerFirst, kUsual, "\0\0\0\0", 0, false, kMixed},
      {"bars above and below", k525, 480, kLowerFirst, kWide, "lett", 0, false, kMixed},
      {"cut above and below", k525, 480, kLowerFirst, kUsual, "trim", 0, true, kMixed},
      {"bars at the sides", k525, 480, kLowerFirst, kUsual, "lett", 0, true, kWhite},
      {"as it was", k525, 480, kLowerFirst, kUsual, "\0\0\0\0", 0, false, kWhite},
      {"told as square", k525, 480, kLowerFirst, kSquare, "trim", 0, false, kWhite},
      {"captured", k525, 486, kLowerFirst, kUsual, "lett", 0, false, kWhite},
      {"upper field first", k525, 486, kUpperFirst, kUsual, "lett", 0, false, kBlack},
      {"clean aperture", k525, 486, kLowerFirst, kUsual, "\0\0\0\0", 'clea', false, kWhite}};
  for (const auto& c : cases)
    for (const Way way : {kSessions, kCompressed, kSequences, kJoinedClips}) {
      // Cases with a scaling or an aperture mode run only through the first two ways.
      if (way > kCompressed && (c.scaling[0] != 0 || c.apertureMode != 0)) continue;
      SCOPED_TRACE(testing::Message() << c.name << ", " << way);
      // A fresh exporter for each case, so that no scaling or shape is left from the one before.
      Reopen(false);
      const FourCC codec = way == kCompressed ? 'rpza' : 'raw ';
      Bytes description = TestImageDescription(codec, 720, c.rows, 24);
      Describe(description, 'fiel', PictureFields{2, c.order});
      Describe(description, 'pasp', c.aspect);
      Describe(description, 'clap', CleanApertureOf(System::k525x60));
      const Bytes picture =
          way == kCompressed ? CompressedPictureOfTwoFields(c.rows) : PictureOfTwoFields(c.rows);
      const OwnedMovie movie = NewTestMovie();
      for (int track = 0; track < (way == kJoinedClips ? 2 : 1); ++track)
        AddTrackOf(movie.get(), 'vide', 600, description, {{picture, 24}},
                   c.aspect.horizontal == 1 ? 640 : 0);
      // Each description carries the same clean aperture. Only the case with the mode 'clea' asks
      // the movie to show its pictures by it.
      HostMovieObjectSetProperty(movie.get(), 'visu', 'apmd', sizeof c.apertureMode,
                                 &c.apertureMode);

      SetAtom(0, 'scam', {c.scaling, c.scaling + 4});
      Choose(c.kind, 48000);
      ASSERT_EQ(Set('vseq', Bool8{way == kSequences}) | Put('dvco', '16x9', Bool8{c.wide}) |
                    Export(movie.get()),
                kSuccess);
      const Bytes frame = PixelsShownAt(Imported(file_).get(), 0);
      // Rows in the middle of the frame are compared, which lie inside the picture even where it
      // has bars. With the upper field first, the black even rows have to land in the odd rows,
      // which gives -1.
      for (std::size_t upper = 200; upper < 280; upper += 2) {
        const int contrast =
            frame.at(3 * (720 * (upper + 1) + 360)) - frame.at(3 * (720 * upper + 360));
        ASSERT_EQ(contrast / 128, c.lowerRows) << upper;
      }
    }
}

TEST_F(DvExporter, FramesOfTwoChannelsAreCopiedThoughNoneCanBeMade) {
  EXPECT_EQ(Put('dvc!', 'frmt', 'dvp5'), kBadParameter);
  // The property refuses this format, so it is put in as a stored atom instead. Copied frames have
  // to pass all the same, because they need no compressor.
  SetAtom(0, 'dvcf', {'d', 'v', 'p', '5'});
  Choose(k525, 48000);
  // Two frames hold 1600 + 1602 pairs, so the sound fills them exactly and can be compared whole.
  const std::vector<i16> sound = Noise(3202);
  ScriptedSource pictures = Frames({kProfessional50, System::k525x60, {}}, 2);
  ScriptedSource heard = ScriptedSource::Sound(sound, 2, 48000);
  ASSERT_EQ(pictures.AddTo(Exporter()) | heard.AddTo(Exporter()) | ExportSources(), kSuccess);
  EXPECT_TRUE(SoundIn(FileBytes(), 240000) == sound);
}

TEST_F(DvExporter, WhatCannotBeWrittenIsRefused) {
  std::ofstream(file_) << "old";
  ScriptedSource pictures = Frames(k525, 3), heard = ScriptedSource::Sound(Noise(10));
  ASSERT_EQ(heard.AddTo(Exporter()), kSuccess);
  EXPECT_EQ(ExportSources(), kBadParameter) << "no pictures";
  // The property accepts 22050 hertz, and the refusal comes only with the export. The file from
  // before then keeps its 3 bytes, so the check has to precede the opening of the file.
  ASSERT_EQ(pictures.AddTo(Exporter()) | Put('soun', 'srat', 22050.0), kSuccess);
  EXPECT_EQ(ExportSources(), -1);
  EXPECT_EQ(FileBytes().size(), 3u);

  Choose(k525, 44100);
  // The second frame is one byte short. The first has been written by the time this is found, and
  // it stays in the file.
  pictures.samples[1].bytes.pop_back();
  EXPECT_EQ(ExportSources(), kDamagedData);
  EXPECT_EQ(FileBytes().size(), 120000u);
}

TEST_F(DvExporter, TellsItsProgressAndCanBeStopped) {
  ScriptedSource pictures = Frames(k525, 4);
  ProgressLog log;
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &log);
  ASSERT_EQ(pictures.TellDuration().AddTo(Exporter()) | ExportSources(), kSuccess);
  log.ExpectOneRun();
  // Progress is a fraction of 0x10000, so 0x8000 means that two of the four pictures are done.
  EXPECT_EQ(log.reports[3].done, 0x8000);
  // A refusal at the second update has to end the export with kCancelled, and the reports must
  // still form one complete run.
  log = {.reports = {}, .refusedUpdate = 2};
  EXPECT_EQ(ExportSources(), kCancelled);
  log.ExpectOneRun();
}

TEST_F(DvExporter, LackOfMemoryOrRoomIsTold) {
  ScriptedSource pictures = ScriptedSource::Pictures({.count = 1, .duration = 20});
  ScriptedSource heard = ScriptedSource::Sound(Noise(2000));
  ASSERT_EQ(pictures.AddTo(Exporter()) | heard.AddTo(Exporter()) | ExportSources(), kSuccess);
  Bytes whole = FileBytes();
  // With a failure forced at some point, an export may return an error. If it claims success,
  // though, its file has to equal the undisturbed one.
  const auto run = [&] {
    const auto status = static_cast<Status>(ExportSources());
    EXPECT_TRUE(status != kSuccess || FileBytes() == whole);
    return status;
  };
  FailEachAllocation(run);
  FailEachWrite(run);

  // The shape of the frame decides where the picture lies in it.
  SetAtom(0, 'scam', {'l', 'e', 't', 't'});
  ASSERT_EQ(ExportSources(), kSuccess);
  // The lambda refers to this variable, so the next runs are compared with the file that has been
  // fitted.
  whole = FileBytes();
  FailEachAllocation(run);
}

TEST_F(DvExporter, SettingsAreSetAsPropertiesAndStoredAsAtoms) {
  EXPECT_EQ(Get<FourCC>('vide', 'frmt'), FourCC{'ntsc'});
  EXPECT_EQ(Get<f64>('soun', 'srat'), 32000);
  // As the atom 'ssrt' below shows, the rate is stored with 16 bits before the point, so 65536 is
  // the first that does not fit. Not-a-number compares false with both bounds and has to be
  // refused too.
  for (const f64 hertz : {-1.0, 65536.0, std::nan("")})
    EXPECT_EQ(Put('soun', 'srat', hertz), kBadParameter);
  EXPECT_EQ(Put('vide', 'frmt', 'seca'), kBadParameter);
  EXPECT_EQ(Put('dvc!', 'lock', u32{1}), kBadValueSize);
  EXPECT_EQ(Put('dvco', 'lock', Bool8{1}), kPropertyUnknown);
  EXPECT_EQ(Set('smec', Bool8{0}), kPropertyNotSettable);
  SwitchOn('vcom');
  EXPECT_EQ(Get<Bool8>('spit', 'vcom') + Get<Bool8>('spit', 'smec'), 2);

  Choose(k625, 48000);
  ASSERT_EQ(Put('dvc!', 'frmt', 'dvp ') | Put('dvco', 'prog', Bool8{1}), kSuccess);
  // Settings that hold only one atom may change only that one: the format and the scan chosen just
  // before have to turn up again in the list below.
  OwnedHandle lockAlone;
  HostAtomContainerCreate(lockAlone.Out());
  HostAtomAddChild(lockAlone.Get(), 0, 'lock', 1, 0, 1, "\1");
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), lockAlone.Get()), kSuccess);

  const OwnedHandle atoms = SettingsAtoms();
  Atom atom = 0;
  // The walk goes by position and the lookup by type, so the list fixes the order of the atoms as
  // well as their bytes. The rate 0xBB80 is 48000, followed by 16 bits of fraction.
  for (const auto& [type, bytes] : {std::pair('dvcv', Bytes{0}),
                                    {'lock', {1}},
                                    {'dvcf', {'d', 'v', 'p', ' '}},
                                    {'ssrt', {0xBB, 0x80, 0, 0}},
                                    {'prog', {1}},
                                    {'16x9', {0}},
                                    {'scam', Bytes(4)}}) {
    HostAtomNextChild(atoms.Get(), 0, atom, &atom);
    EXPECT_EQ(atom, HostAtomChildWithId(atoms.Get(), 0, type, 1));
    EXPECT_EQ(AtomBytes(atoms.Get(), atom), bytes);
  }
  // A rate of one byte instead of four makes the whole container unacceptable.
  HostAtomAddChild(lockAlone.Get(), 0, 'ssrt', 1, 0, 1, "\1");
  EXPECT_NE(CallMovieExporterSetSettings(Exporter(), lockAlone.Get()), kSuccess);
}

TEST_F(DvExporter, AnswersForAMovieAndForItself) {
  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), Noise(100));
  Bool8 valid = 1;
  // The result and the flag are joined: 0 means success with the answer no, and 1 below means
  // success with the answer yes.
  EXPECT_EQ(CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid) | valid, 0);
  AddPictureTrack(movie.get());
  EXPECT_EQ(CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid) | valid, 1);

  i32 width = 0;
  // These sizes belong to a movie, so they cannot be told until one is set through 'pfsm'.
  EXPECT_EQ(CallComponentGetProperty(Exporter(), 'spit', 'derw', 4, &width, nullptr),
            kPropertyNotReady);
  ASSERT_EQ(Set('pfsm', movie.get()), kSuccess);
  Choose(k625, 32000);
  EXPECT_EQ(Get<i32>('spit', 'derw'), 720);
  EXPECT_EQ(Get<i32>('spit', 'derh'), 576);
  // The width for display follows from 576 rows: 576 * 4 / 3 = 768, and 576 * 16 / 9 = 1024 for
  // the wide shape.
  EXPECT_EQ(Get<i32>('spit', 'dedw'), 768);
  ASSERT_EQ(Put('dvco', '16x9', Bool8{1}), kSuccess);
  EXPECT_EQ(Get<i32>('spit', 'dedw'), 1024);

  const OwnedKW<KWArray> all(Get<KWArray>('intf', 'iall')), again(Get<KWArray>('intf', 'iprp'));
  // A new property changes this count, so it has to be kept in step.
  EXPECT_EQ(KWArrayCount(all.get()), 21);
  EXPECT_EQ(all, again);
}

#ifndef _WIN32
TEST_F(DvExporter, TakesNoMovieWithoutACompressor) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  // The exit code carries the verdict out of the child process. Leaving by _Exit also skips the
  // destructors and TearDown there.
  const auto validateWithoutIt = [&] {
    const ComponentSpec compressor{'imco', 'dvc ', 0, 0, 0};
    StandInUnregisterComponent(HostComponentNextMatch(0, &compressor));
    Bool8 valid = 1;
    const ComponentResult result =
        CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid);
    std::_Exit(result == kSuccess && !valid ? 0 : 1);
  };
  // In a process of its own, since other tests need it.
  EXPECT_EXIT(validateWithoutIt(), testing::ExitedWithCode(0), "");
}

TEST_F(DvExporter, AnotherMakersCompressorMayComeFirst) {
  const auto exportBehindIt = [&] {
    using KnowsNothing = SelectorTable<Accepted<-1>, Accepted<-2>, CanDo, Version<1>>;
    const ComponentSpec other{'imco', 'dvc ', 'mine', 0, 0}, own{'imco', 'dvc ', 'brnl', 0, 0};
    // Taking the own compressor out and registering it again behind the other puts it second in
    // the search. The first one found can be opened and closed but cannot compress, so the export
    // has to go on to the next.
    StandInUnregisterComponent(HostComponentNextMatch(0, &own));
    HostComponentRegister(&other, Dispatch<KnowsNothing>, 1, nullptr, nullptr, nullptr);
    HostComponentRegister(&own, DVC_CComponentDispatch, 1, nullptr, nullptr, nullptr);
    ScriptedSource pictures =
        ScriptedSource::Pictures({.count = 2, .duration = 100, .timeScale = 2997});
    pictures.AddTo(Exporter());
    std::_Exit(ExportSources() == kSuccess && FileBytes().size() == 2 * 120000 ? 0 : 1);
  };
  EXPECT_EXIT(exportBehindIt(), testing::ExitedWithCode(0), "");
}
#endif

}  // namespace
}  // namespace dv
