/*
 * Translates between a side, with its format, cookie and layout, and the host's sound description.
 * Reading takes the format first, because the cookie is reconciled with it and the layout is
 * checked against its channels. Writing hands all three to the host in one call, and the new
 * handle belongs to the caller's OwnedHandle.
 */
#include "settings/stdaudio/descriptions.h"

#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "settings/stdaudio/format_questions.h"
#include "settings/stdaudio/model/cookies.h"

namespace stdaudio {
namespace {

// A cookie that cannot be reconciled with the format is dropped along with its converter quality,
// and that alone is no failure. The quality is read before the move empties the local cookie.
Status ReadCookieOf(SoundDescHandle description, DescribedSound& sound) {
  OwnedHandle extension;
  const Status status = HostSoundDescriptionExtension(description, extension.Out(), 'wave');
  Bytes cookie = CopyOf(HandleBytes(extension.Get()));
  if (ReconcileCookie(cookie, sound.side.format)) {
    sound.converterQuality = PartsOfCookie(cookie).converterQuality;
    sound.side.cookie = std::move(cookie);
  }
  return status;
}

Status ReadLayoutOf(SoundDescHandle description, Bytes& layout) {
  // The status of the query is not looked at: flags starts at 0, so a description that reports no
  // readable layout counts as having none.
  u32 size = 0, flags = 0;
  HostSoundDescriptionPropertyInfo(description, 'sdes', 'clay', nullptr, &size, &flags);
  if (!(flags & Property::kReadable)) return kSuccess;
  layout.resize(size);
  return HostSoundDescriptionGetProperty(description, 'sdes', 'clay', size, layout.data(), nullptr);
}

}  // namespace

AudioStatus ReadDescription(SoundDescHandle description, DescribedSound& sound) {
  if (!description) return kBadParameter;
  Side& side = sound.side;
  Status status = HostSoundDescriptionGetProperty(description, 'sdes', 'asbd', sizeof side.format,
                                                  &side.format, nullptr);
  if (!status) status = ReadCookieOf(description, sound);
  if (!status) status = ReadLayoutOf(description, side.layout);
  if (status) return status;
  TakeListedFormat(Listed::kFirst, side);
  LayoutFacts facts;
  // A layout that cannot be examined or has another channel count is discarded instead of failing
  // the whole description. A 6-channel layout beside a 2-channel format is such a case.
  if (AskAboutLayout(side.layout, facts) || facts.channels != side.format.channelsPerFrame)
    side.layout.clear();
  return kSuccess;
}

// The side is passed by value, so the switch to a listed format stays out of the caller's side.
AudioStatus Describe(Side side, OwnedHandle& description) {
  TakeListedFormat(Listed::kLast, side);
  return DescribeAs('mvlo', side, description);
}

AudioStatus DescribeAs(FourCC kind, const Side& side, OwnedHandle& description) {
  return HostSoundDescriptionFromFormat(&side.format, AddressOf(side.layout), SizeOf(side.layout),
                                        AddressOf(side.cookie), SizeOf(side.cookie), kind,
                                        description.Out());
}

}  // namespace stdaudio
