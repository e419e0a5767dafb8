/*
 * Drives the settings dialog by scripted steps and checks what it shows and what it stores. Do,
 * ExpectItems and Look line up what is to happen while the dialog is open, in the order written;
 * Ask or Accept then runs it, and the checks after that read the stored settings. In the steps a
 * bare number hits an item and "7=768" gives it a value: 1 is OK, 2 Cancel, 3 the options button,
 * 5 the compressor, 6 the depth, 7 the quality, 16 and 17 the frame rate, 18 and 19 the key
 * frames, 22 the data rate. Settings carry over from one run to the next within a test.
 */
#include "host/rectangles.h"
#include "host/windows.h"
#include "settings/dialog_client.h"
#include "settings/stdc/dialog/dialog_run_testing.h"
#include "standin/resource_orders.h"

namespace {

using enum settings::PrefFlags;
using StdCDialog = StdCDialogTest;
using Bytes = std::vector<u8>;

// Comparing bytes takes in the second limit too, which has to be zero when the count is 1.
Bytes BytesOf(const HardRecord& hard) {
  const auto bytes = settings::BytesOfValue(hard);
  return {bytes.begin(), bytes.end()};
}

// ---- What OK stores ----

TEST_F(StdCDialog, StoresWhatTheUserChose) {
  Set('pref', kPrefSessionOptions);
  Accept(R"(6="256 colours" 7=768 17=30 19=10 22=200.5 24="At most" 25 28)");
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'able', 0, 8, 768}));
  // The spatial quality goes from 512 to 768, and the temporal quality moves along by the same
  // 256, from 400 to 656.
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{400 + 256, 30 << 16, 10}));
  // 200.5 KB are 205312 bytes, and 30 frames a second give a frame duration of 1000 / 30, cut to
  // 33.
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{205312, 33, 256, 256}));
  // "At most" turns the data rate into a limit: 205312 bytes in 1 second.
  EXPECT_EQ(BytesOf(Get<HardRecord>('hard')), BytesOf({1, {{205312, 1}, {}}}));
  EXPECT_EQ(Get<FourCC>('cmfr'), FourCC{'mine'});
  EXPECT_EQ(Get<u8>('bfra'), 1);
  EXPECT_EQ(Get<settings::MpesRecord>('mpes').multiPass, 1);

  // This compressor has its limit popup dimmed at "On average", so OK has to drop the limit stored
  // above.
  Do("5=Average");
  ExpectItems({{24, R"(popup "On average" dimmed)"}});
  Accept();
  EXPECT_EQ(Get<HardRecord>('hard').count, 0);

  Accept("5=JPEG");
  // JPEG takes neither temporal quality, key frames, data rate nor the two session options, and
  // all become 0. The frame rate of 30 stays.
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{0, 30 << 16, 0}));
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 0u);
  EXPECT_EQ(Get<u8>('bfra') + Get<settings::MpesRecord>('mpes').multiPass, 0);
}

TEST_F(StdCDialog, OkChangesNothingThatNobodyTouched) {
  // This is 1964115 as a Fixed, while the popup's "29.97" read back would give about 1964114. An
  // untouched rate must therefore not be taken from its text.
  constexpr TprlRecord tprl{400, static_cast<Fixed>((i64{30000} << 16) / 1001), 24};
  const HardRecord limits[] = {{1, {{13107200, 5}, {}}}, {2, {{9, 1}, {80, 10}}}, {}};
  Allow('able');
  Set('tprl', tprl);
  // Twelve rounds go through three limits. Six rates are a multiple of both 3 and 2, so a rate
  // meets the same limit and the same steps in both passes and only the flags differ.
  std::size_t turn = 0;
  for (const u32 flags : {0u, u32{kPrefKilobits | kPrefSessionOptions}})
    for (const u32 rate : {1, 777, 100'000, 4 << 20, 32 << 20, 100'000'000}) {
      const HardRecord& hard = limits[turn++ % 3];
      Set('pref', flags);
      Set('drat', DratRecord{rate, 33, 1, 2});
      Set('hard', hard);
      ExpectItems({{17, R"(popup "29.97")"}, {16, "hidden"}});
      // Odd turns press OK at once. Even ones switch two checks off and on again, which must come
      // to the same as leaving them alone.
      Accept(turn % 2 ? "" : "21 21 18 18");
      EXPECT_EQ(Get<TprlRecord>('tprl'), tprl);
      EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{rate, 33, 1, 2}));
      EXPECT_EQ(BytesOf(Get<HardRecord>('hard')), BytesOf(hard)) << rate;
    }
  // 50 is not the duration that 29.97 frames a second give, which is 33. It was set on purpose, so
  // the new rate of 12 must not turn it into 83.
  Set('drat', DratRecord{777, 50, 1, 2});
  Accept("17=12");
  EXPECT_EQ(Get<DratRecord>('drat').frameDuration, 50u) << "the client's own";
}

