#include "dialogs/dialog_items.h"
#include "export/export_dialog_testing.h"
#include "export/movie/hint_exporter_testing.h"
#include "formats/import_testing.h"
#include "settings/atom_group.h"
#include "support/code_text.h"
#include "support/program_testing.h"

namespace {

class MovieDialog : public ExportDialogTest {
 protected:
  // Writes the file anew and needs exiftool on the path. It prints bare values, one to a line, and
  // a tag that the file lacks adds no line.
  std::string Told(const std::string& tags) {
    EXPECT_EQ(Export(movie_.get()), kSuccess);
    return RunCommand("exiftool -a -n -s3 " + tags + " " + Quote(file_)).output;
  }

  std::pair<int, int> ExportedSize() {
    // Right and bottom serve as width and height, which holds while the movie's box starts at 0,
    // 0.
    EXPECT_EQ(Export(movie_.get()), kSuccess);
    Rect box{};
    HostMovieGetBox(OpenMovieFile(file_).get(), &box);
    return {box.right, box.bottom};
  }

  static void ExpectInPane(i16 pane, const std::string& part, bool isThere = true) {
    // Captured by value, because the look may take place after this function has returned.
    Look([=](Dialog dialog) {
      const std::string summary = StandInDescribeItem(dialog, pane);
      EXPECT_EQ(summary.find(part) != summary.npos, isThere) << part << " in " << summary;
    });
  }

  // The filter button, behind which the user ends on that effect with these secondary settings.
  static void UseFilter(const char* effect, const char* secondary, Status ending) {
    OwnedHandle main, more;
    HostAtomContainerCreate(main.Out());
    // The size is fixed at 4, so effect must point to four bytes, while secondary gives one.
    HostAtomAddChild(main.Get(), 0, 'what', 1, 0, 4, effect);
    if (secondary && HostAtomContainerCreate(more.Out()) == kSuccess)
      HostAtomAddChild(more.Get(), 0, 'more', 1, 0, 1, secondary);
    StandInAnswerEffectsDialog(main.Get(), more.Get(), ending);
    Do("Command-f");
  }
  // The data of the first child of each 'effe' atom.
  std::string StoredEffects() const {
    // Joins the effect's type and the secondary byte: "blur" with "a" reads as "blura", and a
    // missing atom adds nothing.
    const OwnedHandle atoms = SettingsAtoms();
    const Atom video = HostAtomNthChildOfType(atoms.Get(), 0, 'vide', 1);
    std::string all;
    for (const auto& [id, type] : {std::pair(1, 'what'), {2, 'more'}})
      if (const Atom effect = HostAtomChildWithId(atoms.Get(), video, 'effe', id))
        for (const u8 byte :
             AtomBytes(atoms.Get(), HostAtomNthChildOfType(atoms.Get(), effect, type, 1)))
          all += static_cast<char>(byte);
    return all;
  }
};

TEST_F(MovieDialog, TheChoicesReachTheFile) {
  for (const FourCC type : {'spit', 'spt1'}) {
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    // Three dialogs in turn, each closed by a 1. The first 6 is the export dialog's sound button,
    // the second an item of the sound dialog.
    Do("3 9=JPEG 1 5 4=#5 1 6 3=8 6 1");
    ExpectInPane(9, "Size: 176 x 144");
    ExpectInPane(10, "8 kHz");
    Confirm();
    EXPECT_EQ(Told("-CompressorID -AudioChannels -AudioSampleRate"), "jpeg\n1\n8000\n");
    // Item 8 switches the sound off, so AudioChannels prints no line and two values remain.
    Confirm("8");
    EXPECT_EQ(Told("-SourceImageWidth -SourceImageHeight -AudioChannels"), "176\n144\n");
  }
}

TEST_F(MovieDialog, EveryCompressorOnOfferCanExportOnBothRoads) {
  ExpectInPane(9, "not installed");
  Do("3");
  std::vector<std::string> names;
  Look([&](Dialog dialog) { names = GetPopupEntries(dialog, 9); });
  // The 2 leaves the compressor's dialog, whose popup has been read by then.
  Confirm("2");
  std::erase(names, kMenuSeparator);
  // Without this, the loop below would pass on an empty list with nothing tested.
  ASSERT_GT(names.size(), 10u);
  for (const std::string& name : names)
    for (const Bool8 bySequence : {0, 1}) {
      exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
      // AddDataSource reads 'vseq' for video, so each compressor is exported with either value.
      Set('vseq', bySequence);
      Do("3 9=\"" + name + "\" 1");
      ExpectInPane(9, "not installed", false);
      Confirm("8");
      EXPECT_EQ(Export(movie_.get(), nullptr, 0, 24), kSuccess) << name;
    }
}

TEST_F(MovieDialog, TheMovieGetsTheSizeThatIsChosen) {
  for (const FourCC type : {'spit', 'spt1'}) {
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    SetAtom('isiz', 'pwdt', {0, 0, 1, 0});
    SetAtom('isiz', 'phgt', {0, 0, 1, 0});
    Confirm("3 9=JPEG 1 5 4=Custom 5=200 6=48 7 8=#3 1");
    // The 32 x 24 movie keeps its shape inside 200 x 48: the height allows a factor of 48 / 24 =
    // 2, which makes the width 2 * 32 = 64.
    EXPECT_EQ(ExportedSize(), std::pair(64, 48)) << CodeText(type);
  }
}

TEST_F(MovieDialog, DeinterlacingReachesTheDecoder) {
  movie_ = NewTestMovie();
  Bytes stripes;
  // Even rows are black and odd rows white, each 8 pixels of 3 bytes.
  for (int row = 0; row < 8; ++row) stripes.insert(stripes.end(), 3 * 8, row % 2 ? 255 : 0);
  AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('raw ', 8, 8, 24), {{stripes, 60}});
  Confirm(R"(3 "9=Block Video" 1)");
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  movie_ = SaveMovie(OpenMovieFile(file_).get(), folder_ / "striped.mov");
  // The second round changes only the size dialog's item 9 and keeps the compressor of the first.
  for (const auto& [steps, level] : {std::pair("3 9=Uncompressed 1", 0), {"5 9 1", 128}}) {
    Confirm(steps);
    ASSERT_EQ(Export(movie_.get()), kSuccess);
    // Byte 3 * 8 * 4 = 96 starts row 4, a black one. It stays near 0 as it is, and comes near 128,
    // midway between 0 and 255, once the rows are blended.
    EXPECT_NEAR(PixelsShownAt(OpenMovieFile(file_).get(), 0).at(3 * 8 * 4), level, 8);
  }
}

