/*
 * Feeds any bytes to the settings components for images, video and sound as if they were stored
 * settings. Each input is tried as the plain content of a handle and again as atoms in a
 * well-formed container. After that the instance must still describe itself, give options for a
 * session and save its settings. The seeds are valid settings in several stored forms, from which
 * the fuzzer can work its way to damaged ones.
 */
#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "settings/atom_group.h"
#include "settings/settings_chain.h"
#include "settings/stdsound1/sound_settings.h"
#include "support/atoms.h"
#include "support/fuzz_target.h"

namespace {

AtomContainer ContainerOf(std::span<const u8> atoms) {
  AtomContainer container = nullptr;
  HostAtomContainerCreate(&container);
  // The same atoms go into all three groups, so that they reach the readers of each kind. A walker
  // is used up by one pass and is made anew for each group.
  for (const FourCC type : {'vide', 'isiz', 'soun'}) {
    settings::AtomGroupWriter group(container, type);
    AtomWalker walker(atoms);
    while (const auto atom = walker.Next()) group.Add(atom->type, atom->data);
  }
  return container;
}

// Whatever a stored form holds, the instance takes it or leaves it, and works on.
void Restore(FourCC kind, const u8* data, std::size_t size) {
  const Instance settings = HostComponentOpenDefault('scdi', kind);
  const OwnedHandle bytes = NewHandle({data, size});
  const Handle handle = bytes.Get();
  // The value of these infos is the handle itself, so its address is passed and not that of the
  // bytes.
  for (const FourCC type : {'ssta', 'clut'}) CallStdCompressionSetInfo(settings, type, &handle);
  // Here the bytes stand as the container itself, so its structure can be damaged. Below, the
  // structure is sound and only the atoms in it are arbitrary.
  CallStdCompressionSetSettingsAtoms(settings, handle);
  const OwnedHandle container(ContainerOf({data, size}));
  CallStdCompressionSetSettingsAtoms(settings, container.Get());

  constexpr u32 wanted = 0x100;
  CallStdCompressionSetInfo(settings, 'pref', &wanted);
  OwnedHandle text, atoms;
  CompressionOptions options = nullptr;
  CallStdCompressionGetSettingsDescription(settings, text.Out());
  CallStdCompressionGetSessionOptions(settings, &options);
  HostCompressionOptionsRelease(options);
  // Refusing the input is fine, but saving must work afterwards. The trap ends the process, which
  // the fuzzer records as a crash.
  if (CallStdCompressionGetSettingsAtoms(settings, atoms.Out()) != 0) __builtin_trap();
  HostComponentCloseInstance(settings);
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  // An input is not tied to one kind, so a find for one component is tried on the others as well.
  for (const FourCC kind : {'imag', 'vide', 'soun'}) Restore(kind, data, size);
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  settings::SettingsChain chain;
  chain.Write('sptl', settings::SptlRecord{'jpeg', 0, 32, 512});
  chain.Write('tprl', settings::TprlRecord{512, 12 << 16, 120});
  chain.Write('hard', settings::HardRecord{1, {{1000, 2}, {0, 0}}});
  chain.Write('mpes', u16{1});
  for (const FourCC type : {'iwdt', 'ihgt'}) chain.Write(type, u32{640});
  chain.Write('scam', FourCC{'fit '});
  chain.Set('clap', std::vector<u8>(32, 1));
  chain.Set('cdec', std::vector<u8>(4));
  std::vector<u8> flat = chain.Flat();

  // The same, and a colour table, as a container in the host's own form.
  AtomBuilder atoms;
  atoms.Add('clut', std::vector<u8>(16));
  atoms.Add('ssct', std::vector<u8>{'f', 'l', '3', '2'});
  atoms.Add('sscc', std::vector<u8>{0, 1});
  // The last four bytes of the chain have to stay at its end, so the new atoms go in front of
  // them.
  flat.insert(flat.end() - 4, atoms.Bytes().begin(), atoms.Bytes().end());
  const OwnedHandle container(ContainerOf(flat));
  const std::span<const u8> bytes = HandleBytes(container.Get());

  stdsound1::SoundSettings sound;
  sound.codecSettings = atoms.Bytes();
  // One seed for each form: the flat chain, the bytes of a container and flattened sound settings.
  return {flat, {bytes.begin(), bytes.end()}, Flatten(sound)};
}
