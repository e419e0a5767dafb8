/*
 * Drives the export dialog by scripts of item numbers and checks the stored settings, the items
 * shown and the files written.
 */
#include "dialogs/dialog_items.h"
#include "export/export_dialog_testing.h"
#include "support/program_testing.h"

namespace {

class SequenceDialog : public ExportDialogTest {
 protected:
  SequenceDialog() : ExportDialogTest('grex') {}

  // The quality is put together from two bytes, high one first: 1 and 44 give 1 * 256 + 44 = 300.
  std::optional<int> StoredQuality() const {
    const std::optional<Bytes> spatial = StoredAtom({'vide', 'sptl'});
    return spatial ? std::optional(spatial->at(12) << 8 | spatial->at(13)) : std::nullopt;
  }
};

TEST_F(SequenceDialog, TheChoicesReachTheFiles) {
  movie_ = NewTestMovie();
  AddPictureTrack(movie_.get(), {.count = 50});
  // Takes the second usual rate and switches the space off, hence out1.png and not "out 1.png".
  Confirm("8=2 9");
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  EXPECT_EQ(RunCommand("cd " + Quote(folder_.Path()) +
                       " && /usr/bin/python3 -c 'import sys; from PIL import Image\n"
                       "for name in sys.argv[1:]: print(name, Image.open(name).format)' *")
                .output,
            "out1.png PNG\nout2.png PNG\nout3.png PNG\nout4.png PNG\n");
}

TEST_F(SequenceDialog, OptionsBelongToTheirFormat) {
  ExpectItems({{4, R"(popup "PNG")"}, {5, R"(button "Options..." dimmed)"}, {7, R"(field "")"}});
  Look([](Dialog dialog) {
    EXPECT_EQ(GetPopupEntries(dialog, 4), (std::vector<std::string>{"JPEG", "PNG"}));
  });
  // Within the options, 4 is the slider, 1 keeps the value and 2 drops it, so 900 is lost.
  // Choosing JPEG again must not reset the 300.
  Confirm("4=JPEG 5 4=300 1 5 4=900 2 4=JPEG");
  EXPECT_EQ(StoredQuality(), 300);
  Do("5");
  ExpectItems({{4, "slider 300"}});
  Confirm("2 4=PNG 4=JPEG");
  EXPECT_EQ(StoredQuality(), std::nullopt);
}

TEST_F(SequenceDialog, AFormatThatIsMissingGivesWayToTheOneThatIsShown) {
  // No such exporter is offered, so the first by name takes its place.
  SetAtom(0, 'ftyp', {'T', 'I', 'F', 'F'});
  ExpectItems({{4, R"(popup "JPEG")"}, {5, R"(button "Options...")"}});
  Confirm();
  EXPECT_EQ(StoredAtom({'ftyp'}), (Bytes{'J', 'P', 'E', 'G'}));
}

}  // namespace
