/*
 * Fuzz target for stored audio settings. One input is tried as a cookie, as flat records and as
 * atoms in both container forms, all on the same instance, so that later steps meet whatever state
 * the earlier ones left. Check traps when the instance contradicts itself, and FuzzSeeds supplies
 * well-formed inputs of these kinds to start from.
 */
#include "host/component_calls.h"
#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "settings/atom_group.h"
#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/model/layouts.h"
#include "support/atoms.h"
#include "support/fuzz_target.h"

namespace {

using namespace stdaudio;

constexpr StreamFormatRecord kAac{44100, 'aac ', 0, 0, 0, 0, 2, 0, 0};

ComponentResult Set(Instance audio, FourCC id, ByteView value) {
  return CallComponentSetProperty(audio, 'scda', id, SizeOf(value), value.data());
}

// The atoms as the children of 'soun', or of the 'audi' in it.
OwnedHandle ContainerOf(ByteView atoms, bool isOlderForm) {
  OwnedHandle container;
  HostAtomContainerCreate(container.Out());
  settings::AtomGroupWriter group(container.Get(), 'soun');
  if (!isOlderForm) group = group.AddGroup('audi');
  AtomWalker walker(atoms);
  while (const auto atom = walker.Next()) group.Add(atom->type, atom->data);
  return container;
}

// Whatever was taken or refused, the instance makes what it says and can store it.
void Check(Instance audio) {
  StreamFormatRecord said, made;
  OwnedHandle stored;
  if (CallComponentGetProperty(audio, 'scda', 'osbd', sizeof said, &said, nullptr) ||
      CallComponentGetProperty(audio, 'otac', 'acod', sizeof made, &made, nullptr) ||
      !SameStream(said, made) || CallStdCompressionGetSettingsAtoms(audio, stored.Out()))
    __builtin_trap();
}

Bytes AsAtoms(const Bytes& flat) {
  AtomBuilder atoms;
  for (const auto& [type, data] : settings::ReadRecords(flat).records) {
    atoms.Open(type);
    // The record begins with the sample rate, a 64-bit value, so its first eight bytes are
    // appended as one unit and the rest as 32-bit words. Two separate words would put the halves
    // of the rate in the wrong order.
    if (type == 'osbd') atoms.Append(LoadLittle<u64>(data.data()));
    for (const u32 word : ListOf<u32>(data.subspan(type == 'osbd' ? 8 : 0))) atoms.Append(word);
    atoms.Close();
  }
  return atoms.Bytes();
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  const ByteView bytes(data, size);
  StreamFormatRecord pcm = kDefaultOutput;
  ReconcileCookie(bytes, pcm);
  // Copying reads every byte of the payload, so a span that reached outside the input would be
  // noticed here.
  CopyOf(PartsOfCookie(bytes).payload);

  const Instance audio = HostComponentOpenDefault('scdi', 'audi');
  // A compressed output comes first, so that the cookie meets a codec's format instead of the
  // default one.
  Set(audio, 'osbd', BytesOfValue(kAac));
  Set(audio, 'kuki', bytes);
  if (Set(audio, 'ssta', BytesOfValue(NewHandle(bytes).Get())) == kSuccess) Check(audio);
  for (const bool isOlderForm : {false, true})
    CallStdCompressionSetSettingsAtoms(audio, ContainerOf(bytes, isOlderForm).Get());
  Check(audio);
  HostComponentCloseInstance(audio);
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  AtomBuilder cookie;
  cookie.Add('frma', Bytes{'m', 'p', '4', 'a'});
  cookie.Add('esds', Bytes(8, 3));
  cookie.Add('enda', Bytes{0, 1});

  settings::RecordBuilder own, older;
  own.AddValue('osbd', kDefaultOutput);
  own.Add('clay', LayoutOfChannels(std::vector<ChannelDescription>(2)));
  own.AddValue('qlty', 32);
  // The atoms are made before 'aisr' is added, because AsAtoms would split its 64-bit value into
  // two words.
  const Bytes ownAtoms = AsAtoms(own.Bytes());
  own.AddValue('aisr', 8000.0);
  older.AddValue('ssct', 'mp4a');
  older.AddValue('ssrt', 32000 << 16);
  older.AddValue('sscc', 0x00010001);
  // Also made early: the data of 'cdec' is itself a run of atoms, which must not be converted word
  // by word.
  const Bytes olderAtoms = AsAtoms(older.Bytes());
  older.Add('cdec', cookie.Bytes());
  return {cookie.Bytes(), own.Bytes(), older.Bytes(), ownAtoms, olderAtoms};
}
