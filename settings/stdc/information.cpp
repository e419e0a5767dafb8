/*
 * Serves the reading and writing of single information types. GetInformation and SetInformation
 * pick out the types that need treatment of their own and leave the rest to GetFromChain and
 * SetInChain, which serve only types that ServedType admits. Handles are copied in both
 * directions, so client and instance never share one. Changes to the chain go through helpers that
 * also note them, for instance in settingsChanged.
 */
#include <algorithm>

#include "settings/image_compressors.h"
#include "settings/information_values.h"
#include "settings/record_types.h"
#include "settings/stdc/chain_changes.h"
#include "settings/stdc/compression_arguments.h"
#include "settings/stdc/handlers.h"
#include "settings/stdc/panel_client.h"

// Clients read and write the settings one four-character information type at a time. Most types are
// records of the settings chain, the others members of the instance record.

namespace stdc {

namespace {

using settings::Give;
using settings::GiveBytes;
using settings::GivenHandle;
using settings::Take;

// The type's place in the chain, or null when this instance does not serve it.
const settings::RecordType* ServedType(const Settings& settings, FourCC type) {
  // Unknown types and those marked kCarried count as not served, even if the chain holds data for
  // them. Video settings are served only when the target's subtype is 'vide'.
  const settings::RecordType* record = settings::FindRecordType(type);
  if (!record || record->use == settings::RecordType::kCarried) return nullptr;
  if (record->use == settings::RecordType::kVideoSetting && settings.targetSubtype != 'vide')
    return nullptr;
  return record;
}

// The caller owns the copy. Having nothing to copy is no error: the caller then gets a null handle
// and success.
ComponentResult GiveCopy(void* value, Handle from) {
  if (!value) return kBadParameter;
  Status status = kSuccess;
  *static_cast<Handle*>(value) = from ? HostHandleDuplicateChecked(from, &status) : nullptr;
  return status;
}

template <class Owned>
ComponentResult TakeCopy(Owned& to, Handle from) {
  Status status = kSuccess;
  Handle copy = from ? HostHandleDuplicateChecked(from, &status) : nullptr;
  // The old handle is replaced only when the copy succeeded, so lack of memory changes nothing. A
  // null source clears it.
  if (status == kSuccess) to.Reset(copy);
  return status;
}

ComponentResult GetFromChain(const Settings& settings, FourCC type, void* value) {
  if (!ServedType(settings, type)) return kInformationUnsupported;
  const auto data = settings.chain.Find(type);
  if (!data) return kInformationUnsupported;
  // A null value just asks whether the record is there. Otherwise all its bytes are copied, and
  // the caller must have room for them.
  if (value) std::ranges::copy(*data, static_cast<u8*>(value));
  return 0;
}

ComponentResult SetInChain(Settings& settings, FourCC type, const void* value) {
  const settings::RecordType* record = ServedType(settings, type);
  if (!record) return kInformationUnsupported;
  if (!value) return kBadParameter;
  // Timing goes through SetTiming instead of being stored byte for byte.
  if (type == 'tprl')
    SetTiming(settings.chain, *static_cast<const TprlRecord*>(value));
  else
    settings.chain.Set(type, {static_cast<const u8*>(value), record->size});
  settings.settingsChanged = true;
  // Comes last, so that the panel's client is told when the chain already holds the new value.
  if (settings.panelClient) TellPanelClient(settings, type);
  return 0;
}

ComponentResult GetCodecSettings(const Settings& settings, void* value) {
  const auto data = settings.chain.Find('cdec');
  if (data) return value ? GiveBytes(value, *data) : 0;
  // Nulls the caller's handle as well as answering the error, so no stale handle is left to be
  // released.
  if (value) *static_cast<Handle*>(value) = nullptr;
  return kInformationUnsupported;
}

ComponentResult SetCodecSettings(Settings& settings, Handle handle) {
  // Removing first makes a null handle mean that the codec settings are deleted.
  settings.chain.Remove('cdec');
  if (handle) settings.chain.Set('cdec', HandleBytes(handle));
  settings.settingsChanged = true;
  return 0;
}

ComponentResult SetColourTable(Settings& settings, Handle table) {
  // A table that isn't sound is treated like none: it clears the current one and the answer is
  // still success.
  const bool sound = settings::IsSound(*settings::FindRecordType('clut'), HandleBytes(table));
  return TakeCopy(settings.colourTable, sound ? table : nullptr);
}

// A procedure of null or -1 may be given without its record.
ComponentResult SetProgress(Settings& settings, const void* value) {
  // These two are the pointer itself and must not be read through. Only the procedure changes; the
  // rest of the progress record stays.
  if (!value || IsMinusOne(value))
    settings.progress.proc = reinterpret_cast<CodecProgressProc>(const_cast<void*>(value));
  else
    Take(settings.progress, value);
  return 0;
}

// A component number that was stored may mean something else by now, or nothing.
Component CheckedCodec(const SptlRecord& sptl, FourCC manufacturer) {
  // A number of 0 or one that still fits type and manufacturer is kept. Otherwise the
  // manufacturer's compressor of that type is looked up, and without a manufacturer the result is
  // 0, which leaves the codec open.
  if (sptl.codec == 0 || IsImageCompressor(sptl.codec, sptl.codecType, manufacturer))
    return sptl.codec;
  return manufacturer ? FindImageCompressor(sptl.codecType, manufacturer) : 0;
}

ComponentResult SetFlatSettings(Settings& settings, Handle flat) {
  SettingsChain chain(HandleBytes(flat));
  if (auto sptl = chain.Read<SptlRecord>('sptl')) {
    // The codec is corrected in the new chain before that replaces the old one, so the instance
    // never holds an unchecked number.
    sptl->codec = CheckedCodec(*sptl, chain.Read<FourCC>('cmfr').value_or(0));
    chain.Write('sptl', *sptl);
  }
  ReplaceChain(settings, std::move(chain));
  return 0;
}

}  // namespace

ComponentResult GetInformation(Settings* settings, FourCC type, void* value) {
  switch (type) {
    case 'pref':
      return Give(value, settings->prefFlags);
    case 'wndw':
      return Give(value, settings->savedWindowPosition);
    case 'cflg':
      return Give(value, settings->compressionFlags);
    case 'prog':
      return Give(value, settings->progress);
    case 'xprc':
      return Give(value, settings->dialogClient);
    case 'shee':
      return Give(value, settings->sheet);
    case 'sequ':
      return Give(value, settings->sequence.id);
    case 'clut':
      return GiveCopy(value, settings->colourTable.Get());
    case 'ctyl':
      return GiveCopy(value, settings->allowedTypes.Get());
    case 'cdec':
      return GetCodecSettings(*settings, value);
    case 'ssta':
      // Gives the whole chain as one block, the form that SetFlatSettings takes back.
      return GiveBytes(value, settings->chain.Flat());
    default:
      return GetFromChain(*settings, type, value);
  }
}

ComponentResult SetInformation(Settings* settings, FourCC type, const void* value) {
  switch (type) {
    case 'pref': {
      u32 flags = 0;
      if (Take(flags, value) != 0) return kBadParameter;
      // The sequence bit is kept apart in sequenceRequest, so reading 'pref' later gives the flags
      // without it: kPrefSequence with one other bit reads back as that bit alone.
      settings->prefFlags = flags & ~kPrefSequence;
      settings->sequenceRequest = flags & kPrefSequence;
      return 0;
    }
    case 'wndw':
      return Take(settings->savedWindowPosition, value);
    case 'cflg':
      return Take(settings->compressionFlags, value);
    case 'prog':
      return SetProgress(*settings, value);
    case 'xprc':
      // Giving a client this way also resets hookTakesRecords, so a setting left from an earlier
      // client can't apply to the new one.
      settings->dialogClient = settings::DialogClient::Given(value);
      settings->hookTakesRecords = false;
      return 0;
    case 'shee':
      return Take(settings->sheet, value);
    case 'sequ':
      return kBadParameter;
    case 'clut':
      return SetColourTable(*settings, GivenHandle(value));
    case 'ctyl':
      return TakeCopy(settings->allowedTypes, GivenHandle(value));
    case 'cdec':
      return SetCodecSettings(*settings, GivenHandle(value));
    case 'ssta':
      return SetFlatSettings(*settings, GivenHandle(value));
    case 'tmpd':
      // The folder is kept twice, in the instance and in the chain. A null value skips this step
      // and is turned down by SetInChain.
      if (value) Take(settings->passFolder.emplace(), value);
      return SetInChain(*settings, type, value);
    default:
      return SetInChain(*settings, type, value);
  }
}

}  // namespace stdc
