/*
 * Drives the image sequence exporter through its component calls and looks at the files it leaves
 * in the test folder. Pictures come from test movies or from a ScriptedSource, which also records
 * the times it was asked for; settings go in as atoms. Some tests read the images back with
 * Python's PIL or with exiftool, which have to be installed. Names, sizes and pixels of the images
 * are compared as well as status codes.
 */
#include <set>

#include "formats/import_testing.h"
#include "host/atom_values.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/program_testing.h"

namespace {

using Bytes = std::vector<u8>;
using Names = std::set<std::string>;

// The characters `" "?` written as a number: 0x22, 0x20, 0x22, 0x3F.
constexpr FourCC kSpaceAtom = 0x2220223F;

class ImageSequenceExport : public ExportTest {
 protected:
  ImageSequenceExport() : ExportTest('grex') {}

  // The set sorts the names, so the first and last image can be taken from its ends.
  Names Files() const {
    Names names;
    for (const auto& entry : std::filesystem::directory_iterator(folder_.Path()))
      names.insert(PathText(entry.path().filename()));
    return names;
  }
  // The quality is a big-endian number of four bytes at the end of the record, and the argument is
  // its second lowest byte: 4 means 1024. 'vide' has to exist before 'sptl' can go into it.
  void ChooseJpeg(u8 qualityIn256) {
    SetAtom(0, 'ftyp', {'J', 'P', 'E', 'G'});
    SetAtom(0, 'vide', {});
    SetAtom('vide', 'sptl', {'j', 'p', 'e', 'g', 0, 0, 0, 0, 0, 24, 0, 0, qualityIn256, 0});
  }
};

TEST_F(ImageSequenceExport, EachSampleBecomesAPngInPlaceOfTheTarget) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 10});
  std::ofstream(file_) << "old";
  const FileSpec target = SpecOfFile(file_);
  ASSERT_EQ(CallMovieExporterToFile(Exporter(), &target, movie.get(), nullptr, 0, 240), kSuccess);
  ASSERT_EQ(Files().size(), 10u);
  // Ten images need two digits, and the zero in front keeps the order of names the order of
  // pictures. The shell pattern below relies on that when the pixels are joined and compared.
  EXPECT_EQ(*Files().begin(), "out 01.png");
  EXPECT_EQ(*Files().rbegin(), "out 10.png");

  std::string wanted;
  for (i32 number = 0; number < 10; ++number)
    for (const u8 level : TestPicture(32, 24, number)) wanted += static_cast<char>(level);
  const ProgramResult read = RunCommand(
      "/usr/bin/python3 -c 'import sys; from PIL import Image\n"
      "for name in sys.argv[1:]: sys.stdout.buffer.write(Image.open(name).tobytes())' " +
      Quote(folder_.Path()) + "/*.png");
  EXPECT_TRUE(read.output == wanted);
}

TEST_F(ImageSequenceExport, ImagesAreAsLargeAsTheMovieOrTheTrackIsShown) {
  const OwnedMovie movie = NewTestMovie();
  const Track wide =
      AddPictureTrack(movie.get(), {.width = 16, .height = 12, .count = 1, .shownWidth = 32});
  // A null track exports the whole movie. Both ways the picture of 16 by 12 has to come out at the
  // 32 by 12 it is shown at.
  for (const Track track : {Track{}, wide}) {
    ASSERT_EQ(Export(movie.get(), track), kSuccess);
    EXPECT_EQ(RunCommand("exiftool -s3 -ImageSize " + Quote(folder_ / "out.png")).output,
              "32x12\n");
  }
}

TEST_F(ImageSequenceExport, AMovieWithoutPicturesCostsNoFile) {
  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), TestTone(100));
  std::ofstream(file_) << "old";
  EXPECT_EQ(Export(movie.get()), kNoTrack);
  EXPECT_EQ(ExportSources(), kBadParameter);
  // The old target is still there: it gives way to images, not to an export that fails.
  EXPECT_EQ(Files(), Names{"out"});

  // Starts out as true, so the call has to clear it to pass.
  Bool8 valid = true;
  CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid);
  EXPECT_FALSE(valid);
  AddPictureTrack(movie.get(), {.count = 1});
  CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid);
  EXPECT_TRUE(valid);
  // 24 units hold one sample, and a single image gets no number.
  ASSERT_EQ(Export(movie.get(), nullptr, 0, 24), kSuccess);
  EXPECT_EQ(Files(), Names{"out.png"});
}