TEST_F(StdCDialog, ASecondOkLeavesTheSettingsOfEveryCompressor) {
  Set('pref', kPrefSessionOptions | kPrefBestDepth);
  std::size_t count = 0;
  // The count is filled in while the next Accept runs, so it can be tested only after that.
  Look([&](Dialog dialog) { count = GetPopupEntries(dialog, 5).size(); });
  Accept();
  ASSERT_GT(count, 15u);
  for (std::size_t entry = 1; entry <= count; ++entry) {
    Accept("5=#" + std::to_string(entry));
    // The first OK may adapt the settings to the compressor. The second starts from the result and
    // has nothing left to adapt.
    const Bytes first = BytesIn(Stored(settings_));
    Accept();
    EXPECT_EQ(BytesIn(Stored(settings_)), first) << Summary();
  }
}

TEST_F(StdCDialog, CancelLeavesAllButThePlaceOfTheWindow) {
  Set('pref', kPrefSessionOptions);
  const Bytes before = GetBytes('ssta');
  // These steps touch nearly every kind of item and also accept a compressor's own dialog with "3
  // 1", so Cancel has all of that to take back.
  Do("6=#1 7=1 17=Other 16=3 19=4 22=5 24=#4 25 28 29 18 21 14 32 5=Panel 33 5=Dialog 3 1");
  Look([](Dialog dialog) { HostWindowMove(dialog, 30, 40, false); });
  Do("Escape");
  EXPECT_EQ(Ask(), 1);
  EXPECT_EQ(GetBytes('ssta'), before);
  // The place is read from 'wndw' and is no part of 'ssta', which is how one can change while the
  // other stays equal.
  EXPECT_EQ(Get<Point>('wndw').h, 30);
  EXPECT_EQ(Get<Point>('wndw').v, 40);
}

TEST_F(StdCDialog, AnImageKeepsNoLimitOfADataRate) {
  // Answers the number of limits left after OK: 0 when the limit was dropped, 1 when it was kept.
  const auto acceptForImages = [this] {
    Do("1");
    EXPECT_EQ(CallStdCompressionRequestImageSettings(settings_), 0);
    return Get<HardRecord>('hard').count;
  };
  Set('hard', HardRecord{1, {{102400, 1}, {}}});
  EXPECT_EQ(acceptForImages(), 0);
  Set('hard', HardRecord{1, {{102400, 1}, {}}});
  EXPECT_EQ(acceptForImages(), 1) << "it never had one";
}

TEST_F(StdCDialog, TemporalQualityIsNeverNoneAndFollowsWithoutKeyFrames) {
  // With Option held, the slider sets the temporal quality. Its lowest position is stored as 1,
  // since 0 would mean none.
  Accept("Option-7=0");
  EXPECT_EQ(Get<TprlRecord>('tprl').temporalQuality, 1u);
  // While key frames are off, the temporal quality takes the slider's value itself. Moving by the
  // difference, as it does otherwise, would give 1 + 188 = 189 and not 700.
  Accept("18 7=700 18");
  EXPECT_EQ(Get<TprlRecord>('tprl').temporalQuality, 700u);
}

// ---- Fields ----

