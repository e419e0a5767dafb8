#include "tool/codec_choice.h"

#include <charconv>

#include "host/atom_containers.h"
#include "host/images.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"
#include "settings/records.h"

namespace {

Status ChooseVideo(const CodecChoice& choice, Instance video) {
  settings::SptlRecord spatial{};
  settings::TprlRecord temporal{};
  CallStdCompressionGetInfo(video, 'sptl', &spatial);
  CallStdCompressionGetInfo(video, 'tprl', &temporal);

  Component compressor = 0;
  const bool defaultIsHere = HostFindCodec(spatial.codecType, 0, &compressor, nullptr) == kSuccess;
  if (choice.video != 0 || !defaultIsHere)
    spatial = {choice.video != 0 ? choice.video : FourCC{'jpeg'}, 0, spatial.depth,
               spatial.spatialQuality};
  if (choice.quality) spatial.spatialQuality = temporal.temporalQuality = *choice.quality;
  if (const Status status = CallStdCompressionSetInfo(video, 'sptl', &spatial)) return status;
  return CallStdCompressionSetInfo(video, 'tprl', &temporal);
}

Status ChooseSound(const CodecChoice& choice, Instance sound) {
  const Bool8 allowed = 1;
  CallStdCompressionSetInfo(sound, 'cvbr', &allowed);
  Status status = kSuccess;
  const auto set = [&](FourCC type, auto value) {
    if (status == kSuccess && value != 0) status = CallStdCompressionSetInfo(sound, type, &value);
  };
  set('ssrt', choice.sampleRate);
  set('sscc', choice.channels);
  set('ssct', choice.sound);
  return status;
}

// Lets a settings component change its group among the exporter's atoms, if they have one.
Status ChangeGroup(AtomContainer atoms, FourCC group, const CodecChoice& choice,
                   Status (*change)(const CodecChoice&, Instance)) {
  if (!HostAtomNthChildOfType(atoms, 0, group, 1)) return kSuccess;
  OwnedInstance component;
  OwnedHandle changed;
  if (const Status status = HostComponentOpenDefaultOut('scdi', group, component.Out()))
    return status;
  if (const Status status = CallStdCompressionSetSettingsAtoms(component.Get(), atoms))
    return status;
  if (const Status status = change(choice, component.Get())) return status;
  if (const Status status = CallStdCompressionGetSettingsAtoms(component.Get(), changed.Out()))
    return status;
  return HostAtomQuery21c(atoms, HostAtomNthChildOfType(atoms, 0, group, 1), changed.Get(),
                          HostAtomNthChildOfType(changed.Get(), 0, group, 1));
}

}  // namespace

FourCC ReadCode(std::string_view text) {
  if (text.empty() || text.size() > 4) return 0;
  FourCC code = 0;
  for (std::size_t i = 0; i < 4; ++i)
    code = code << 8 | (i < text.size() ? static_cast<u8>(text[i]) : ' ');
  return code;
}

std::optional<u32> ReadQuality(std::string_view text) {
  u32 quality = 0;
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), quality);
  if (error != std::errc() || stop != text.data() + text.size() || quality > 1024)
    return std::nullopt;
  return quality;
}

Status ApplyChoice(const CodecChoice& choice, Instance exporter) {
  OwnedHandle atoms;
  if (const Status status = CallMovieExporterGetSettings(exporter, atoms.Out())) return status;
  if (const Status status = ChangeGroup(atoms.Get(), 'vide', choice, ChooseVideo)) return status;
  if (const Status status = ChangeGroup(atoms.Get(), 'soun', choice, ChooseSound)) return status;
  return CallMovieExporterSetSettings(exporter, atoms.Get());
}
