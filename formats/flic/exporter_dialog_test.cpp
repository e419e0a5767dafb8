/*
 * Plays typed steps into the dialog of the 'FLI ' exporter and checks its outcome and the settings
 * atoms it leaves. A rate is stored even after a cancel; an unusable entry keeps the dialog open.
 */
#include "export/export_dialog_testing.h"

namespace {

class FlicDialog : public ExportDialogTest {
 protected:
  FlicDialog() : ExportDialogTest('FLI ') {}
};

TEST_F(FlicDialog, SettlesTheRateAlsoWhenItIsCancelled) {
  ExpectItems({{5, R"(radio "A fixed set, with many greys" on)"}, {10, R"(field "10")"}});
  EXPECT_EQ(RunDialog("4 11=25 Escape"), kCancelled);
  EXPECT_EQ(StoredAtom({'time', 'fps '}), (Bytes{0, 10, 0, 0}));
}

TEST_F(FlicDialog, StaysOpenUntilTheRateCanBeUsed) {
  for (const auto& [steps, selected] : {std::pair("10=600 1", "600"),
                                        {"Backspace Return", "0"},
                                        {"10=1.2,34 1", ",34"},
                                        {"10=1-", ""}}) {
    Do(steps);
    ExpectRefusal(selected);
  }
  Confirm("10=12,5 6");
  // The rate is 16.16 fixed point, high byte first: 12,5 becomes 0x000C8000, which is 12 + 0x8000
  // / 65536.
  EXPECT_EQ(StoredAtom({'time', 'fps '}), (Bytes{0, 0x0C, 0x80, 0}));
  EXPECT_EQ(StoredAtom({'colr', 'ctid'}), (Bytes{0, 0, 0, 3}));
  Confirm("11=8");
  EXPECT_EQ(StoredAtom({'time', 'fps '}), (Bytes{0, 8, 0, 0}));
}

}  // namespace
