/*
 * Plays the queued input into one native window at a time, from a timer that fires in the thread's
 * message loop. Each turn serves a looker, closes the window once the queue is over, or moves the
 * queue on. Posted messages are handled only after the current code returns, so whatever depends
 * on them is handed back as a plan for a later turn. BeginNativeUse takes the mutex and the timer,
 * and EndNativeUse must give them back on the same thread, since both belong to it.
 */
#include "runtime/system.h"
#include "standin/dialogs/native_windows.h"
#include "standin/system/clock.h"

namespace {

using Inputs = std::vector<Input>;

// Null while no window is in use. It points to the caller's object, which must stay in place until
// EndNativeUse.
NativeWindow* used = nullptr;
UINT_PTR timer = 0;

// All programs share the focus, so only one of them is used at a time.
HANDLE Keyboard() {
  static const HANDLE mutex = CreateMutexW(nullptr, FALSE, L"Lumetra stand-in keyboard");
  return mutex;
}

// A timer's turn comes when all that was posted is done, and drawn.
void CALLBACK TakeTurn(HWND, UINT, UINT_PTR, DWORD) {
  // KillTimer leaves a WM_TIMER that is already queued, so a turn may still come after the use has
  // ended.
  if (!used) return;
  if (const std::optional<Looker> looker = inputQueue.TakeLooker())
    looker->look(static_cast<Dialog>(used->AsWindow()), looker->refCon);
  else if (inputQueue.IsOver())
    PostMessageW(static_cast<HWND>(used->handle), WM_CLOSE, 0, 0);
  else
    inputQueue.Next();
}

Inputs InNextTurn(Plan plan) {
  Inputs inputs(2);
  inputs[0].what = Pause{1};
  inputs[1].what = std::move(plan);
  return inputs;
}

void Click(HWND control, int x, int y) {
  PostMessageW(control, WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(x, y));
  PostMessageW(control, WM_LBUTTONUP, 0, MAKELPARAM(x, y));
}

// Near its right end, where a list has its arrow.
void Click(HWND control) {
  constexpr int kInset = 6;
  RECT rect{};
  GetClientRect(control, &rect);
  Click(control, rect.right - kInset, rect.bottom / 2);
}

void Press(char character) {
  constexpr std::pair<char, int> kKeys[] = {
      {kKeyReturn, VK_RETURN}, {kKeyEnter, VK_RETURN},  {kKeyEscape, VK_ESCAPE},
      {kKeyTab, VK_TAB},       {' ', VK_SPACE},         {kKeyBackspace, VK_BACK},
      {kKeyDelete, VK_DELETE}, {kKeyLeft, VK_LEFT},     {kKeyRight, VK_RIGHT},
      {kKeyArrowUp, VK_UP},    {kKeyArrowDown, VK_DOWN}};
  for (const auto& [known, key] : kKeys)
    if (known == character) {
      PostMessageW(GetFocus(), WM_KEYDOWN, key, 1);
      // The repeat count is 1, and the two top bits say that the key was down and is now released.
      PostMessageW(GetFocus(), WM_KEYUP, key, static_cast<LPARAM>(0xC0000001));
      return;
    }
  // The cast keeps a character above 127 from being widened as a negative number.
  PostMessageW(GetFocus(), WM_CHAR, static_cast<u8>(character), 1);
}

// Posts one character a turn: "abc" posts "a" and hands back a plan for "bc". The focus is asked
// for anew each time, as a key may have moved it.
Inputs Type(const std::string& text) {
  if (!text.empty()) Press(text[0]);
  if (text.size() <= 1) return {};
  return InNextTurn([rest = text.substr(1)] { return Type(rest); });
}

Inputs Fill(HWND field, const std::string& text) {
  Click(field);
  return InNextTurn([=] {
    // Selected only after the click has been handled, since the click would set the caret and drop
    // the selection. Backspace then clears the field when the text is empty.
    SendMessageW(field, EM_SETSEL, 0, -1);
    return Type(text.empty() ? std::string(1, kKeyBackspace) : text);
  });
}

Inputs Pick(const COMBOBOXINFO& list, const std::string& entry) {
  const auto number = entry.starts_with('#') ? WholeNumber(entry.substr(1)) : std::nullopt;
  Click(list.hwndCombo);
  return InNextTurn([=] {
    // Written numbers start at 1, so "#3" is index 2. A text that is not found gives -1, which the
    // range check below refuses along with "#0".
    const LRESULT index = number ? *number - 1
                                 : SendMessageA(list.hwndCombo, CB_FINDSTRINGEXACT, WPARAM(-1),
                                                reinterpret_cast<LPARAM>(entry.c_str()));
    if (index < 0 || index >= SendMessageW(list.hwndCombo, CB_GETCOUNT, 0, 0))
      throw StepFailure("there is no such entry");
    RECT place{};
    // Scrolls the entry into view first, or its rectangle could lie outside the visible list and
    // the click would miss it.
    SendMessageW(list.hwndList, LB_SETTOPINDEX, index, 0);
    SendMessageW(list.hwndList, LB_GETITEMRECT, index, reinterpret_cast<LPARAM>(&place));
    Click(list.hwndList, (place.left + place.right) / 2, (place.top + place.bottom) / 2);
    return Inputs();
  });
}

Inputs UseItem(HWND control, const std::optional<std::string>& value) {
  if (!control) throw StepFailure("there is no such item");
  if (!IsWindowVisible(control)) throw StepFailure("the item is hidden");
  if (!IsWindowEnabled(control)) throw StepFailure("the item is dimmed");
  if (!value) {
    Click(control);
    return {};
  }
  COMBOBOXINFO list{};
  list.cbSize = sizeof list;
  if (!GetComboBoxInfo(control, &list)) throw StepFailure("the item takes no value");
  const bool hasField = list.hwndItem && list.hwndItem != control;
  return hasField && !value->starts_with('#') ? Fill(list.hwndItem, *value) : Pick(list, *value);
}

}  // namespace

void BeginNativeUse(NativeWindow& window) {
  // Leaves before the mutex is taken, and EndNativeUse then does nothing for this window, as it is
  // not the one in use.
  if (used || inputQueue.IsOver()) return;
  WaitForSingleObject(Keyboard(), INFINITE);
  used = &window;
  timer = SetTimer(nullptr, 0, USER_TIMER_MINIMUM, TakeTurn);
  tickClock.Stop();
}

void EndNativeUse(NativeWindow& window) {
  if (used != &window) return;
  if (window.dialogsBehind == 0) tickClock.Resume();
  KillTimer(nullptr, timer);
  used = nullptr;
  ReleaseMutex(Keyboard());
}

Inputs DoNativeStep(NativeWindow& window, const Step& step) {
  if (step.modifiers != 0) throw StepFailure("no key can be held in a native window");
  if (step.kind == Step::kKeys) return Type(*step.value);
  return UseItem(GetDlgItem(static_cast<HWND>(window.handle), step.number), step.value);
}
