/*
 * Tests the settings panel inside a client's dialog that can hold several panels side by side.
 * ClientDialog appends each panel's items after its own four, installs the panels, passes on
 * events and hits, and removes them at the end, which hands the values to the TestClient of each.
 * Append must come before Install, as it records the number before each panel's first item. The
 * steps are lined up before Run, as for the settings dialog itself.
 */
#include "dialogs/modal_dialog.h"
#include "host/owned_instance.h"
#include "settings/stdc/dialog/dialog_run_testing.h"
#include "settings/stdc/panel_client_testing.h"

namespace {

// The dialog's number 600 is the one that modal_ opens.
constexpr char kClientResources[] = R"(
dialog 600 1150 440 "Client"
  1 button 480 406  76 22 "OK"
  2 button 396 406  76 22 "Cancel"
  3 field   14 406 200 22
  4 field  220 406 100 22
)";

// A client's dialog, with the panels side by side above its own items.
class ClientDialog {
 public:
  // Covers tests that end early or fail to install. After Run it removes a second time, which has
  // to do no harm.
  ~ClientDialog() { Remove(); }

  ComponentResult Append(Instance settings, const TestClient& client) {
    OwnedHandle items;
    if (modal_.Failure()) return modal_.Failure();
    if (const auto result = CallSettingsPanelGetItems(settings, items.Out())) return result;
    // Taken before the items are appended, so it is 4 for the first panel.
    const i16 first = HostDialogItemCount(Get());
    HostDialogAppendItems(Get(), items.Get(), 0);
    for (i16 item = HostDialogItemCount(Get()); item > first; --item)
      MoveDialogItem(Get(), item, 575 * static_cast<i32>(panels_.size()), 0);
    panels_.push_back({settings, client.instance, first});
    return 0;
  }
  ComponentResult Install() {
    for (const auto& [settings, client, first] : panels_)
      if (const auto result = CallSettingsPanelInstall(settings, client, Get(), first))
        return result;
    return 0;
  }
  // The list is kept, so the same panels can be installed again.
  void Remove() {
    for (const auto& [settings, client, first] : panels_)
      CallSettingsPanelRemove(settings, client, Get(), first);
  }

  void Run() {
    for (i16 item; (item = modal_.NextHit(Filter)) != kCancelItem;) {
      // OK ends the dialog only if no panel refuses it. Any other hit goes to all panels, which
      // must leave alone the numbers that are not theirs.
      Bool8 valid = item == kOkItem;
      for (const auto& [settings, client, first] : panels_)
        valid ? CallSettingsPanelValidate(settings, &valid)
              : CallSettingsPanelItemHit(settings, client, Get(), first, item);
      if (valid) break;
    }
    Remove();
  }

 private:
  struct Panel {
    Instance settings, client;
    i16 first;
  };

  Dialog Get() const { return modal_.Get(); }
  static Bool8 Filter(Dialog dialog, Event* event, i16* item) {
    Bool8 handled = false;
    for (const auto& [settings, client, first] :
         static_cast<ClientDialog*>(HostDialogRecord(dialog))->panels_)
      if (!handled) CallSettingsPanelEvent(settings, client, dialog, first, event, item, &handled);
    return handled;
  }

  // Declared before modal_, which needs these resources when it is built.
  TestResources resources_{kClientResources};
  ModalDialog modal_{0, 600, this};
  std::vector<Panel> panels_;
};

// Item k of the first panel has the number 4 + k, of the second 36 + k.
class StdCPanel : public StdCDialogTest {
 protected:
  void Run() {
    ClientDialog dialog;
    ASSERT_EQ(dialog.Append(settings_, client_), 0);
    ASSERT_EQ(dialog.Install(), 0);
    dialog.Run();
  }

  TestClient client_;
};

TEST_F(StdCPanel, TwoInOneDialogKeepTheirOwnClientsValues) {
  const OwnedInstance second(OpenSettings());
  TestClient other;
  other.codecType = 'able';
  other.temporalQuality = 0;
  Set('pref', settings::kPrefKilobits);

  ClientDialog dialog;
  dialog.Append(settings_, client_);
  dialog.Append(second.Get(), other);
  ASSERT_EQ(dialog.Install(), 0);
  // OK, Cancel and item 14 are hidden in a panel. Item 27 is 4 + 23 and 59 is 36 + 23, the same
  // unit text in both panels, yet only the first was set to kilobits.
  ExpectItems({{5, "hidden"},
               {6, "hidden"},
               {18, "hidden"},
               {36, "hidden"},
               {9, R"(popup "JPEG")"},
               {27, R"(user "kbit per second" dimmed)"},
               {41, R"(popup "Able")"},
               {59, R"(user "KB per second")"},
               {54, R"(check "Key frame every" off)"}});
  // Keys typed into the client's own fields must get past the panels, even a letter that a number
  // field would refuse.
  Do("type=Name Tab type=x");
  ExpectItems({{3, R"(field "Name")"}, {4, R"(field "x")"}});
  Do("9=Average 43=900");
  // The clients already have the new values while the dialog is still open.
  Look([&](Dialog) {
    EXPECT_EQ(client_.codecType, FourCC{'avrg'});
    EXPECT_EQ(client_.spatialQuality, 256u);
    EXPECT_EQ(other.spatialQuality, 900u);
  });
  // Item 26 is the first panel's data rate: 16 kilobits are 2048 bytes. Item 55 is the second
  // panel's key frame field.
  Do("21=8 26=16 55=7 1");
  dialog.Run();
  EXPECT_EQ(std::tie(client_.frameRate, client_.dataRate, client_.keyFrameRate),
            std::tuple(8 << 16, 2048u, 5u));
  EXPECT_EQ(std::tie(other.frameRate, other.dataRate, other.keyFrameRate, other.temporalQuality),
            std::tuple(25 << 16, 1000u, 7u, 900u));
  EXPECT_EQ(StandInTakeBeeps(), 0);
}

