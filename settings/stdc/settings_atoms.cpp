#include <algorithm>
#include <cmath>

#include "host/atom_containers.h"
#include "settings/atom_group.h"
#include "settings/image_compressors.h"
#include "settings/kept_settings.h"
#include "settings/record_chain.h"
#include "settings/record_types.h"
#include "settings/stdc/chain_changes.h"
#include "settings/stdc/default_settings.h"
#include "settings/stdc/handlers.h"
#include "support/byte_order.h"

// Settings as an atom container: a 'vide' atom with a child for each setting, big-endian. 'vers'
// closes it; containers without one are of an older form that could be in native order.

namespace stdc {

namespace {

// Adds the defaults to what it lacks; what was set stays.
ComponentResult EnsureSettings(Settings* settings) {
  if (!SettingsMissing(*settings, settings->sequenceRequest)) return 0;
  const settings::KeptSettings before(settings->self);
  SetDefaults(settings, {.depth = 32}, settings->sequenceRequest);
  return before.PutBack();
}

// A limit in memory counts for its scale, a span of time; in atoms it counts for a second.
template <class Convert>
void ConvertLimits(HardRecord& hard, Convert convert) {
  for (i32 i = 0; i < hard.UsedLimits(); ++i) {
    HardRecord::Limit& limit = hard.limits[i];
    const f64 value = std::round(convert(limit.value, limit.scale));
    limit.value = std::isnan(value) ? 0 : static_cast<i32>(std::clamp(value, -0x1p31, 0x1p31 - 1));
  }
}

// ---- Writing ----

void AddSettings(settings::AtomGroupWriter& atoms, const Settings& settings) {
  const SettingsChain& chain = settings.chain;
  const auto add = [&](FourCC type, std::span<const u8> native) {
    std::vector<u8> stored(native.begin(), native.end());
    settings::SwapFields(*settings::FindRecordType(type), stored);
    atoms.Add(type, stored);
  };
  const auto addAsTheyAre = [&](std::initializer_list<FourCC> types) {
    for (const FourCC type : types)
      if (const auto data = chain.Find(type)) add(type, *data);
  };

  if (auto sptl = chain.Read<SptlRecord>('sptl')) {
    sptl->codec = 0;  // the number means nothing to others
    add('sptl', settings::BytesOfValue(*sptl));
  }
  addAsTheyAre({'cmfr', 'tprl', 'drat', 'mpso', 'mfra', 'psfr', 'bfra', 'mpes'});
  if (auto hard = chain.Read<HardRecord>('hard')) {
    ConvertLimits(*hard, [](f64 value, f64 scale) { return value / scale; });
    add('hard', settings::BytesOfValue(*hard));
  }
  addAsTheyAre({'ends', 'misk'});
  atoms.AddBig('cflg', settings.compressionFlags);
  add('clut', HandleBytes(settings.colourTable.Get()));
  addAsTheyAre({'cdec'});
  atoms.AddVersion(0x0003001C);
}

// ---- Reading ----

// Only these are in native order in some containers; the others are always big-endian.
constexpr FourCC kOlder[] = {'sptl', 'tprl', 'drat', 'mpso', 'mfra',
                             'psfr', 'bfra', 'mpes', 'hard', 'ends'};
constexpr FourCC kNewer[] = {'cmfr', 'misk', 'cflg', 'clut', 'cdec'};

// Those of them that are records of the chain.
constexpr FourCC kStored[] = {'sptl', 'cmfr', 'tprl', 'drat', 'mfra', 'psfr', 'ends',
                              'mpso', 'bfra', 'mpes', 'hard', 'misk', 'cdec'};

// Whether settings of the older form are in native order: one of the orders makes sense.
bool LookNative(const SettingsChain& settings) {
  constexpr u32 kTooLarge = 0x10000;
  if (const auto sptl = settings.Read<SptlRecord>('sptl')) {
    if (sptl->spatialQuality != 0) return sptl->spatialQuality < kTooLarge;
    if (sptl->codecType != 0) {
      Component decompressor = 0;
      if (HostFindCodec(sptl->codecType, 0, nullptr, &decompressor) == kSuccess) return true;
      if (HostFindCodec(SwapBytes(sptl->codecType), 0, nullptr, &decompressor) == kSuccess)
        return false;
    }
    if (sptl->depth >= 1 && sptl->depth <= 255) return true;
  }
  const auto tprl = settings.Read<TprlRecord>('tprl');
  if (tprl && tprl->temporalQuality != 0) return tprl->temporalQuality < kTooLarge;
  const auto drat = settings.Read<DratRecord>('drat');
  if (drat && drat->minSpatialQuality != 0) return drat->minSpatialQuality < kTooLarge;
  if (drat && drat->minTemporalQuality != 0) return drat->minTemporalQuality < kTooLarge;
  return true;
}

// The children of the 'vide' atom.
class AtomReader {
 public:
  AtomReader(AtomContainer container, Atom parent) : container_(container), parent_(parent) {}

