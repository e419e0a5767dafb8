/*
 * Opens a dialog, a component's own or one straight from a resource file, feeds it steps and keeps
 * its last look as a picture and a list. ShowDialog prepares everything first: OpenerOf picks what
 * to open, and the steps and a final look are posted with callbacks that fill one Sight. Only then
 * does the opener run, and it comes back with the dialog's answer. The Sight is checked and
 * written after that.
 */
#include <charconv>
#include <cstdio>
#include <cstring>
#include <functional>

#include "host/components.h"
#include "host/offscreens.h"
#include "host/rectangles.h"
#include "standin/dialog_orders.h"
#include "support/byte_order.h"
#include "support/scope_exit.h"
#include "tool/commands.h"
#include "tool/dialog_trial.h"
#include "tool/files.h"
#include "tool/reasons.h"

namespace {

using Opener = std::function<std::optional<DialogAnswer>()>;

// The dialog as it was seen last.
struct Sight {
  std::vector<u8> ppm;
  std::string items, layoutFaults;
  // Stays false when a step closed the dialog before the final look.
  bool afterLastStep = false;
};

void See(Dialog dialog, void* refCon) {
  Sight& sight = *static_cast<Sight*>(refCon);
  // Each look replaces the one before, so the last one remains. If no picture can be taken, the
  // earlier picture stays beside the new list.
  sight.items = StandInListItems(dialog);
  sight.layoutFaults = StandInListLayoutFaults(dialog);
  Offscreen picture;
  if (StandInTakePicture(dialog, &picture) != kSuccess) return;
  const ScopeExit release([&] { HostOffscreenRelease(picture); });
  const PixMap& map = **HostOffscreenPixmap(picture);
  sight.ppm = PpmOf(static_cast<const u8*>(map.base), HostPixmapRowBytes(&map), WidthOf(map.bounds),
                    HeightOf(map.bounds));
}

void SeeAtTheEnd(Dialog dialog, void* refCon) {
  See(dialog, refCon);
  static_cast<Sight*>(refCon)->afterLastStep = true;
}

// The shell has taken the quotation marks away.
std::string StepsOf(std::span<char*> arguments) {
  // Quotes each argument again and doubles quotation marks inside it, so that a step with a blank,
  // such as 4=50 %, stays one step.
  std::string steps;
  for (const std::string_view argument : arguments) {
    steps += '"';
    for (const char character : argument) steps.append(character == '"' ? 2 : 1, character);
    steps += "\" ";
  }
  return steps;
}

FourCC CodeOf(std::string_view name) {
  // Drops a colon and what follows, then pads with blanks or cuts to four characters: FLI becomes
  // 'FLI '.
  std::string code(name.substr(0, name.find(':')));
  code.resize(sizeof(FourCC), ' ');
  return LoadBig<FourCC>(reinterpret_cast<const u8*>(code.data()));
}

std::string_view Trimmed(std::string_view code) {
  // For nothing but blanks the search gives npos, and npos + 1 is 0, which leaves an empty name.
  return code.substr(0, code.find_last_not_of(' ') + 1);
}

std::optional<DialogAnswer> OpenKnown(std::string_view type, std::string_view subtype,
                                      const char* file) {
  std::string names;
  for (const KnownDialog& known : KnownDialogs()) {
    const bool isForAny = known.subtype.empty();
    names += (names.empty() ? "" : ", ") + std::string(known.type) + ' ' +
             std::string(isForAny ? "CODE" : known.subtype);
    // The table is compared with the whole subtype, while CodeOf below opens the component by the
    // part before a colon. An entry without a subtype takes any, and the first match wins.
    if (known.type != Trimmed(type) || (!isForAny && known.subtype != Trimmed(subtype))) continue;
    Instance component;
    if (const Status status =
            HostComponentOpenDefaultOut(CodeOf(type), CodeOf(subtype), &component)) {
      Fail(subtype, "cannot be opened: " + ReasonOf(status));
      return std::nullopt;
    }
    // Runs after the dialog has given its answer, so the component stays open as long as the
    // dialog needs it.
    const ScopeExit close([&] { HostComponentCloseInstance(component); });
    return known.open(component, file);
  }
  Fail(subtype, "no such dialog; there are " + names);
  return std::nullopt;
}

// Nothing for arguments that name no dialog.
Opener OpenerOf(const char* first, const char* second, const char* file) {
  if (!std::string_view(first).ends_with(".lmr"))
    return [=] { return OpenKnown(first, second, file); };
  i16 id;
  const char* end = second + std::strlen(second);
  const auto [stop, error] = std::from_chars(second, end, id);
  // Both tests are needed: 40000 does not fit an i16 and gives an error, while 5x gives 5 but
  // stops before the end.
  if (error != std::errc() || stop != end) {
    Fail(second, "is no number of a dialog");
    return nullptr;
  }
  // A dialog from a resource file has no use for a file of --with, so that counts as wrong usage.
  return file ? nullptr : Opener([=] { return TryDialog(first, id); });
}

void Print(std::FILE* to, const Sight& sight, DialogAnswer answer) {
  std::fputs(sight.items.c_str(), to);
  if (!sight.layoutFaults.empty())
    std::fprintf(to, "Faults of the layout:\n%s", sight.layoutFaults.c_str());
  // The dialog was still open after the last step, so no step brought about its answer.
  if (sight.afterLastStep) return;
  std::ranges::replace(answer.summary, '\r', '\n');
  if (!answer.summary.empty() && !answer.summary.ends_with('\n')) answer.summary += '\n';
  std::fprintf(to, "Closed with the answer %d\n%s", static_cast<int>(answer.result),
               answer.summary.c_str());
}

}  // namespace

