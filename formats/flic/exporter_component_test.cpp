/*
 * Drives the exporter through its component calls with scripted sources and small movies, then
 * inspects the bytes of the file. Header and frame chunks are read directly, and pixels come back
 * by way of Pillow or the importer for 'FLI '. The fixture holds the current source, since the
 * exporter calls on it during an export and the tests look at it afterwards. Later tests provoke
 * refusals, cancelling and failures of allocation or writing.
 */
#include <ranges>

#include "codecs/flic/flic_frame.h"
#include "formats/import_testing.h"
#include "host/atom_containers.h"
#include "support/program_testing.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;

// The odd width leaves the last column without a partner when a word delta takes pixels in pairs.
constexpr i16 kWidth = 35, kHeight = 12;
// These are the values that Choose stores in the 'ctid' atom.
constexpr u8 kOptimal = 1, kOwnTable = 2, kStandard = 3;

// A picture in up to 256 colours, black among them, that no fixed table has.
Bytes Painted(const std::function<int(int at)>& colour) {
  Bytes pixels;
  for (int at = 0; at < kWidth * kHeight; ++at) {
    const int number = colour(at) % 256;
    // The first channel is the number itself, so different numbers give different colours. Number
    // 99 becomes 99, 181, 88, the products modulo 256, and number 0 is black.
    for (const int step : {1, 7, 200}) pixels.push_back(static_cast<u8>(number * step));
  }
  return pixels;
}
Bytes Plain(u8 level) { return Bytes(3 * kWidth * kHeight, level); }

// Stripes, a change at the odd last column, no change, noise, black, stripes.
std::vector<Bytes> Story() {
  const auto stripes = [](int at) { return at / 9; };
  // Only pixels 102 to 104 satisfy this. They are columns 32 to 34 of the third row, so the change
  // reaches the right edge.
  const Bytes dot = Painted([&](int at) { return at / 3 == 34 ? 99 : stripes(at); });
  // As 37 is odd, any 256 pixels in a row take all 256 numbers. The 420 pixels of the noise thus
  // use a full palette, and no two neighbours are alike.
  return {Painted(stripes), dot, dot, Painted([](int at) { return at * 37 + 1; }), Plain(0),
          Painted(stripes)};
}

ScriptedSource SourceOf(const std::vector<Bytes>& pictures) {
  ScriptedSource source{'vide', 600, {TestImageDescription('raw ', kWidth, kHeight, 24)}};
  // Each picture lasts 60 of 600 units, a tenth of a second, so a rate of 10 takes each one once.
  for (const Bytes& picture : pictures) source.samples.push_back({picture, 60});
  return source;
}

class FlicExport : public ExportTest {
 protected:
  FlicExport() : ExportTest('FLI ') {}

  void Choose(u8 colours) { SetAtom('colr', 'ctid', {0, 0, 0, colours}); }
  void ChooseRate(u8 whole) { SetAtom('time', 'fps ', {0, whole, 0, 0}); }
  ComponentResult Write(ScriptedSource source) {
    // The source moves into the member before it is added, so that it outlives this call and its
    // askedTimes can still be read.
    source_ = std::move(source);
    source_->AddTo(Exporter());
    return ExportSources();
  }
  void TearDown() override {
    source_.reset();
    ExportTest::TearDown();
  }

  template <class Field>
  Field HeaderField(std::size_t at) const {
    return LoadLittle<Field>(&FileBytes().at(at));
  }
  std::vector<Bytes> Frames() const {
    const Bytes file = FileBytes();
    std::vector<Bytes> frames;
    // Frames follow the 128-byte header. Each begins with its own length, which counts the length
    // field too, so the step is the size of the frame just copied.
    for (auto at = file.begin() + 128; at < file.end(); at += std::ssize(frames.back()))
      frames.emplace_back(at, at + LoadLittle<i32>(&*at));
    return frames;
  }
  std::vector<ChunkType> ImageTypes() const {
    std::vector<ChunkType> types;
    Frame frame;
    // Frames that ReadFrame refuses are left out, so this list can be shorter than Frames().
    for (const Bytes& bytes : Frames())
      if (ReadFrame(bytes, frame) == kSuccess) types.push_back(frame.image);
    return types;
  }

