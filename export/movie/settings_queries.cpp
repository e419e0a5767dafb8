/*
 * Makes functions that answer questions, each a four-character code, from the exporter's current
 * settings. Video questions are answered from the exporter's own geometry or by a component opened
 * for that one question; most sound questions go to an instance that is kept open between them.
 * The function refers to the exporter, which must outlive it, but fixes the source's geometry when
 * it is made. A status of kBadParameter doesn't tell that no value was written, since the
 * exporter's own video answers carry it too.
 */
#include "export/movie/settings_queries.h"

#include <algorithm>

#include "export/apertures.h"
#include "export/movie/properties.h"
#include "export/movie/settings_bridge.h"
#include "host/component_calls.h"
#include "host/settings_calls.h"
#include "runtime/property_table.h"

namespace exporting {
namespace {

// Writes what the exporter knows itself.
Status AnswerOwnVideo(const ExportSettings& settings, const SourceGeometry& source, FourCC code,
                      void* value) {
  const VideoGeometry& geometry = settings.geometry;
  const VideoGeometry::Frame& frame = geometry.Output();
  // Stores with the type of its argument, so the expression in each case below also decides how
  // many bytes the client receives.
  const auto answer = [&](const auto& own) {
    StorePropertyValue(value, own);
    return kBadParameter;  // clients take the value whatever the status
  };
  switch (code) {
    case 'wdth':
      return answer(frame.size.width);
    case 'hegt':
      return answer(frame.size.height);
    case 'twdt':
      // Track sizes are whole pixels but are answered as Fixed: 1024 goes out as 1024 << 16 =
      // 67108864. The frame size above is Fixed already.
      return answer(frame.track.width << 16);
    case 'thgt':
      return answer(frame.track.height << 16);
    case 'pasp':
      return answer(frame.aspect);
    case 'clap':
      return answer(frame.aperture);
    case 'scam':
      return answer(geometry.scalingMode);
    case 'dscm':
      return answer(DefaultScalingFor(source.apertureMode));
    case 'srap':
      return answer(source.apertureMode);
    case 'dint':
      return answer(geometry.deinterlace);
    case 'trnc':
      return answer(settings.mayCopyVideo);
    case 'ucfg':
      return answer(Bool8{1});
    case 'iflt': {
      // The client gets a duplicate of its own. A null copy is a proper answer when there is no
      // effect, and means a lack of memory only when there is one.
      const Handle copy = HostHandleDuplicateChecked(settings.effects[0].Get());
      return settings.effects[0] && !copy ? kOutOfMemory : answer(copy);
    }
    default:
      // The same status as for a real answer; here `value` is left untouched.
      return kBadParameter;
  }
}

// Opens and loads a fresh instance for each question, so changed settings show at once, at the
// cost of an open per call.
Status AskVideoComponent(const ExportSettings& settings, FourCC code, void* value) {
  OwnedInstance video;
  if (const Status status =
          OpenVideoSettings(VideoSettingsKind(), settings, MovieExporter::kVideoPrefFlags, video))
    return status;
  return CallStdCompressionGetInfo(video.Get(), code, value);
}

Status AnswerVideo(MovieExporter& exporter, const SourceGeometry& source, FourCC code,
                   void* value) {
  constexpr FourCC kOfComponent[] = {'mpes', 'tprl', 'sptl', 'psfr', 'mfra', 'ends',
                                     'hard', 'cmfr', 'bfra', 'cdec', 'drat'};
  // These skip the exporter's own answers, so the client sees the component's status unchanged.
  if (std::ranges::count(kOfComponent, code))
    return AskVideoComponent(exporter.settings, code, value);
  // For a kind that doesn't tell skipping, 'mpso' also goes this way, and ends in the default case
  // there with no value written.
  if (code != 'mpso' || !exporter.kind->tellsSkipping)
    return AnswerOwnVideo(exporter.settings, source, code, value);
  // With 'skip' off the component decides; with it on the answer is 1 and no component is opened.
  if (!IsOn(exporter, 'skip')) return AskVideoComponent(exporter.settings, code, value);
  StorePropertyValue(value, Bool8{1});
  return kBadParameter;  // as all that the exporter knows itself
}

// The cookie may be shorter than its property says.
Status GetCookieSize(Instance audio, u32& size) {
  // This size is only an upper bound. The cookie is then read in full and thrown away, because the
  // read reports the true length: 100 bytes announced may come back as 39.
  if (const Status status =
          CallComponentGetPropertyInfo(audio, 'scda', 'kuki', nullptr, &size, nullptr))
    return status;
  std::vector<u8> cookie(size);
  return size == 0 ? kSuccess
                   : CallComponentGetProperty(audio, 'scda', 'kuki', size, cookie.data(), &size);
}

Status AnswerAudio(Instance audio, FourCC code, void* value) {
  // Holds the answer itself for the cases named below, but the size of the answer in the default
  // case.
  u32 number = 0;
  const auto getOr = [&](FourCC propertyClass, u32 otherwise) {
    // The fallback makes 'qlty' and 'lmrc' succeed even when the component refuses them.
    if (CallComponentGetProperty(audio, propertyClass, code, sizeof number, &number, nullptr))
      number = otherwise;
  };
  Status status = kSuccess;
  switch (code) {
    case 'clsz':
      status = CallComponentGetPropertyInfo(audio, 'scda', 'clay', nullptr, &number, nullptr);
      break;
    case 'mcsz':
      status = GetCookieSize(audio, number);
      break;
    case 'qlty':
      getOr('scda', 64);
      break;
    case 'lmrc':
      getOr('otac', 0);
      break;
    default:
      // The component sets the length here, so `value` must have room for whatever size the
      // property has.
      status = CallComponentGetPropertyInfo(audio, 'scda', code, nullptr, &number, nullptr);
      return status ? status
                    : CallComponentGetProperty(audio, 'scda', code, number, value, nullptr);
  }
  if (status == kSuccess) StorePropertyValue(value, number);
  return status;
}

// Sound settings that know the sound of a movie. They stay open while the exporter's stay the same.
class SoundSettingsOfMovie {
 public:
  explicit SoundSettingsOfMovie(const Selection& source) : source_(source) {}