TEST_F(MovieDialog, TheSizeFollowsTheCompressorThatIsChosenLast) {
  Do(R"(3 "9=DV - PAL" 1 5)");
  ExpectItems({{5, R"(field "720" dimmed)"},
               {11, R"(text "PAL 4:3, shown as 768 x 576")"},
               {12, "hidden"}});
  // With JPEG chosen last, the movie's own 32 x 24 must come back in place of the 720 that DV
  // imposed, which is why TakeVideo takes the geometry along.
  Confirm("7 1 3 9=JPEG 1");
  EXPECT_EQ(ExportedSize(), std::pair(32, 24));
}

TEST_F(MovieDialog, ACustomSizeTakesOnlyNumbersThatTheExporterCanHold) {
  Do("5");
  ExpectItems({{5, R"(field "32" dimmed)"}, {11, "hidden"}});
  // The letter is turned down while typing. The digits that stay make 32768, one more than a
  // signed 16-bit number holds, and are turned down on OK.
  Do("4=Custom 5=640 6=3x2768");
  ExpectRefusal("");
  Do("1");
  ExpectRefusal("32768");
  Do("type=360 7 8=#3 4=#15");
  ExpectItems({{5, "hidden"}, {8, R"(popup "Letterbox")"}, {10, "hidden"}});
  Look([](Dialog dialog) {
    EXPECT_FALSE(HostMenuItemIsEnabled(HostControlGetMenu(GetDialogControl(dialog, 8)), 3));
  });
  Do("4=Custom 8=#3");
  ExpectItems({{5, R"(field "640")"}, {6, R"(field "360")"}});
  Confirm("9 1");
  // Sizes are stored as 16.16 fixed point: 2 * 256 + 128 = 640, and below 1 * 256 + 104 = 360.
  EXPECT_EQ(StoredAtom({'vide', 'wdth'}), (Bytes{2, 128, 0, 0}));
  EXPECT_EQ(StoredAtom({'vide', 'hegt'}), (Bytes{1, 104, 0, 0}));
  EXPECT_EQ(StoredAtom({'isiz', 'scam'}), (Bytes{'f', 'i', 't', ' '}));
  EXPECT_EQ(StoredAtom({'isiz', 'dint'}), Bytes{1});
}

TEST_F(MovieDialog, WhatIsMissingOrOffDimsWhatDependsOnIt) {
  ExpectItems({{8, R"(check "Sound" off dimmed)"}, {6, R"(button "Settings..." dimmed)"}});
  // The movie has no sound, so switching the video off leaves nothing to export. OK is dimmed, and
  // neither Command-f nor Return may do anything.
  Do("Command-s Command-V Command-f Return");
  ExpectItems({{1, R"(button "OK" dimmed)"},
               {4, R"(button "Filter..." dimmed)"},
               {7, R"(check "Video" off)"},
               {8, R"(check "Sound" off dimmed)"}});
  Do("Command-v 3 9=JPEG 1");
  ExpectItems({{11, R"(check "Transcode frames where that is possible" off dimmed)"}});
  Do(R"(3 "9=Motion JPEG B" 1 11 14)");
  ExpectItems({{15, R"(popup "Fast start" dimmed)"}});
  ASSERT_EQ(RunDialog("1", pictures_), kSuccess);
  EXPECT_TRUE(StoredAtom({'enso'})) << "for later movies";
  EXPECT_EQ(StoredAtom({'vide', 'trnc'}), Bytes{1});
  EXPECT_EQ(StoredAtom({'save', 'fast'}), Bytes{0});

  // Without a movie both kinds are on offer, so item 8 now reaches the sound box and clears the
  // stored switch.
  movie_.reset();
  Confirm("8 3 1");
  EXPECT_TRUE(StoredAtom({'envi'}));
  EXPECT_FALSE(StoredAtom({'enso'}));
}

