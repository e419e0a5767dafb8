/*
 * Opens each exporter of both types in turn and plays the steps that use its dialog. One test
 * follows the stored settings through confirming, cancelling and restoring; the other cancels the
 * dialog while allocations fail and checks the state that it shares with its client. Both compare
 * with what was noted before the dialog ran.
 */
#include "export/export_dialog_testing.h"
#include "host/atom_values.h"
#include "host/resources.h"
#include "runtime/all_components_testing.h"

// What holds for the dialog of every exporter.

namespace {

class EveryExportDialog : public ExportDialogTest {
 protected:
  void ForEachExporter(const std::function<void(const std::string& steps)>& test) {
    HostMovieSetDefaultDataRef(movie_.get(), alias_.Get(), 'alis');
    std::ofstream(file_) << "the movie of the media link";
    for (const FourCC type : {'spit', 'spt1'})
      for (const Component component : AllComponents(type)) {
        SCOPED_TRACE(NameOf(component));
        ASSERT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
        Confirm();
        test(StepsThroughExportDialog(SpecOf(component).subtype));
        CString reason;
        EXPECT_EQ(StandInEndInput(&reason), 0) << reason;
      }
  }

  Bytes Stored() const {
    const OwnedHandle atoms = SettingsAtoms();
    const std::span<const u8> bytes = HandleBytes(atoms.Get());
    return {bytes.begin(), bytes.end()};
  }

  // Behind the next button that opens the host's effects.
  static void LetUserChooseAFilter() {
    // The answer is laid down before the dialog runs. The four bytes are the letters of the name
    // without the zero at its end.
    OwnedHandle filter;
    HostAtomContainerCreate(filter.Out());
    HostAtomAddChild(filter.Get(), 0, 'what', 1, 0, 4, "blur");
    StandInAnswerEffectsDialog(filter.Get(), nullptr, kEffectAccepted);
  }
};

TEST_F(EveryExportDialog, ChangesTheSettingsOnlyByWhatIsUsedAndConfirmedUntilTheyAreRestored) {
  ForEachExporter([this](const std::string& steps) {
    const OwnedHandle atoms = SettingsAtoms();
    // The settings go in once before they are noted, so that the bytes compared are already in the
    // form that restoring them gives at the end.
    ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
    const Bytes first = Stored();
    Confirm();
    EXPECT_EQ(Stored(), first);
    // The same steps are used twice, first with 2 to cancel, which must change nothing, and then
    // confirmed, which must.
    EXPECT_EQ(RunDialog(steps + " 2"), kCancelled);
    EXPECT_EQ(Stored(), first);
    LetUserChooseAFilter();
    Confirm(steps);
    EXPECT_NE(Stored(), first);
    if (StoredAtom({'ftyp'})) return;  // images keep their settings where a container has none
    EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
    EXPECT_EQ(Stored(), first);
  });
}

TEST_F(EveryExportDialog, LeavesPortAndResourcesAsTheyWereWhicheverAllocationFails) {
  const TestResources clients("");
  const ResFile resources = HostCurrentResourceFile();
  const Port port = HostPortGetCurrent();
  ForEachExporter([&](const std::string& steps) {
    FailEachAllocation([&] {
      // Each attempt gets its steps anew. One that fails early leaves some unused, and these are
      // dropped before the next attempt.
      StandInPostSteps((steps + " 2").c_str());
      Bool8 cancelled = 0;
      const ComponentResult result =
          CallMovieExporterDoUserDialog(Exporter(), movie_.get(), nullptr, 0, 0, &cancelled);
      DropInput();
      EXPECT_EQ(HostCurrentResourceFile(), resources);
      EXPECT_EQ(HostPortGetCurrent(), port);
      return static_cast<Status>(result);
    });
  });
}

}  // namespace