  Atom Find(FourCC type) const { return HostAtomChildWithId(container_, parent_, type, 1); }

  // Reads the settings that are there into a chain, byte for byte.
  Status Read(std::span<const FourCC> types, SettingsChain& found) const {
    for (const FourCC type : types) {
      const Atom atom = Find(type);
      if (!atom) continue;
      const u32 size = settings::FindRecordType(type)->size;
      std::vector<u8> data;
      if (size == settings::RecordType::kAnySize) {
        data = AtomBytes(container_, atom);
      } else {
        data.resize(size);
        if (const Status status = HostAtomReadDataInto(container_, atom, 0, size, data.data()))
          return status;
      }
      found.Set(type, data);
    }
    return kSuccess;
  }

 private:
  AtomContainer container_;
  Atom parent_;
};

void SwapAll(std::span<const FourCC> types, SettingsChain& settings) {
  for (const FourCC type : types) {
    const auto found = settings.Find(type);
    if (!found) continue;
    std::vector<u8> data(found->begin(), found->end());
    settings::SwapFields(*settings::FindRecordType(type), data);
    settings.Set(type, data);
  }
}

// Everything in native order.
Status ReadAll(const AtomReader& atoms, SettingsChain& found) {
  if (const Status status = atoms.Read(kOlder, found)) return status;
  if (atoms.Find('vers') || !LookNative(found)) SwapAll(kOlder, found);
  if (const Status status = atoms.Read(kNewer, found)) return status;
  SwapAll(kNewer, found);
  return kSuccess;
}

// The compressor that the settings mean on this machine, 0 when it has none.
Component FindStoredCodec(const SptlRecord& sptl, FourCC manufacturer) {
  if (sptl.codecType != 0 && manufacturer != 0)
    return FindImageCompressor(sptl.codecType, manufacturer);
  Component codec = sptl.codec;
  if (codec == 0 && sptl.codecType != 0) HostFindCodec(sptl.codecType, 0, &codec, nullptr);
  return IsImageCompressor(codec, sptl.codecType, 0) ? codec : 0;
}

// A container with a compressor is whole: what it lacks was not set, and does not stay from the
// settings before. Only one for images has no frame rate, which video cannot do without.
void Restore(SettingsChain found, bool forVideo, SettingsChain& chain) {
  if (auto sptl = found.Read<SptlRecord>('sptl')) {
    for (const FourCC type : kStored)
      if (type != 'tprl' || !forVideo) chain.Remove(type);
    sptl->codec = FindStoredCodec(*sptl, found.Read<FourCC>('cmfr').value_or(0));
    found.Write('sptl', *sptl);
  } else {
    found.Remove('cmfr');
  }
  if (auto hard = found.Read<HardRecord>('hard')) {
    ConvertLimits(*hard, [](f64 value, f64 scale) { return value * scale; });
    found.Write('hard', *hard);
  }
  for (const FourCC type : {'mpso', 'bfra', 'mpes'})
    if (!found.Find(type)) found.Set(type, std::vector<u8>(settings::FindRecordType(type)->size));

  if (const auto tprl = found.Read<TprlRecord>('tprl')) SetTiming(chain, *tprl);
  for (const FourCC type : kStored)
    if (const auto data = found.Find(type)) chain.Set(type, *data);
}

}  // namespace

ComponentResult SettingsToAtoms(Settings* settings, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  if (const ComponentResult result = EnsureSettings(settings)) return result;

  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  settings::AtomGroupWriter atoms(made.Get(), 'vide');
  AddSettings(atoms, *settings);
  if (atoms.Result() == kSuccess) *container = made.Take();
  return atoms.Result();
}

ComponentResult SettingsFromAtoms(Settings* settings, AtomContainer container) {
  const Atom vide = HostAtomChildWithId(container, 0, 'vide', 1);
  SettingsChain found;
  if (vide)
    if (const Status status = ReadAll({container, vide}, found)) return status;
  if (const ComponentResult result = EnsureSettings(settings)) return result;
  if (!vide) return 0;

  SettingsChain chain = settings->chain;
  Restore(found, settings->sequenceRequest || settings->targetSubtype == 'vide', chain);
  if (const auto colours = found.Find('clut')) {
    const OwnedHandle owned = NewHandle(*colours);
    const Handle table = owned.Get();
    if (const auto result = SetInformation(settings, 'clut', &table)) return result;
  }
  if (const auto flags = found.Read<u16>('cflg')) settings->compressionFlags = *flags;
  ReplaceChain(*settings, std::move(chain));
  return 0;
}

}  // namespace stdc
