/*
 * Tests the settings dialog from the outside, as a client that asks for it and a user who presses
 * keys and clicks. Do and Look line up steps and checks beforehand, and they run in that order
 * once Ask opens the dialog. Checks after Ask see what the client is left with. Locals that a
 * queued check refers to must therefore live until Ask returns.
 */
#include "dialogs/dialog_testing.h"
#include "host/windows.h"
#include "runtime/system.h"
#include "settings/stdaudio/dialog/preferences.h"
#include "settings/stdaudio/stdaudio_testing.h"
#include "standin/movies/movie_testing.h"
#include "standin/player_orders.h"

// The window, used by posted keys and clicks. The lists of the panel are 1020 (the quality), then
// with linear PCM first 1024 and 1026.
namespace stdaudio {
namespace {

using AudioWindow = HostTest;
using Where = std::source_location;

// Each client starts from equal input and output formats and default preferences, so a choice
// stored by one test, such as the bypass, does not reach the next.
struct Client : AudioClient {
  Client() {
    Convert(kDefaultOutput, kDefaultOutput);
    StoreDialogPreferences({});
  }

  ComponentResult Ask() const { return CallStdCompressionRequestImageSettings(*this); }
  void Expect(StreamFormatRecord format, Where where = Where::current()) const {
    // The format is copied into the check, since the argument is usually a temporary that is gone
    // when the check runs.
    Look([=, this](Dialog) { EXPECT_EQ(Output(), format); }, where);
  }
};

void ExpectBeeps(i32 count, Where where = Where::current()) {
  // Taking the beeps also resets their count, so a later check counts only from here.
  Look([=](Dialog) { EXPECT_EQ(StandInTakeBeeps(), count); }, where);
}

StreamFormatRecord At(f64 rate) { return Pcm(16, kSignedLittle, 2, rate); }

TEST_F(AudioWindow, SetsLinearPcmByEveryListAndCheckBox) {
  const Client client;
  client.Set('crlp', PcmFlags{0, 0});
  Do("1011=24 1012");
  client.Expect(Pcm(24, kSignedBig, 2, 44100));
  ExpectItems({{1011, R"(popup "24")"},
               {1013, R"(check "Floating point" off dimmed)"},
               {1014, R"(check "Unsigned" off dimmed)"},
               {1016, "hidden"}});
  Do("1011=64");  // which is disabled
  ExpectItems({{1011, R"(popup "24")"}});
  // The second 1012 turns the byte order back. 32 bits come before 1013 because floating point was
  // dimmed at 24.
  Do("1011=32 1012 1013 1015");
  client.Expect(Pcm(32, kCanonical, 2, 44100));
  // 8 bits have to be chosen before 1014, as "Unsigned" was dimmed at 24. Mono then leaves nothing
  // to interleave, so 1015 is dimmed.
  Do("1015 1013 1011=8 1014 1004=Mono 1020=Best 1006=#3");
  ExpectItems({{1006, R"(field "8.000")"},
               {1014, R"(check "Unsigned" on)"},
               {1015, R"(check "Non-interleaved" off dimmed)"},
               {1020, R"(popup "Best")"}});
  Do("1");
  EXPECT_EQ(client.Ask(), kSuccess);
  EXPECT_EQ(client.Output(), Pcm(8, kUnsignedSamples, 1, 8000));
  EXPECT_EQ(client.Get<u32>('qlty'), 127u);
  EXPECT_EQ(StandInTakeBeeps(), 0);
}

TEST_F(AudioWindow, ShowsACodecsParametersAndTakesAllBackOnCancel) {
  const Client client;
  const auto before = client.Flat();
  Do("Down");
  ExpectItems({{1002, R"(popup "AAC")"}, {1011, "hidden"}, {1024, R"(popup "128")"}});
  Do("1024=64 1008");
  Look([&](Dialog dialog) {
    EXPECT_EQ(client.Get<u32>('brat', 'otac'), 64000u);
    EXPECT_NE(std::string(StandInListItems(dialog)).find("Noise Shaping"), std::string::npos);
  });
  Do("1026=Automatic");
  // With automatic control the row of the bit rate goes and the parameters below it move up, so
  // what was chosen at 1026 is now read at 1024.
  ExpectItems({{1024, R"(popup "Automatic")"}, {1026, R"(popup "On")"}});
  Look([&](Dialog dialog) {
    // The client itself changes the format while the dialog is open. The button is read right
    // after, so the refresh must happen at once and not by a posted message.
    client.Set('osbd', Coded('QDM2', 2));
    EXPECT_STREQ(StandInDescribeItem(dialog, 1010), R"(button "Options...")");
  });
  Do(R"(1010 3="48 kbit/s" 1)");
  Look([&](Dialog) { EXPECT_NEAR(client.Get<u32>('brat', 'otac'), 48000, 500); });
  Do("Escape");
  EXPECT_EQ(client.Ask(), kCancelled);
  // Cancel has to undo the codec, its bit rate and the format set by the client, down to the same
  // bytes.
  EXPECT_EQ(client.Flat(), before);
  Do("Return");
  EXPECT_EQ(client.Ask(), kSuccess);
  EXPECT_EQ(client.Flat(), before);
}

TEST_F(AudioWindow, TheFocusStaysWithAParameterThatMoves) {
  const Client client;
  Do("Down Tab Tab Tab Tab Tab Tab Down");  // to the way in which the rate is controlled
  ExpectItems({{1024, R"(popup "Automatic")"}, {1026, "hidden"}});
  // No Tab comes before this key: it works only if the focus has followed the parameter from 1026
  // to 1024.
  Do("Up");
  ExpectItems({{1002, R"(popup "AAC")"}, {1024, R"(popup "128")"}});
  Do("Tab Up 1");
  EXPECT_EQ(client.Ask(), kSuccess);
  EXPECT_EQ(client.Output().format, FourCC{'aac '});
}

TEST_F(AudioWindow, AnOpenListStaysOpenUntilItsUserHasChosen) {
  const Client client;
  const auto expectOpen = [](int item, bool isOpen) {
    Look([=](Dialog dialog) {
      const HWND window = static_cast<HWND>(HostRuntimeNativeWindowFromPort(dialog));
      EXPECT_EQ(SendDlgItemMessageW(window, item, CB_GETDROPPEDSTATE, 0, 0), isOpen);
    });
  };
  Do("1002 Down");
  expectOpen(1002, true);
  // The key has already set the codec although the list is still open; only the refresh of the
  // controls waits.
  Look([&](Dialog) { EXPECT_EQ(client.Output().format, FourCC{'aac '}); });
  Do("Return");
  expectOpen(1002, false);
  ExpectItems({{1002, R"(popup "AAC")"}, {1024, R"(popup "128")"}});
  // Opening the list takes the typed 20 as kHz first, so the field reads 20.000 while the list is
  // open.
  Do("1006=20 1006");
  expectOpen(1006, true);
  ExpectItems({{1006, R"(field "20.000")"}});
  Do("Return 1");
  EXPECT_EQ(client.Ask(), kSuccess);
  EXPECT_EQ(client.Output().sampleRate, 20000);
}

TEST_F(AudioWindow, TakesATypedRateOnceAndStaysOpenForOneThatItRefuses) {
  const Client client;
  client.Set('osbd', At(11127.27));
  // The focus passes through the rate field without typing, which must not round the odd rate.
  Do("Tab Tab Tab");
  client.Expect(At(11127.27));
  Do("1006=20 Tab 1006=#3 Down");  // 8 kHz moves to another place in the list
  client.Expect(At(8000));
  Do("1006=#5");
  client.Expect(At(12000));
  // Both texts are refused by the OK button, once by key and once by click. Each costs one beep,
  // not a second one for the lost focus.
  Do("1006=fast Return 1006=9x 1");
  ExpectBeeps(2);
  ExpectItems({{1006, R"(field "12.000")"}});
  // A comma serves as the decimal sign, so this is 22050 Hz.
  Do("1006=22,05 Return");
  EXPECT_EQ(client.Ask(), kSuccess);
  EXPECT_EQ(client.Output(), At(22050));

  for (const auto& [steps, answer] :
       {std::pair("1006=32 1", kSuccess), std::pair("1006=48 Escape", kCancelled)}) {
    Do(steps);
    EXPECT_EQ(client.Ask(), answer);
    EXPECT_EQ(client.Output(), At(32000));
  }
  EXPECT_EQ(StandInTakeBeeps(), 0);
}

TEST_F(AudioWindow, PlaysThePreviewAndOutlastsItsFailure) {
  const OwnedMovie movie = NewTestMovie();
  const std::vector<i16> sound = TestTone(2 * 44100);
  AddSoundTrack(movie.get(), sound);
  const Client client;
  client.Set('prmv', movie.get());
  const i16* heard = nullptr;
  StandInTakeHeardSound(&heard);
  Do("1017 1016 1011=8 wait=70");
  ExpectItems({{1016, R"(button "Stop Preview")"}});
  Look([&](Dialog) {
    const u32 frames = StandInTakeHeardSound(&heard);
    EXPECT_GT(frames, 0u);
    // With the bypass on, the choice of 8 bits must not alter what is heard. Each frame has two
    // samples, hence twice the count.
    EXPECT_TRUE(std::equal(heard, heard + 2 * frames, sound.begin()));
  });
  // The choice of the codec and the press of the button each cost a beep, yet the codec stays
  // chosen and the dialog can still be accepted.
  Do("1002=AAC 1016");
  ExpectBeeps(2);
  ExpectItems({{1002, R"(popup "AAC")"}, {1016, R"(button "Play Preview")"}});
  Do("1");
  EXPECT_EQ(client.Ask(), kSuccess);
  EXPECT_TRUE(ReadDialogPreferences().bypasses);
}

TEST_F(AudioWindow, KeepsTheOwnerOfASheetDisabledWhileItIsOpen) {
  const HWND owner = CreateWindowW(L"STATIC", L"", WS_POPUP, 0, 0, 9, 9, 0, 0, 0, nullptr);
  HostRuntimeAttachNativeWindow(owner, 0, 0);
  const Window port = HostRuntimePortFromNativeWindow(owner);
  const Client client;
  client.Set('shee', DialogExtras{sizeof(DialogExtras), 'carb', port});
  Look([&](Dialog dialog) {
    EXPECT_EQ(GetWindow(HWND(HostRuntimeNativeWindowFromPort(dialog)), GW_OWNER), owner);
    EXPECT_FALSE(IsWindowEnabled(owner));
  });
  // No steps were lined up, so End never enables the owner here; Run has to do it.
  EXPECT_EQ(client.Ask(), kCancelled);  // closed without a button
  EXPECT_TRUE(IsWindowEnabled(owner));
  HostRuntimeDetachNativeWindow(port);
  DestroyWindow(owner);
}

}  // namespace
}  // namespace stdaudio
