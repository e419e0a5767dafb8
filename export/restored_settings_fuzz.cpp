#include <cmath>

#include "codecs/audio/qdm2/settings.h"
#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "host/image_codec_calls.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"
#include "standin/movies/movie_testing.h"
#include "support/byte_reader.h"
#include "support/fuzz_target.h"

// An input is a byte for the exporter, then settings as it stores them. Whatever it restores from
// them, it exports with: a movie that it makes has all of what it was told to export.
namespace {

using Bytes = std::vector<u8>;

struct Exporter {
  FourCC type, subtype;
};
constexpr Exporter kExporters[] = {{'spit', 'MooV'}, {'spt1', 'MooV'}, {'spit', 'VfW '},
                                   {'spit', 'FLI '}, {'spit', 'WAVE'}, {'spt1', 'WAVE'}};
constexpr f64 kSeconds = 0.08;

Movie NewSource() {
  OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.width = 16, .height = 16, .count = 2});
  AddSoundTrack(movie.get(), TestTone(3528, 1), 1);
  return movie.release();
}

void Check(bool holds) {
  if (!holds) __builtin_trap();
}

// Each medium lasts as long as in the source, unless the settings switch it off.
void CheckMovie(Instance exporter, Handle reference) {
  Movie opened = nullptr;
  Check(HostMovieFromDataRef(&opened, kMovieActive, nullptr, reference, 'hndl') == kSuccess);
  const OwnedMovie movie(opened);
  OwnedHandle settings;
  Check(CallMovieExporterGetSettings(exporter, settings.Out()) == kSuccess);
  for (const auto& [exported, mediaType] : {std::pair{'envi', 'vide'}, std::pair{'enso', 'soun'}}) {
    if (!HostAtomNthChildOfType(settings.Get(), 0, exported, 1)) continue;
    const Track track = HostMovieTrackWithCharacteristic(opened, 1, mediaType, kTrackByMediaType);
    Check(track && std::abs(HostTrackGetDuration(track) - kSeconds * HostTimeScale(opened)) <= 1);
  }
}

// Leaves one medium to a movie exporter, which keeps the inputs short, and gives it a codec with
// settings of its own.
struct Medium {
  FourCC group, record, codecType;
  Bytes codecSettings;
  std::vector<FourCC> others;  // the atoms of the other medium
};

void Choose(AtomContainer settings, const Medium& medium) {
  const Atom group = HostAtomNthChildOfType(settings, 0, medium.group, 1);
  void* data = nullptr;
  u32 size = 0;
  HostAtomDataPointer(settings, HostAtomNthChildOfType(settings, group, medium.record, 1), &size,
                      &data);
  StoreBig(static_cast<u8*>(data), medium.codecType);
  HostAtomAddChild(settings, group, 'cdec', 1, 0, static_cast<u32>(medium.codecSettings.size()),
                   medium.codecSettings.data());
  for (const FourCC type : medium.others)
    HostAtomRemove(settings, HostAtomNthChildOfType(settings, 0, type, 1));
}

// What an exporter stores at first, with a medium chosen or not.
Bytes Seed(const Exporter& kind, const Medium* medium = nullptr) {
  const OwnedInstance exporter(HostComponentOpenDefault(kind.type, kind.subtype));
  OwnedHandle settings;
  Check(CallMovieExporterGetSettings(exporter.Get(), settings.Out()) == kSuccess);
  if (medium) Choose(settings.Get(), *medium);
  Bytes seed{static_cast<u8>(&kind - kExporters)};
  std::ranges::copy(HandleBytes(settings.Get()), std::back_inserter(seed));
  return seed;
}

Bytes SettingsOfCodec(FourCC codecType) {
  const OwnedInstance codec(HostComponentOpenDefault('imco', codecType));
  const OwnedHandle settings = NewHandle({});
  Check(CallImageCodecGetSettings(codec.Get(), settings.Get()) == kSuccess);
  const std::span<const u8> bytes = HandleBytes(settings.Get());
  return {bytes.begin(), bytes.end()};
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  static const Movie source = NewSource();
  ByteReader input({data, size});
  const auto [type, subtype] = kExporters[input.Big<u8>() % std::size(kExporters)];
  const OwnedInstance exporter(HostComponentOpenDefault(type, subtype));
  const OwnedHandle settings = NewHandle(input.Take(input.Remaining()));
  if (CallMovieExporterSetSettings(exporter.Get(), settings.Get()) != kSuccess) return 0;

  const OwnedHandle file = NewHandle({}), reference = ReferenceTo(file.Get());
  const ComponentResult result = CallMovieExporterToDataRef(exporter.Get(), reference.Get(), 'hndl',
                                                            source, nullptr, 0, INT32_MAX);
  if (subtype != 'MooV') return 0;
  if (result == kSuccess)
    CheckMovie(exporter.Get(), reference.Get());
  else
    Check(HandleBytes(file.Get()).empty());
  return 0;
}

std::vector<Bytes> FuzzSeeds() {
  const Medium pictures{'vide', 'sptl', 'jpeg', SettingsOfCodec('jpeg'), {'soun', 'enso'}},
      sound{'soun', 'ssct', 'QDM2', audio::qdm2::WaveChain({}), {'vide', 'isiz', 'envi'}};
  std::vector<Bytes> seeds{Seed(kExporters[0], &pictures), Seed(kExporters[1], &sound)};
  for (const Exporter& kind : std::span(kExporters).subspan(2)) seeds.push_back(Seed(kind));
  return seeds;
}
