#include "dialogs/dialog_runner.h"

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_testing.h"
#include "dialogs/every_item_testing.h"
#include "dialogs/number_text.h"
#include "host/components.h"
#include "host/events.h"

namespace {

using namespace every_item;

struct Options {
  std::string scale = "Half";
  Fixed width = 0x12345;  // more than its field can say
  int quality = 100;
  bool keepsRatio = false, isStereo = true;

  bool operator==(const Options&) const = default;
};

ItemStates Show(const Options& options) {
  const std::vector<std::string> scales{"Whole", "Half", "Refused", "Failing"};
  return {{.item = kPopup, .value = options.scale == "Whole" ? 1 : 2, .entries = scales},
          {.item = kLabel, .dimmed = options.scale == "Whole"},
          {.item = kWidth, .text = FixedToText(options.width), .dimmed = options.scale == "Whole"},
          {.item = kHeight, .hidden = options.keepsRatio},
          {.item = kSlider, .value = options.quality, .right = options.keepsRatio ? -66 : 0},
          {.item = kCheck, .value = options.keepsRatio},
          {.item = kMono, .value = !options.isStereo},
          {.item = kStereo, .value = options.isStereo},
          {.item = kPane, .text = options.isStereo ? "Two channels" : "One channel"}};
}

Reaction Apply(Options& options, const Hit& hit) {
  if (hit.text == "Refused") return {.refused = true};
  if (hit.text == "Failing") return {.failure = kDamagedData};
  if (hit.item == kPopup) options.scale = hit.text;
  if (hit.item == kWidth) options.width = TextToFixed(hit.text);
  if (hit.item == kSlider) options.quality = hit.value;
  if (hit.item == kCheck) options.keepsRatio = hit.value;
  if (hit.item == kMono || hit.item == kStereo) options.isStereo = hit.item == kStereo;
  if (hit.item == kOkItem && options.width <= 0) return {.refused = true, .select = kWidth};
  return {};
}

class DialogRunner : public HostTest {
 protected:
  Status Run(const DialogHooks& hooks = {}, Instance component = 0, i16 id = kDialog) {
    ModalDialog dialog(component, id);
    return RunDialog(dialog, options_, Show, Apply, hooks);
  }

  TestResources resources_{kResources};
  Options options_;
};

TEST_F(DialogRunner, ItemsFollowTheCopyWhichOkHandsOver) {
  ExpectItems({{kPopup, R"(popup "Half")"},
               {kWidth, R"(field "1.138")"},
               {kPane, R"(user "Two channels")"}});
  Do("6=12.50 8=7 10");
  ExpectItems({{kWidth, R"(field "12.50")"},
               {kStereo, R"(radio "Stereo" off)"},
               {kPane, R"(user "One channel")"}});
  Do("9");
  Look([](Dialog dialog) {
    EXPECT_TRUE(IsDialogItemHidden(dialog, kHeight));
    EXPECT_EQ(GetDialogItemRect(dialog, kSlider).left, 150);
  });
  Do("9 4=Whole x");
  ExpectItems({{kLabel, R"(text "Size:" dimmed)"}, {kHeight, R"(field "x")"}});
  Look([&](Dialog) { EXPECT_EQ(options_, Options()); });
  Do("Return");
  EXPECT_EQ(Run(), kSuccess);
  EXPECT_EQ(options_, (Options{"Whole", 0xC8000, 7, false, false}));
}

TEST_F(DialogRunner, WhatWasNotChangedOrNotConfirmedStays) {
  const std::pair<const char*, Status> cases[] = {{"6 Left Tab 1", kSuccess},
                                                  {"6=3 8=7 9 10 Escape", kCancelled},
                                                  {"9", kCancelled},
                                                  {"9 4=Failing", kDamagedData}};
  for (const auto& [steps, status] : cases) {
    Do(steps);
    EXPECT_EQ(Run(), status) << steps;
    EXPECT_EQ(options_, Options()) << steps;
  }
}

TEST_F(DialogRunner, ARefusalBeepsAndTakesTheChoiceBack) {
  Do("4=Refused 6=abc Tab 1");
  ExpectItems({{kPopup, R"(popup "Half")"}});
  Look([](Dialog dialog) { EXPECT_STREQ(StandInSelectedText(dialog), "abc"); });
  Do("type=5 1");
  EXPECT_EQ(Run(), kSuccess);
  EXPECT_EQ(StandInTakeBeeps(), 2);
  EXPECT_EQ(options_.width, 5 << 16);
}

TEST_F(DialogRunner, HooksAddKeysAndDrawWhatHasChanged) {
  std::vector<std::string> drawn;
  const auto shortcut = [](Dialog, Event* event, i16* item) {
    *item = kMono;
    return IsKeyPress(*event) && CharacterOf(*event) == 'm';
  };
  Do("8=1 Command-m 9 Return");
  EXPECT_EQ(Run({shortcut, [&](Dialog, const ItemState& state) { drawn.push_back(*state.text); }}),
            kSuccess);
  EXPECT_EQ(drawn, (std::vector<std::string>{"Two channels", "One channel"}));
}

// The host calls the hooks, and must not see an exception.
TEST_F(DialogRunner, ALackOfMemoryInAHookEndsTheRun) {
  const auto lack = [](auto&&...) -> bool { throw std::bad_alloc(); };
  for (const DialogHooks& hooks :
       {DialogHooks{.filter = lack}, DialogHooks{.draw = lack}, DialogHooks{.firstFilter = lack}}) {
    Do("9 wait=1 1");
    EXPECT_EQ(Run(hooks), kOutOfMemory);
    EXPECT_EQ(options_, Options());
    DropInput();
  }
}

TEST_F(DialogRunner, FilesAndPortAreAsBeforeOnEveryWayOut) {
  const Instance component = HostComponentOpenDefault('scdi', 'imag');
  const auto run = [&, file = HostCurrentResourceFile(), port = HostPortGetCurrent()](i16 id) {
    Do("4=Whole 10 1");
    const Status status = Run({}, component, id);
    EXPECT_EQ(HostCurrentResourceFile(), file);
    EXPECT_EQ(HostPortGetCurrent(), port);
    if (status != kSuccess) DropInput();
    return status;
  };
  EXPECT_EQ(run(kDialog - 1), kResourceMissing);
  FailEachAllocation([&] { return run(kDialog); });
  HostComponentCloseInstance(component);
}

}  // namespace