TEST_F(MovieDialog, AFilterChangesOnlyWhenBothDialogsAreConfirmed) {
  // A cancel and a failure must both leave the settings without a filter.
  for (const Status ending : {kCancelled, kOutOfMemory}) {
    UseFilter("blur", "a", ending);
    ExpectInPane(9, "Filter", false);
    Confirm();
    EXPECT_FALSE(StoredAtom({'vide', 'effe'}));
  }
  EXPECT_STREQ(StandInDescribeEffectsDialog(), "Choose a Video Filter with a picture: Blur");

  UseFilter("blur", "a", kEffectAccepted);
  ExpectInPane(9, "|Filter: Blur");
  Confirm();
  // The effects dialog is accepted but the export dialog cancelled, so "blura" stays stored. The
  // pane names no filter, as the host's list does not have this one.
  UseFilter("else", "b", kEffectAccepted);
  ExpectInPane(9, "Filter", false);
  EXPECT_EQ(RunDialog("2"), kCancelled);
  EXPECT_EQ(StoredEffects(), "blura");

  // With no secondary answer the earlier "a" survives, because the dialog works on a copy of it.
  UseFilter("else", nullptr, kEffectAccepted);
  Confirm();
  EXPECT_EQ(StoredEffects(), "elsea");
  // Three written zeros and the literal's terminator make the four bytes of type 0, which means no
  // filter. HandOver then drops both containers, the "a" included.
  UseFilter("\0\0\0", nullptr, kEffectAccepted);
  Confirm();
  EXPECT_FALSE(StoredAtom({'vide', 'effe'}));
}

TEST_F(MovieDialog, TheFilterReachesTheFrames) {
  movie_ = NewTestMovie();
  Bytes dot(3 * 4 * 3);
  // One pixel, column 1 of row 1 in a picture 4 wide and 3 high, gets 160 in its three channels.
  std::fill_n(&dot[3 * (4 + 1)], 3, 160);
  AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('raw ', 4, 3, 24), {{dot, 60}});
  ChooseVideo('raw ');
  UseFilter("blur", nullptr, kEffectAccepted);
  Confirm();
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  const Bytes pixels = PixelsShownAt(OpenMovieFile(file_).get(), 0);
  Bytes red;
  for (std::size_t at = 0; at < pixels.size(); at += 3) red.push_back(pixels[at]);
  // The blur spreads 160 by weights of 1/4 in the centre, 1/8 beside it and 1/16 at the corners:
  // 40, 20 and 10. The fourth column is out of reach.
  EXPECT_EQ(red, (Bytes{10, 20, 10, 0, 20, 40, 20, 0, 10, 20, 10, 0}));
}

TEST_F(MovieDialog, HintsNeedTheirExporter) {
  // Style 3 is the hinted one. Without a hint exporter the popup keeps two entries, and confirming
  // stores 1, the plain style.
  SetAtom('save', 'ssty', {0, 3});
  Look([](Dialog dialog) { EXPECT_EQ(GetPopupEntries(dialog, 15).size(), 2u); });
  Confirm();
  EXPECT_EQ(StoredAtom({'save', 'ssty'}), (Bytes{0, 1}));

  const HintExporter registered;
  // Opened anew now that a hint exporter is registered, so that it can be found.
  exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
  ExpectItems({{16, R"(button "Hints..." dimmed)"}});
  HintExporter::userCancels = true;
  Confirm("15=#3 16");
  EXPECT_TRUE(HintExporter::WasGiven('fcon'));
  EXPECT_FALSE(StoredAtom({'save', 'hint'}));
  HintExporter::userCancels = false;
  // The second press of 16 is given what the first one chose, so hints last within a run, yet the
  // final 2 discards them.
  EXPECT_EQ(RunDialog("16 16 2"), kCancelled);
  EXPECT_TRUE(HintExporter::WasGiven('mine'));
  EXPECT_FALSE(StoredAtom({'save', 'hint'}));
  Confirm("16");
  EXPECT_EQ(StoredAtom({'save', 'hint', 'mine'}), Bytes{'x'});
  EXPECT_EQ(StoredAtom({'save', 'ssty'}), (Bytes{0, 3}));
}

TEST_F(MovieDialog, AudioSettingsFollowTheMovie) {
  SwitchOn('hrau');
  ExpectInPane(10, "16.000 kHz");
#ifdef _WIN32
  Do("6 1006=22.05 Return");
  ExpectInPane(10, "22.05");
  const i32 rate = 22050;
#else
  Do("6");  // their dialog exists on Windows alone
  const i32 rate = 16000;
#endif
  // Item 7 switches the video off, so track 1 of the file is the sound, whose media counts time in
  // samples.
  Confirm("7");
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  const OwnedMovie written = OpenMovieFile(file_);
  EXPECT_EQ(HostMediaGetTimeScale(HostTrackMedia(HostMovieGetTrackAt(written.get(), 1))), rate);
}

}  // namespace
