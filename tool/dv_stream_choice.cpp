#include "tool/dv_stream_choice.h"

#include "host/atom_values.h"
#include "host/component_calls.h"
#include "host/movie_exporter_calls.h"
#include "tool/movie_pictures.h"
#include "tool/track_description.h"

namespace {

// Of the three rates of a stream 32 kHz costs four bits, unless the movie lacks them too.
u32 SoundRateFor(const CodecChoice& choice) {
  constexpr u32 kOfDiscs = 44100u << 16;
  if (HasTwelveBits(choice.movie, choice.sampleRate / 65536.0)) return 32000u << 16;
  return choice.sampleRate == kOfDiscs ? kOfDiscs : 48000u << 16;
}

}  // namespace

Status ChooseStream(const CodecChoice& choice, Instance exporter) {
  if (CallComponentGetPropertyInfo(exporter, 'dvco', '16x9', nullptr, nullptr, nullptr) != kSuccess)
    return kSuccess;
  const MoviePictures pictures = PicturesOf(choice.movie);
  const TelevisionShape shape = ShapeOnTelevision(pictures);
  const bool is625x50 = choice.system != 0 ? choice.system == 'pal ' : pictures.are625x50;
  // Of that system DVCPRO has pictures of its own. Its sound is always locked and at 48 kHz.
  const bool isProfessional = is625x50 && pictures.codec == 'dvpp';
  const bool areCopied = isProfessional || pictures.codec == (is625x50 ? 'dvcp' : 'dvc ');

  OwnedHandle atoms;
  Status status = HostAtomContainerCreate(atoms.Out());
  const auto add = [&](FourCC type, auto value) {
    if (status == kSuccess) status = AddNumberAtom(atoms.Get(), 0, type, value);
  };
  add('dvcv', u8{!is625x50});
  add('dvcf', isProfessional ? 'dvp ' : 'dv  ');
  add('lock', u8{isProfessional});
  add('ssrt', isProfessional ? 48000u << 16 : SoundRateFor(choice));
  add('prog', u8{areCopied && pictures.fields.count == 1});
  add('16x9', u8{shape.isWide});
  add('scam', shape.isFilled ? FourCC{0} : 'lett');
  return status ? status : static_cast<Status>(CallMovieExporterSetSettings(exporter, atoms.Get()));
}