TEST_F(StdCPanel, HandsOverTheLastValidNumberAndBeginsWithItAgain) {
  // Item 20 is the frame rate field, and its x makes the panel refuse OK. The dialog then ends
  // without one.
  Do("9=Able 21=Other 20=x 23=9 1");
  ExpectBeeps(1);
  ExpectFocus(20, "x");
  Run();
  // The x is dropped in favour of the last valid rate, while the 9 typed after it still counts.
  EXPECT_EQ(client_.frameRate, 25 << 16);
  EXPECT_EQ(client_.keyFrameRate, 9u);

  ExpectItems({{9, R"(popup "Able")"}, {23, R"(field "9")"}});
  Run();
}

TEST_F(StdCPanel, OffersTheOwnersCompressorsAndACompressorsOptions) {
  // The first compressor has no name and is listed by its alternative "Zz". The second is hidden
  // and must not appear.
  client_.ownCompressors = {{0, 'own1', {}, {2, 'Z', 'z'}, 0x40, 0, 0},
                            {1, 'own2', {1, 'z'}, {}, 0x40, 0, 0}};
  Look([](Dialog dialog) { EXPECT_EQ(std::ranges::count(GetPopupEntries(dialog, 9), "z"), 0); });
  Do("9=Zz");
  ExpectItems({{11, "slider 100"}});
  // Item 37 follows the panel's last item, 36, and is the first of the compressor's own panel.
  Do("9=Panel 37 1");
  Run();
  EXPECT_EQ(client_.codecSettings, std::vector<u8>{1});

  // The first 1 accepts the compressor's dialog, the second is the client's OK.
  Do("9=Dialog 7 1 1");
  Run();
  EXPECT_EQ(client_.codecSettings, std::vector<u8>{7});
}

TEST_F(StdCPanel, LeavesTheClientNoOptionsOfAnotherCompressor) {
  Do("9=Able 1");
  Run();
  EXPECT_EQ(client_.codecType, FourCC{'able'});
  // The options have to arrive as empty, so that the client does not keep those of its former
  // compressor.
  EXPECT_EQ(client_.codecSettings, std::vector<u8>());
}

TEST_F(StdCPanel, KeepsWhatItHasNoItemsFor) {
  // The panel shows neither value, so both must come through from the chain unchanged.
  Set('bfra', u8{1});
  Set('mpes', settings::MpesRecord{1, 5});
  client_.codecType = 'able';
  Do("1");
  Run();
  EXPECT_EQ(Get<u8>('bfra'), 1);
  EXPECT_EQ(Get<settings::MpesRecord>('mpes'), (settings::MpesRecord{1, 5}));
}

TEST_F(StdCPanel, GoesOnAfterTheDialogOfTheSameInstanceAndCanBeInstalledAgain) {
  ClientDialog dialog;
  dialog.Append(settings_, client_);
  Do(R"(9="Block Video" 1)");
  dialog.Install();
  dialog.Run();
  // Run has removed the panel, so this second installation begins with what the first one stored.
  dialog.Install();
  Do("5=Able 7=1 2");
  // The instance's own dialog runs and is cancelled while its panel is installed. The client must
  // see none of it, and the panel must work on afterwards.
  EXPECT_EQ(Ask(), 1);
  EXPECT_EQ(client_.codecType, FourCC{'rpza'});
  Do("9=JPEG 10=#3 1");
  dialog.Run();
  EXPECT_EQ(client_.depth, 40);
}

TEST_F(StdCPanel, SurvivesEachAllocationFailing) {
  client_.codecType = 'pane';
  FailEachAllocation([&] {
    // Each round builds a new dialog, and its destructor cleans up after an installation that
    // failed.
    ClientDialog dialog;
    const ComponentResult result = dialog.Append(settings_, client_);
    return static_cast<Status>(result ? result : dialog.Install());
  });
}

}  // namespace
