/*
 * Tells listeners which properties a change has altered, and keeps the list of listeners. Announce
 * compares the settings before and after for each row of the property table, collects the affected
 * rows as bits in audio.unannounced and sends them out. A listener may change settings while it is
 * being told: the inner Announce then only adds bits, and the outer loop sends them in its next
 * round.
 */
#include "settings/stdaudio/property_table.h"
#include "support/scope_exit.h"

namespace stdaudio {
namespace {

// A missing value equals an empty one. Rows without stored never differ here and depend on
// FollowsOthers or on being named.
bool Differs(const PropertyRow& row, const Settings& before, const Settings& after) {
  return row.stored && !std::ranges::equal(row.stored(before).value_or(ByteView()),
                                           row.stored(after).value_or(ByteView()));
}

// Some are announced with others: what a codec offers changes with the stream, also where its
// cookie does not show it.
bool FollowsOthers(FourCC id, const Settings& before, const Settings& after) {
  const StreamFormatRecord &was = before.output.format, &is = after.output.format;
  const bool isOtherStream = was.format != is.format || was.channelsPerFrame != is.channelsPerFrame;
  switch (id) {
    case 'osbd':
      // The format can stay the same while its rate begins or ceases to follow the input.
      return before.followsInputRate != after.followsInputRate;
    case 'opn?':
      return was.format != is.format;
    case 'ikki':
      return !SameStream(before.input.format, after.input.format);
    case 'kuki':
      return isOtherStream;
    case 'cdst':
      return isOtherStream || before.output.cookie != after.output.cookie ||
             before.quality != after.quality;
    default:
      return false;
  }
}

void Notify(const Audio& audio, FourCC id) {
  // Fetched anew for each row, since an earlier listener may have dropped the list.
  const PropertyListeners list = audio.listeners.get();
  if (!list) return;
  const OwnedKW<KWObject> kept(KWObjectRetain(list));  // the last listener may remove itself
  HostPropertyListenersNotify(list, audio.self, kOwnClass, id, 0, 0);
}

}  // namespace

// What listeners change in their turn waits until all have heard of this.
void Announce(Audio& audio, const Settings& before, FourCC also) {
  if (!audio.listeners) return;
  const std::span<const PropertyRow> table = PropertyTable();
  // Each row has one bit of a u64, so the table may hold at most 64 rows.
  for (std::size_t i = 0; i < table.size(); ++i)
    if (table[i].id == also || Differs(table[i], before, audio.settings) ||
        FollowsOthers(table[i].id, before, audio.settings))
      audio.unannounced |= u64{1} << i;

  if (std::exchange(audio.isAnnouncing, true)) return;
  const ScopeExit done([&audio] { audio.isAnnouncing = false; });
  // Sends the lowest bit first and clears it: 0b1010 announces row 1, then row 3.
  while (u64 rows = std::exchange(audio.unannounced, 0))
    for (; rows != 0; rows &= rows - 1) Notify(audio, table[std::countr_zero(rows)].id);
}

ComponentResult AddListener(Audio* audio, FourCC propertyClass, FourCC id,
                            PropertyListenerProc listener, void* refCon) {
  u32 flags = 0;
  if (const auto result = GetPropertyInfo(audio, propertyClass, id, nullptr, nullptr, &flags))
    return result;
  if (!(flags & Property::kAnnounced)) return kPropertyNotListenable;
  if (!audio->listeners) {
    PropertyListeners list = nullptr;
    if (const Status status = HostPropertyListenersNew(0, 0, &list)) return status;
    audio->listeners.reset(list);
  }
  return HostPropertyListenersAdd(audio->listeners.get(), propertyClass, id, listener, refCon);
}

ComponentResult RemoveListener(Audio* audio, FourCC propertyClass, FourCC id,
                               PropertyListenerProc listener, void* refCon) {
  const PropertyListeners list = audio->listeners.get();
  // Without a list nobody was ever added, or all have left, so there is nothing to remove.
  if (!list) return kSuccess;
  const Status status = HostPropertyListenersRemove(list, propertyClass, id, listener, refCon);
  if (status == kSuccess && HostPropertyListenersIsEmpty(list)) audio->listeners.reset();
  return status;
}

}  // namespace stdaudio
