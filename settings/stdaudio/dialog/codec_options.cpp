/*
 * Runs the codec's own options dialog on the standing converter and then takes what it changed
 * into the settings. The dialog works on the converter directly, so the new cookie is the sign of
 * a change: only if it differs from the stored one are format and cookie read back, within a
 * Change that informs the listeners.
 */
#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/change.h"
#include "settings/stdaudio/dialog/requests.h"
#include "settings/stdaudio/getters.h"

namespace stdaudio {
namespace {

AudioStatus TakeOverOptions(Change& change) {
  const Converter& output = change.CurrentChain().Output();
  Bytes cookie;
  if (const AudioStatus status = output.Write('ofmt', u32{1})) return status;
  if (const AudioStatus status = output.ReadBytes('cmgc', cookie)) return status;
  if (cookie == change.settings.output.cookie) return kSuccess;
  if (change.settings.debug)
    PrintCookieChange(cookie, "StdAudio InvokeLegacyCodecOptionsDialog changed outMagicCookie");
  // Stored before ReadOutputBack, which compares with it and so does not print the same change
  // twice.
  change.settings.output.cookie = std::move(cookie);
  return change.ReadOutputBack(output.Value<f64>('ajsr'));
}

}  // namespace

ComponentResult RequestCodecOptions(Audio* audio) {
  u8 hasOptions = 0;
  GetHasOptionsDialog(*audio, hasOptions);
  // A second request while the dialog is up ends here, as a success.
  if (!hasOptions || audio->codecDialogRuns) return kSuccess;
  const std::shared_ptr<Chain> chain = audio->chain;  // a client may replace it meanwhile
  SoundConverter older = nullptr;
  if (const AudioStatus status = chain->Output().Read('gcsc', older)) return status;

  audio->codecDialogRuns = true;
  const Status status = HostSoundConversionSetSetting(older, 'optd', nullptr);
  audio->codecDialogRuns = false;
  // If the chain was replaced meanwhile, the options went to a converter that is no longer in use,
  // so nothing is taken over.
  return status || chain != audio->chain ? status : Change::Apply(*audio, TakeOverOptions);
}

}  // namespace stdaudio
