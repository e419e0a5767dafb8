/*
 * Runs the modal settings dialog, turning window messages into changes of the session's audio
 * settings and then showing the settings again. A click or a list choice passes through OnCommand
 * to a setter, and the view is marked old; a posted message makes it anew once the list that spoke
 * has finished. Attempt wraps such work and marks the window as busy, which decides whether a
 * refresh is posted or done at once. Run brackets the whole with disabling and enabling the owner
 * of the sheet, and the dialog can close through End or by being destroyed.
 */
#include "host/windows.h"
#include "runtime/library_entry.h"
#include "runtime/resource_chain.h"
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/dialog/controls.h"
#include "settings/stdaudio/dialog/items.h"
#include "settings/stdaudio/dialog/requests.h"
#include "settings/stdaudio/dialog/session.h"
#include "settings/stdaudio/dialog/view_making.h"
#include "support/no_throw.h"
#include "support/scope_exit.h"

// It needs what <windows.h> declares.
#include <commctrl.h>

namespace stdaudio {
namespace {

constexpr UINT kRefreshMessage = WM_APP;
constexpr UINT_PTR kPreviewTimer = 666;

// Null and -1 both mean that there is no window, and neither reaches the host.
HWND NativeWindowOf(Window window) {
  const bool isNone = !window || window == reinterpret_cast<Window>(-1);
  return isNone ? nullptr : static_cast<HWND>(HostRuntimeNativeWindowFromPort(window));
}

// Turns what the user does into choices, and has the controls show what came of them.
class SettingsWindow {
 public:
  explicit SettingsWindow(Session& session)
      : session_(session),
        audio_(session.audio),
        sheetOwner_(NativeWindowOf(audio_.settings.sheet.owner)) {
    // The callback holds the bare address of this object, so the destructor has to take it out of
    // the session, which lives longer.
    session_.onChange = [this] { MarkOld(); };
  }
  ~SettingsWindow() { session_.onChange = nullptr; }

  ComponentResult Run() {
    HWND owner = sheetOwner_ ? sheetOwner_ : GetActiveWindow();
    if (!owner) owner = NativeWindowOf(HostWindowFront());
    EnableSheetOwner(false);
    InitCommonControls();
    const INT_PTR answer =
        ResourceChainDialogBox(GetModuleInstance(), MAKEINTRESOURCEW(AUDIO_DIALOG), owner,
                               Procedure, reinterpret_cast<LPARAM>(this));
    // Read before the owner is enabled, since that call may overwrite the thread's last error.
    const DWORD error = GetLastError();
    EnableSheetOwner(true);
    if (answer == -1) return error ? static_cast<ComponentResult>(error) : kResourceMissing;
    // A dialog that closes without passing through End leaves isAccepted_ false and so counts as
    // cancelled.
    return isAccepted_ ? kSuccess : kCancelled;
  }

 private:
  // Lists send messages before the dialog begins, and after its end.
  static INT_PTR CALLBACK Procedure(HWND window, UINT message, WPARAM first, LPARAM second) {
    // The address has to be stored before it is read back below; a message that comes earlier
    // finds null and is left to the default handling.
    if (message == WM_INITDIALOG) SetWindowLongPtrW(window, DWLP_USER, second);
    auto* const self = reinterpret_cast<SettingsWindow*>(GetWindowLongPtrW(window, DWLP_USER));
    if (!self) return FALSE;
    switch (message) {
      case WM_INITDIALOG:
        // End needs window_, which Begin sets before anything in it can fail.
        if (!self->Attempt([&] { return self->Begin(window); })) self->End(ITEM_CANCEL);
        return TRUE;
      case WM_COMMAND:
        self->OnCommand(LOWORD(first), HIWORD(first));
        return TRUE;
      case kRefreshMessage:
        self->RefreshIfOld();
        return TRUE;
      case WM_TIMER:
        if (first == kPreviewTimer) self->Attempt([&] { return self->Idle(); });
        return first == kPreviewTimer;
      case WM_DRAWITEM:
        return self->controls_->Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(second));
      case WM_DESTROY:
        self->OnDestroy();
        return FALSE;
      default:
        return FALSE;
    }
  }