  // Pillow shares no code with the exporter, so an error made alike in writing and importing still
  // shows. The result is the RGB pixels of the frames, one after another.
  Bytes ReadWithPillow() const {
    const auto [code, pixels] = RunCommand(
        "/usr/bin/python3 -c 'import sys; from PIL import Image, ImageSequence\n"
        "for frame in ImageSequence.Iterator(Image.open(sys.argv[1])):\n"
        "  sys.stdout.buffer.write(frame.convert(\"RGB\").tobytes())' " +
        Quote(file_));
    EXPECT_EQ(code, 0) << pixels;
    return {pixels.begin(), pixels.end()};
  }

  OwnedMovie Reopened(const std::filesystem::path& file) const {
    OwnedMovie movie = NewTestMovie();
    const OwnedInstance importer(HostComponentOpenDefault('eat ', 'FLI '));
    EXPECT_EQ(CallMovieImporterFromDataRef(importer.Get(), AliasOf(file).Get(), 'alis', movie.get(),
                                           nullptr, nullptr, 0, nullptr, 0, nullptr),
              kSuccess);
    return movie;
  }

  std::optional<ScriptedSource> source_;
};

TEST_F(FlicExport, EachSourceHasTheRateThatItWishesAndTheSizeInWhichItIsShown) {
  // The header holds milliseconds per frame: 1000 / 25 is 40. Rate 0 means that the source gives
  // no answer, and the usual rate yields 100. At 2000 a frame would last half a millisecond, and
  // the header holds 1.
  for (const auto& [rate, speed] : {std::pair(25, 40u), {0, 100}, {20, 50}, {2000, 1}}) {
    ScriptedSource source = SourceOf({Plain(9)});
    // The answer is a 16.16 number, here 20. No height is answered, so the file keeps the 12 rows
    // of the picture.
    source.Answer('swid', 20 << 16);
    if (rate != 0) source.Answer('tprl', settings::TprlRecord{0, rate << 16, 0});
    ASSERT_EQ(Write(std::move(source)), kSuccess);
    EXPECT_EQ(HeaderField<u32>(16), speed);
    EXPECT_EQ(std::tuple(HeaderField<u16>(8), HeaderField<u16>(10)), std::tuple(20, kHeight));
  }
}

TEST_F(FlicExport, TheOptimalPaletteKeepsAnAnimationOf256Colours) {
  Choose(kOptimal);
  ASSERT_EQ(Write(SourceOf(Story())), kSuccess);
  // There is one type for each picture. The unchanged third is still written, as a delta; the
  // noise has no runs and goes as a literal.
  EXPECT_EQ(ImageTypes(),
            (std::vector{kByteRun, kWordDelta, kWordDelta, kLiteral, kBlack, kByteRun}));

  Bytes header{0, 0, 0, 0, 0x12, 0xAF, 6, 0, kWidth, 0, kHeight, 0, 8, 0, 3, 0, 100};
  // The new bytes are zero, so the comparison also demands zeros wherever nothing is stored below.
  // Offset 0 takes the file size, and 80 and 84 take the positions of the first and second frames.
  header.resize(128);
  StoreLittle(&header[0], static_cast<u32>(FileBytes().size()));
  StoreLittle<u32>(&header[80], 128);
  StoreLittle(&header[84], static_cast<u32>(128 + Frames()[0].size()));
  EXPECT_TRUE(std::ranges::equal(FileBytes() | std::views::take(128), header));
  // Equality can be exact because no picture has more than 256 colours, so an optimal palette
  // loses nothing.
  EXPECT_TRUE(std::ranges::equal(ReadWithPillow(), Story() | std::views::join));
}

TEST_F(FlicExport, AnimationsThatWereOpenedComeBackUnchanged) {
  Choose(kOptimal);
  // The frames of the second are all key frames, and reach the exporter as they are stored.
  for (const std::vector<Bytes>& pictures : {Story(), std::vector<Bytes>{Story()[3]}}) {
    ASSERT_EQ(Write(SourceOf(pictures)), kSuccess);
    const Bytes first = FileBytes();
    // The next export writes to file_, so the animation that it reads has to lie elsewhere.
    std::filesystem::rename(file_, folder_ / "first");
    ASSERT_EQ(Export(Reopened(folder_ / "first").get()), kSuccess);
    EXPECT_EQ(FileBytes(), first);
  }
  // This looks at the file of the second round, which holds a single frame.
  EXPECT_EQ(HeaderField<u32>(84), 0u) << "no second frame";
}