std::string DialogUsage() {
  return std::string(
             "lumetra dialog TYPE SUBTYPE OUT.ppm [--with FILE] [STEP...]\n"
             "  lumetra dialog RESOURCES.lmr ID OUT.ppm [STEP...]\n"
             "    opens a component's dialog about a picture or movie, or one of a resource file "
             "alone\n"
             "    (standin/resources/dialog_text.h), does the steps, and draws and lists its last "
             "state\n") +
         kStepsHelp;
}

int ShowDialog(int count, char** arguments) {
  const bool withFile = count > 3 && std::strcmp(arguments[3], "--with") == 0;
  const int firstStep = withFile ? 5 : 3;
  // Must come before the arguments are used: --with without a file gives 4 where 5 are needed.
  if (count < firstStep) return 2;
  const Opener open = OpenerOf(arguments[0], arguments[1], withFile ? arguments[4] : nullptr);
  if (!open) return 2;

  // Guards the file that is read: the one of --with, or else the first argument, which may be a
  // resource file.
  if (Overwrites(arguments[2], arguments[withFile ? 4 : 0])) return 1;
  if (!NamesPicture(arguments[2], {".ppm"})) return 2;

  Sight sight;
  const std::string steps = StepsOf({arguments + firstStep, arguments + count});
  if (const CString problem = StandInPostSteps(steps.c_str(), See, &sight); *problem) {
    Fail("dialog", problem);
    return 2;
  }
  StandInPostLook(SeeAtTheEnd, &sight);
  const std::optional<DialogAnswer> answer = open();
  if (!answer) return 1;
  // No look was ever taken, so the dialog did not appear, and its answer tells why.
  if (sight.ppm.empty()) {
    const bool hasNone =
        answer->result == kSelectorUnsupported || answer->result == kSoundInfoUnknown;
    return Fail(arguments[1],
                hasNone ? "has no dialog"
                        : "no dialog appeared: " + ReasonOf(static_cast<Status>(answer->result)));
  }

  // A dialog that a step has closed leaves the last look behind, and should leave nothing else.
  CString reason;
  // With the steps 1 9 the first closes the dialog, and 9 and the final look are left: 2 is more
  // than 1, so it fails.
  if (StandInEndInput(&reason) > (sight.afterLastStep ? 0 : 1)) return Fail("dialog", reason);
  if (!WriteWholeFile(arguments[2], sight.ppm)) return 1;
  Print(AnswerBeside(arguments[2]), sight, *answer);
  return 0;
}
