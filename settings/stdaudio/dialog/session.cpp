#include "settings/stdaudio/dialog/session.h"

#include "dialogs/resource_files.h"
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/flat_settings.h"
#include "settings/stdaudio/property_table.h"

namespace stdaudio {
namespace {

constexpr FourCC kShownProperties[] = {'acf#', 'opn?', 'avr#', 'apr#', 'avb#',
                                       'apb#', 'avl#', 'apl#', 'clay', 'crlp',
                                       'chlp', 'osbd', 'cdst', 'qlty', 'reco'};

// Settings that nobody has changed are left alone, and their conversion runs on.
ComponentResult TakeBack(Audio& audio, const Bytes& snapshot) {
  Bytes now;
  if (Flatten(audio, now) == kSuccess && now == snapshot) return kSuccess;
  return Change::Apply(audio,
                       [&](Change& change) { return Restore(change, snapshot, Origin::kFlat); });
}

}  // namespace

ComponentResult Session::Run(Audio& audio, const Show& show) {
  if (audio.dialogRuns) return kPropertyNotReady;
  const OpenResourceFiles files(audio.self);
  if (!files.Ok()) return files.Failure();
  Bytes snapshot;
  if (const AudioStatus status = Flatten(audio, snapshot)) return HostAudioStatusToError(status);

  ComponentResult result = kCancelled;
  try {
    Session session(audio);
    if (session.Begin() == kSuccess)
      result = show(session);
    else
      HostSoundBeep(1);
  } catch (const std::bad_alloc&) {
    result = kOutOfMemory;
  }
  if (result == kSuccess) return kSuccess;
  const ComponentResult failure = TakeBack(audio, snapshot);
  return failure ? failure : result;
}

Session::Session(Audio& audio)
    : audio(audio), preferences(ReadDialogPreferences()), preview(audio) {
  audio.dialogRuns = true;
  preview.SetBypass(preferences.bypasses);
}

Session::~Session() {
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
