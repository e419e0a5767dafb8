/*
 * Reads a timecode label from text, writes a track that counts from it, and prints what such a
 * track begins with. ReadLabel checks only the form, as the rate is not known there.
 * AddTimecodeTrack turns the label into a frame number, which becomes the track's single sample
 * and lasts for all frames.
 */
#include "tool/timecode_track.h"

#include <cstdio>
#include <string>

#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "support/byte_order.h"
#include "support/byte_reader.h"

std::optional<FirstLabel> ReadLabel(std::string_view text) {
  // Each digit is the highest allowed in its place, and a separator may be ':' or the one shown,
  // so ';' passes only before the frames. Hours from 24 to 29 get through and are refused below.
  constexpr std::string_view kPattern = "29:59:59;99";
  if (text.size() != kPattern.size()) return std::nullopt;
  for (std::size_t i = 0; i < text.size(); ++i)
    if (i % 3 == 2 ? text[i] != ':' && text[i] != kPattern[i]
                   : text[i] < '0' || text[i] > kPattern[i])
      return std::nullopt;
  const auto part = [&](std::size_t at) {
    return static_cast<u8>((text[at] - '0') * 10 + text[at + 1] - '0');
  };
  if (part(0) >= 24) return std::nullopt;
  return FirstLabel{{part(0), part(3), part(6), part(9)}, text[8] == ';'};
}

bool AddTimecodeTrack(NewMovieFile& file, const FirstLabel& first, i32 timeScale, i32 frameDuration,
                      i32 frames) {
  // Rounded up, so that 30000 / 1001 counts as 30. Labels have two digits for frames, which is
  // enough for rates up to 100.
  const i32 nominalRate = (timeScale + frameDuration - 1) / frameDuration;
  if (nominalRate > 100 || first.record.frames >= nominalRate) return false;
  const i32 flags = TimecodeDefinition::kWrapsAt24Hours |
                    (first.dropsFrames ? TimecodeDefinition::kDropFrame : 0);
  const TimecodeDefinition definition{flags, timeScale, frameDuration, static_cast<u8>(nominalRate),
                                      0};
  const TimecodeSampleDesc description{sizeof description, 'tmcd', {}, definition};

  const Media media = file.AddTrack('tmcd', timeScale, 100, 16);
  const Instance handler = HostMediaGetHandler(media);
  i32 frame = 0;
  TimecodeRecord label{};
  CallTimeCodeTimeCodeToFrame(handler, &definition, &first.record, &frame);
  CallTimeCodeFrameToTimeCode(handler, frame, &definition, &label);
  // A dropped label does not survive the way to a frame number and back: at 30000 / 1001 with ';',
  // 00:01:00;00 does not exist.
  if (label.frames != first.record.frames) return false;  // it is one of those that are dropped
  CallTimeCodeSetFlags(handler, 1, 1);
  u8 sample[4];
  StoreBig(sample, frame);
  // The handle made here lives until the end of the statement, so it outlasts the call.
  file.AddSamples(media,
                  NewHandle({reinterpret_cast<const u8*>(&description), sizeof description}).Get(),
                  sample, frames * frameDuration, 1);
  return true;
}

void PrintTimecode(Media media) {
  const Instance handler = HostMediaGetHandler(media);
  TimecodeDefinition definition{};
  TimecodeRecord record{};
  Owned<UserData, HostUserDataDispose> source;
  u8 text[kTextFieldSize];
  if (CallTimeCodeGetAtTime(handler, 0, nullptr, &definition, &record, source.Out()) != kSuccess ||
      CallTimeCodeToText(handler, &definition, &record, text) != kSuccess)
    return;
  // The first byte is the length, so text[1] is the first letter; a space there is cut.
  const std::string label(TextOf(text).substr(text[1] == ' '));
  std::printf(", from %s, %.5g frames a second", label.c_str(),
              static_cast<f64>(definition.timeScale) / definition.frameDuration);

  // A text item: its length, its region, its letters.
  const OwnedHandle item = NewHandle({});
  if (!source || HostUserDataGetItem(source.Get(), item.Get(), 'name', 1) != kSuccess) return;
  ByteReader reader(HandleBytes(item.Get()));
  const u16 length = reader.Big<u16>();
  reader.Skip(2);
  std::string name;
  // Other bytes become '?', so that no control characters reach the terminal.
  for (const u8 letter : reader.Take(length))
    name += letter >= ' ' && letter <= '~' ? static_cast<char>(letter) : '?';
  std::printf(", source \"%s\"", name.c_str());
}