TEST_F(ImageSequenceExport, TimesFollowTheRateOrTheSamples) {
  const auto times = [&](ScriptedSource source) {
    source.AddTo(Exporter());
    EXPECT_EQ(ExportSources(), kSuccess);
    return source.askedTimes;
  };
  ScriptedSource wishing = ScriptedSource::Pictures({.count = 5, .duration = 30});
  wishing.Answer('tprl', settings::TprlRecord{0, 10 << 16, 0}).TellDuration();
  // The highest bit makes the rate negative, which stands for none set, so the source's wish for
  // 10 a second is followed.
  SetAtom('time', 'fps ', {0x80, 0, 0, 0});
  // Five pictures of 30 units last 150. At 10 a second the step is 60, so 0, 60 and 120 give
  // images and 180 lies past the end.
  EXPECT_EQ(times(std::move(wishing)), (std::vector{0, 60, 120, 180}));
  EXPECT_EQ(Files(), (Names{"out 1.png", "out 2.png", "out 3.png"}));
  // This source tells no duration and has no wish. Its samples are walked twice, first to count
  // them and then to write them, and each walk ends with the request at 14.
  EXPECT_EQ(times(ScriptedSource::Pictures({.count = 2, .duration = 7})),
            (std::vector{0, 7, 14, 0, 7, 14}))
      << "the wish was another source's";

  SetAtom('time', 'fps ', {0, 10, 0, 0});
  // Without a duration they are counted first. Three times the scale does not fit 32 bits.
  EXPECT_EQ(times(ScriptedSource::Pictures({8, 8, 1, 260'000'000, 1'000'000'000})),
            (std::vector{0, 100'000'000, 200'000'000, 300'000'000, 0, 100'000'000, 200'000'000,
                         300'000'000}));
  SetAtom('time', 'fps ', {0, 0, 0, 0});
  EXPECT_EQ(times(ScriptedSource::Pictures({.count = 2, .duration = 7})),
            (std::vector{0, 7, 14, 0, 7, 14}));
}

// Each pair of letters names the strongest colour at two heights of one image. The second sample
// turns the upper part green and the third the lower part blue. A rate of 30 leaves out the second
// sample, yet its green must be in the image of the third: GB, not RB. At 120 each sample is seen
// twice.
TEST_F(ImageSequenceExport, DifferenceFramesAreDrawnOverThoseBeforeThem) {
  ScriptedSource source = ScriptedSource::Differences();
  source.AddTo(Exporter());
  for (const auto& [rate, colours] :
       {std::pair(0, "RR GR GB "), {30, "RR GB "}, {120, "RR RR GR GR GB GB "}}) {
    SetAtom('time', 'fps ', {0, static_cast<u8>(rate), 0, 0});
    ASSERT_EQ(ExportSources(), kSuccess);
    const ProgramResult read = RunCommand(
        "/usr/bin/python3 -c 'import sys; from PIL import Image\n"
        "for name in sys.argv[1:]:\n"
        "  at = Image.open(name).convert(\"RGB\").getpixel\n"
        "  print(*(\"RGB\"[at((1, y)).index(max(at((1, y))))] for y in (1, 6)), sep=\"\", end=\" "
        "\")' " +
        Quote(folder_.Path()) + "/*.png");
    EXPECT_EQ(read.output, colours);
    // Images left from one rate would be read again with those of the next.
    for (const std::string& name : Files()) std::filesystem::remove(folder_ / name);
  }
}

TEST_F(ImageSequenceExport, SamplesWithoutADurationComeToAnEnd) {
  OwnedHandle description = NewHandle(TestImageDescription('raw ', 1, 1, 24));
  const auto fetch = [](void* refCon, ExportDataRequest* request) {
    // Static, because the exporter reads the pixel after the callback has returned.
    static u8 pixel[3];
    request->data = pixel;
    request->dataSize = sizeof pixel;
    request->description = static_cast<Handle>(refCon);
    request->descriptionType = 'vide';
    request->sampleDuration = 0;
    // Times 0 and 1 have a sample and 2 ends the source. An exporter that trusted the duration of
    // 0 would ask for time 0 forever; two files show that it moves on.
    return request->requestedTime < 2 ? kSuccess : kEndOfData;
  };
  i32 id = 0;
  CallMovieExporterAddDataSource(
      Exporter(), 'vide', 600, &id, [](void*, i32, FourCC, void*) { return kBadParameter; }, fetch,
      description.Get());
  EXPECT_EQ(ExportSources(), kSuccess);
  EXPECT_EQ(FilesInFolder(), 2u);
  EXPECT_EQ(CallMovieExporterFromDataSources(Exporter(), alias_.Get(), 'url '), kBadParameter);
}

TEST_F(ImageSequenceExport, SettingsReachTheImagesAndAnotherInstance) {
  SetAtom(0, kSpaceAtom, {0});
  SetAtom('time', 'fps ', {0, 25, 0, 0});
  // Stores the settings, replaces the exporter with a new instance and restores them there. The
  // same bytes must come back out before the export shows that quality, format and the missing
  // space took effect.
  const auto sizeAt = [&](u8 quality) {
    ChooseJpeg(quality);
    const OwnedHandle stored = SettingsAtoms();
    exporter_.Reset(HostComponentOpenDefault('spit', 'grex'));
    EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), stored.Get()), kSuccess);
    const OwnedHandle again = SettingsAtoms();
    EXPECT_TRUE(std::ranges::equal(HandleBytes(again.Get()), HandleBytes(stored.Get())));

    ScriptedSource source = ScriptedSource::Pictures({.count = 2});
    source.AddTo(Exporter());
    EXPECT_EQ(ExportSources(), kSuccess);
    EXPECT_EQ(Files(), (Names{"out1.jpg", "out2.jpg"}));
    return std::filesystem::file_size(folder_ / "out1.jpg");
  };
  const auto low = sizeAt(1);
  EXPECT_GT(sizeAt(4), low);
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), nullptr), kBadParameter);
}