  Status Open(FourCC kind, Handle flat, Instance& sound) {
    // Compares the bytes and not the handle, as the same handle may have got new contents.
    if (!instance_ || kind != kind_ || !std::ranges::equal(HandleBytes(flat), flat_)) {
      OwnedInstance opened;
      if (const Status status =
              OpenSoundSettingsFor(source_.movie, source_.track, kind, flat, opened))
        return status;
      // Replaced only after a successful open, so that instance, kind and bytes keep matching each
      // other after a failure.
      instance_ = std::move(opened);
      kind_ = kind;
      const std::span<const u8> bytes = HandleBytes(flat);  // only now: opening may move them
      flat_.assign(bytes.begin(), bytes.end());
    }
    // Lent, not given: it is valid until a later Open replaces it or this object goes.
    sound = instance_.Get();
    return kSuccess;
  }

 private:
  const Selection source_;
  FourCC kind_ = 0;
  std::vector<u8> flat_;
  OwnedInstance instance_;
};

Status AnswerSound(const MovieExporter& exporter, SoundSettingsOfMovie& settings, FourCC code,
                   void* value) {
  constexpr FourCC kOfSoundSettings[] = {'ssir', 'ssrt', 'ssss', 'sscc', 'ssct', 'cdec'};
  // Answered without opening any instance.
  if (code == 'cvbr' || code == 'ucfg' || code == 'hrau') {
    StorePropertyValue(value, code == 'hrau' ? exporter.switches.audioSettings : Bool8{1});
    return kSuccess;
  }
  const FourCC kind = SoundSettingsKind(exporter);
  // Kind 'soun' refuses unlisted codes before the costly open, while 'audi' passes every other
  // code on.
  if (kind == 'soun' && !std::ranges::count(kOfSoundSettings, code)) return kBadParameter;

  Instance sound = 0;
  if (const Status status = settings.Open(kind, exporter.settings.sound.Get(), sound))
    return status;
  return kind == 'audi' ? AnswerAudio(sound, code, value)
                        : CallStdCompressionGetInfo(sound, code, value);
}

}  // namespace

SettingsQuery QueryFor(MovieExporter& exporter, FourCC kind) {
  return QueryFor(exporter, kind, {});
}

SettingsQuery QueryFor(MovieExporter& exporter, FourCC kind, const Selection& source) {
  // Shared, so that copies of the returned function use one open instance.
  const auto sound = std::make_shared<SoundSettingsOfMovie>(source);
  const SourceGeometry geometry = GeometryOf(source.movie, source.track);
  return [&exporter, kind, sound, geometry](FourCC code, void* value) {
    // The exporter's kind can withhold any question, including those that have an answer below.
    if (std::ranges::count(exporter.kind->unansweredQuestions, code)) return kBadParameter;
    return kind == 'vide' ? AnswerVideo(exporter, geometry, code, value)
                          : AnswerSound(exporter, *sound, code, value);
  };
}

}  // namespace exporting
