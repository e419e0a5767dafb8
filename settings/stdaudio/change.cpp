/*
 * Carries a change of settings through on a copy and commits it only at the end. The edit given to
 * Apply alters the copy and calls Configure or Renew where a new chain is needed; if it fails, the
 * instance keeps its settings and its chain pointer. RetuneTo and ReadOutputBack build nothing:
 * they work on the chain at hand and bring the copy in line with what its output converter
 * answers.
 */
#include "settings/stdaudio/change.h"

#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/choice_lists.h"
#include "support/scope_exit.h"

namespace stdaudio {

ComponentResult Change::Apply(Audio& audio, const std::function<AudioStatus(Change&)>& edit) {
  Change change(audio);
  if (const AudioStatus status = edit(change)) return HostAudioStatusToError(status);
  if (change.isRenewal_) change.KeepStandingChain();
  // After the swap change.settings holds the former settings, so Announce gets old and new side by
  // side.
  std::swap(audio.settings, change.settings);
  audio.chain = std::move(change.chain_);
  Announce(audio, change.settings, change.alsoChanged);
  return kSuccess;
}

AudioStatus Change::Configure() {
  OwnedKW<KWArray> codecSettings;
  const auto chain = std::make_shared<Chain>();
  AudioStatus status = SaveCodecSettings(codecSettings);
  if (!status) status = CompleteOutputFormat();
  if (!status) status = chain->Open(settings, codecSettings.get());
  if (!status) status = UpdateRateLists(settings, chain->Output());
  if (!status) status = UpdateDepthLists(settings);
  if (!status) status = UpdateLayoutLists(settings);
  // Assigned last, so a failed step leaves chain_ on the standing chain.
  if (!status) chain_ = chain;
  return status;
}

AudioStatus Change::Renew() {
  if (const AudioStatus status = Configure()) return status;
  ConverterQualities(*audio_.chain).WriteTo(*chain_);
  isRenewal_ = true;
  return kSuccess;
}

// It may hold sound, which the new one would lose.
void Change::KeepStandingChain() {
  const Settings& before = audio_.settings;
  // TakeValuesOf stands last in the condition, so the standing chain is asked to take values only
  // when both formats match. If it answers false, the new chain goes in.
  if (SameFormat(before.input.format, settings.input.format) &&
      SameFormat(before.output.format, settings.output.format) &&
      audio_.chain->TakeValuesOf(*chain_))
    chain_ = audio_.chain;
}

// With another wanted format or cookie, or with no chain yet, saved stays empty and the new chain
// opens without codec settings.
AudioStatus Change::SaveCodecSettings(OwnedKW<KWArray>& saved) const {
  const Settings& before = audio_.settings;
  const bool stays = audio_.chain && SameFormat(before.WantedOutput(), settings.WantedOutput()) &&
                     before.output.cookie == settings.output.cookie;
  return stays ? ReadCodecSettings(*audio_.chain, saved) : kSuccess;
}

AudioStatus Change::CompleteOutputFormat() {
  StreamFormatRecord& format = settings.output.format;
  if (settings.input.isChosen) NoteSourceDepth(settings.input.format, format);
  if (IsPcm(format)) {
    Prescribe(settings.pcmFlags, format);
    if (settings.pcmFlags.mask & (StreamFormatRecord::kFloat | StreamFormatRecord::kNonInterleaved))
      HostPcmFormatFillOut(&format);
  }
  if (!settings.followsInputRate) return kSuccess;
  // The input's rate is only the wish; FitRate then moves it to the nearest applicable one. An
  // input at 96000 with nothing applicable above 48000 ends at 48000.
  format.sampleRate = settings.input.format.sampleRate;
  return FitRate(settings, format);
}

bool Change::RetuneTo(f64 rate) {
  const Converter& output = chain_->Output();
  const std::optional<f64> before = output.Value<f64>('ajsr');
  if (!before || output.Write('ajsr', rate) != kSuccess) return false;
  Settings settingsBefore = settings;
  // Runs on each failing return below, putting back both the converter's rate and the copied
  // settings.
  ScopeExit undo([&] {
    output.Write('ajsr', *before);
    settings = std::move(settingsBefore);
  });
  if (ReadOutputBack(before) != kSuccess) return false;
  // A codec that has a cookie has one at any rate. There was no memory to read it.
  if (settings.output.cookie.empty() && !settingsBefore.output.cookie.empty()) return false;
  // ReadOutputBack touches this flag only when the rate it reads differs from the one before.
  // Writing 44100 over 44100 would leave it as it was, so it is set here from the request itself.
  settings.followsInputRate = rate == 0;
  undo.Dismiss();
  return true;
}

AudioStatus Change::ReadOutputBack(std::optional<f64> rateBefore) {
  const Converter& output = chain_->Output();
  if (const AudioStatus status = chain_->ReadOutputFormat(settings)) return status;
  Bytes cookie;
  output.ReadBytes('cmgc', cookie);
  if (settings.debug && cookie != settings.output.cookie)
    PrintCookieChange(cookie, "outMagicCookie changed");
  settings.output.cookie = std::move(cookie);
  if (const auto rate = output.Value<f64>('ajsr'); rate && rate != rateBefore)
    settings.followsInputRate = *rate == 0;
  return kSuccess;
}

}  // namespace stdaudio
