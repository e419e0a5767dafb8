/*
 * Replaces the input's format, description, layout or cookie within a pending change. A setter
 * tests the new value first, then stores it in change.settings and has the change configured or
 * renewed. Formats and descriptions go on through AdaptOutput, which lets an output that nobody
 * chose follow linear PCM, or else fits the output to what is allowed. A cookie takes the opposite
 * order: the decoder has to accept it before the settings hold it.
 */
#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/choice_lists.h"
#include "settings/stdaudio/descriptions.h"
#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/setters.h"

namespace stdaudio {
namespace {

// An encoded input is not followed, and an output that was chosen stays as it is.
bool OutputFollows(const Settings& settings) {
  return !settings.output.isChosen && IsPcm(settings.input.format);
}

// What the client has restricted may keep the output from following, but not the input from being
// what it is.
AudioStatus AdaptOutput(Change& change, const std::function<void()>& follow) {
  Settings& settings = change.settings;
  settings.input.isChosen = true;
  if (OutputFollows(settings)) {
    // Copied after the new input is in place, so going back undoes only the attempt to follow.
    const Settings before = settings;
    follow();
    const AudioStatus status = change.Configure();
    // Without memory a second attempt is pointless; any other failure falls through to fitting the
    // wanted output.
    if (status == kSuccess || status == kOutOfMemory) return status;
    settings = before;
  }
  if (FitOutput(settings, settings.WantedOutput()) == kOutOfMemory) return kOutOfMemory;
  return change.Configure();
}

}  // namespace

AudioStatus SetInputFormat(Change& change, StreamFormatRecord format) {
  Settings& settings = change.settings;
  if (SameFormat(format, settings.input.format)) return kSuccess;
  settings.TakeInputFormat(format);
  return AdaptOutput(change, [&] { settings.TakeOutputFormat(format); });
}

AudioStatus SetInputDescription(Change& change, SoundDescHandle description) {
  Settings& settings = change.settings;
  DescribedSound sound;
  if (const AudioStatus status = ReadDescription(description, sound)) return status;
  // The whole side is replaced, so nothing of the former input lingers beside the new format.
  settings.input = sound.side;
  return AdaptOutput(change, [&] { settings.TakeOutput(sound.side); });
}

AudioStatus SetInputLayout(Change& change, ByteView layout) {
  Settings& settings = change.settings;
  Side& input = settings.input;
  if (!layout.empty())
    if (const AudioStatus status = CheckChannels(layout, input.format)) return status;
  // Compared before the assignment below overwrites the old layout. An equal layout still marks
  // the input as chosen and updates the lists, but does not renew the chain.
  const bool differs = !HostLayoutsEqual(AddressOf(layout), SizeOf(layout), AddressOf(input.layout),
                                         SizeOf(input.layout));
  input.layout = CopyOf(layout);
  input.isChosen = true;
  if (const AudioStatus status = UpdateLayoutLists(settings); status || !differs) return status;

  if (settings.debug) PrintLayout(input.layout, "StdAudio inChannelLayout CHANGED:");
  // A six-channel layout cannot describe a stereo output, hence the equal counts. A refusal other
  // than lack of memory is passed over, and the input layout stands.
  if (!layout.empty() && !settings.output.isChosen &&
      input.format.channelsPerFrame == settings.output.format.channelsPerFrame)
    if (TakeOutputLayout(settings, layout) == kOutOfMemory) return kOutOfMemory;
  return change.Renew();
}

AudioStatus SetInputCookie(Change& change, ByteView cookie) {
  Side& input = change.settings.input;
  if (std::ranges::equal(cookie, input.cookie)) return kSuccess;
  if (!cookie.empty()) {
    if (!CookieFits(cookie, input.format)) return kBadSoundFormat;
    // Renewed first, so that the cookie goes to the decoder of the current settings.
    if (const AudioStatus status = change.Renew()) return status;
    if (const AudioStatus status = change.CurrentChain().Decoder().WriteBytes('dmgc', cookie))
      return status;
  }
  input.cookie = CopyOf(cookie);
  return kSuccess;
}

}  // namespace stdaudio