  // Whatever fails or is refused costs a beep and no more.
  template <class Action>
  bool Attempt(const Action& action) {
    // The former value is put back, not false, so that an inner Attempt does not end the busy
    // state of the outer one.
    const bool wasBusy = std::exchange(isBusy_, true);
    const auto result = WithoutThrowing<ComponentResult>(action);
    isBusy_ = wasBusy;
    if (result != kSuccess) HostSoundBeep(1);
    return result == kSuccess;
  }

  // ---- Beginning and end ----

  ComponentResult Begin(HWND window) {
    window_ = window;
    controls_.emplace(window);
    isOpen_ = true;
    HostRuntimeAttachNativeWindow(window, 0, 0);
    controls_->Check(ITEM_ADVANCED, session_.preferences.filter.showsAdvanced);
    controls_->Check(ITEM_BYPASS, session_.preferences.bypasses);
    controls_->ShowPreviewRow(Preview::IsOffered(audio_.settings));
    if (const ComponentResult result = Refresh()) return result;
    SetForegroundWindow(window);
    ComeForward();
    return kSuccess;
  }

  // Runs again after the codec's own options, to restore the state this dialog needs: the sheet's
  // owner disabled, this window enabled and in front.
  void ComeForward() {
    EnableSheetOwner(false);
    EnableWindow(window_, TRUE);
    SetActiveWindow(window_);
    HostWindowSelect(HostRuntimePortFromNativeWindow(window_));
  }

  // An owner that is still disabled when the dialog goes would leave the front to another program.
  void End(int button) {
    // Cleared first, so that notifications which the closing itself brings about, such as a lost
    // focus, are ignored by OnCommand and MarkOld.
    isOpen_ = false;
    isAccepted_ = button == ITEM_OK;
    EnableSheetOwner(true);
    EndDialog(window_, button);
  }

  // Also serves a window that goes without End. Once the stored address is zero, Procedure ignores
  // whatever messages still follow.
  void OnDestroy() {
    isOpen_ = false;
    SetWindowLongPtrW(window_, DWLP_USER, 0);
    HostRuntimeDetachNativeWindow(HostRuntimePortFromNativeWindow(window_));
  }

  void EnableSheetOwner(bool isEnabled) const {
    if (sheetOwner_) EnableWindow(sheetOwner_, isEnabled);
  }

  // ---- Showing ----

  // A list must not be emptied while it is still telling of a choice, so that has to end first.
  void MarkOld() {
    // Only the first mark since the last refresh goes on from here, so a choice and the setter's
    // own report of it lead to one refresh.
    if (!isOpen_ || std::exchange(isOld_, true)) return;
    if (isBusy_)
      RefreshLater();
    else
      RefreshIfOld();
  }

  void RefreshLater() const { PostMessageW(window_, kRefreshMessage, 0, 0); }

  // It would close a list that the user has open.
  void RefreshIfOld() {
    // The order of the tests matters: while a list is open the mark is not touched, so the refresh
    // is put off and not lost.
    if (listIsOpen_ || !std::exchange(isOld_, false) || !isOpen_) return;
    // The preview goes first because Refresh shows whether it plays. If it fails, the controls are
    // still refreshed.
    Attempt([this] { return session_.preview.Follow(); });
    Attempt([this] { return Refresh(); });
  }

  ComponentResult Refresh() {
    // Filling the controls can send the same notifications as a user does; OnCommand drops them
    // while this is set.
    isShowing_ = true;
    const ScopeExit done([this] { isShowing_ = false; });
    ShowPlayState();
    View view;
    const AudioStatus status =
        MakeView(audio_, session_.firstFormat, session_.preferences.filter, session_.texts, view);
    if (status == kSuccess) controls_->Show(view, isTyping_);
    return status;
  }

