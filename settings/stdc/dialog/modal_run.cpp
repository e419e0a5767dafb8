/*
 * Runs the settings dialog as a modal window and answers 0 for OK, kUserCancelled for Cancel or
 * else an error. RunSettingsDialog opens a ModalRun, which takes its values from the parameter
 * record when there is one and from the settings otherwise. Each hit then goes past the client's
 * hook to the DialogRun, until an OK with valid fields stores the values where they came from.
 * Open has to succeed before Run or Place is called, because it creates the DialogRun.
 */
#include "dialogs/busy_cursor.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/safe_filter.h"
#include "host/sound.h"
#include "host/text.h"
#include "host/windows.h"
#include "settings/stdc/dialog/dialog_run.h"
#include "settings/stdc/handlers.h"
#include "support/scope_exit.h"

// The settings dialog in a window of its own.

namespace stdc {

namespace {

constexpr ComponentResult kUserCancelled = 1;
constexpr i16 kSettingsChanged = -1;  // a hook's answer
constexpr i16 kTextSize = 9;

bool IsControlKeyHeld() {
  u8 keys[kKeyMapSize];
  HostEventKeyMap(keys);
  // kModifierKeys must have an entry for kControl, because the result of the search is
  // dereferenced at once.
  const int bit =
      std::ranges::find(kModifierKeys, Event::kControl, &std::pair<Event::Modifier, int>::first)
          ->second;
  // Key n is bit n % 8 of byte n / 8, counted from the lowest: key 59 would be bit 3 of byte 7.
  return keys[bit / 8] >> bit % 8 & 1;
}

// Only {-1, -1} and {-2, -2} count. A point such as {-1, -2} is a real place, just off the corner
// of the screen.
bool IsLeftToUs(Point where) { return where.v == where.h && (where.v == -1 || where.v == -2); }

class ModalRun {
 public:
  // The dialog keeps this object's address and Filter reads it back, so a ModalRun must stay where
  // it was built. A record's flags are taken alone; without a record, a requested sequence adds
  // kPrefSequence to the preferences.
  ModalRun(Settings* settings, StdCParamRecord* record)
      : settings_(*settings),
        record_(record),
        flags_(record ? record->flags
                      : settings->prefFlags | (settings->sequenceRequest ? u32{kPrefSequence} : 0)),
        id_(IsControlKeyHeld() ? kLargeDialog : kDialog),
        modal_(settings->self, id_, this, kImageDialog) {}

  ComponentResult Open(Point where);
  // Until OK or Cancel.
  ComponentResult Run();
  Point Place() const;

 private:
  static Bool8 Filter(Dialog dialog, Event* event, i16* item);
  bool Validate();
  i16 AskHook(i16 item);
  ComponentResult Store();