TEST_F(FlicExport, FixedPalettesComeNear) {
  const std::vector<Bytes> pictures{TestPicture(kWidth, kHeight, 1), Plain(0), Plain(255)};
  for (const u8 colours : {kOwnTable, kStandard}) {
    Choose(colours);
    ASSERT_EQ(Write(SourceOf(pictures)), kSuccess);
    const std::vector<ChunkType> types = ImageTypes();
    // A black chunk fills the frame with index 0, so it can stand for black only where that entry
    // of the table is black.
    EXPECT_EQ(types[1], colours == kOwnTable ? kBlack : kWordDelta);
    EXPECT_NE(types[2], kBlack) << "index 0 of the standard table is white";

    const OwnedMovie movie = Reopened(file_);
    Bytes shown;
    for (i32 i = 0; i < 3; ++i) {
      const Bytes pixels = PixelsShownAt(movie.get(), 60 * i);
      // Black and white must come back exactly with either table, while the test picture may
      // differ by a mean of up to 22.
      EXPECT_LE(MeanDifference(pixels, pictures[i]), i == 0 ? 22 : 0);
      shown.insert(shown.end(), pixels.begin(), pixels.end());
    }
    // Both readers must agree to the byte, even where the colours differ from those of the source.
    EXPECT_EQ(ReadWithPillow(), shown);
  }
}

TEST_F(FlicExport, AMovieAtItsOwnRateKeepsEachFrameOnce) {
  Choose(kOptimal);
  ChooseRate(12);
  ASSERT_EQ(Write(ScriptedSource::Pictures({.count = 3, .duration = 50})), kSuccess);
  // 600 / 50 is 12 pictures a second, the rate chosen, so each time falls on a new picture. The
  // optimal palette takes two passes, and each ends by asking at 150, where the source has no
  // more. 1000 / 12 gives 83.
  EXPECT_EQ(source_->askedTimes, (std::vector{0, 50, 100, 150, 0, 50, 100, 150}));
  EXPECT_EQ(HeaderField<u32>(16), 83u);
}

TEST_F(FlicExport, TakesSizeAndRateFromTheSourceUnlessTheRateIsSet) {
  // Read as a big-endian Fixed this is -16, and the rate of the source applies instead: 20 a
  // second, or 50 milliseconds.
  SetAtom('time', 'fps ', {0xFF, 0xF0, 0, 0});
  ScriptedSource source = SourceOf({Plain(51), Plain(102)});
  source.Answer('wdth', 20 << 16).Answer('tprl', settings::TprlRecord{0, 20 << 16, 0});
  // The second picture is described as 2 by 2 pixels, yet has to fill the 20 by 12 of the file.
  source.descriptions.push_back(TestImageDescription('raw ', 2, 2, 24));
  source.samples[1].description = 1;
  ASSERT_EQ(Write(std::move(source)), kSuccess);
  // One read covers both fields: the width at byte 8 is the low half and the height at byte 10 the
  // high half.
  EXPECT_EQ(HeaderField<u32>(8), u32{kHeight << 16 | 20});
  // At 20 frames a second each picture of a tenth of a second gives two frames, the second of them
  // an unchanged delta.
  EXPECT_EQ(ImageTypes(), (std::vector{kByteRun, kWordDelta, kByteRun, kWordDelta}));
  EXPECT_EQ(PixelsShownAt(Reopened(file_).get(), 60), Bytes(3 * 20 * kHeight, 102));
  EXPECT_EQ(HeaderField<u32>(16), 50u);
  ScriptedSource plain = SourceOf({Plain(51)});
  plain.AddTo(Exporter());
  ASSERT_EQ(ExportSources(), kSuccess);
  EXPECT_EQ(HeaderField<u32>(16), 100u) << "the next source has wishes of its own";
}