TEST_F(StdCDialog, RefusesWhatCannotBeStored) {
  // The last member is the text that must be selected after the refusal, in the field that gets
  // the focus.
  struct Case {
    const char* steps;
    i16 field;
    const char* selected;
  };
  Allow('able');
  for (const auto& [steps, field, selected] : {
           // Several cases lie just past a limit: 512.01 above 512 frames, and 4194304 KB, which
           // are 2^32 bytes and one more than a u32 holds. A wrong letter is selected by itself,
           // as the x of 1x2; otherwise the whole text is.
           Case{"17=Other", 16, "0"},
           Case{"17=Other 16=512.01", 16, "512.01"},
           Case{"17=Other 16=000000001", 16, "000000001"},
           Case{"17=Other 16=1x2", 16, "x"},
           Case{"19=0", 19, "0"},
           Case{"19=1234567", 19, "1234567"},
           Case{"22=1.2.3", 22, "1.2.3"},
           Case{"22=4194304", 22, "4194304"},
       }) {
    SCOPED_TRACE(steps);
    Do(std::string(steps) + " Return");
    // The dialog beeps once and stays open, so no case ends with an OK.
    ExpectBeeps(1);
    ExpectFocus(field, selected);
    EXPECT_EQ(Ask(), 1);
  }
}

TEST_F(StdCDialog, AcceptsTheEndsOfEachRange) {
  Set('pref', kPrefKilobits);
  Accept("17=Other 16=512 19=999999 22=70000");
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{400, 512 << 16, 999999}));
  // A kilobit is 1024 bits here, so 70000 of them are 70000 * 128 bytes.
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 70000u * 128);

  Set('pref', kPrefAnyFrameRate | kPrefAnyKeyFrameRate);
  // The rate of 512 is not in the popup, so it comes back as "Other" with the number in its field.
  ExpectItems({{17, R"(popup "Other")"}, {16, R"(field "512")"}, {23, R"(user "KB per second")"}});
  // The comma serves as a decimal point. 4194303.5 KB are 2^32 - 512 bytes, or 0xFFFFFE00, the
  // last half kilobyte that fits.
  Accept(R"(17="As the source" 19=0 22=4194303,5)");
  // With these two flags a frame rate and a key frame rate of 0 are allowed, which are refused
  // otherwise.
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{400, 0, 0}));
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{0xFFFFFE00, 0, 256, 256}));
}

TEST_F(StdCDialog, ARefusedOkSpoilsNothing) {
  // Switching 18 off empties field 19, but its 77 is remembered. The refused OK must not overwrite
  // that with the empty field.
  Do("19=77 18 22=1.2.3 1");
  ExpectItems({{19, R"(field "")"}});
  Accept("18 22=1");
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{400, 12 << 16, 77}));
}

TEST_F(StdCDialog, KeepsAFixedFrameRate) {
  Set('pref', kPrefFixedFrameRate);
  // The popup is dimmed and has no field beside it, so the first field to get the focus is that of
  // the key frames.
  ExpectItems({{17, R"(popup "12" dimmed)"}, {16, "hidden"}});
  ExpectFocus(19, "24");
  Accept();
  EXPECT_EQ(Get<TprlRecord>('tprl').frameRate, 12 << 16);
}

// ---- Keys ----

TEST_F(StdCDialog, CanBeUsedByKeys) {
  Set('pref', kPrefSessionOptions);
  Do("Command-k Command-L Command-b");
  // Reordering is dimmed once key frames are off, so its shortcut has no effect.
  ExpectItems(
      {{18, R"(check "Key frame every" off)"}, {25, R"(check "Reorder frames" off dimmed)"}});
  Do("Tab");
  ExpectFocus(19, "24");
  // The whole-number field refuses the a and the point, and the data rate refuses the x, which
  // makes three beeps. The comma is taken: 1,5 KB are stored as 1536 bytes below.
  Do("type=3a. Tab type=1,5x Command-r Tab");
  ExpectBeeps(3);
  ExpectFocus(19, "3");
  // At the top of 1024 another step to the right changes nothing.
  Do("Command-4 Command-Right");
  ExpectItems({{7, "slider 1024"}});
  Do("Command-0 Command-Left Command-Right");
  // Left at 0 stays at 0, so the 4 is the size of one step.
  Look([](Dialog dialog) { EXPECT_EQ(GetDialogItemValue(dialog, 7), 4); });
  Do("Command-3 Enter");
  EXPECT_EQ(Ask(), 0);
  EXPECT_EQ(u32{Get<SptlRecord>('sptl').spatialQuality}, 768u);
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 1536u);
  // A sum of 2 means that both options are on.
  EXPECT_EQ(Get<u8>('bfra') + Get<settings::MpesRecord>('mpes').multiPass, 2);
}

