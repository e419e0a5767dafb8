/*
 * Lets the user choose a video filter in the host's effects dialog, and puts the chosen one into
 * words. AskForFilter works on copies of the effect's two containers and moves them back once the
 * dialog was accepted and its results fetched. DescribeFilter reads the first container. Both use
 * the list of effects that the exporter keeps.
 */
#include "export/movie/dialog/filter_dialog.h"

#include "dialogs/busy_cursor.h"
#include "dialogs/resource_texts.h"
#include "dialogs/test_picture.h"
#include "export/movie/dialog/texts.h"
#include "export/video/frame_filter.h"
#include "host/atom_values.h"
#include "host/events.h"
#include "host/handle_bytes.h"

namespace exporting {
namespace {

// Null when the host cannot make it.
AtomContainer EffectList(MovieExporter& exporter) {
  // Made once and kept in the exporter. If the host fails to make it, the next call tries again.
  if (!exporter.effectList) {
    ShowBusyCursor();
    HostEffectsListNew(exporter.effectList.Out(), 1, 1, 1);
    HostCursorSetArrow();
  }
  return exporter.effectList.Get();
}

bool IsListed(FourCC effect, AtomContainer list) {
  // Relies on ids that run from 1 without a gap, as the first missing id ends the search.
  for (i32 id = 1; const Atom atom = HostAtomChildWithId(list, 0, 'type', id); ++id)
    if (FourCC type = 0; ReadNumberAtom(list, atom, type) == kSuccess && type == effect)
      return true;
  return false;
}

Status RunEffectsDialog(AtomContainer list, PictureHandle picture, AtomContainer main,
                        AtomContainer secondary, bool hasSecondary) {
  constexpr u32 kFlags = 32, kSourcePicture = 1;
  Owned<EffectsDialog, HostEffectsDialogClose> dialog;
  if (const Status status = HostEffectsDialogOpen(list, main, kFlags, dialog.Out())) return status;
  EffectsPicture shown{kSourcePicture, picture};
  u8 title[kTextFieldSize];
  StoreText(ResourceText(kTexts, kFilterTitle), title);
  if (picture) HostEffectsDialogControl(dialog.Get(), kEffectsSetPicture, &shown);
  HostEffectsDialogControl(dialog.Get(), kEffectsSetTitle, title);
  // A container that was newly made for this run is not shown as earlier settings, though it still
  // receives the new ones at the end. A failure here ends the run, unlike one with the picture or
  // the title.
  if (hasSecondary)
    if (const Status status =
            HostEffectsDialogControl(dialog.Get(), kEffectsSetSecondary, secondary))
      return status;

  Status ending = kSuccess;
  // Here kSuccess from the host means that the dialog goes on. Acceptance arrives as a status of
  // its own, so the loop ends on it just as on a cancel or an error, and the test below tells them
  // apart.
  for (Event event{}; ending == kSuccess;
       ending = HostEffectsDialogHandleEvent(&event, dialog.Get())) {
    HostEventIdle();
    HostEventFetch(kEveryEvent, &event);
  }
  if (ending != kEffectAccepted) return ending;
  return HostEffectsDialogControl(dialog.Get(), kEffectsGetSecondary, secondary);
}

}  // namespace

void AskForFilter(MovieExporter& exporter, Movie movie, Track track, ExportSettings& settings) {
  const AtomContainer list = EffectList(exporter);
  OwnedHandle main = CopyOrNewContainer(settings.effects[0].Get());
  OwnedHandle secondary = CopyOrNewContainer(settings.effects[1].Get());
  // The test picture is a temporary that lives until the whole condition is evaluated, which
  // covers the run of the dialog.
  if (!list || !main || !secondary ||
      RunEffectsDialog(list, TakeTestPicture(movie, track).Get(), main.Get(), secondary.Get(),
                       bool(settings.effects[1])) != kSuccess)
    return;
  settings.effects[0] = std::move(main);
  settings.effects[1] = std::move(secondary);
}

std::string DescribeFilter(MovieExporter& exporter, const ExportSettings& settings) {
  const FourCC effect = EffectTypeOf(settings.effects[0].Get());
  if (effect == 0 || !IsListed(effect, EffectList(exporter))) return "";
  const OwnedHandle described = CopyOfHandle(settings.effects[0].Get());
  OwnedHandle text;
  // No dialog is needed for this: the first call names the effect and the second fetches its text,
  // so their order matters.
  if (HostEffectsDialogControl(nullptr, kEffectsSetDescribed, described.Get()) == kSuccess)
    HostEffectsDialogControl(nullptr, kEffectsGetText, text.Out());
  std::string line = ResourceText(kTexts, kFilterLabel);
  const std::span<const u8> characters = HandleBytes(text.Get());
  return line.append(characters.begin(), characters.end());
}

}  // namespace exporting