TEST_F(FlicExport, ExportsARangeOfAMovieThatHasPictures) {
  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), TestTone(100));
  Bool8 valid = true;
  EXPECT_EQ(CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid), kSuccess);
  EXPECT_FALSE(valid);
  EXPECT_EQ(Export(movie.get()), kNoTrack);
  EXPECT_EQ(FilesInFolder(), 0u);

  AddPictureTrack(movie.get(), {.count = 25});
  ASSERT_EQ(Export(movie.get(), nullptr, 120, 300), kSuccess);
  // The range of 300 units makes 5 frames of 60 units each.
  EXPECT_EQ(HeaderField<u16>(6), 5);
  // With that source removed FromDataSources finds no video, so it succeeds and leaves an empty
  // file.
  ASSERT_EQ(ExportSources(), kSuccess) << "the movie's source is gone";
  EXPECT_EQ(FileBytes(), Bytes());
}

TEST_F(FlicExport, BothPassesShareTheProgress) {
  ProgressLog log;
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &log);
  Choose(kOptimal);
  ASSERT_EQ(Write(std::move(SourceOf(Story()).TellDuration())), kSuccess);
  log.ExpectOneRun();
  // Report 0 opens the run, and each pass over the six pictures adds six more. Report 6 therefore
  // stands at one half and report 12 at one, as 16.16 numbers.
  EXPECT_EQ(log.reports.at(6).done, 0x8000);
  EXPECT_EQ(log.reports.at(12).done, 0x10000);
  // Update 2 falls in the first pass and update 9 in the second, so each pass has to heed a
  // cancel. The runs end after 4 and 11 reports.
  for (const std::size_t update : {2, 9}) {
    log = {.reports = {}, .refusedUpdate = update};
    EXPECT_EQ(ExportSources(), kCancelled);
    EXPECT_EQ(log.reports.size(), update + 2);
  }
}

TEST_F(FlicExport, RefusesWhatItCannotWrite) {
  const OwnedHandle atoms = SettingsAtoms();
  const Atom group = HostAtomNthChildOfType(atoms.Get(), 0, 'colr', 1);
  // The exporter's own atoms are altered in 'ctid' alone, to 4, one past kStandard, so the refusal
  // must come from that value.
  HostAtomRemove(atoms.Get(), HostAtomNthChildOfType(atoms.Get(), group, 'ctid', 1));
  HostAtomAddChild(atoms.Get(), group, 'ctid', 1, 0, 4, "\0\0\0\4");
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kBadParameter);
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), nullptr), kBadParameter);
  EXPECT_EQ(CallMovieExporterFromDataSources(Exporter(), nullptr, 'alis'), kBadParameter);

  ScriptedSource damaged = SourceOf(Story());
  damaged.samples[2].status = kReadFailed;
  EXPECT_EQ(Write(std::move(damaged)), kReadFailed);
}

TEST_F(FlicExport, EndsBeforeTheFrameThatItCannotCount) {
  StandInMoveHandles(0);
  ASSERT_EQ(Write(ScriptedSource::Pictures({1, 1, 1, 70000, 10})), kFileTooLarge);
  // The header counts frames in 16 bits, so 65535 fit. The 65536th time asked for is the one that
  // ends the export, short of the 70000 scripted.
  EXPECT_EQ(source_->askedTimes.size(), 65536u);
}

TEST_F(FlicExport, FailuresAreNeverCalledSuccess) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.width = 8, .height = 6, .count = 2, .duration = 60});
  for (const u8 colours : {kOptimal, kOwnTable, kStandard}) {
    Choose(colours);
    ASSERT_EQ(Export(movie.get()), kSuccess);
    const Bytes whole = FileBytes();
    const auto run = [&] {
      const Status status = static_cast<Status>(Export(movie.get()));
      // A run may fail when an allocation or a write does, but one that reports success must have
      // written the whole file, byte for byte.
      EXPECT_TRUE(status != kSuccess || FileBytes() == whole);
      return status;
    };
    FailEachAllocation(run);
    FailEachWrite(run);
  }
}

}  // namespace
}  // namespace flic
