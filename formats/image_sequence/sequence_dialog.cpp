/*
 * Runs a modal dialog for the format of the images, its options, the frame rate and the space
 * before the number. RunExportDialog copies the caller's settings into Choices, and the two
 * callbacks it hands to RunFrameRateDialog work on that copy: Show turns it into item states, and
 * Apply carries a hit into it. The list of formats and the options dialog come from the graphics
 * exporters. The caller's settings are written after the dialog has ended with success, so a
 * cancel or a failure leaves them as they were.
 */
#include "formats/image_sequence/sequence_dialog.h"

#include <algorithm>

#include "dialogs/frame_rate_dialog.h"
#include "dialogs/frame_rate_field.h"
#include "dialogs/resource_texts.h"
#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/text.h"

namespace image_sequence {
namespace {

constexpr i16 kDialog = -19171, kUsualRates = -19172;
// The values must match the items of the dialog resource. Counting on gives 5 for the options
// button, 8 for the rate popup and 9 for the space box; 6 is not used here.
enum Item : i16 { kFormatPopup = 4, kOptionsButton, kRateField = 7, kRatePopup, kSpaceBox };

struct Format {
  FourCC subtype;
  u8 name[kTextFieldSize];
};

struct Choices {
  Choices(const Settings& stored, std::vector<Format> offered, std::vector<std::string> usualRates)
      : formats(std::move(offered)),
        settings(CopyOf(stored)),
        rate({kRateField, kRatePopup, std::move(usualRates), true}, stored.frameRate) {}

  std::vector<Format> formats;
  Settings settings;  // but for the rate
  FrameRateField rate;
  bool formatHasOptions = false;

  // From 1; 0 for a format that is not offered.
  int FormatEntry() const {
    const auto found = std::ranges::find(formats, settings.format, &Format::subtype);
    return found == formats.end() ? 0 : static_cast<int>(found - formats.begin()) + 1;
  }
};

// ---- The graphics exporters ----

std::vector<Format> FormatsByName() {
  constexpr u32 kIsBase = 1;  // for others to build on
  // The flag is asked for as 0 under the mask kIsBase, so base exporters are passed over.
  const ComponentSpec offered{'grex', 0, 0, 0, kIsBase};
  const OwnedHandle name = NewHandle({});
  std::vector<Format> formats;
  for (Component next = 0; (next = HostComponentNextMatch(next, &offered)) != 0;) {
    ComponentSpec spec{};
    if (HostComponentGetDescription(next, &spec, name.Get()) == kOutOfMemory)
      throw std::bad_alloc();
    StoreText(TextInField(HandleBytes(name.Get())),
              formats.emplace_back(Format{spec.subtype, {}}).name);
  }
  // Popup entries are positions in this order, so the list must not change while the dialog runs.
  std::ranges::stable_sort(formats, [](const Format& a, const Format& b) {
    return HostTextOrder(a.name, b.name, 0, 0) < 0;
  });
  return formats;
}

// An entry outside the list keeps the format, as happens when the list is empty and entry 1 is
// asked for. The exporter is opened even then, since formatHasOptions must fit the format.
// Choosing the current format again keeps its image settings.
Status ChooseFormat(Choices& choices, int entry) {
  Settings& settings = choices.settings;
  if (entry >= 1 && entry <= std::ssize(choices.formats))
    settings.ChooseFormat(choices.formats[entry - 1].subtype);
  OwnedInstance images;
  if (const Status status = OpenGraphicsExporter(settings.format, nullptr, images)) return status;
  choices.formatHasOptions = CallComponentCanDo(images.Get(), kGraphicsSettingsSelector) > 0;
  return kSuccess;
}

Status AskForOptions(Settings& settings) {
  OwnedInstance images;
  if (const Status status = OpenGraphicsExporter(settings.format, nullptr, images)) return status;
  if (settings.imageSettings)
    CallGraphicsExporterSetSettings(images.Get(), settings.imageSettings.Get());
  // A cancelled options dialog is no failure of this one: the stored container stays, and the
  // export dialog goes on.
  if (CallGraphicsExporterRequestSettings(images.Get(), nullptr, nullptr) != kSuccess)
    return kSuccess;
  return static_cast<Status>(
      CallGraphicsExporterGetSettings(images.Get(), settings.imageSettings.Out()));
}

// ---- The items ----

ItemStates Show(const Choices& choices) {
  std::vector<std::string> names;
  for (const Format& format : choices.formats) names.emplace_back(TextOf(format.name));
  ItemStates states = {{.item = kFormatPopup, .value = choices.FormatEntry(), .entries = names},
                       {.item = kOptionsButton, .dimmed = !choices.formatHasOptions},
                       {.item = kSpaceBox, .value = choices.settings.spaceBeforeNumber}};
  Append(states, choices.rate.Show());
  return states;
}

Reaction Apply(Choices& choices, const Hit& hit) {
  if (hit.item == kFormatPopup) return {.failure = ChooseFormat(choices, hit.value)};
  if (hit.item == kOptionsButton) return {.failure = AskForOptions(choices.settings)};
  // No return here: the rate field sees the hits on all items but the two above.
  if (hit.item == kSpaceBox) choices.settings.spaceBeforeNumber = hit.value;
  return choices.rate.Apply(hit);
}

}  // namespace

Status RunExportDialog(Instance exporter, Settings& settings) {
  ModalDialog dialog(exporter, kDialog);
  if (dialog.Failure()) return dialog.Failure();
  Choices choices(settings, FormatsByName(), ResourceTexts(kUsualRates));
  // Settings from another machine may name a format that this one lacks.
  if (const Status status = ChooseFormat(choices, std::max(choices.FormatEntry(), 1)))
    return status;

  if (const Status status = RunFrameRateDialog(
          dialog, kRateField, [&] { return Show(choices); },
          [&](const Hit& hit) { return Apply(choices, hit); }))
    return status;
  settings = std::move(choices.settings);
  // The rate field holds the edited rate, while the copy still carries the stored one, so this
  // must follow the move.
  settings.frameRate = choices.rate.Rate();
  return kSuccess;
}

}  // namespace image_sequence
