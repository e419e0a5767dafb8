/*
 * Answers requests to describe, get and set a property. Find resolves class and id to a row of the
 * table or, failing that, to a stage of the chain. The flags of what it found decide whether the
 * call may go on to Read, WriteToRow or WriteToStage. Both ways of writing run inside
 * Change::Apply.
 */
#include "settings/stdaudio/chain/stage.h"
#include "settings/stdaudio/property_table.h"

namespace stdaudio {
namespace {

using enum Property::Flag;

// A property is a row of the table, or one of a stage of the chain.
struct Found {
  // For a row this is its current state, which can depend on the settings, and not the fixed entry
  // of the table.
  Property state{};
  const PropertyRow* row = nullptr;
  std::optional<Stage> stage;
};

Status Find(const Audio& audio, FourCC propertyClass, FourCC id, Found& found) {
  found.row = FindProperty(PropertyTable(), propertyClass, id);
  if (found.row) {
    found.state = CurrentState(audio, *found.row);
    return kSuccess;
  }
  found.state = {propertyClass, id, 0, 0, 0};
  found.stage = Stage::Of(*audio.chain, propertyClass);
  return found.stage ? HostAudioStatusToError(found.stage->Describe(found.state))
                     : kPropertyUnknown;
}

AudioStatus Read(Audio& audio, const Found& found, u32& size, void* value) {
  // A stage takes size as the room and returns the bytes used. For a row, size becomes that of the
  // state, which GetProperty has already checked against the room.
  if (found.stage) return found.stage->Read(found.state.id, size, value);
  size = found.state.size;
  if (found.row->get) return found.row->get(audio, value);
  // A readable row without get must have a stored value at this point.
  std::ranges::copy(*found.row->stored(audio.settings), static_cast<u8*>(value));
  return kSuccess;
}

// The settings go on saying what the output converter makes, whoever told it.
ComponentResult WriteToStage(Audio& audio, const Found& found, u32 size, const void* value) {
  return Change::Apply(audio, [&](Change& change) {
    const std::optional<f64> rate = audio.chain->Output().Value<f64>('ajsr');
    const AudioStatus status = found.stage->Write(found.state.id, size, value);
    // Only the output converter, class 'otac', makes something that the settings describe, so
    // other stages need no reading back.
    return !status && found.state.propertyClass == 'otac' ? change.ReadOutputBack(rate) : status;
  });
}

ComponentResult WriteToRow(Audio& audio, const PropertyRow& row, u32 size, const void* value) {
  if (!row.set) return kPropertyUnknown;  // two lists only claim to be settable
  // 'xprc' may be set with null and then receives no bytes.
  if (!value && row.size > 0 && row.id != 'xprc') return kBadParameter;
  // A longer value is accepted and cut to the size of the row; 39 bytes for the 40 of 'osbd' are
  // refused.
  if (value && size < row.size) return kBadValueSize;
  // The value may lie in a handle, which moves once the host is called.
  const Bytes bytes = CopyOf({static_cast<const u8*>(value), !value     ? 0
                                                             : row.size ? row.size
                                                                        : size});
  return Change::Apply(audio, [&](Change& change) { return row.set(change, bytes); });
}

}  // namespace

ComponentResult GetPropertyInfo(Audio* audio, FourCC propertyClass, FourCC id, FourCC* type,
                                u32* size, u32* flags) {
  Found found;
  if (const Status status = Find(*audio, propertyClass, id, found)) return status;
  DescribeProperty(found.state, type, size, flags);
  return kSuccess;
}

ComponentResult GetProperty(Audio* audio, FourCC propertyClass, FourCC id, u32 room, void* value,
                            u32* sizeUsed) {
  // Cleared first, so that every refusal below reports 0 bytes.
  if (sizeUsed) *sizeUsed = 0;
  if (!value) return kBadParameter;
  Found found;
  if (const Status status = Find(*audio, propertyClass, id, found)) return status;
  if (room < found.state.size) return kPropertySizeWrong;
  // Asked before kReadable, so that a property which becomes readable later is told apart from one
  // that is not.
  if (found.state.flags & kReadableLater) return kPropertyNotReady;
  if (!(found.state.flags & kReadable)) {
    // 'cdst' without a value is no error: the caller gets a null array, and sizeUsed stays 0.
    if (id != 'cdst') return kPropertyNotReadable;
    if (room >= sizeof(KWArray)) StorePropertyValue(value, KWArray{});
    return kSuccess;
  }
  if (const AudioStatus status = Read(*audio, found, room, value))
    return HostAudioStatusToError(status);
  if (sizeUsed) *sizeUsed = room;
  return kSuccess;
}

ComponentResult SetProperty(Audio* audio, FourCC propertyClass, FourCC id, u32 size,
                            const void* value) {
  Found found;
  if (const Status status = Find(*audio, propertyClass, id, found)) return status;
  // As with reading, the state of not yet settable has its own error and goes first.
  if (found.state.flags & kSettableLater) return kPropertyNotReady;
  if (!(found.state.flags & kSettable)) return kPropertyNotSettable;
  return found.row ? WriteToRow(*audio, *found.row, size, value)
                   : WriteToStage(*audio, found, size, value);
}

}  // namespace stdaudio
