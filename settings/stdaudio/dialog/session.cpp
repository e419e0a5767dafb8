#include "settings/stdaudio/dialog/session.h"

#include "dialogs/resource_files.h"
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/property_table.h"

namespace stdaudio {
namespace {

constexpr FourCC kShownProperties[] = {'acf#', 'opn?', 'avr#', 'apr#', 'avb#',
                                       'apb#', 'avl#', 'apl#', 'clay', 'crlp',
                                       'chlp', 'osbd', 'cdst', 'qlty', 'reco'};

// The flat form would not do: a restore fits the output anew, and counts as the client's choice.
ComponentResult TakeBack(Audio& audio, const Settings& before, KWArray codecSettings) {
  return Change::Apply(audio, [&](Change& change) {
    change.settings = before;
    const AudioStatus status = change.Renew();
    return status || !codecSettings ? status
                                    : change.CurrentChain().Output().Write('acps', codecSettings);
  });
}

}  // namespace

ComponentResult Session::Run(Audio& audio, const Show& show) {
  if (audio.dialogRuns) return kPropertyNotReady;
  const OpenResourceFiles files(audio.self);
  if (!files.Ok()) return files.Failure();
  const Settings before = audio.settings;
  OwnedKW<KWArray> codecSettings;
  if (const AudioStatus status = ReadCodecSettings(*audio.chain, codecSettings))
    return HostAudioStatusToError(status);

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
  const ComponentResult failure = TakeBack(audio, before, codecSettings.get());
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
