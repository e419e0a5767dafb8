/*
 * Tests the sound dialog in two ways. SoundDialog queues steps, runs the whole dialog through a
 * settings request and reads the stored settings back; the SoundChoices tests call the rules
 * directly and need no window. Steps and expectations have to be queued before the request, which
 * returns only when the dialog has ended.
 */
#include "dialogs/dialog_testing.h"
#include "settings/other_compressor_testing.h"
#include "settings/settings_testing.h"
#include "settings/stdsound1/dialog/choices.h"

namespace {

class SoundDialog : public SettingsTest {
 protected:
  // Set in the constructor, which gtest runs before SetUp and the test body.
  SoundDialog() { kind_ = 'soun'; }

  ComponentResult Run(const std::string& steps) {
    Do(steps);
    return CallStdCompressionRequestImageSettings(settings_);
  }
};

TEST_F(SoundDialog, StoresWhatIsChosenInBothArrangements) {
  // Flag 0x20 picks one dialog resource and 0 the other; the same steps must work in both.
  for (const u32 flags : {0x20u, 0u}) {
    Set('ssta', Handle{});
    Set('pref', flags);
    ExpectItems({{3, R"(field "44.100")"}, {13, R"(popup "Uncompressed")"}});
    // Types the rate with a comma and picks mono. The floating point format rules out 8 bits,
    // hence the dimmed button.
    Do(R"(13="32-bit floating point" 3=22,05 6)");
    ExpectItems({{4, R"(radio "8 bits" off dimmed)"}, {8, R"(popup "22.050")"}});
    ASSERT_EQ(Run("1"), 0);
    EXPECT_EQ(Get<FourCC>('ssct'), FourCC{'fl32'});
    EXPECT_EQ(Get<u32>('ssrt'), 22050u << 16);
    EXPECT_EQ(Get<u16>('sscc'), 1);
  }
}

TEST_F(SoundDialog, KeepsWhatNobodyTouchedAndAllOnCancel) {
  // The field shows only 11.127, so an OK that read the text back would change the stored bytes.
  Set('ssrt', 0x2B7745D1u);  // 11127.27 Hz
  const std::vector<u8> before = GetBytes('ssta');
  EXPECT_EQ(Run("1"), 0);
  EXPECT_EQ(GetBytes('ssta'), before);
  // Changes sample size, channels, rate and format before item 2 cancels; none of it may be
  // stored.
  EXPECT_EQ(Run("4 6 8=#4 13=#3 2"), kCancelled);
  EXPECT_EQ(GetBytes('ssta'), before);
}

TEST_F(SoundDialog, AnInputRateCountsOnlyForACompressorThatChangesTheRate) {
  const ComponentSpec search{'scom', 'ulaw', 0, 0, 0};
  const Component codec = HostComponentNextMatch(0, &search);
  Set('ssct', FourCC{'ulaw'});
  // The last published byte tells whether the compressor changes the rate. With 8, the dialog
  // starts from the input rate and OK stores 48000; with 0, the input rate is ignored and 22050
  // stays.
  for (const u8 flags : {0, 8}) {
    const u8 published[8] = {0, 0, 0, 0, 0, 0, 0, flags};
    StandInPublishResource(codec, 'snfo', 1, sizeof published, published);
    Set('rcok', u8{1});
    Set('ssrt', 22050u << 16);
    Set('ssir', 48000u << 16);
    EXPECT_EQ(Run("1"), 0);
    EXPECT_EQ(Get<u32>('ssrt'), (flags ? 48000u : 22050u) << 16);
  }
  // Replaces the published bytes with nothing, so that the flag does not reach later tests.
  StandInPublishResource(codec, 'snfo', 1, 0, nullptr);
}

TEST_F(SoundDialog, ACompressorNamesItsRatesAndTheOneThatItMakes) {
  for (const FourCC name : {'evaw', 'wave'}) {
    OtherCompressor::Register(name);
    Set('ssta', Handle{});
    Set('rcok', u8{1});
    Set('ssct', OtherCompressor::kFormat);
    ExpectItems({{3, R"(field "32.000")"}, {8, R"(popup "32.000")"}});
    // The first OK is refused, since 22.05 is not a listed rate, and the dialog stays open with a
    // beep. The second rate of the menu, 16000, is then accepted: it is what goes in, while 8000
    // is the rate that comes out.
    ASSERT_EQ(Run("3=22.05 1 8=#2 1"), 0);
    EXPECT_EQ(StandInTakeBeeps(), 1) << "not among its rates";
    EXPECT_EQ(Get<u32>('ssrt'), 8000u << 16);
    EXPECT_EQ(Get<u32>('ssir'), 16000u << 16);
    EXPECT_EQ(OtherCompressor::rate, 16000u << 16);
  }
  const std::string& notes = OtherCompressor::notes;
  // Each search finds the first mention, so these lines check the order in which the compressor
  // was called, not how often.
  EXPECT_LT(notes.find("crtl"), notes.find("cprt="));
  EXPECT_LT(notes.find("cpct="), notes.find("cmfa"));
  EXPECT_LT(notes.find("cpct="), notes.find("optd"));
}

TEST_F(SoundDialog, ASecondOkChangesNothingForAnyFormat) {
  const std::size_t formats = GetBytes('avai').size() / sizeof(FourCC);
  ASSERT_GT(formats, 0u);
  for (std::size_t i = 0; i < formats; ++i) {
    // Entry 1 is the uncompressed one and entry 2 the separator, so the other formats start at 3.
    ASSERT_EQ(Run("13=#" + std::to_string(i + 3) + " 1"), 0);
    const std::vector<u8> first = GetBytes('ssta');
    ASSERT_EQ(Run("1"), 0);
    // Storing an accepted choice again must give the same bytes, or settings would drift with
    // every visit to the dialog.
    EXPECT_EQ(GetBytes('ssta'), first) << Summary();
  }
}

TEST_F(SoundDialog, RefusesLettersAndLowRates) {
  StandInTakeBeeps();
  // The letter beeps at once, and 0.5 kHz beeps at the first OK as below the lowest rate. The
  // corrected 44.1 then passes.
  EXPECT_EQ(Run("x 3=0.5 1 3=44.1 1"), 0);
  EXPECT_EQ(StandInTakeBeeps(), 2);
  // 0xAC44 is 44100, in the upper half of a 16.16 number.
  EXPECT_EQ(Get<u32>('ssrt'), 0xAC440000);
}

TEST_F(SoundDialog, WithoutAFormatToOfferTheStoredOneStays) {
  // A list that matches no format leaves the menu empty, and then KeepFormatInMenu does not touch
  // the stored one.
  SetBytes('ctyl', std::vector<u8>{1, 2, 3, 4});
  EXPECT_EQ(Run("1"), 0);
  EXPECT_EQ(Get<FourCC>('ssct'), FourCC{'twos'});
}

TEST_F(SoundDialog, SurvivesEachFailingAllocation) {
  FailEachAllocation([&] {
    // Each round starts with the same three hits, whatever the failed one before it left unread.
    DropInput();
    StandInPostHit(stdsound1::kFormatPopup, 3);
    StandInPostHit(stdsound1::kRatePopup, 2);
    StandInPostHit(stdsound1::kOk);
    const ComponentResult result = CallStdCompressionRequestImageSettings(settings_);
    EXPECT_NE(result, kResourceMissing) << "it is there, only the dialog cannot be made";
    return static_cast<Status>(result);
  });
}

TEST(SoundChoices, TypedRatesMustBeNumbersInRange) {
  // A plus sign, a comma, a leading zero and a unit after a space are all accepted.
  for (const char* text : {"22.05", "+22,05", "022.05 kHz"}) {
    stdsound1::Choices choices{.formats = {}, .rate = 8000u << 16, .rateText = text};
    EXPECT_FALSE(Apply(choices, {stdsound1::kOk}).refused) << text;
    EXPECT_EQ(choices.rate, 22050u << 16) << text;
  }
  // 66 kHz does not fit into 16.16, 0.999 is below the lowest rate, and 8k has no space before its
  // unit.
  for (const char* text : {"-1", "", "0.999", "66", "1.2.3", "8k"}) {
    stdsound1::Choices choices{.formats = {}, .rate = 8000u << 16, .rateText = text};
    EXPECT_TRUE(Apply(choices, {stdsound1::kOk}).refused) << text;
  }
}

TEST(SoundChoices, OnlyWhatTheCompressorCanDoIsAccepted) {
  using namespace stdsound1;
  constexpr u32 odd = 0x56EE8BA3;  // 22254.545 Hz
  Choices choices{.formats = {}, .rate = 44100u << 16, .sampleSize = 16, .channels = 2};
  // 44100 is not listed, so the first rate replaces it; 16 bits and stereo give way to 8 bits and
  // mono.
  choices.FitTo({.rates = {8000u << 16, odd}, .sampleSize = 8, .stereo = false});
  EXPECT_EQ(std::tuple(choices.rate, choices.sampleSize, choices.channels),
            std::tuple(8000u << 16, 8, 1));
  Apply(choices, {kRateField, 0, "16"});
  EXPECT_TRUE(Apply(choices, {kOk}).refused);
  // The odd rate can be reached from the menu or by typing its rounded text. Both must give the
  // exact stored value, not 22255 Hz.
  for (const Hit& hit : {Hit{kRatePopup, 2}, Hit{kRateField, 0, "22.255"}}) {
    choices.rate = 8000u << 16;
    Apply(choices, hit);
    EXPECT_FALSE(Apply(choices, {kOk}).refused);
    EXPECT_EQ(choices.rate, odd);
  }
}

}  // namespace
