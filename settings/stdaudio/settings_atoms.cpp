/*
 * Converts the audio settings to an atom container and back, with the flat form as the step
 * between. On the way out, the flat records are swapped to big-endian and written to the inner
 * group, then the outer group gets the older values and its version. On the way in, atoms become
 * native records again and go to Restore inside a Change. The inner group is preferred, and the
 * older values are read only if it is missing.
 */
#include "host/handle_bytes.h"
#include "settings/atom_group.h"
#include "settings/stdaudio/descriptions.h"
#include "settings/stdaudio/flat_settings.h"
#include "settings/stdaudio/model/stored_values.h"

// The container: 'soun' holds 'audi' with the records of the flat form, big-endian, and beside it
// the values that StdSound1 reads.
namespace stdaudio {
namespace {

using settings::AtomGroupWriter;

constexpr FourCC kGroup = 'soun', kOwnGroup = 'audi';
constexpr u32 kOlderVersion = 0x00030014;

// Turns a record's data into that order, out of the other.
Status SwapTo(std::endian order, FourCC type, Bytes& data) {
  // On a little-endian host, asking for the native order therefore means swapping from big.
  const bool toBig = order == std::endian::big;
  // A layout varies in length, so the host checks and swaps it using the size of the data.
  if (type == 'clay')
    return toBig ? HostLayoutSwapToBig(data.data(), SizeOf(data))
                 : HostLayoutSwapFromBig(data.data(), SizeOf(data));
  const u32 size = StoredSizeOf(type);
  if (data.size() < size) return kBadParameter;
  if (type == 'osbd') {
    auto* const format = reinterpret_cast<StreamFormatRecord*>(data.data());
    toBig ? HostFormatSwapToBig(format) : HostFormatSwapFromBig(format);
  } else {
    // Other types are swapped as a single number: 00 00 00 02 becomes 02 00 00 00. A stored size
    // of 0 leaves the data untouched.
    std::ranges::reverse(std::span(data).first(size));
  }
  return kSuccess;
}

AudioStatus AddOwnGroup(const Audio& audio, AtomGroupWriter group) {
  Bytes flat;
  if (const AudioStatus status = Flatten(audio, flat)) return status;
  for (const auto& [type, native] : settings::ReadRecords(flat).records) {
    // SwapTo works in place, so it gets a copy and the flat form stays in native order.
    Bytes data = CopyOf(native);
    if (const Status status = SwapTo(std::endian::big, type, data)) return status;
    group.Add(type, data);
  }
  // The version goes in after the records, and Result then reports how the writing went.
  group.AddVersion(kVersion);
  return group.Result();
}

// Gives the input rate as 16.16 fixed point: 44100 becomes 44100 * 65536 = 2890137600. The limit
// of 65535 keeps the product within 32 bits, as 65536 would already overflow. There is no value if
// the rate equals the output's or the chain's output has no 'ajsr' value.
std::optional<u32> OlderInputRate(const Audio& audio) {
  constexpr f64 kHighest = 65535;
  const f64 rate = audio.settings.input.format.sampleRate;
  if (rate == audio.settings.output.format.sampleRate || rate > kHighest ||
      !audio.chain->Output().Value<f64>('ajsr'))
    return std::nullopt;
  return static_cast<u32>(rate * 65536 + 0.5);
}

// Ends the group. Only what the older sound descriptions hold has older values.
AudioStatus AddOlderValues(const Audio& audio, AtomGroupWriter& group) {
  OwnedHandle description, cookie;
  if (const AudioStatus status = Describe(audio.settings.output, description)) return status;
  const auto older = ValueOf<SoundFormatDesc>(HandleBytes(description.Get()));
  // A description of a later version has no older values to offer, so the group gets only the
  // current version.
  if (older.version > 1) {
    group.AddVersion(kVersion);
    return group.Result();
  }
  if (const Status status = HostSoundDescriptionExtension(description.Get(), cookie.Out(), 'wave'))
    return status;
  group.AddBig('ssct', older.format);
  group.AddBig('ssrt', older.sampleRate);
  if (const std::optional<u32> rate = OlderInputRate(audio)) group.AddBig('ssir', *rate);
  group.AddBig('ssss', older.sampleSize);
  group.AddBig('sscc', older.channels);
  // 'cdec' is written only if the description carried a 'wave' extension.
  if (cookie) group.Add('cdec', CopyOf(HandleBytes(cookie.Get())));
  group.AddVersion(kOlderVersion);
  return group.Result();
}

// Records come out in the order of types, whatever the order in the container. Only the first atom
// of a type is read, and a type without an atom is skipped.
Status FlattenGroup(AtomContainer container, Atom group, std::span<const FourCC> types,
                    settings::RecordBuilder& records) {
  for (const FourCC type : types) {
    const Atom atom = HostAtomNthChildOfType(container, group, type, 1);
    if (!atom) continue;
    Bytes data = AtomBytes(container, atom);
    if (const Status status = SwapTo(std::endian::native, type, data)) return status;
    records.Add(type, data);
  }
  return kSuccess;
}

}  // namespace

ComponentResult SettingsToAtoms(Audio* audio, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  // Owns the container until Take hands it to the caller, so any failure on the way disposes of it
  // and the caller keeps null.
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  AtomGroupWriter group(made.Get(), kGroup);
  AudioStatus status = group.Result();
  if (!status) status = AddOwnGroup(*audio, group.AddGroup(kOwnGroup));
  // Must follow AddOwnGroup, since it closes the outer group with a version.
  if (!status) status = AddOlderValues(*audio, group);
  if (!status) *container = made.Take();
  return HostAudioStatusToError(status);
}

ComponentResult SettingsFromAtoms(Audio* audio, AtomContainer container) {
  if (!container) return kBadParameter;
  const Atom group = HostAtomNthChildOfType(container, 0, kGroup, 1);
  if (!group) return kBadAtomContainer;
  const Atom own = HostAtomNthChildOfType(container, group, kOwnGroup, 1);
  settings::RecordBuilder records;
  // The older values lie directly in the outer group, so that group is searched when there is no
  // inner one. A record that cannot be swapped ends the call before any Change begins.
  if (const Status status = own ? FlattenGroup(container, own, kOwnTypes, records)
                                : FlattenGroup(container, group, kOlderTypes, records))
    return status;
  return Change::Apply(
      *audio, [&](Change& change) { return Restore(change, records.Bytes(), Origin::kContainer); });
}

}  // namespace stdaudio
