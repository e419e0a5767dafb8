/*
 * Saves the video settings as atoms and restores them, both by way of the StdC instance that the
 * Video holds. On saving, StdC makes the container and the nine settings for video are added to it
 * in a group. On restoring, the group is taken first and then StdC gets the whole container.
 * Records are swapped between stored and native order on the way, and a restore is kept only when
 * both parts have succeeded.
 */
#include "host/owned_handle.h"
#include "settings/atom_group.h"
#include "settings/record_types.h"
#include "settings/stdvideo/rollback.h"
#include "support/byte_reader.h"

// The container is StdC's, with the settings for video only in a group of their own.
namespace stdvideo {
namespace {

constexpr FourCC kGroup = 'isiz';
constexpr FourCC kChildren[] = {'iwdt', 'ihgt', 'pwdt', 'phgt', 'clap',
                                'pasp', 'scam', 'dint', 'uenf'};

bool WrittenByOlderVersion(AtomContainer container) {
  constexpr u16 kFirstInOneOrder = 0x1C;
  u64 version = 0;
  const Status status = ReadNumberAtom(container, AtomAt(container, {'vide', 'vers'}), version);
  // A container without a readable version counts as older. Only the low half of the upper 32 bits
  // is compared: 0x00030010 gives 0x10, which is older, and 0x0003001C gives 0x1C, which is not.
  return status != kSuccess || static_cast<u16>(version >> 32) < kFirstInOneOrder;
}

// Older versions stored apertures and aspects in native order. Small numbers read the wrong way
// round are large, and have nothing in their low half.
bool LooksNative(std::span<const u8> stored) {
  bool large = false;
  ByteReader reader(stored);
  for (int i = 0; !reader.AtEnd(); ++i) {
    const u32 value = reader.Big<u32>();
    // A width of 720 in native order is D0 02 00 00 and reads as 0xD0020000, with an empty low
    // half. In stored order it reads as 0x000002D0 and settles the matter at once.
    if (value & 0xFFFF) return false;
    // Width and height of an aperture are its first four values, so one with nothing but offsets,
    // or with zeros throughout, does not pass as native.
    large = large || (i < 4 && value != 0);
  }
  return large;
}

// The group is written whole: what it lacks was not set, which zeros say as well.
ComponentResult TakeGroup(const Video& video, AtomContainer container, Atom group) {
  for (const FourCC type : kChildren) {
    const settings::RecordType& record = *settings::FindRecordType(type);
    std::vector<u8> data(record.size);
    if (const Atom atom = HostAtomNthChildOfType(container, group, type, 1)) {
      if (const Status status = HostAtomReadDataInto(container, atom, 0, record.size, data.data()))
        return status;
      // It takes both signs to leave the bytes as they are: a newer container is swapped however
      // large its values look.
      const bool native = (type == 'clap' || type == 'pasp') && LooksNative(data) &&
                          WrittenByOlderVersion(container);
      if (!native) settings::SwapFields(record, data);
    } else if (CallStdCompressionGetInfo(video.stdc, type, nullptr) != 0) {
      continue;
    }
    if (const auto result = CallStdCompressionSetInfo(video.stdc, type, data.data())) return result;
  }
  return 0;
}

}  // namespace

ComponentResult SettingsToAtoms(Video* video, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  // Only a lack of memory ends the call here; other results of EnsureSettings are passed over.
  if (EnsureSettings(video) == kOutOfMemory) return kOutOfMemory;
  OwnedHandle made;
  if (const auto result = CallStdCompressionGetSettingsAtoms(video->stdc, made.Out()))
    return result;
  settings::AtomGroupWriter atoms(made.Get(), kGroup);
  for (const FourCC type : kChildren) {
    const settings::RecordType& record = *settings::FindRecordType(type);
    std::vector<u8> data(record.size);
    // A setting that cannot be read is left out of the group, which TakeGroup later takes as not
    // set.
    if (CallStdCompressionGetInfo(video->stdc, type, data.data()) != 0) continue;
    settings::SwapFields(record, data);
    atoms.Add(type, data);
  }
  // The client gets the container only when each atom went in; otherwise it stays owned here and
  // is released.
  if (atoms.Result() == kSuccess) *container = made.Take();
  return atoms.Result();
}

ComponentResult SettingsFromAtoms(Video* video, AtomContainer container) {
  if (!container) return kBadParameter;
  // Made before anything changes, since the settings are written one by one and a later one can
  // fail.
  Rollback rollback(*video);
  if (rollback.Failure()) return rollback.Failure();
  if (EnsureSettings(video) == kOutOfMemory) return kOutOfMemory;
  if (const Atom group = HostAtomNthChildOfType(container, 0, kGroup, 1))
    if (const ComponentResult result = TakeGroup(*video, container, group)) return result;
  const ComponentResult result = CallStdCompressionSetSettingsAtoms(video->stdc, container);
  if (result == 0) rollback.Keep();
  return result;
}

}  // namespace stdvideo
