/*
 * Runs one settings dialog on a live instance and undoes its work unless the answer is success.
 * Run takes a Snapshot, then a Session fits the layout, listens for changes, loads the texts and
 * passes itself to the caller's show function. Any other result leads to PutBack. The instance's
 * dialogRuns flag is set while a Session exists and turns a second run away.
 */
#include "settings/stdaudio/dialog/session.h"

#include "dialogs/resource_files.h"
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/property_table.h"
#include "support/no_throw.h"

namespace stdaudio {
namespace {

constexpr FourCC kShownProperties[] = {'acf#', 'opn?', 'avr#', 'apr#', 'avb#',
                                       'apb#', 'avl#', 'apl#', 'clay', 'crlp',
                                       'chlp', 'osbd', 'cdst', 'qlty', 'reco'};

// The flat form would not do: a restore fits the output anew, and counts as the client's choice.
class Snapshot {
 public:
  explicit Snapshot(const Audio& audio)
      : status_(ReadCodecSettings(*audio.chain, codecSettings_)),
        settings_(audio.settings),
        qualities_(*audio.chain) {}

  AudioStatus Status() const { return status_; }

  ComponentResult PutBack(Audio& audio) const {
    const ComponentResult result = Change::Apply(audio, [&](Change& change) {
      change.settings = settings_;
      const AudioStatus status = change.Renew();
      return status || !codecSettings_
                 ? status
                 : change.CurrentChain().Output().Write('acps', codecSettings_.get());
    });
    if (result == kSuccess) qualities_.WriteTo(*audio.chain);
    return result;
  }

 private:
  // Has to be declared before status_, whose initialiser fills it: members are initialised in the
  // order of declaration.
  OwnedKW<KWArray> codecSettings_;
  AudioStatus status_;
  Settings settings_;
  ConverterQualities qualities_;
};

}  // namespace

ComponentResult Session::Run(Audio& audio, const Show& show) {
  if (audio.dialogRuns) return kPropertyNotReady;
  const OpenResourceFiles files(audio.self);
  if (!files.Ok()) return files.Failure();
  // Taken before Begin, which may already change the output's layout, so that a cancel takes that
  // back too.
  const Snapshot before(audio);
  if (before.Status()) return HostAudioStatusToError(before.Status());

  // The session lives within this call alone. Its listeners are gone and dialogRuns is false again
  // before PutBack runs, so restoring does not reach onChange.
  const auto result = WithoutThrowing<ComponentResult>([&]() -> ComponentResult {
    Session session(audio);
    if (session.Begin() == kSuccess) return show(session);
    HostSoundBeep(1);
    return kCancelled;
  });
  if (result == kSuccess) return kSuccess;
  const ComponentResult failure = before.PutBack(audio);
  return failure ? failure : result;
}

Session::Session(Audio& audio)
    : audio(audio),
      firstFormat(audio.settings.output.format.format),
      preferences(ReadDialogPreferences()),
      preview(audio) {
  audio.dialogRuns = true;
  preview.SetBypass(preferences.bypasses);
}

Session::~Session() {
  // Begin may have stopped half-way, so this also names properties for which no listener was
  // added.
  for (const FourCC id : kShownProperties) RemoveListener(&audio, kOwnClass, id, Hear, this);
  audio.dialogRuns = false;
  StoreDialogPreferences(preferences);
}

ComponentResult Session::Begin() {
  // Where no layout is applicable the user may still find a format that has one.
  if (TakeApplicableLayout(audio) == kOutOfMemory) return kOutOfMemory;
  for (const FourCC id : kShownProperties)
    if (const ComponentResult result = AddListener(&audio, kOwnClass, id, Hear, this))
      return result;
  return ReadDialogTexts(texts);
}

void Session::Hear(Instance, FourCC, FourCC, void* self) {
  if (const auto& tell = static_cast<Session*>(self)->onChange) tell();
}

}  // namespace stdaudio
