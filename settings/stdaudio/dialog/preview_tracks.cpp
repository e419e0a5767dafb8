/*
 * Turns an excerpt into the two tracks of the preview movie. FillSourceTrack refers to the samples
 * where they lie in memory, whereas FillConvertedTrack runs them through a Conversion, a converter
 * component set up from the settings, and adds the resulting packets to media kept in the caller's
 * handle. Both fill the media first and then insert it at the start of the track. The excerpt's
 * block and the handle have to outlive their tracks, which refer to them.
 */
#include "settings/stdaudio/dialog/preview_tracks.h"

#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/media.h"
#include "host/owned_instance.h"
#include "host/tracks.h"
#include "settings/stdaudio/descriptions.h"
#include "settings/stdaudio/property_table.h"
#include "support/byte_reader.h"

namespace stdaudio {
namespace {

// The sample rate serves as the time scale, so that a duration of 1 is one frame; a fraction of
// the rate is cut off.
Status CreateMedia(Track track, f64 rate, FourCC referenceType, ByteView reference, Media& media) {
  const OwnedHandle handle = NewHandle(reference);
  media = HostTrackCreateMedia(track, 'soun', static_cast<i32>(rate), handle.Get(), referenceType);
  return HostMovieError();
}

Status InsertAll(Track track, Media media) {
  const i32 duration = HostMediaGetDuration(media);
  return duration > 0 ? HostTrackInsertMedia(track, 0, 0, duration, kNormalRate) : kEndOfData;
}

// The excerpt through an instance of its own, which leaves the client's conversion alone.
class Conversion {
 public:
  explicit Conversion(const Excerpt& excerpt) : excerpt_(excerpt) {}

  ComponentResult Open(const Audio& audio) {
    output_ = audio.settings.output.format;
    HostPcmFormatMakeInterleaved(&output_);  // media hold interleaved sound, which sounds the same
    const Bytes& layout = audio.settings.output.layout;
    ComponentResult result = HostComponentOpenDefaultOut('scdi', 'audi', instance_.Out());
    // Input comes before output, and layout and codec settings follow the output format to which
    // they belong. The description and the packet sizes are asked for last, when they can reflect
    // what was set.
    if (!result) result = Set('isbd', BytesOfValue(excerpt_.sound.format));
    if (!result) result = Set('icly', excerpt_.sound.layout);
    if (!result) result = Set('qlty', BytesOfValue(excerpt_.quality));
    if (!result) result = Set('osbd', BytesOfValue(output_));
    if (!result && !layout.empty()) result = SetLayout(layout);
    if (!result) result = CopyCodecSettings(audio);
    if (!result) result = Get('osdh', *description_.Out());
    return result ? result : MakeRoom();
  }

  ComponentResult AddAllTo(Media media) {
    for (;;) {
      // The packet count and the buffer's byte size go in as room and come out as what was made,
      // so both are set up afresh for each turn. Zero packets without an error mean the end.
      u32 packets = packetsAtOnce_;
      SoundBufferList list{1, {{output_.channelsPerFrame, roomSize_, room_.Get()}}};
      const ComponentResult result =
          CallStdAudioConvertWithInputProc(instance_.Get(), GiveExcerpt, this, &packets, &list,
                                           varying_.empty() ? nullptr : varying_.data());
      if (result || packets == 0) return result;
      const ByteView bytes(static_cast<u8*>(room_.Get()), list.buffers[0].byteSize);
      if (const Status status = AddPackets(media, bytes, packets)) return status;
    }
  }

 private:
  ComponentResult Set(FourCC id, ByteView value) const {
    return CallComponentSetProperty(instance_.Get(), kOwnClass, id, SizeOf(value), value.data());
  }
  template <class T>
  ComponentResult Get(FourCC id, T& value) const {
    return CallComponentGetProperty(instance_.Get(), kOwnClass, id, sizeof value, &value, nullptr);
  }

  // The movie may have fewer channels than the client's input, and then does not allow the layout.
  ComponentResult SetLayout(ByteView layout) const {
    const ComponentResult result = Set('clay', layout);
    return result == kBadSoundFormat ? kSuccess : result;
  }

  ComponentResult CopyCodecSettings(const Audio& audio) const {
    OwnedKW<KWArray> codecSettings;
    if (const AudioStatus status = ReadCodecSettings(*audio.chain, codecSettings)) return status;
    // The value passed is the pointer to the array, not the array's contents. Where there is an
    // array, the cookie is not used.
    if (codecSettings) return Set('cdst', BytesOfValue(codecSettings.get()));
    const Bytes& cookie = audio.settings.output.cookie;
    return cookie.empty() ? kSuccess : Set('kuki', cookie);
  }

