/*
 * Registers the routines with which a client posts input to dialogs and asks what they show. Where
 * a query serves both kinds of window, it tries the native ones first and then the host's own
 * dialogs. Texts go back as pointers into one shared string, so a caller has to read or copy an
 * answer before it asks for the next one.
 */
#include "standin/dialog_orders.h"
#include "standin/dialogs/desktop.h"
#include "standin/dialogs/inspection.h"
#include "standin/dialogs/native_windows.h"
#include "standin/dialogs/redrawing.h"
#include "standin/dialogs/steps.h"
#include "standin/resources/resource_files.h"
#include "standin/routine_table.h"

namespace {

CString Answer(std::string text) {
  // Static, so that the pointer outlives the call. The next answer replaces the text and may free
  // what the earlier pointer refers to.
  static std::string kept;
  kept = std::move(text);
  return kept.c_str();
}

void ServeInput(RoutineTable& host) {
  host.Serve(StandInPostSteps, [](CString steps, LookProc look, void* refCon) {
    // A failure is answered as its message, so an empty answer means that the steps were posted.
    try {
      PostSteps(steps, look ? std::optional(Looker{look, refCon}) : std::nullopt);
      return Answer("");
    } catch (const StepFailure& failure) {
      return Answer(failure.what());
    }
  });
  host.Serve(StandInPostHitWithValue, [](i16 item, i16 value) {
    // kKeepValue stands for no value, since a plain i16 cannot be left out.
    PostHit(item, value == kKeepValue ? Choice() : Choice(value));
  });
  host.Serve(StandInPostEvent, [](const Event* event) { inputQueue.Post(*event); });
  host.Serve(StandInPostLook, [](LookProc look, void* refCon) {
    inputQueue.PostStep({Looker{look, refCon}, "a look"});
  });
  host.Serve(StandInEndInput, [](CString* text) {
    std::string first;
    const i32 count = inputQueue.End(first);
    *text = Answer(first);
    return count;
  });
}

std::string SelectedText(const DialogWindow& dialog) {
  // With no item in focus the answer is empty. The second argument of substr is a length, hence
  // the difference: 2 to 5 of "letters" gives "tte".
  const Item* field = dialog.At(dialog.focus);
  return field ? field->text.substr(field->selection.start,
                                    field->selection.end - field->selection.start)
               : "";
}

// The query is a template argument, so each instance is a plain function that takes just a Dialog.
// A dialog that is not known gets an empty text.
template <std::string (*Tell)(const DialogWindow&)>
CString TellOf(Dialog dialog) {
  return Answer(DialogOf(dialog) ? Tell(*DialogOf(dialog)) : "");
}

template <auto Tell, auto TellOfNative>
CString TellOfEither(Dialog dialog) {
  const NativeWindow* const native = NativeWindowOf(dialog);
  return native ? Answer(TellOfNative(*native)) : TellOf<Tell>(dialog);
}

ResFile OpenResourceText(CString text, CString name, CString* problems) {
  std::vector<std::string> found;
  auto resources = std::make_shared<const ResourceSet>(ReadResourceText(text, name, &found));
  std::string lines;
  for (const std::string& problem : found) lines += problem + '\n';
  *problems = Answer(lines);
  // A single problem is enough to open nothing and answer -1; the caller then finds the problems
  // one to a line. Without problems that text is empty.
  return found.empty() ? OpenResourceFile(std::move(resources)) : ResFile{-1};
}

}  // namespace

void ServeDialogOrders(RoutineTable& host) {
  ServeInput(host);
  host.Serve(StandInDescribeItem, [](Dialog dialog, i16 item) {
    if (const NativeWindow* native = NativeWindowOf(dialog))
      return Answer(DescribeNativeItem(*native, item));
    return Answer(DialogOf(dialog) ? DescribeItem(*DialogOf(dialog), item) : "");
  });
  host.Serve(StandInListItems, TellOfEither<ListItems, ListNativeItems>);
  host.Serve(StandInListLayoutFaults, TellOfEither<ListLayoutFaults, ListNativeLayoutFaults>);
  host.Serve(StandInSelectedText, TellOf<SelectedText>);
  // The picture is set to null first, so a dialog that is not known leaves null beside
  // kBadParameter.
  host.Serve(StandInTakePicture, [](Dialog dialog, Offscreen* picture) {
    *picture = nullptr;
    if (const NativeWindow* native = NativeWindowOf(dialog))
      return TakeNativePicture(*native, picture);
    return DialogOf(dialog) ? TakePicture(*DialogOf(dialog), inputQueue.IdleEvent().where, picture)
                            : kBadParameter;
  });
  host.Serve(StandInOpenResourceText, OpenResourceText);
}
