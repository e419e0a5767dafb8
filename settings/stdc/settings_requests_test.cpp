/*
 * Checks which settings are in place after the settings dialog was requested, directly or by
 * beginning a sequence without complete settings. Input for the dialog is queued with Do before
 * the call that opens it; that call then returns 0 when the dialog is accepted and 1 when it is
 * cancelled.
 */
#include "dialogs/dialog_testing.h"
#include "settings/settings_testing.h"

using settings::SptlRecord;

using SettingsRequests = SettingsTest;

// What the dialog opens with, when nothing has been chosen yet.
TEST_F(SettingsRequests, BeginWithSettingsThatSuitTheTestImage) {
  constexpr i16 noDefaultsFromIt = 4;
  const PixMapHandle pixels = NewPixels(4);
  struct Case {
    i16 flags;
    SptlRecord image, sequence;
  };
  // The flag only affects requests for images, which then ignore the test image and get 'jpeg' at
  // depth 32. Those for a sequence still follow the 4-bit pixels.
  for (const auto& [flags, image, sequence] : {
           Case{0, {'smc ', 0, 4, 512}, {'rle ', 0, 4, 512}},
           Case{noDefaultsFromIt, {'jpeg', 0, 32, 512}, {'rle ', 0, 4, 512}},
       }) {
    CallStdCompressionSetTestImagePixMap(settings_, pixels, nullptr, flags);
    // A null 'ssta' clears the settings; otherwise the request would find the earlier ones and
    // make no defaults.
    Set('ssta', Handle());
    CallStdCompressionRequestImageSettings(settings_);
    EXPECT_EQ(Get<SptlRecord>('sptl'), image);
    Set('ssta', Handle());
    CallStdCompressionRequestSequenceSettings(settings_);
    EXPECT_EQ(Get<SptlRecord>('sptl'), sequence);
  }
}

TEST_F(SettingsRequests, AreMadeForASequenceWithoutSettings) {
  ImageDescHandle description = nullptr;
  Do("Escape");
  EXPECT_EQ(CallStdCompressionSequenceBegin(settings_, NewPixels(4), nullptr, &description), 1);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'rle ', 0, 4, 512}));
  EXPECT_TRUE(Has('tprl'));
}

TEST_F(SettingsRequests, ForASequenceLeaveWhatWasSetWhenCancelled) {
  // A quality of 800 differs from the 512 of the defaults, so defaults left behind after
  // cancelling would show.
  constexpr SptlRecord chosen{'jpeg', 0, 32, 800};
  constexpr settings::DratRecord limit{50'000, 20, 1, 2};
  for (const bool begins : {false, true}) {
    Set('ssta', Handle());
    Set('sptl', chosen);
    Set('drat', limit);
    Do("Escape");
    EXPECT_EQ(begins ? CallStdCompressionSequenceBegin(settings_, NewPixels(32), nullptr, nullptr)
                     : CallStdCompressionRequestSequenceSettings(settings_),
              1);
    EXPECT_EQ(Get<SptlRecord>('sptl'), chosen) << begins;
    EXPECT_EQ(Get<settings::DratRecord>('drat'), limit) << begins;
  }
}

TEST_F(SettingsRequests, ForASequenceCanBeAcceptedAfterThoseForAnImage) {
  // One press of item 1 for each of the two dialogs.
  Do("1 1");
  EXPECT_EQ(CallStdCompressionRequestImageSettings(settings_), 0);
  EXPECT_EQ(Get<settings::TprlRecord>('tprl'), settings::TprlRecord{});
  EXPECT_EQ(CallStdCompressionRequestSequenceSettings(settings_), 0);
  // The zeros left by the image dialog have been replaced by a default rate, 12.0 as Fixed.
  EXPECT_EQ(Get<settings::TprlRecord>('tprl').frameRate, 12 << 16);
}

TEST_F(SettingsRequests, ForASequenceOpenOnTheCompressorChosenForImages) {
  Do("5=\"Motion JPEG A\" 7=700 1");
  EXPECT_EQ(CallStdCompressionRequestImageSettings(settings_), 0);
  const auto chosen = Get<SptlRecord>('sptl');
  EXPECT_EQ(chosen.codecType, FourCC{'mjpa'});
  ExpectItems({{5, R"(popup "Motion JPEG A")"}, {7, "slider 700"}});
  Do("1");
  EXPECT_EQ(CallStdCompressionRequestSequenceSettings(settings_), 0);
  // Defaults for a sequence were made in between, but the compressor record was put back over them
  // before the dialog opened.
  EXPECT_EQ(Get<SptlRecord>('sptl'), chosen);
}