  // For all of the sound at once, where the format tells how many packets that is.
  ComponentResult MakeRoom() {
    constexpr f64 kSpareFrames = 16, kPacketsOfUnknownLength = 100;
    u32 largestPacket = 0;
    Bool8 packetsVary = 0;
    if (const ComponentResult result = Get('xops', largestPacket)) return result;
    if (const ComponentResult result = Get('fexf', packetsVary)) return result;
    // 441000 frames at 44100 become 480000 at 48000. With 1024 frames in a packet, (480000 + 16) /
    // 1024 is cut to 468 packets, and the next turn of AddAllTo fetches what is left. The minimum
    // of one matters because a request for zero packets would look like the end.
    const f64 frames = excerpt_.frames * output_.sampleRate / excerpt_.sound.format.sampleRate;
    const f64 packets = output_.framesPerPacket == 0
                            ? kPacketsOfUnknownLength
                            : std::max((frames + kSpareFrames) / output_.framesPerPacket, 1.0);
    // Checked in floating point before the casts. Counting a packet size of 0 as 1 still bounds
    // the number of packets.
    if (packets * std::max(largestPacket, 1u) > INT32_MAX) return kOutOfMemory;
    packetsAtOnce_ = static_cast<u32>(packets);
    roomSize_ = packetsAtOnce_ * largestPacket;
    // Left empty, varying_ tells AddAllTo and AddPackets that the packets are alike.
    if (packetsVary) varying_.resize(packetsAtOnce_);
    room_.Reset(HostBlockNew(roomSize_));
    return room_ ? kSuccess : kOutOfMemory;
  }

  Status AddPackets(Media media, ByteView bytes, u32 packets) const {
    const auto add = [&](ByteView data, u32 duration, u32 samples) {
      return HostMediaAddSampleData(media, data.data(), SizeOf(data), duration, 0,
                                    description_.Get(), samples, 0, nullptr);
    };
    // Packets that are alike go in with one call and one media sample for each frame: 500 packets
    // of 1 frame are 500 samples of duration 1. Otherwise each packet is a single sample that
    // lasts as long as the frames it holds.
    if (varying_.empty()) return add(bytes, 1, packets * output_.framesPerPacket);
    for (const PacketDescription& packet : std::span(varying_).first(packets)) {
      // A new reader for each packet carries over no position or error; a packet that reaches
      // beyond the bytes ends in kBadParameter.
      ByteReader reader(bytes);
      reader.Seek(static_cast<std::size_t>(packet.startOffset));
      const ByteView data = reader.Take(packet.byteSize);
      const u32 frames = packet.variableFrames ? packet.variableFrames : output_.framesPerPacket;
      if (const Status status = reader.Ok() ? add(data, frames, 1) : kBadParameter) return status;
    }
    return kSuccess;
  }

  // The converter calls this for its input. The first call hands over the whole excerpt, whatever
  // number of frames was asked for, and later calls answer zero frames as the end, so a Conversion
  // serves for one run.
  static AudioStatus GiveExcerpt(Instance, u32* frames, SoundBufferList* list, PacketDescription**,
                                 void* self) {
    constexpr AudioStatus kNotOneBuffer = 'huh1', kOtherChannels = 'huh2';
    Conversion& conversion = *static_cast<Conversion*>(self);
    const Excerpt& excerpt = conversion.excerpt_;
    const u32 channels = excerpt.sound.format.channelsPerFrame;
    if (list->count != 1) return kNotOneBuffer;
    if (list->buffers[0].channels != channels) return kOtherChannels;
    const bool hasEnded = std::exchange(conversion.isGiven_, true);
    *frames = hasEnded ? 0 : excerpt.frames;
    list->buffers[0] = hasEnded ? SoundBuffer{channels, 0, nullptr}
                                : SoundBuffer{channels, excerpt.Size(), excerpt.samples.Get()};
    return kSuccess;
  }

  const Excerpt& excerpt_;
  bool isGiven_ = false;
  OwnedInstance instance_;
  StreamFormatRecord output_{};
  OwnedHandle description_;

  u32 packetsAtOnce_ = 0, roomSize_ = 0;
  OwnedBlock room_;
  std::vector<PacketDescription> varying_;  // none where all packets are alike
};

}  // namespace

ComponentResult FillSourceTrack(Track track, const Excerpt& excerpt) {
  const PointerDataRef reference{excerpt.samples.Get(), excerpt.Size()};
  Media media = nullptr;
  OwnedHandle description;
  ComponentResult result =
      CreateMedia(track, excerpt.sound.format.sampleRate, 'ptr ', BytesOfValue(reference), media);
  if (!result) result = DescribeAs('mvlo', excerpt.sound, description);
  if (!result)
    result = HostMediaAddSamples(media, 0, excerpt.Size(), 1, description.Get(), excerpt.frames, 0,
                                 nullptr);
  return result ? result : InsertAll(track, media);
}

ComponentResult FillConvertedTrack(Track track, const Excerpt& excerpt, const Audio& audio,
                                   Handle packets) {
  Conversion conversion(excerpt);
  Media media = nullptr;
  ComponentResult result = conversion.Open(audio);
  if (!result)
    result = CreateMedia(track, audio.settings.output.format.sampleRate, 'hndl',
                         BytesOfValue(HandleDataRef{packets}), media);
  if (!result) result = HostMediaEditsOpen(media);
  if (result) return result;
  result = conversion.AddAllTo(media);
  // The edits are closed even when adding failed, and the earlier error is the one returned.
  const Status closed = HostMediaEditsClose(media);
  return result ? result : closed ? closed : InsertAll(track, media);
}

}  // namespace stdaudio