  void ShowPlayState() {
    const bool plays = session_.preview.IsPlaying();
    controls_->SetText(ITEM_PLAY, plays ? session_.texts.stop : session_.texts.play);
    // The timer is touched only when playing starts or stops, so repeated refreshes do not restart
    // its interval.
    if (plays == std::exchange(timerRuns_, plays)) return;
    if (plays)
      SetTimer(window_, kPreviewTimer, Preview::kIdleMilliseconds, nullptr);
    else
      KillTimer(window_, kPreviewTimer);
  }

  ComponentResult Idle() {
    session_.preview.Idle();
    // The preview may have ended in the call above; this then changes the button and stops the
    // timer.
    ShowPlayState();
    return kSuccess;
  }

  // ---- What the user does ----

  void OnCommand(int item, int notification) {
    if (!isOpen_ || isShowing_) return;
    Attempt([&] {
      if (controls_->RowOf(item)) return OnList(item, notification);
      return notification == BN_CLICKED ? OnClick(item) : kSuccess;
    });
  }

  ComponentResult OnClick(int item) {
    // Marked before the action is tried, so that a check box whose change is refused is shown from
    // the settings again.
    MarkOld();
    const bool isChecked = controls_->IsChecked(item);
    switch (item) {
      case ITEM_OK:
        // A refused rate returns before End, which keeps the dialog open for another try.
        if (const ComponentResult result = TakeTypedText()) return result;
        [[fallthrough]];
      case ITEM_CANCEL:
        End(item);
        return kSuccess;
      case ITEM_ADVANCED:
        session_.preferences.filter.showsAdvanced = isChecked;
        return kSuccess;
      case ITEM_OPTIONS: {
        const ScopeExit back([this] { ComeForward(); });
        return RequestCodecOptions(&audio_);
      }
      case ITEM_LITTLE_ENDIAN:
      case ITEM_FLOAT:
      case ITEM_UNSIGNED:
      case ITEM_NON_INTERLEAVED:
        // The distance from the first item is the option, so the items and PcmOption must keep the
        // same order without gaps: ITEM_UNSIGNED, two after the first, gives 2.
        return TakePcmOption(audio_, PcmOption(item - ITEM_LITTLE_ENDIAN), isChecked);
      case ITEM_PLAY:
        if (!session_.preview.IsPlaying()) return session_.preview.Play();
        session_.preview.Stop();
        return kSuccess;
      case ITEM_BYPASS:
        session_.preview.SetBypass(session_.preferences.bypasses = isChecked);
        return kSuccess;
      default:
        return kSuccess;
    }
  }

  ComponentResult OnList(int item, int notification) {
    const ChoiceList& list = controls_->RowOf(item)->list;
    const int index = controls_->Selection(item);
    switch (notification) {
      case CBN_SELCHANGE:
        return list.Has(index) ? Choose(item, list.Meant(index)) : kSuccess;
      case CBN_CLOSEUP:  // keys pass over what is disabled, but a click on it means nothing
        listIsOpen_ = false;
        // A refresh message that came while the list was open has been used up without effect, and
        // MarkOld posts no second one while the mark stands, so it is posted here.
        RefreshLater();
        if (!list.Has(index)) return kSuccess;
        // A click on a disabled entry passes on the chosen index: with 24 bits chosen and 64
        // disabled, Choose sets nothing and selects 24 again.
        return Choose(item, list.entries[index].isEnabled ? index : list.chosen);
      case CBN_EDITCHANGE:
        isTyping_ = true;
        return kSuccess;
      case CBN_DROPDOWN: {
        // A typed rate is settled before the list opens, so that the list shows it. A refusal
        // beeps, but the list opens all the same.
        const ComponentResult result = item == ITEM_RATE ? TakeTypedText() : kSuccess;
        RefreshIfOld();  // while the list is not in sight yet
        listIsOpen_ = true;
        return result;
      }
      case CBN_KILLFOCUS: {
        // TakeTypedText clears isTyping_ even when it refuses. Taken here on the way to OK, a bad
        // text would leave OK nothing to refuse, and the dialog would close.
        const int next = GetDlgCtrlID(GetFocus());  // the two buttons see to the text themselves
        return item != ITEM_RATE || next == ITEM_OK || next == ITEM_CANCEL ? kSuccess
                                                                           : TakeTypedText();
      }
      default:
        return kSuccess;
    }
  }

