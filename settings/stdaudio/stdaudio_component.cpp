/*
 * Connects the audio settings component to its host: StdAudioComponentDispatch hands a call to
 * Dispatch, which works from the Selectors table of numbers and handler functions. Open makes the
 * instance record and fills it with defaults, the other handlers here work on that record, and
 * Close frees it. Convert and Reset go on to the chain that the record holds.
 */
#include "host/preferences.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "settings/stdaudio/change.h"
#include "settings/stdaudio/choice_lists.h"
#include "settings/stdaudio/dialog/requests.h"
#include "settings/stdaudio/model/layouts.h"
#include "support/exported.h"

// StdAudio: the standard settings for the conversion and compression of sound. It keeps a working
// conversion in step with them, which is also the judge of what they can be.
namespace stdaudio {
namespace {

AudioStatus SetDefaults(Change& change) {
  // Stands for any input until the client names its own.
  constexpr f64 kAnyInputRate = 384000;
  constexpr u32 kAnyInputChannels = 128;
  Settings& settings = change.settings;
  settings.output = {kDefaultOutput, {}, LayoutOfTag(ChannelLayoutRecord::kStereo)};
  AudioStatus status =
      HostFillCanonicalFormat(&settings.input.format, kAnyInputRate, kAnyInputChannels);
  // A true status is a failure, so each step runs only if the one before it succeeded. Configure
  // comes last, when the output, the input format and the format list are all in place.
  if (!status) status = UpdateFormatList(settings);
  return status ? status : change.Configure();
}

ComponentResult Open(void*, Instance self) {
  Audio* audio = NewInstanceRecord<Audio>(self);
  if (!audio) return kOutOfMemory;
  if (const ComponentResult result = Change::Apply(*audio, SetDefaults)) return result;
  audio->settings.debug = NamedPreference("StdAudioDebug") != 0;
  return kSuccess;
}

ComponentResult Close(Audio* audio, Instance) { return FreeInstanceRecord(audio); }

ComponentResult Convert(Audio* audio, AudioSettingsInputProc proc, void* refCon, u32* packets,
                        SoundBufferList* output, PacketDescription* descriptions) {
  if (!proc || !packets || *packets == 0) return kBadParameter;
  // This copy of the shared pointer keeps the chain alive until Pull returns, even if audio->chain
  // is replaced by another in the meantime.
  const std::shared_ptr<Chain> chain = audio->chain;
  return chain->Pull({proc, audio->self, refCon}, packets, output, descriptions);
}

ComponentResult Reset(Audio* audio) { return audio->chain->Reset(); }

ComponentResult RefusePanel(Audio*) { return kNotOffered; }
// Binds a selector to RefusePanel, so that calling it answers kNotOffered.
template <i16 selector>
using NoPanel = On<selector, RefusePanel>;

#ifdef _WIN32
using SettingsDialog = On<10, RequestSettings>;
#else
using SettingsDialog = Unsupported<10>;
#endif

using Selectors =
    SelectorTable<On<-15, RemoveListener>, On<-14, AddListener>, On<-13, SetProperty>,
                  On<-12, GetProperty>, On<-11, GetPropertyInfo>, Version<kVersion>, CanDo,
                  On<-2, Close>, On<-1, Open>, SettingsDialog, On<26, GetSummary>,
                  On<27, SettingsToAtoms>, On<28, SettingsFromAtoms>, On<32, GetSummaryString>,
                  On<129, RequestCodecOptions>, On<130, Convert>, On<131, Reset>, NoPanel<512>,
                  NoPanel<514>, NoPanel<515>, NoPanel<516>, NoPanel<517>, NoPanel<518>,
                  NoPanel<521>, NoPanel<522>, NoPanel<523>, NoPanel<525>>;

}  // namespace
}  // namespace stdaudio

EXPORTED ComponentResult StdAudioComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<stdaudio::Selectors>(block, storage);
}
