/*
 * Opens instances of the settings components, loads them with what the exporter keeps, and reads
 * their state back. An instance is opened first and then given its flat settings; geometry or a
 * description of the source's sound comes last. Frame sizes are Fixed in the exporter and whole
 * pixels in the component, so they are shifted by 16 bits on the way in and out, while track sizes
 * are whole pixels on both sides. Statuses of single properties are gathered in a MemoryWatch and
 * asked for once at the end.
 */
#include "export/movie/settings_bridge.h"

#include "export/apertures.h"
#include "export/sound/movie_sound.h"
#include "host/component_calls.h"
#include "host/settings_calls.h"

namespace exporting {
namespace {

// The properties of an instance of video settings. One that it lacks is no failure.
class GeometryProperties {
 public:
  explicit GeometryProperties(Instance video) : video_(video) {}

  // The size sent is that of the argument's type and nothing is converted, so the caller must pass
  // exactly the type that the property has.
  template <class Value>
  void Set(FourCC id, const Value& value) {
    watch_(CallComponentSetProperty(video_, 'scdv', id, sizeof value, &value));
  }

  // Zeros without an answer.
  template <class Value>
  void Get(FourCC id, Value& value) {
    // Also overwrites what the caller had there, so that pulling into used geometry leaves no
    // stale value behind an unanswered property.
    if (!TryGet(id, value)) value = {};
  }

  // From whole pixels; as it was without an answer.
  void GetFixed(FourCC id, Fixed& value) {
    // The pixels go into the upper 16 bits: 640 becomes 640 << 16 = 41943040. A fraction that the
    // value had before is lost.
    if (u32 pixels = 0; TryGet(id, pixels)) value = static_cast<Fixed>(pixels << 16);
  }

  // To be asked after a run of calls, since neither Set nor the Get methods return a status.
  Status Failure() const { return watch_.Failure(); }

 private:
  template <class Value>
  bool TryGet(FourCC id, Value& value) {
    // What the watch returns doubles as the sign that the component answered.
    return watch_(CallComponentGetProperty(video_, 'scdv', id, sizeof value, &value, nullptr));
  }