// A graphics exporter of another maker, whose one option lies in an atom of its own.
struct ScriptedGraphicsExporter {
  Instance self;
  u8 option = 0;

  static ComponentResult Open(void*, Instance self) {
    return NewInstanceRecord<ScriptedGraphicsExporter>(self) ? kSuccess : kOutOfMemory;
  }
  static ComponentResult Close(ScriptedGraphicsExporter* record, Instance) {
    return FreeInstanceRecord(record);
  }
  static ComponentResult Set(ScriptedGraphicsExporter* record, AtomContainer settings) {
    // With no 'mine' in the container this fails, which is how the exporter refuses settings meant
    // for others.
    return ReadNumberAtom(settings, AtomAt(settings, {'mine'}), record->option);
  }
  static ComponentResult Get(ScriptedGraphicsExporter* record, AtomContainer* settings) {
    const Status status = HostAtomContainerCreate(settings);
    return status ? status : AddNumberAtom(*settings, 0, 'mine', record->option);
  }
  static void Register() {
    using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, On<12, Set>, On<13, Get>>;
    // Two formats share one implementation, so a switch between them shows whether options are
    // dropped with the format rather than with the exporter.
    for (const FourCC format : {'test', 'tst2'}) {
      const ComponentSpec spec{'grex', format, 'mine', 0, 0};
      HostComponentRegister(&spec, Dispatch<Selectors>, 1, nullptr, nullptr, nullptr);
    }
  }
};

TEST_F(ImageSequenceExport, OptionsOfAnotherMakersFormatAreStoredAndRestored) {
  ScriptedGraphicsExporter::Register();
  SetAtom(0, 'ftyp', {'t', 'e', 's', 't'});
  SetAtom(0, 'mine', {7});
  const OwnedHandle stored = SettingsAtoms();
  exporter_.Reset(HostComponentOpenDefault('spit', 'grex'));
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), stored.Get()), kSuccess);
  EXPECT_EQ(StoredAtom({'mine'}), Bytes{7});

  OwnedHandle other;
  HostAtomContainerCreate(other.Out());
  // 'soun' is none of the sequence's own atoms, so the container is offered to the graphics
  // exporter. Its refusal must neither reach the caller nor cost the 7 stored before.
  AddNumberAtom(other.Get(), 0, 'soun', 0);
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), other.Get()), kSuccess);
  EXPECT_EQ(StoredAtom({'mine'}), Bytes{7}) << "these were for somebody else";
  AddNumberAtom(other.Get(), 0, 'ftyp', FourCC{'tst2'});
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), other.Get()), kSuccess);
  // The new format starts without options, and Set refuses a container that lacks 'mine'. Had the
  // 7 been carried over, or had Get been called, there would be an atom here.
  EXPECT_EQ(StoredAtom({'mine'}), std::nullopt) << "another format has other options";
}

TEST_F(ImageSequenceExport, CancellingKeepsTheImagesSoFar) {
  ScriptedSource source = ScriptedSource::Pictures({.count = 4});
  source.TellDuration().AddTo(Exporter());
  ProgressLog log{.reports = {}, .refusedUpdate = 6};
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &log);
  EXPECT_EQ(ExportSources(), kCancelled);
  std::vector<Fixed> done;
  for (const ProgressLog::Report& report : log.reports) done.push_back(report.done);
  // The last 0x8000 is half of 0x10000, two pictures of four, and matches the two images that stay
  // in the folder.
  EXPECT_EQ(done, (std::vector{0, 0x2000, 0x4000, 0x6000, 0x8000, 0x4000, 0x8000, 0}));
  EXPECT_EQ(Files(), (Names{"out 1.png", "out 2.png"}));
}

TEST_F(ImageSequenceExport, FailuresAreNeverCalledSuccess) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.width = 8, .height = 8, .count = 2});
  ChooseJpeg(2);
  const auto run = [&] {
    // Images of an earlier run could pass for the output of this one, so the folder is emptied
    // first.
    for (const std::string& name : Files()) std::filesystem::remove(folder_.Path() / name);
    const Status status = static_cast<Status>(Export(movie.get(), nullptr, 0, 48));
    // A failure may leave any files behind, but kSuccess has to come with both images.
    EXPECT_TRUE(status != kSuccess || Files() == (Names{"out 1.jpg", "out 2.jpg"}));
    return status;
  };
  // The export has to work undisturbed first, or the failures forced below would prove nothing.
  ASSERT_EQ(run(), kSuccess);
  FailEachAllocation(run);
  FailEachWrite(run);
}

}  // namespace