TEST_F(StdCDialog, KeepsQualitiesAndDepthThroughOtherCompressors) {
  // 768 less one step of 4 leaves 764 for the spatial quality, and Option sets the temporal
  // quality to 100.
  Do("Command-3 Command-Left Option-7=100");
  ExpectItems({{9, R"(text "Temporal quality")"}, {7, "slider 100"}});
  Do("5=Average");
  // A compressor without temporal quality shows a slider of its own, here at 512. The qualities
  // chosen for Able must outlast it and be back when Able is.
  ExpectItems({{9, R"(text "Quality")"}, {7, "slider 512"}});
  Accept(R"(5="Block Video" 5=Able)");
  // The slider may lose a little on the way through other compressors, but less than one step.
  EXPECT_NEAR(u32{Get<SptlRecord>('sptl').spatialQuality}, 764, 3);
  EXPECT_EQ(Get<SptlRecord>('sptl').depth, 24);
  EXPECT_EQ(Get<TprlRecord>('tprl').temporalQuality, 100u);
}

// ---- Lists and layout ----

TEST_F(StdCDialog, ListsWhatTheClientAllowsAndAdds) {
  const u8 name[] = {3, 'a', 'b', 'c'};
  Allow('jpeg');
  CallStdCompressionAddListEntry(settings_, 0, 'mine', name, nullptr, 0x408, 0);
  const auto expectEntries = [](i16 item, std::vector<std::string> entries) {
    Look([=](Dialog dialog) { EXPECT_EQ(GetPopupEntries(dialog, item), entries); });
  };
  // The client's own entry is listed although only 'jpeg' is allowed. "abc" stands before "JPEG"
  // because the order ignores case.
  expectEntries(5, {"abc", "JPEG"});
  expectEntries(6, {"Best depth", kMenuSeparator, "Colour", "Greyscale"});
  Accept();
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'mine', 0, 0, 512}));

  Set('pref', 0);
  expectEntries(5, {"JPEG"});
  Accept();
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'jpeg', 0, 32, 512}));

  Allow('none');
  // No compressor has this type, so the list is empty and the dialog is refused instead of shown
  // without a choice.
  EXPECT_EQ(Ask(), -1);
}

TEST_F(StdCDialog, TellsCompressorsOfOneTypeApart) {
  const Component other = dialog_compressors::RegisterOther('able', "Other");
  Allow('able');
  Look([](Dialog dialog) {
    EXPECT_EQ(GetPopupEntries(dialog, 5), (std::vector<std::string>{"Able", "Other"}));
  });
  ExpectItems({{5, R"(popup "Able")"}});
  Accept("5=Other");
  // Both compressors have the type 'able', so it takes the manufacturer to tell which one was
  // stored.
  EXPECT_EQ(Get<FourCC>('cmfr'), FourCC{'test'});
  // This names the type but no component, and must not fall back to the first compressor of the
  // type.
  Set('sptl', SptlRecord{'able', 0, 24, 512});
  ExpectItems({{5, R"(popup "Other")"}});
  Accept();

  const u8 hidden[] = {0, 0, 0, 0, 0, 0, 0, 1};
  StandInPublishResource(other, 'thui', 1, sizeof hidden, hidden);
  // A compressor that is marked hidden stays in the list as long as it is the current choice. Once
  // Able has been accepted, the next dialog leaves it out.
  ExpectItems({{5, R"(popup "Other")"}});
  Accept("5=Able");
  Look([](Dialog dialog) { EXPECT_EQ(GetPopupEntries(dialog, 5).size(), 1u); });
  Accept();
}

TEST_F(StdCDialog, NeedsNoResourcesOfTheHosts) {
  StandInLackSharedResources(1);
  Accept("5=JPEG");
  // Only the dialog runs without the shared resources; they are back before the results are read.
  StandInLackSharedResources(0);
  EXPECT_EQ(Get<SptlRecord>('sptl').codecType, FourCC{'jpeg'});
  EXPECT_NE(Summary(), "");
}

