/*
 * Plays scripted input into the video settings dialog and checks what it shows and stores. Steps
 * name items by number: a bare number is a click, "item=value" types or picks, "#n" picks by
 * position, 1 is OK and 2 is Cancel. Do, Look and ExpectItems line up steps and checks, and Run
 * then opens the dialog, which works through them. Variables captured by the checks are therefore
 * filled only after Run returns.
 */
#include <numeric>

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_testing.h"
#include "settings/dialog_compressors_testing.h"
#include "settings/film_picture_testing.h"
#include "settings/image_compressors.h"
#include "settings/settings_testing.h"
#include "settings/stdvideo/dialog/items.h"
#include "support/yardstick_testing.h"

namespace {

using namespace settings;
using Bytes = std::vector<u8>;

class VideoDialog : public SettingsTest {
 protected:
  VideoDialog() {
    kind_ = 'vide';
    dialog_compressors::Register();
  }

  ComponentResult Run(const std::string& steps) {
    Do(steps);
    // Answers 0 after OK and 1 after Cancel.
    return CallStdCompressionRequestSequenceSettings(settings_);
  }

  OwnedHandle NoisePicture() {
    const PixMapHandle pixels = NewPixels(32);
    const std::span bytes(static_cast<u8*>(HostPixmapBaseAddress(pixels)),
                          16 * HostPixmapRowBytes(*pixels));
    // The generator starts from the same seed each time, so the picture is repeatable: the first
    // bytes are 0 and 28. Noise loses visibly in compression, which lets the tests see a change of
    // quality.
    for (u32 seed = 1; u8 & byte : bytes) byte = static_cast<u8>((seed *= 69069) >> 24);
    return Draw({pixels});
  }
};

TEST_F(VideoDialog, StoresWhatIsChosen) {
  // The comma is read as a decimal point.
  ASSERT_EQ(Run("9=Able 11=Custom 12=12,5 18=10 26=40000 33=#4 34=128 43 1"), 0);
  const auto sptl = Get<SptlRecord>('sptl');
  // The component number is taken from the result, as it depends on registration.
  EXPECT_EQ(sptl, (SptlRecord{'able', sptl.codec, 24, 128}));
  // 12.5 in 16.16 fixed point is 12.5 * 65536 = 0xC8000.
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{512, 0xC8000, 10}));
  // 40000 * 1024 / 8 = 5120000 bytes a second, and a frame at 12.5 a second lasts 1000 / 12.5 =
  // 80.
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{5120000, 80, 256, 256}));
  EXPECT_EQ(Get<MpesRecord>('mpes').multiPass, 1);
  // All key frames, an automatic rate and the first frame rate entry bring the records back to
  // zeros; the last two fields of 'drat' stay.
  ASSERT_EQ(Run("17 24 11=Current 1"), 0);
  EXPECT_EQ(Get<TprlRecord>('tprl'), TprlRecord{});
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{0, 0, 256, 256}));
}

TEST_F(VideoDialog, KeepsWhatNobodyTouchedAndAllOnCancel) {
  ASSERT_EQ(Run("9=Able 1"), 0);
  // 30000/1001 is a little more than the 29.97 on show, so reading the rate back from its text
  // would change it.
  Set('tprl', TprlRecord{512, static_cast<Fixed>((i64{30000} << 16) / 1001), 24});
  // 100000 * 8 / 1024 = 781.25 shows as 781, which by itself would come back as 99968.
  Set('drat', DratRecord{100000, 33, 256, 256});
  Set('hard', HardRecord{1, {{1000000, 5}, {}}});
  const Bytes before = GetBytes('ssta');
  ExpectItems({{11, R"(popup "29.97")"}, {12, "hidden"}, {26, R"(field "781")"}});
  EXPECT_EQ(Run("1"), 0);
  EXPECT_EQ(GetBytes('ssta'), before);
  // Touches settings that are stored at once as well as those that wait for OK; Cancel must undo
  // both kinds.
  EXPECT_EQ(Run("34=1000 33=#1 15 24 9=JPEG 2"), 1);
  EXPECT_EQ(GetBytes('ssta'), before);
  // 50 does not fit 29.97 frames a second, which would give 33, so a new frame rate must leave it
  // alone.
  Set('drat', DratRecord{100000, 50, 256, 256});
  ASSERT_EQ(Run("11=12 1"), 0);
  EXPECT_EQ(Get<DratRecord>('drat').frameDuration, 50u) << "the client's own";
}