  // One choice may be told twice before the next refresh.
  ComponentResult Choose(int item, int index) {
    MarkOld();
    if (item == ITEM_RATE) isTyping_ = false;
    Row& row = *controls_->RowOf(item);
    ComponentResult result = kSuccess;
    // The second telling finds its index already chosen and sets nothing. The row stays valid
    // during Take because a refresh is only posted while busy.
    if (index != row.list.chosen) result = Take(item, row, row.list.entries[index].value);
    if (result == kSuccess) row.list.chosen = index;
    // After a refusal the old choice is selected again: with 2 chosen and 4 refused, the list goes
    // back to 2.
    if (controls_->Selection(item) != row.list.chosen) controls_->Select(item, row.list.chosen);
    return result;
  }

  // Values travel as f64, which holds 32-bit integers exactly, so the casts lose nothing. Rows
  // other than the four named carry their own parameter.
  ComponentResult Take(int item, const Row& row, f64 value) {
    switch (item) {
      case ITEM_FORMAT:
        return TakeFormat(audio_, static_cast<FourCC>(value));
      case ITEM_LAYOUT:
        return TakeLayout(audio_, static_cast<u32>(value));
      case ITEM_RATE:
        return TakeRate(audio_, value);
      case ITEM_DEPTH:
        return TakeDepth(audio_, static_cast<u32>(value));
      default:
        return TakeParameter(audio_, row.parameter, static_cast<i32>(value));
    }
  }

  // The text that was shown may be rounded, so it sets nothing.
  ComponentResult TakeTypedText() {
    if (!std::exchange(isTyping_, false)) return kSuccess;
    MarkOld();
    const ChoiceList& rates = controls_->RowOf(ITEM_RATE)->list;
    const Text text = controls_->TextOf(ITEM_RATE);
    // If 11127.27 Hz is shown as 11.127, typing that same text keeps the exact rate and does not
    // set 11127.
    return text == rates.entries[rates.chosen].text ? kSuccess
                                                    : TakeTypedRate(audio_, text, session_.texts);
  }

  Session& session_;
  Audio& audio_;
  const HWND sheetOwner_;
  HWND window_ = nullptr;
  // Empty until Begin, since the controls need the window.
  std::optional<Controls> controls_;

  bool isOpen_ = false, isAccepted_ = false;
  bool isBusy_ = false;     // inside a message
  bool isShowing_ = false;  // what the controls tell now is not the user's doing
  bool isOld_ = false;      // the view that is shown
  bool isTyping_ = false;   // the field of the rate holds a text that is not taken yet
  // Set from CBN_DROPDOWN to CBN_CLOSEUP; it holds back refreshes.
  bool listIsOpen_ = false;
  bool timerRuns_ = false;
};

}  // namespace

ComponentResult RequestSettings(Audio* audio) {
  Port port = nullptr;
  Device device = nullptr;
  HostOffscreenGetCurrent(&port, &device);
  // The dialog may change the current port and device, so the caller's are put back on every way
  // out, exceptions included.
  const ScopeExit restore([&] { HostOffscreenSetCurrent(port, device); });
  return Session::Run(*audio, [](Session& session) { return SettingsWindow(session).Run(); });
}

}  // namespace stdaudio