  Settings& settings_;
  StdCParamRecord* const record_;
  const u32 flags_;
  const i16 id_;
  ModalDialog modal_;
  std::optional<DialogRun> run_;
  // Run looks at it after each hit and before the item, so a failing filter ends the dialog
  // whatever was hit.
  Status failure_ = kSuccess;  // of the filter
};

ComponentResult ModalRun::Open(Point where) {
  if (modal_.Failure()) return kNoDialog;
  HostTextSetFont(kSmallDialogFont);
  HostTextSetSize(kTextSize);
  Values values;
  record_ ? ReadValues(*record_, &values) : ReadValues(settings_.self, &values);
  if (const auto result =
          run_.emplace(&settings_, modal_.Get(), 0).Install(flags_, values, record_))
    return result;
  // PositionDialog gets the address of the point, and the window moves to what the point holds
  // afterwards.
  PositionDialog(&settings_, id_, &where);
  HostWindowMove(modal_.Get(), where.h, where.v, false);
  modal_.Attach(settings_.sheet);
  return 0;
}

// Local {0, 0} is the content's top left corner, the same point that Open moves. The dialog stays
// the current port.
Point ModalRun::Place() const {
  HostPortSetCurrent(modal_.Get());
  Point topLeft{};
  HostPointToGlobal(&topLeft);
  return topLeft;
}

Bool8 ModalRun::Filter(Dialog dialog, Event* event, i16* item) {
  ModalRun& self = *static_cast<ModalRun*>(HostDialogRecord(dialog));
  return FilterSafely(self.failure_, item, [&] { return self.run_->HandleEvent(event, item); });
}

bool ModalRun::Validate() {
  if (run_->Validate()) return true;
  HostSoundBeep(1);
  return false;
}

// Answers the item to take instead, or 0.
i16 ModalRun::AskHook(i16 item) {
  // The item that opens a compressor's own dialog passes by the hook.
  const settings::DialogClient client = settings_.dialogClient;
  if (!client.hook || run_->OpensCodecDialog(item)) return item;
  const bool takesRecord = settings_.hookTakesRecords;
  Values values = run_->CurrentValues();
  // The hook works on a temporary record. The caller's record is written in Store alone, so Cancel
  // leaves it as it was.
  StdCParamRecord record{};
  record.flags = flags_;
  StoreValues(&record, values);

  // Cleared right before the call, so finding it set afterwards means the hook changed the
  // settings, even if it did not answer kSettingsChanged.
  settings_.settingsChanged = false;
  void* const instance = reinterpret_cast<void*>(std::uintptr_t{settings_.self});
  item = client.hook(modal_.Get(), item, takesRecord ? &record : instance, client.refCon);
  if (item != kSettingsChanged && !settings_.settingsChanged) {
    run_->FollowTestImage();
    return item;
  }
  takesRecord ? ReadValues(record, &values) : ReadValues(settings_.self, &values);
  run_->Load(values, !takesRecord);
  // The hit is used up by the reload: even an OK or Cancel during which the hook changed something
  // leaves the dialog open.
  return 0;
}

ComponentResult ModalRun::Store() {
  if (!record_) return StoreValues(settings_.self, run_->CurrentValues(), run_->CodecSettings());
  StoreValues(record_, run_->CurrentValues());
  return 0;
}

// A hook sees OK only when the fields are valid, and may make OK of any item.
ComponentResult ModalRun::Run() {
  for (;;) {
    i16 item = modal_.NextHit(Filter);
    if (failure_) return failure_;
    if (item == kOkItem && !Validate()) continue;
    item = AskHook(item);
    // Tested after the hook, which may thus turn any item into Cancel; the fields need not be
    // valid for that.
    if (item == kCancelItem) return kUserCancelled;
    if (item != kOkItem)
      run_->HandleHit(item);
    else if (Validate())
      return Store();
  }
}

}  // namespace

ComponentResult RunSettingsDialog(Settings* settings, StdCParamRecord* record, Point where,
                                  StdCClientFilterProc filter, StdCHookProc hook, void* refCon,
                                  PString buttonName) {
  if (record) {
    // The new client stays in the settings after the call. Without a button name the name is left
    // empty, not that of an earlier client.
    settings->dialogClient = {filter, hook, refCon, {}};
    if (buttonName) StoreText(TextOf(buttonName), settings->dialogClient.buttonName);
    settings->hookTakesRecords = true;
  }
  // With no panel client the compressors come from the settings' own list of types. Declared
  // before the run, this is undone after the window has gone, on each way out.
  const ScopeExit restore([settings, client = std::exchange(settings->panelClient, 0)] {
    settings->panelClient = client;
    HostCursorSetArrow();
  });

  ShowBusyCursor();
  ModalRun run(settings, record);
  const bool remembersPlace = !record || IsLeftToUs(where);
  if (const auto result = run.Open(remembersPlace ? settings->savedWindowPosition : where))
    return result;
  HostCursorSetArrow();

  // A hook may have changed the settings, and Cancel takes that back too.
  ScopeExit putBack([settings, chain = settings->chain, flags = settings->compressionFlags,
                     colours = CopyOfHandle(settings->colourTable.Get())]() mutable {
    settings->chain = std::move(chain);
    settings->compressionFlags = flags;
    settings->colourTable = std::move(colours);
  });
  const ComponentResult result = run.Run();
  // Without a record, an error puts the settings back just as Cancel does. With one, the dialog's
  // values go to the record and nothing is put back.
  if (record || result == 0) putBack.Dismiss();
  if (remembersPlace) settings->savedWindowPosition = run.Place();
  return result;
}

}  // namespace stdc