TEST_F(VideoDialog, ASecondOkChangesNothingForAnyCompressor) {
  std::size_t count = 0;
  Look([&](Dialog dialog) { count = GetPopupEntries(dialog, stdvideo::kCompressorPopup).size(); });
  // Cancel closes the dialog that was opened just to count the entries.
  ASSERT_EQ(Run("2"), 1);
  for (std::size_t entry = 1; entry <= count; ++entry) {
    // The first OK may settle values to suit the compressor; the second must find nothing left to
    // settle.
    ASSERT_EQ(Run("9=#" + std::to_string(entry) + " 1"), 0) << entry;
    const Bytes first = GetBytes('ssta');
    ASSERT_EQ(Run("1"), 0);
    EXPECT_EQ(GetBytes('ssta'), first) << Summary();
  }
}

TEST_F(VideoDialog, OpensOnTheCompressorInUse) {
  ASSERT_EQ(Run("9=JPEG 1"), 0);
  Set('sptl', SptlRecord{'jpeg', 0, 24, 512});
  // No compressor has this maker, so the first one of the type has to serve.
  Set('cmfr', FourCC{'gone'});
  ExpectItems({{9, R"(popup "JPEG")"}});
  ASSERT_EQ(Run("1"), 0);
  Set('sptl', SptlRecord{'jpeg', 0x7FFF, 24, 512});  // which is no component any more
  ExpectItems({{9, R"(popup "JPEG")"}});
  ASSERT_EQ(Run("1"), 0);

  dialog_compressors::RegisterOther('able', "Other");
  Set('sptl', SptlRecord{'able', 0, 24, 512});
  for (const auto& [maker, name] :
       {std::pair<FourCC, const char*>{0, R"(popup "Able")"}, {'test', R"(popup "Other")"}}) {
    // Set again for each maker, since OK stores the component that was found and the maker would
    // no longer decide.
    Set('sptl', SptlRecord{'able', 0, 24, 512});
    Set('cmfr', maker);
    ExpectItems({{9, name}});
    ASSERT_EQ(Run("1"), 0);
  }
}

TEST_F(VideoDialog, CancelLeavesACompressorChosenAlone) {
  // Component 0 names no particular compressor. Opening the dialog stores the picture settings
  // anew, and Cancel must bring back this very record.
  Set('sptl', SptlRecord{'jpeg', 0, 24, 800});
  ExpectItems({{9, R"(popup "JPEG")"}});
  ASSERT_EQ(Run("2"), 1);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'jpeg', 0, 24, 800}));
}

TEST_F(VideoDialog, CancelLeavesTheCompressorOfAnotherMaker) {
  const Component other = dialog_compressors::RegisterOther('able', "Other");
  CallStdCompressionDefaultsFromPicture(settings_, nullptr, 1);
  // Two compressors share the type 'able', so the type alone would not show whether the right one
  // came back.
  const SptlRecord chosen{'able', other, 24, 512};
  Set('sptl', chosen);
  ASSERT_EQ(Run("2"), 1);
  EXPECT_EQ(Get<SptlRecord>('sptl'), chosen);
}