  Instance video_;
  MemoryWatch watch_;
};

}  // namespace

// The instance is already open when a later step fails, so after a failure the caller may own one
// that is only partly loaded.
Status OpenVideoSettings(FourCC kind, const ExportSettings& settings, u32 prefFlags,
                         OwnedInstance& instance) {
  if (const Status status = HostComponentOpenDefaultOut('scdi', kind, instance.Out()))
    return status;
  const Instance video = instance.Get();
  const Handle flat = settings.video.Get();
  MemoryWatch watch;
  watch(CallStdCompressionSetInfo(video, 'pref', &prefFlags));
  // A null handle means that there are no flat settings to give; the component is then asked for
  // its defaults, with no picture to derive them from.
  watch(flat ? CallStdCompressionSetInfo(video, 'ssta', &flat)
             : CallStdCompressionDefaultsFromPicture(video, nullptr, 1));
  // Only 'vide' takes geometry. It follows the flat settings so that the exporter's own values
  // have the last word.
  if (kind == 'vide') watch(PushGeometry(settings.geometry, video));
  return watch.Failure();
}

Status OpenSoundSettings(FourCC kind, Handle flat, OwnedInstance& instance) {
  if (const Status status = HostComponentOpenDefaultOut('scdi', kind, instance.Out()))
    return status;
  const Instance sound = instance.Get();
  MemoryWatch watch;
  // The two kinds are spoken to differently: 'audi' through component properties, 'soun' through
  // the info calls. Without flat settings either keeps the defaults it was opened with.
  if (kind == 'audi') {
    if (flat) watch(CallComponentSetProperty(sound, 'scda', 'ssta', sizeof flat, &flat));
    return watch.Failure();
  }
  const Bool8 allowed = 1;
  watch(CallStdCompressionSetInfo(sound, 'cvbr', &allowed));
  watch(CallStdCompressionSetInfo(sound, 'rcok', &allowed));
  if (flat) watch(CallStdCompressionSetInfo(sound, 'ssta', &flat));
  return watch.Failure();
}

FourCC VideoSettingsKind() {
  // The zeros leave maker and flags open. Nothing is remembered, so the host is searched at each
  // call.
  const ComponentSpec forVideo{'scdi', 'vide', 0, 0, 0};
  return HostComponentNextMatch(0, &forVideo) != 0 ? 'vide' : 'imag';
}

Status TakeFlatSettings(FourCC kind, Instance instance, OwnedHandle& flat) {
  // Received apart from `flat` and moved over only after success, which is what keeps the old
  // settings through a failure.
  OwnedHandle taken;
  if (const Status status = kind == 'audi'
                                ? CallComponentGetProperty(instance, 'scda', 'ssta', sizeof(Handle),
                                                           taken.Out(), nullptr)
                                : CallStdCompressionGetInfo(instance, 'ssta', taken.Out()))
    return status;
  flat = std::move(taken);
  return kSuccess;
}

// Pushes the chosen frame only; the encoder's frame is the component's to tell, and PullGeometry
// fetches it.
Status PushGeometry(const VideoGeometry& geometry, Instance video) {
  GeometryProperties properties(video);
  // The shift drops a fraction: 720.5 is 47218688 as Fixed and goes out as 720.
  properties.Set('iwdt', geometry.chosen.size.width >> 16);
  properties.Set('ihgt', geometry.chosen.size.height >> 16);
  properties.Set('pwdt', geometry.chosen.track.width);
  properties.Set('phgt', geometry.chosen.track.height);
  properties.Set('pasp', geometry.chosen.aspect);
  properties.Set('clap', geometry.chosen.aperture);
  properties.Set('uenf', geometry.usesEncoderFrame);
  properties.Set('dint', geometry.deinterlace);
  properties.Set('scam', geometry.scalingMode);
  return properties.Failure();
}

// Writes straight into `geometry`, so a failure can leave it partly updated; a caller that needs
// all or nothing has to pass a copy.
Status PullGeometry(Instance video, VideoGeometry& geometry) {
  GeometryProperties properties(video);
  // The frame size survives a missing answer, whereas the properties read with Get below turn to
  // zeros.
  properties.GetFixed('iwdt', geometry.chosen.size.width);
  properties.GetFixed('ihgt', geometry.chosen.size.height);
  properties.Get('pwdt', geometry.chosen.track.width);
  properties.Get('phgt', geometry.chosen.track.height);
  properties.Get('pasp', geometry.chosen.aspect);
  properties.Get('clap', geometry.chosen.aperture);
  properties.Get('uenf', geometry.usesEncoderFrame);
  properties.Get('dint', geometry.deinterlace);
  properties.Get('scam', geometry.scalingMode);

  // Cleared first, since GetFixed would let sizes from an earlier pull stand, and since the
  // encoder may have no frame at all.
  geometry.ofEncoder = {};
  Bool8 encoderHasFrame = 0;
  // Asked only when the encoder's frame is in use; otherwise the flag stays 0 and the frame stays
  // empty.
  if (geometry.usesEncoderFrame) properties.Get('henf', encoderHasFrame);
  if (encoderHasFrame) {
    properties.GetFixed('derw', geometry.ofEncoder.size.width);
    properties.GetFixed('derh', geometry.ofEncoder.size.height);
    properties.Get('drpw', geometry.ofEncoder.track.width);
    properties.Get('drph', geometry.ofEncoder.track.height);
    properties.Get('derp', geometry.ofEncoder.aspect);
    properties.Get('derc', geometry.ofEncoder.aperture);
  }
  return properties.Failure();
}

SourceGeometry GeometryOf(Movie movie, Track track) {
  const FourCC mode = ApertureModeOf(movie);
  if (track) {
    FixedSize size;
    HostTrackGetDimensions(track, &size.width, &size.height);
    return {mode, {static_cast<u32>(size.width >> 16), static_cast<u32>(size.height >> 16)}};
  }
  // Starts empty, so that without a movie the size is 0 by 0. A box from 10 to 650 is 640 wide.
  Rect box{};
  if (movie) HostMovieGetBox(movie, &box);
  return {mode, {static_cast<u32>(box.right - box.left), static_cast<u32>(box.bottom - box.top)}};
}

Status GiveSourceGeometry(Instance video, Movie movie, Track track) {
  const SourceGeometry source = GeometryOf(movie, track);
  GeometryProperties properties(video);
  // Zero stands for no default, and the property is then left alone rather than set to 0.
  if (const FourCC scaling = DefaultScalingFor(source.apertureMode))
    properties.Set('dscm', scaling);
  properties.Set('swdt', source.size.width);
  properties.Set('shgt', source.size.height);
  return properties.Failure();
}

namespace {

// Opens a reader on the movie just to learn its format, turns that into a sound description and
// hands it to the audio settings as their input.
Status GiveSourceSound(Instance audio, Movie movie, Track track) {
  OwnedAudioReader reader;
  StreamFormatRecord format{};
  ChannelLayout layout;
  if (const Status status = OpenOwnSound(movie, track, reader, format, layout)) return status;
  // Without channels there is nothing to describe; the settings stay as they are, and that is no
  // failure.
  if (format.channelsPerFrame == 0) return kSuccess;

  // The reader gives floats; the settings should know what the tracks hold.
  if (u32 bits = 0; HostMovieAudioReaderGetProperty(reader.Get(), 'xaud', 'mssz', sizeof bits,
                                                    &bits, nullptr) == kSuccess) {
    format.bitsPerChannel = bits;
    // The float flag has to go when the signed one comes, or the format would contradict its new
    // bit count.
    format.formatFlags =
        (format.formatFlags & ~u32{StreamFormatRecord::kFloat}) | StreamFormatRecord::kSigned;
    // Rounded up to whole bytes, for one channel's sample: 20 bits give (20 + 7) / 8 = 3.
    format.bytesPerPacket = format.bytesPerFrame = (bits + 7) / 8;
  }
  OwnedHandle description;
  if (const Status status =
          HostSoundDescriptionFromFormat(&format, layout.data(), static_cast<u32>(layout.size()),
                                         nullptr, 0, 'mvny', description.Out()))
    return status;
  const Handle input = description.Get();
  return CallComponentSetProperty(audio, 'scda', 'isdh', sizeof input, &input);
}

}  // namespace

Status OpenSoundSettingsFor(Movie movie, Track track, FourCC kind, Handle flat,
                            OwnedInstance& instance) {
  if (const Status status = OpenSoundSettings(kind, flat, instance)) return status;
  MemoryWatch watch;
  // The status goes through the watch instead of being returned outright. Kind 'soun' and a
  // missing movie get no source description.
  if (kind == 'audi' && movie) watch(GiveSourceSound(instance.Get(), movie, track));
  return watch.Failure();
}

}  // namespace exporting
