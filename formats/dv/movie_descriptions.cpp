/*
 * Turns what was read from a DV stream into the records a movie needs: an image description, a
 * sound description and a text with the time of recording. The first two are built as plain
 * structures and then copied into handles. Picture properties that have no field in the structure
 * are added afterwards, as they need the handle.
 */
#include "formats/dv/movie_descriptions.h"

#include <algorithm>
#include <string>

#include "codecs/shell/dv_properties.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/length_prefixed.h"
#include "host/sound.h"
#include "host/text.h"
#include "settings/record_chain.h"

namespace dv {

Status DescribePictures(const StreamKind& kind, OwnedHandle& description) {
  constexpr u32 kNormalQuality = 512;
  ImageFormatDesc record =
      PlainImageDescription(kind.CodecType(), kPictureWidth, PictureHeight(kind.system), 24);
  record.spatialQuality = kNormalQuality;
  if (CodecTraits traits{}; HostCodecGetTraits(&traits, record.codecType, 0) == kSuccess)
    std::ranges::copy(traits.name, record.name);
  description = NewHandle(settings::BytesOfValue(record));

  Status status = kSuccess;
  // Returning false asks for an end at the first failure; a later success would overwrite status.
  VisitPictureProperties(kind.system, kind.picture, [&](FourCC id, const auto& value) {
    status = HostImageDescSetProperty(description.Get(), 'idsc', id, sizeof value, &value);
    return status == kSuccess;
  });
  return status;
}

OwnedHandle DescribeSound(const StreamKind& kind, const SoundOfFrame& sound) {
  SoundFormatDesc1 record{};
  record.base.size = sizeof record;
  record.base.format = 'vdva';
  record.base.version = 1;
  record.base.channels = 2;
  record.base.sampleSize = 16;
  record.base.compressionId = kPacketsVary;
  // The rate is fixed-point with whole hertz in the upper 16 bits: 48000 becomes 0xBB800000.
  record.base.sampleRate = HertzOf(sound.kind.rate) << 16;
  record.samplesPerPacket = SamplesPerFrameAt(sound.kind.rate, sound.system).nominal;
  record.bytesPerFrame = static_cast<u32>(kind.FrameSize());
  // A packet is one channel's share of a frame: 120000 bytes make 60000 for each of two.
  record.bytesPerPacket = record.bytesPerFrame / 2;
  record.bytesPerSample = 2;
  return NewHandle(settings::BytesOfValue(record));
}

void StoreRecording(Movie movie, const Recording& recording) {
  constexpr FourCC kDayOfMaking = 0xA9646179;  // '©day'
  constexpr i16 kLongForm = 1;
  if (!recording.hasDate && !recording.hasTime) return;
  const DateRecord date{recording.year, recording.month,  recording.day,
                        recording.hour, recording.minute, recording.second};
  u32 seconds = 0;
  HostDateToSeconds(&date, &seconds);
  // Zeroed, each buffer is an empty length-prefixed text, so a half that the tape lacks adds
  // nothing.
  u8 day[kTextFieldSize] = {}, time[kTextFieldSize] = {};
  if (recording.hasDate) HostTextFromDate(seconds, kLongForm, day);
  if (recording.hasTime) HostTextFromTime(seconds, kLongForm, time);

  std::string text(TextOf(day));
  text.append(recording.hasDate && recording.hasTime ? " " : "").append(TextOf(time));
  OwnedHandle item;
  if (HostHandleFromBytes(text.data(), item.Out(), static_cast<u32>(text.size())) == kSuccess)
    HostUserDataSetTextItem(HostMovieGetUserData(movie), item.Get(), kDayOfMaking, 1, 0);
}

}  // namespace dv