TEST_F(VideoDialog, KeepsADataRateThatWasSetWithoutAFrameRate) {
  // 50000 * 8 / 1024 = 390.6 shows as 390. Stored from the text it would become 49920, so an
  // unchanged record proves that the loaded value was kept.
  constexpr DratRecord limit{50'000, 20, 1, 2};
  Set('sptl', SptlRecord{'able', 0, 24, 512});
  Set('drat', limit);
  Set('psfr', u32{5});
  ExpectItems({{24, R"(radio "Automatic" off)"}, {26, R"(field "390")"}});
  ASSERT_EQ(Run("1"), 0);
  EXPECT_EQ(Get<DratRecord>('drat'), limit);
  EXPECT_EQ(Get<u32>('psfr'), 5u);
}

TEST_F(VideoDialog, FollowsTheWishesOfACompressor) {
  struct Case {
    u16 wish;
    const char* steps;
    i16 item;
    const char *without, *with;
  };
  const Component codec = FindImageCompressor('able', 0);
  for (const auto& [wish, steps, item, without, with] : {
           Case{0x10, "44", 29, R"(popup "Download")", R"(popup "Download" dimmed)"},
           Case{0x20, "25", 34, "slider 512", "slider 512 dimmed"},
           Case{0x40, "24", 29, R"(popup "Download")", R"(popup "Download" dimmed)"},
           Case{0x80, "", 44, R"-(radio "Faster (one pass)" on)-",
                R"-(radio "Faster (one pass)" off)-"},
           Case{0x100, "", 24, R"(radio "Automatic" off)", R"(radio "Automatic" on)"},
           Case{0x200, "", 34, "slider 512", "slider 768"},
           Case{0x400, "", 34, "slider 512", "slider 512"},
           Case{0x800, "", 33, R"(popup "Millions of colours+")", R"(popup "Millions of colours")"},
       })
    for (const bool wishes : {false, true}) {
      // Bit 8 is set in both runs, so they differ by the wish alone.
      const u16 options = wishes ? wish | 8 : 8;
      // Big-endian, with the options in the low half: 0x800 | 8 gives the bytes 0, 0, 8, 8.
      const u8 published[] = {0, 0, static_cast<u8>(options >> 8), static_cast<u8>(options)};
      StandInPublishResource(codec, 'ccop', 1, sizeof published, published);
      Do(std::string("9=Able ") + steps);
      ExpectItems({{item, wishes ? with : without}});
      ASSERT_EQ(Run("1"), 0);
      // The wish 0x400 cannot be seen on the slider, which shows the spatial quality in both runs;
      // it shows in the stored record.
      EXPECT_EQ(Get<TprlRecord>('tprl').temporalQuality, wishes && wish == 0x400 ? 768u : 512u);
    }
}

TEST_F(VideoDialog, CorrectsNumbersAndStaysOpen) {
  // OK is refused here, so the dialog stays open for the next steps.
  Do("9=Able 11=Custom 12=-3 1");
  ExpectItems({{12, R"(field "0.001")"}});
  Do("12=12x 1");
  ExpectItems({{12, R"(field "15")"}});
  // Two OKs for two corrections: the first mends the key frames, the second the data rate. The
  // tiny frame rate draws none and is stored as 0.
  Do("12=0.0004 18=0 1 26=3000000 1");
  ExpectItems({{18, R"(field "24")"}, {26, R"(field "2097151")"}});
  ASSERT_EQ(Run("1"), 0);
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{512, 0, 24}));
  // 2097151 * 1024 / 8 = 268435328.
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 268435328u);
}

TEST_F(VideoDialog, AStreamingLimitFollowsTheDataRate) {
  ASSERT_EQ(Run("9=Able 26=8 29=Streaming 1"), 0);
  // 8 * 1024 / 8 = 1024 bytes a second, and the limit is three times that.
  EXPECT_EQ(Get<HardRecord>('hard').limits[0].value, 3 * 1024);
  ASSERT_EQ(Run("24 1"), 0);
  EXPECT_EQ(Get<HardRecord>('hard').count, 0);
}

TEST_F(VideoDialog, RatesTooSmallToBeShownAreTakenAway) {
  ASSERT_EQ(Run("9=Able 1"), 0);
  // A frame rate of 1/65536 and a data rate of 127 * 8 / 1024 = 0.99 both show as nothing, so OK
  // stores them as 0. The limit of 381 = 3 * 127 goes with the rate.
  Set('tprl', TprlRecord{512, 1, 24});
  Set('drat', DratRecord{127, 0, 256, 256});
  Set('hard', HardRecord{1, {{381, 3}, {}}});
  ExpectItems({{11, R"(popup "Current")"}, {24, R"(radio "Automatic" on)"}});
  ASSERT_EQ(Run("1"), 0);
  EXPECT_EQ(Get<TprlRecord>('tprl').frameRate, 0);
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 0u);
  EXPECT_EQ(Get<HardRecord>('hard').count, 0);
}