TEST_F(StdCDialog, ClosesUpAroundWhatItLeavesOut) {
  Allow('able', 'bare', 'pane');
  std::vector<i16> heights;
  const auto measure = [&](Dialog dialog) {
    Rect window;
    HostPortGetBounds(dialog, &window);
    // Whatever rows are left out, the bottom edge has to follow the OK button at a distance of 12.
    EXPECT_EQ(window.bottom - GetDialogItemRect(dialog, kOkItem).bottom, 12);
    heights.push_back(window.bottom);
  };
  // Each pair of heights below is one value of the flags, first without and then with a record.
  // Flag 0x100 is worth 56 in height: 424 against 368, and 305 against 249. With 0x1 set, a record
  // takes away another 28.
  for (const u32 flags : {0x101, 0x1, 0x100, 0x0})
    for (const bool withRecord : {false, true}) {
      StdCParamRecord record{flags, 'able', 0, 512, 512, 24, 1 << 16, 1, 0, 0};
      Set('pref', flags);
      Look(measure);
      // Going through compressors with fewer rows and back checks that the layout can shrink and
      // grow within one run.
      Do("5=Bare 5=Panel 5=Able 2");
      EXPECT_EQ(CallStdCompressionRunDialog(settings_, withRecord ? &record : nullptr, {-1, -1},
                                            nullptr, nullptr, nullptr, nullptr),
                1);
    }
  EXPECT_EQ(heights, (std::vector<i16>{424, 396, 368, 340, 305, 305, 249, 249}));

  // Control is held while the dialog opens, which picks the large one.
  Do("Control");
  Look([](Dialog dialog) { EXPECT_EQ(WidthOf(GetDialogItemRect(dialog, 14)), 488); });
  Accept();
}

TEST_F(StdCDialog, HidesRowsThatOfferNoChoice) {
  // The looks add up within a single run: the row that takes the place at 62 changes with the
  // compressor chosen before it.
  const auto expectTop = [](i16 item, i16 top) {
    Look([=](Dialog dialog) { EXPECT_EQ(GetDialogItemRect(dialog, item).top, top) << item; });
  };
  expectTop(6, 62);
  Do("5=Panel");
  ExpectItems({{6, "hidden"}});
  expectTop(9, 62);
  Do("5=Bare");
  ExpectItems({{7, "hidden"}, {8, "hidden"}, {9, "hidden"}});
  expectTop(10, 62);
  Accept();
  // The depth is kept although its row was hidden.
  EXPECT_EQ(Get<SptlRecord>('sptl').depth, 24);
}

// ---- A compressor's own options ----

TEST_F(StdCDialog, OpensACompressorsDialog) {
  ExpectItems({{3, "hidden"}});
  // The 3 opens the compressor's dialog and the 2 cancels it, which must leave no options behind,
  // whether 'cdec' is absent or empty.
  Accept("5=Dialog 3 2");
  EXPECT_EQ(Has('cdec') ? GetBytes('cdec') : Bytes(), Bytes());
  Accept("3 1");
  EXPECT_EQ(GetBytes('cdec'), Bytes{7});
  Accept("5=Able");
  // Options belong to one compressor and go when another is chosen.
  EXPECT_FALSE(Has('cdec'));
}

TEST_F(StdCDialog, ShowsACompressorsPanel) {
  // Item 33 is the first of the compressor's panel. The click switches "Fast" on, and that must
  // survive the way through Void, where the panel's items are gone.
  Do("5=Panel 33 34=letters 5=Void");
  ExpectItems({{33, "missing"}, {3, "hidden"}});
  // An emptied field 34 makes the panel refuse OK, which gives the one beep.
  Do("5=Panel 34= 1");
  ExpectItems({{33, R"(check "Fast" on)"}, {3, "hidden"}});
  ExpectBeeps(1);
  Accept("34=x");
  EXPECT_EQ(GetBytes('cdec'), Bytes{1});
  ExpectItems({{33, R"(check "Fast" on)"}});
  Accept("33");
  EXPECT_EQ(GetBytes('cdec'), Bytes{0});
}

