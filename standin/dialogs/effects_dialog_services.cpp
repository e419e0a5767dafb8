/*
 * Answers the client's calls for an effects dialog from an order given beforehand. The client
 * lists the effects, opens a dialog on a settings container, adjusts it through control codes, and
 * passes events until the status is no longer success; closing it leaves a description behind.
 * From opening to closing the input queue is held back. The order, the described effect and the
 * last description are shared by all dialogs.
 */
#include "host/atom_containers.h"
#include "host/length_prefixed.h"
#include "host/owned_handle.h"
#include "standin/dialog_orders.h"
#include "standin/dialogs/input_queue.h"
#include "standin/images/effects.h"
#include "standin/routine_table.h"
#include "support/byte_order.h"

// The effects dialog has no window here: an order says how it ends, and the steps that follow wait
// for the dialog behind it.

struct EffectsDialogRecord {
  AtomContainer settings;  // the client's
  std::string offer;
  std::string title = {};
  bool hasPicture = false;
  std::vector<u8> secondary = {};  // the bytes of a container; empty for none
  // Set by the first event when an order is waiting, so that the dialog lives through one event
  // before it ends.
  bool hasBegun = false;
};

namespace {

// Holds copies of the bytes, so the containers they came from may be changed or released before
// the dialog opens.
struct Answer {
  std::vector<u8> settings, secondary;
  Status ending;
};

// Serves one dialog: Step takes it out, and a dialog after that is cancelled unless a new order is
// given.
std::optional<Answer> ordered;
// Outlives the dialog it describes, and the pointer handed out stays good until the next one is
// closed.
std::string lastDialog;
// Belongs to no dialog, so an effect can be described and its text fetched without one.
FourCC described = 0;

std::vector<u8> BytesOf(AtomContainer container) {
  if (!heap.IsHandle(container)) return {};
  const std::span<const u8> bytes = heap.Contents(container);
  return {bytes.begin(), bytes.end()};
}

// Without bytes the container stays as it is.
Status Fill(AtomContainer container, const std::vector<u8>& bytes) {
  if (bytes.empty()) return kSuccess;
  if (!heap.ResizeHandle(container, static_cast<u32>(bytes.size()))) return heap.LastError();
  // The contents are asked for after the resize, which may have moved them.
  std::ranges::copy(bytes, heap.Contents(container).begin());
  return kSuccess;
}

// 0 without such a root atom.
FourCC CodeIn(AtomContainer container, FourCC type, i32 id) {
  // Zeros from the start, so a read that delivers nothing gives 0.
  u8 code[sizeof(FourCC)] = {};
  HostAtomReadDataInto(container, HostAtomChildWithId(container, 0, type, id), 0, sizeof code,
                       code);
  return LoadBig<FourCC>(code);
}

Status ListEffects(AtomContainer* effects, i32, i32, i32) {
  *effects = nullptr;
  // Owns the container until it is complete, so that an early return releases it and the caller
  // keeps a null.
  OwnedHandle list;
  if (const Status status = HostAtomContainerCreate(list.Out())) return status;
  // An effect's type and name atoms share an id, which is why id goes up only after the second one
  // is added.
  for (i32 id = 1; const auto& [type, effect] : AllEffects()) {
    u8 code[sizeof type];
    StoreBig(code, type);
    if (const Status status = HostAtomAddChild(list.Get(), 0, 'type', id, 0, sizeof code, code))
      return status;
    if (const Status status =
            HostAtomAddChild(list.Get(), 0, 'name', id++, 0, static_cast<u32>(effect.name.size()),
                             effect.name.data()))
      return status;
  }
  *effects = list.Take();
  return kSuccess;
}

Status Create(AtomContainer effects, AtomContainer settings, u32, EffectsDialog* dialog) {
  *dialog = nullptr;
  if (!heap.IsHandle(effects) || !heap.IsHandle(settings)) return kBadParameter;
  std::string offer;
  // Stops at the first id without a type, so the ids have to run from 1 without a gap: of 1, 2 and
  // 4 the last is not offered. Types that are not known are skipped.
  for (i32 id = 1; const FourCC type = CodeIn(effects, 'type', id); ++id)
    if (const Effect* effect = FindEffect(type))
      offer += (offer.empty() ? "" : ", ") + effect->name;
  *dialog = NewObject<EffectsDialogRecord>(EffectsDialogRecord{settings, offer});
  // Without memory no dialog exists to release the queue later, so it is not held back then.
  inputQueue.HoldBack(*dialog != nullptr);
  return *dialog ? kSuccess : kOutOfMemory;
}

Status GetText(Handle* text) {
  *text = nullptr;
  const Effect* effect = FindEffect(described);
  // An unknown effect is no error; the caller gets success and a null text.
  if (!effect) return kSuccess;
  return HostHandleFromBytes(effect->name.data(), text, static_cast<u32>(effect->name.size()));
}

Status Obey(EffectsDialog dialog, i32 code, void* value) {
  const bool needsDialog = code != kEffectsSetDescribed && code != kEffectsGetText;
  if (!value || (needsDialog && !Alive(dialog))) return kBadParameter;
  const auto container = static_cast<AtomContainer>(value);
  switch (code) {
    case kEffectsSetPicture:
      dialog->hasPicture = heap.IsHandle(static_cast<EffectsPicture*>(value)->picture);
      return kSuccess;
    case kEffectsSetTitle:
      dialog->title = TextOf(static_cast<PString>(value));
      return kSuccess;
    case kEffectsSetSecondary:
      dialog->secondary = BytesOf(container);
      return kSuccess;
    case kEffectsGetSecondary:
      // With no secondary bytes this succeeds and leaves the client's container untouched.
      return heap.IsHandle(container) ? Fill(container, dialog->secondary) : kBadParameter;
    case kEffectsSetDescribed:
      described = CodeIn(container, 'what', 1);
      return kSuccess;
    case kEffectsGetText:
      return GetText(static_cast<Handle*>(value));
    default:
      return kBadParameter;
  }
}

// The settings change whatever the ending is, as they do while a user tries effects.
Status Step(Event*, EffectsDialog dialog) {
  if (!Alive(dialog)) return kBadParameter;
  if (!ordered) return kCancelled;
  // The first event finds hasBegun false, sets it and goes on; the second one uses up the order.
  if (!std::exchange(dialog->hasBegun, true)) return kSuccess;
  const Answer answer = *std::exchange(ordered, std::nullopt);
  if (!answer.secondary.empty()) dialog->secondary = answer.secondary;
  const Status status = Fill(dialog->settings, answer.settings);
  // A failure to write the settings outranks the ordered ending.
  return status ? status : answer.ending;
}

void Dispose(EffectsDialog dialog) {
  if (!Alive(dialog)) return;
  // Has to come before the deletion, as it reads the dialog's fields.
  lastDialog = dialog->title + (dialog->hasPicture ? " with a picture: " : ": ") + dialog->offer;
  DeleteObject(dialog);
  inputQueue.HoldBack(false);
}

}  // namespace

void ServeEffectsDialog(RoutineTable& host) {
  host.Serve(HostEffectsListNew, ListEffects);
  host.Serve(HostEffectsDialogOpen, Create);
  host.Serve(HostEffectsDialogControl, Obey);
  host.Serve(HostEffectsDialogHandleEvent, Step);
  host.Serve(HostEffectsDialogClose, Dispose);

  host.Serve(StandInAnswerEffectsDialog,
             [](AtomContainer settings, AtomContainer secondary, Status ending) {
               ordered = {BytesOf(settings), BytesOf(secondary), ending};
             });
  host.Serve(StandInDescribeEffectsDialog, [] { return lastDialog.c_str(); });
}
