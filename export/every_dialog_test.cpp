#include "export/export_dialog_testing.h"
#include "host/resources.h"
#include "runtime/all_components_testing.h"

// What holds for the dialog of every exporter.

namespace {

// Steps that use every item of the dialog, and confirm those that open over it.
std::string StepsThroughAll(FourCC subtype) {
  switch (subtype) {
    case 'MooV':
      return R"(3 "9=Motion JPEG A" 1 4 5 4=Custom 5=64 6=48 7 8=Crop 9 1 6 3=8 1 11 15=#2 14 7 7 8)";
    case 'VfW ':
      return R"(5 "5=DV - PAL" 1 6 3=8 1 3 3 4)";
    case 'FLI ':
      return "4 5 6 11=25 10=3";
    case 'grex':
      return "4=JPEG 5 4=100 1 8=25 7=3 9";
    case 'dvc!':
      return "5 4 5 7 8=#2 10=DVCPRO 12=#2 13=#2 15 14=Crop";
    case 'embd':
      return "4=a 6=b 8=c 10=1 14=7 15=#3 16=#3 17 18 19 20 21 25=d 29=e 32";
    default:
      return "13=Uncompressed 8=#5 3=8 5 4 7 6";
  }
}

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
        test(StepsThroughAll(SpecOf(component).subtype));
        CString reason;
        EXPECT_EQ(StandInEndInput(&reason), 0) << reason;
      }
  }

  Bytes Stored() const {
    const OwnedHandle atoms = SettingsAtoms();
    const std::span<const u8> bytes = HandleBytes(atoms.Get());
    return {bytes.begin(), bytes.end()};
  }
};

TEST_F(EveryExportDialog, ChangesTheSettingsOnlyByWhatIsUsedAndConfirmed) {
  ForEachExporter([this](const std::string& steps) {
    const Bytes first = Stored();
    Confirm();
    EXPECT_EQ(Stored(), first);
    EXPECT_EQ(RunDialog(steps + " 2"), kCancelled);
    EXPECT_EQ(Stored(), first);
    Confirm(steps);
    EXPECT_NE(Stored(), first);
  });
}

TEST_F(EveryExportDialog, LeavesPortAndResourcesAsTheyWereWhicheverAllocationFails) {
  const TestResources clients("");
  const ResFile resources = HostCurrentResourceFile();
  const Port port = HostPortGetCurrent();
  ForEachExporter([&](const std::string& steps) {
    FailEachAllocation([&] {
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