// ---- Parameter records, filters and hooks ----

TEST_F(StdCDialog, AnswersInAParameterRecord) {
  const Bytes before = GetBytes('ssta');
  // The quality of 2000 is above the slider's end and comes back as 1024. The final 1 is the
  // option, which OK clears.
  StdCParamRecord record{0x8101, 'able', 0, 2000, 300, 32, 25 << 16, 9, 1, 1};
  ExpectItems({{7, "slider 1024"}, {21, "hidden"}, {25, R"(check "Reorder frames" on)"}});
  Look([](Dialog) {
    Point origin{};
    HostPointToGlobal(&origin);
    // The point {-1, -2} has two different parts, so it is a real place and its h of -2 is used as
    // given.
    EXPECT_EQ(origin.h, -2);
  });
  Do("6=#1 17=8 1");
  EXPECT_EQ(
      CallStdCompressionRunDialog(settings_, &record, {-1, -2}, nullptr, nullptr, nullptr, nullptr),
      0);
  const StdCParamRecord chosen{0x8101, 'able', 0, 1024, 300, 8, 8 << 16, 9, 1, 0};
  // The whole record is compared, so fields that no step touched are checked as well.
  EXPECT_EQ(std::memcmp(&record, &chosen, sizeof record), 0);
  EXPECT_EQ(GetBytes('ssta'), before);
  // A place given by the caller is not remembered; this is the one saved before.
  EXPECT_EQ(Get<Point>('wndw').v, -2);
}

TEST_F(StdCDialog, GivesEachHookWhatItCameWith) {
  const StdCHookProc forRecords = [](Dialog, i16 item, void* target, void*) -> i16 {
    if (item != 3) return item;
    static_cast<StdCParamRecord*>(target)->spatialQuality /= 2;
    // Answering -1 makes the dialog read the record again, so the halved quality is shown and then
    // stored by OK: 800 becomes 400.
    return -1;
  };
  const u8 name[] = {4, 'H', 'a', 'l', 'f'};
  StdCParamRecord record{0, 'able', 0, 800, 0, 24, 0, 0, 0, 0};
  ExpectItems({{3, R"(button "Half")"}});
  Do("3 1");
  CallStdCompressionRunDialog(settings_, &record, {-1, -1}, nullptr, forRecords, nullptr, name);
  EXPECT_EQ(u32{record.spatialQuality}, 400u);
  // The hook of the record call is still in the settings and still gets a record, now filled from
  // the settings, whose 512 becomes 256. The data rate of 0 in the earlier record has not leaked
  // into them.
  Accept("3");
  EXPECT_EQ(u32{Get<SptlRecord>('sptl').spatialQuality}, 256u);
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 102400u);

  const StdCHookProc forInstances = [](Dialog, i16 item, void* target, void*) {
    constexpr DratRecord drat{2048, 0, 0, 0};
    const auto instance = static_cast<Instance>(reinterpret_cast<std::uintptr_t>(target));
    // This hook changes the settings but answers the plain item, so the dialog has to notice the
    // change by itself.
    if (item == 3) CallStdCompressionSetInfo(instance, 'drat', &drat);
    return item;
  };
  const StdCClientFilterProc acceptsByF = [](Dialog, Event* event, i16* item, void*) -> Bool8 {
    // The assignment is meant: it makes the key an OK, and as kOkItem is not 0 the filter also
    // answers that it handled the event.
    return IsKeyPress(*event) && CharacterOf(*event) == 'f' && (*item = kOkItem);
  };
  Set('xprc', settings::DialogClient{acceptsByF, forInstances, nullptr, {1, 'X'}});
  // With Option held, the button offers the compressor's options in place of the client's hook,
  // and "Option-3 1" opens and accepts that dialog.
  Do("5=Dialog Option");
  ExpectItems({{3, R"(button "Options...")"}});
  Do("Option-3 1 5=Able 21 3");
  ExpectItems({{3, R"(button "X")"}, {22, R"(field "2")"}});
  Do("f");
  EXPECT_EQ(Ask(), 0);
  EXPECT_EQ(Get<DratRecord>('drat').dataRate, 2048u);
}

