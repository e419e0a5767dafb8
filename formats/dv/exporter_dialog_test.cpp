/*
 * Tests the choices twice: directly on ExportChoices, then through a dialog whose item strings
 * name item numbers and new values, with the stored atoms and an exported file as evidence.
 */
#include "formats/dv/exporter_dialog.h"

#include "dialogs/dialog_items.h"
#include "export/export_dialog_testing.h"

namespace dv {
namespace {

TEST(DvExportChoices, TheConsumerFormatGetsItsSoundBack) {
  ExportChoices choices({.soundRate = 44100u << 16}, true);
  // The professional entries 2 and 3 force locked sound at 48 kHz; entry 1 must bring back the
  // stored 44.1 kHz, unlocked.
  for (const auto& [entry, locked, rate] :
       {std::tuple(2, true, 48000u), {3, true, 48000u}, {1, false, 44100u}}) {
    choices.Apply({kFormatPopup, entry});
    EXPECT_EQ(choices.Settings().lockedSound, locked) << entry;
    EXPECT_EQ(choices.Settings().soundRate, rate << 16) << entry;
  }
}

class DvDialog : public ExportDialogTest {
 protected:
  DvDialog() : ExportDialogTest('dvc!') {}
};

TEST_F(DvDialog, TheChoicesReachTheStream) {
  Do("10=DVCPRO");
  ExpectItems({{7, R"(check "Locked to the video" on dimmed)"}, {8, R"(popup "48 kHz" dimmed)"}});
  Do("10=DV");
  ExpectItems({{7, R"(check "Locked to the video" off)"},
               {8, R"(popup "32 kHz")"},
               {14, R"(popup "Letterbox" dimmed)"}});
  // Item 15 wakes the dimmed popup 14; its two further clicks end with scaling on again, and Crop
  // must survive them.
  Confirm("5 7 8=#3 12=Progressive 13=16:9 15 14=Crop 15 15");
  for (const FourCC flag : {'lock', 'prog', '16x9'}) EXPECT_EQ(StoredAtom({flag}), Bytes{1});
  // The rate is big-endian 16.16 fixed point: 0xBB80 is 48000, with no fraction.
  EXPECT_EQ(StoredAtom({'ssrt'}), (Bytes{0xBB, 0x80, 0, 0}));
  EXPECT_EQ(StoredAtom({'scam'}), (Bytes{'t', 'r', 'i', 'm'}));
  ASSERT_EQ(Export(movie_.get(), nullptr, 0, 48), kSuccess);
  EXPECT_EQ(FileBytes().size(), 2 * 144000u);
}

TEST_F(DvDialog, OfWhatItCannotShowOnlyAFormatWithoutCompressorChanges) {
  // 0x5622 is 22050 Hz, which must come through OK unchanged, as must the scaling.
  const Bytes rate{0x56, 0x22, 0, 0}, scaling{'f', 'i', 't', ' '}, format{'d', 'v', 'p', '5'};
  SetAtom(0, 'ssrt', rate);
  SetAtom(0, 'scam', scaling);
  SetAtom(0, 'dvcf', format);
  Look([](Dialog dialog) { EXPECT_EQ(GetPopupEntries(dialog, 10).size(), 2u); });
  EXPECT_EQ(RunDialog("8 2"), kCancelled);
  EXPECT_EQ(StoredAtom({'dvcf'}), format);
  Confirm("8");
  EXPECT_EQ(StoredAtom({'dvcf'}), (Bytes{'d', 'v', ' ', ' '}));
  EXPECT_EQ(StoredAtom({'ssrt'}), rate);
  EXPECT_EQ(StoredAtom({'scam'}), scaling);
}

}  // namespace
}  // namespace dv