TEST_F(VideoDialog, OptionOverTheSliderSetsTheTemporalQuality) {
  ASSERT_EQ(Run("9=Able Option-34=900 1"), 0);
  EXPECT_EQ(Get<TprlRecord>('tprl').temporalQuality, 900u);
  // The spatial quality keeps its value although the same slider was moved.
  EXPECT_EQ(u32{Get<SptlRecord>('sptl').spatialQuality}, 512u);
}

TEST_F(VideoDialog, OffersACompressorsPanelOrItsDialog) {
  Do("9=Bare");
  ExpectItems({{33, "hidden"}, {34, "hidden"}, {43, "hidden"}, {46, "hidden"}});
  // Two compressors are chosen in a row to show that the shift of the panel's area does not add
  // up.
  Do("9=Void 9=Panel");
  Look([](Dialog dialog) {
    EXPECT_EQ(GetDialogItemRect(dialog, 53).top, 436 - stdvideo::kDepthRowHeight);
  });
  Do("53");
  ExpectItems({{53, R"(check "Fast" on)"}});
  ASSERT_EQ(Run("1"), 0);
  EXPECT_EQ(GetBytes('cdec'), Bytes{1});
  Do("9=Dialog");
  ExpectItems({{53, "missing"}});
  // The first 1 closes the compressor's own dialog, the second this one.
  ASSERT_EQ(Run("46 1 1"), 0);
  EXPECT_EQ(GetBytes('cdec'), Bytes{7});
}

TEST_F(VideoDialog, ThePreviewGetsTheOptionsOfAPanelWhereAFieldHasBeen) {
  Bytes before;
  // Item 54 is a text field in the first panel and a popup in the next; the emptied field must not
  // get in the way of the new item.
  Do("9=Panel 54= 9=\"DV - PAL\"");
  Look([&](Dialog) { before = GetBytes('cdec'); });
  Do("54=#2");
  // The options must be stored right after the hit, before OK, since the preview reads them from
  // there.
  Look([&](Dialog) { EXPECT_NE(GetBytes('cdec'), before); });
  ASSERT_EQ(Run("1"), 0);
}

TEST_F(VideoDialog, TheOptionsOfAMissingCompressorAreDropped) {
  Set('sptl', SptlRecord{'gone', 0, 24, 512});
  // These bytes belong to 'gone' and mean nothing to the compressor taken in its place.
  SetBytes('cdec', Bytes{9});
  ASSERT_EQ(Run("1"), 0);
  EXPECT_EQ(GetBytes('cdec'), Bytes());
}

TEST_F(VideoDialog, AFieldGoesWithItsButton) {
  Do("9=Able 15 24");
  ExpectItems({{16, R"(radio "Every" off)"}, {25, R"(radio "Restrict to" off)"}});
  // Clicks into the fields themselves, which must switch on their buttons.
  Do("18 26");
  ExpectItems({{16, R"(radio "Every" on)"}, {25, R"(radio "Restrict to" on)"}});
  // After the button has cleared the field, typing must no longer reach it; the focus has moved to
  // an item without size.
  for (const char* steps : {"18=5 15 type=7", "18=5 17 type=7", "26=5 24 type=7"}) {
    Do(steps);
    // The first character of the steps tells which field was used: '1' for 18, '2' for 26.
    ExpectItems({{*steps == '1' ? 18 : 26, R"(field "")"}});
  }
  ASSERT_EQ(Run("1"), 0);
}

TEST_F(VideoDialog, ThePreviewFollowsTheQualityAndLeavesThePasses) {
  NeedLinuxFor("libjpeg");
  ASSERT_EQ(Run("9=JPEG 1"), 0);
  Set('mpes', MpesRecord{1, 5});
  const OwnedHandle picture = NoisePicture();
  CallStdCompressionSetTestImagePicture(settings_, picture.Get(), nullptr, 0);
  std::vector<Bytes> seen;
  for (const char* step : {"34=0", "34=1024", "34=0"}) {
    Do(step);
    Look([&](Dialog dialog) {
      const Rect preview = GetDialogItemRect(dialog, stdvideo::kPreview);
      seen.push_back(PixelsOf(dialog, &preview));
    });
  }
  ASSERT_EQ(Run("1"), 0);
  ASSERT_EQ(seen.size(), 3u);
  // The same quality gives the same pixels again, so the difference comes from the slider.
  EXPECT_TRUE(seen[0] != seen[1] && seen[0] == seen[2]);
  // The preview empties this record while it compresses and has to put it back.
  EXPECT_EQ(Get<MpesRecord>('mpes'), (MpesRecord{1, 5}));
}