TEST_F(StdCDialog, OkStoresAHooksPresetAndCancelTakesItBack) {
  const StdCHookProc preset = [](Dialog, i16 item, void* target, void*) -> i16 {
    if (item != 3) return item;
    const auto instance = static_cast<Instance>(reinterpret_cast<std::uintptr_t>(target));
    constexpr SptlRecord sptl{'pane', 0, 24, 300};
    const OwnedHandle options = NewHandle(Bytes{1});
    const Handle handle = options.Get();
    CallStdCompressionSetInfo(instance, 'sptl', &sptl);
    CallStdCompressionSetInfo(instance, 'cdec', &handle);
    return -1;
  };
  Accept("5=Panel");
  // The preset below stores 1, so this 0 is what shows that Cancel took it back.
  ASSERT_EQ(GetBytes('cdec'), Bytes{0});
  const Bytes before = GetBytes('ssta');
  Set('xprc', settings::DialogClient{nullptr, preset, nullptr, {6, 'P', 'r', 'e', 's', 'e', 't'}});
  Do("3 2");
  EXPECT_EQ(Ask(), 1);
  EXPECT_EQ(GetBytes('ssta'), before);
  // The preset has to win both when its compressor is already chosen and when it has to replace
  // Able.
  for (const char* steps : {"3", "5=Able 3"}) {
    SetBytes('ssta', before);
    Accept(steps);
    EXPECT_EQ(u32{Get<SptlRecord>('sptl').spatialQuality}, 300u);
    EXPECT_EQ(GetBytes('cdec'), Bytes{1});
  }
}

TEST_F(StdCDialog, CancelTakesBackAllOfAStoredPreset) {
  // Stored before the colour table and the flags are set below, so loading it would lose both.
  // Cancel has to bring them back along with the rest.
  const OwnedHandle preset = Stored(settings_);  // without colours
  const StdCHookProc load = [](Dialog, i16 item, void* target, void* container) -> i16 {
    const auto instance = static_cast<Instance>(reinterpret_cast<std::uintptr_t>(target));
    if (item != 3) return item;
    CallStdCompressionSetSettingsAtoms(instance, static_cast<AtomContainer>(container));
    return -1;
  };
  Set('xprc',
      settings::DialogClient{nullptr, load, preset.Get(), {6, 'P', 'r', 'e', 's', 'e', 't'}});
  const OwnedHandle colours(HostColourTableGetStandard(8));
  Set('clut', colours.Get());
  Set('cflg', u16{0x54});
  const Bytes before = BytesIn(Stored(settings_));
  Do("3 2");
  EXPECT_EQ(Ask(), 1);
  EXPECT_EQ(BytesIn(Stored(settings_)), before);
}

TEST_F(StdCDialog, OnlyOkClearsTheCallersOptionInAHooksRecord) {
  std::vector<u32> seen;
  const StdCHookProc hook = [](Dialog, i16 item, void* target, void* refCon) {
    static_cast<std::vector<u32>*>(refCon)->push_back(
        u32{static_cast<StdCParamRecord*>(target)->option});
    return item;
  };
  StdCParamRecord record{0, 'able', 0, 800, 0, 24, 0, 0, 0, 1};
  Do("7=600 1");
  EXPECT_EQ(
      CallStdCompressionRunDialog(settings_, &record, {-1, -1}, nullptr, hook, &seen, nullptr), 0);
  // The slider's hit still shows the caller's 1 and only the OK shows 0, so the hook can tell
  // whether the option holds.
  EXPECT_EQ(seen, (std::vector<u32>{1, 0}));
}

TEST_F(StdCDialog, SurvivesEachAllocationFailing) {
  Allow('dlog', 'jpeg', 'pane');
  CallStdCompressionSetTestImagePixMap(settings_, NewPixels(32), nullptr, 0);
  FailEachAllocation([&] {
    // A round that failed early leaves hits behind, which the next round must not receive.
    DropInput();
    for (const i16 entry : {2, 3}) StandInPostHit(5, entry);
    StandInPostHit(kOkItem);
    const ComponentResult result = Ask();
    // An answer of 1 is no status of its own, so it is handed on as kCancelled.
    return static_cast<Status>(result == 1 ? kCancelled : result);
  });
}

}  // namespace
