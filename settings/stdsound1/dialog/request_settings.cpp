/*
 * Lets the user edit a Sound's settings in a dialog. RequestSettings copies the stored settings
 * into a Choices and sets up a WorkingCompressor beside it; hits change the Choices, and a change
 * of format also replaces the compressor. The Sound gets new settings from Confirm only when the
 * dialog ends with success.
 */
#include <algorithm>
#include <cctype>

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_runner.h"
#include "host/events.h"
#include "host/sound.h"
#include "host/text.h"
#include "settings/sound_compressors.h"
#include "settings/stdsound1/dialog/working_compressor.h"
#include "settings/stdsound1/instance.h"

namespace stdsound1 {
namespace {

constexpr i16 kDialog = -19166, kWideDialog = -19181;
constexpr u32 kPrefButtonsBelow = 0x20;

// Equal names must give false here, as std::ranges::sort needs a strict order.
bool ComesBefore(const FormatEntry& a, const FormatEntry& b) {
  u8 first[kTextFieldSize], second[kTextFieldSize];
  StoreText(a.name, first);
  StoreText(b.name, second);
  return HostTextOrder(first, second, 0, 1) < 0;
}

std::vector<FormatEntry> FormatMenu(const Sound& sound, const std::string& uncompressed) {
  std::vector<FormatEntry> menu;
  for (const FourCC format : OfferedFormats(sound)) menu.push_back({format, FormatName(format)});
  std::ranges::sort(menu, ComesBefore);
  if (!IsAllowed(sound, 'raw ')) return menu;
  // Both insertions go to the front, so the separator goes in first and ends up below 'raw '. When
  // there are no other formats it is left out.
  if (!menu.empty()) menu.insert(menu.begin(), {0, kMenuSeparator});
  menu.insert(menu.begin(), {'raw ', uncompressed});
  return menu;
}

bool RefuseKey(Dialog, Event* event, i16* item) {
  // The character functions are defined only for unsigned char values, so a negative char must not
  // reach them.
  const u8 key = static_cast<u8>(CharacterOf(*event));
  // Control keys pass, so Return, Tab and Delete keep working. Both the point and the comma can be
  // typed as decimal signs.
  if (event->kind != Event::kKeyDown || std::iscntrl(key) || std::isdigit(key) || key == '.' ||
      key == ',')
    return false;
  HostSoundBeep(1);
  *item = 0;
  return true;
}

// The lambda refers to the client, which must therefore outlive the dialog; the one passed below
// is a member of the Sound.
DialogHooks HooksFor(const settings::DialogClient& client) {
  return {.filter = RefuseKey, .firstFilter = [&client](Dialog dialog, Event* event, i16* item) {
            return client.filter && client.filter(dialog, event, item, client.refCon);
          }};
}

}  // namespace

ComponentResult RequestSettings(Sound* sound) {
  const i16 id = sound->prefFlags & kPrefButtonsBelow ? kDialog : kWideDialog;
  ModalDialog dialog(sound->self, id);
  // If the DLOG resource does exist, the dialog just could not be made, and the answer is a cancel
  // instead of a missing resource.
  if (dialog.Failure() == kResourceMissing && HostResourceGet('DLOG', id)) return kCancelled;
  if (dialog.Failure()) return dialog.Failure();
  // The popup's first entry in the resource names the uncompressed formats. It is read before the
  // dialog runs, because Show then supplies the menu's entries.
  const std::vector<std::string> uncompressed = GetPopupEntries(dialog.Get(), kFormatPopup);
  if (uncompressed.empty()) return kResourceMissing;

  const SoundSettings& stored = sound->settings;
  // A stored input rate counts only with a compressor that changes the rate; otherwise the plain
  // rate is shown.
  const bool isFedAnotherRate =
      stored.inputRate && settings::CompressorChangesRate(stored.Format());
  Choices choices{.formats = FormatMenu(*sound, uncompressed.front()),
                  .format = stored.Format(),
                  .rate = isFedAnotherRate ? stored.inputRate : stored.Rate(),
                  .sampleSize = stored.SampleSize(),
                  .channels = stored.Channels()};
  // Must come before the compressor is made, since the stored codec settings are passed on only if
  // the format was kept.
  choices.KeepFormatInMenu();
  WorkingCompressor compressor(
      choices, choices.format == stored.Format() ? stored.codecSettings : std::nullopt,
      sound->allowVariableRate);

  const auto apply = [&](const Hit& hit) {
    // Apply may change the format, and the old value is needed to notice it. The new compressor
    // starts without codec settings, as the old ones belong to another format.
    const FourCC before = choices.format;
    const Reaction reaction = Apply(choices, hit);
    if (choices.format != before)
      compressor = WorkingCompressor(choices, std::nullopt, sound->allowVariableRate);
    // A refused rate keeps the options dialog closed.
    if (hit.item == kOptionsButton && !reaction.refused) compressor.RunOptionsDialog(choices);
    return reaction;
  };
  dialog.Attach(sound->sheet);
  const Status status = RunDialogItems(
      dialog, [&] { return Show(choices); }, apply, HooksFor(sound->dialogClient));
  if (status == kSuccess) sound->settings = compressor.Confirm(choices);
  return status;
}

}  // namespace stdsound1