TEST_F(VideoDialog, ThePreviewHasNoBarsOfTheFramesToCome) {
  NeedLinuxFor("libjpeg");
  ASSERT_EQ(Run("9=JPEG 1"), 0);
  const OwnedHandle picture = NoisePicture();
  CallStdCompressionSetTestImagePicture(settings_, picture.Get(), nullptr, 0);
  std::vector<Bytes> seen;
  for (const bool letterbox : {false, true}) {
    if (letterbox) {
      Set('scam', FourCC{'lett'});
      // These settings would add bars or crop exported frames, but the preview must look as it did
      // without them.
      Set('pasp', std::array<u32, 2>{10, 11});
      Set('clap', std::array<u32, 8>{704, 1, 480, 1, 0, 1, 0, 1});
    }
    Look([&](Dialog dialog) {
      const Rect preview = GetDialogItemRect(dialog, stdvideo::kPreview);
      seen.push_back(PixelsOf(dialog, &preview));
    });
    ASSERT_EQ(Run("1"), 0);
  }
  ASSERT_EQ(seen.size(), 2u);
  EXPECT_TRUE(seen[0] == seen[1]);
}

TEST_F(VideoDialog, ThePreviewComesCloserToThePictureAndIsDraggedWhereThatGoesOn) {
  NeedLinuxFor("libjpeg");
  constexpr i16 kOwnSize = 1;
  film::Frame image = film::Film(1600, 100, 0);
  const OwnedHandle picture = PictureOf(image);
  CallStdCompressionSetTestImagePicture(settings_, picture.Get(), nullptr, kOwnSize);
  std::vector<Bytes> seen;
  Do("9=JPEG");
  // Five rising qualities, then a drag downwards and one sideways.
  for (const char* step : {"34=0", "34=256", "34=512", "34=768", "34=1024", "50=0,40", "50=60,0"}) {
    Do(step);
    Look([&](Dialog dialog) {
      const Rect preview = GetDialogItemRect(dialog, stdvideo::kPreview);
      seen.push_back(PixelsOf(dialog, &preview));
    });
  }
  ASSERT_EQ(Run("1"), 0);
  ASSERT_EQ(seen.size(), 7u);
  // Adds up the differences to the picture at quality 1024, which is the fifth one seen.
  const auto distanceToBest = [&](std::size_t step) {
    return std::inner_product(seen[step].begin(), seen[step].end(), seen[4].begin(), 0, std::plus(),
                              [](u8 a, u8 b) { return std::abs(a - b); });
  };
  for (std::size_t step = 1; step <= 4; ++step)
    EXPECT_LT(distanceToBest(step), distanceToBest(step - 1)) << step;
  // The picture is 100 high and 1600 wide: the vertical drag has nothing more to show, the
  // sideways one does.
  EXPECT_EQ(distanceToBest(5), 0);
  EXPECT_GT(distanceToBest(6), 0);
}

TEST_F(VideoDialog, AFailingAllocationLeavesTheSettings) {
  ASSERT_EQ(Run("9=Panel 53 1"), 0);
  const Bytes before = GetBytes('ssta');
  // One run is cancelled and the other changes nothing, so the settings must come out the same
  // whether or not an allocation fails.
  for (const char* steps : {"9=Able 34=100 2", "1"})
    FailEachAllocation([&] {
      const ComponentResult result = Run(steps);
      // Turned off before the settings are read, as reading them allocates too.
      StandInFailAllocation(-1);
      // A run that fails early leaves steps unplayed, which would otherwise reach the next run.
      DropInput();
      EXPECT_EQ(GetBytes('ssta'), before) << steps;
      // 1 is the expected answer to Cancel and counts as success here.
      return static_cast<Status>(result == 1 ? kSuccess : result);
    });
}

}  // namespace
