/*
 * Selects a bit rate inside a codec's settings array. ChooseBitRate looks for the converter's
 * entry, then for its bit rate parameter, and stores the position of the wanted rate among the
 * available values, not the rate itself.
 */
#include "export/movie/dictionary/codec_bit_rate.h"

#include <new>

#include "export/typed_dictionary.h"

namespace exporting {
namespace {

// Searches from the back, so the last of several matching entries wins. An empty array or one
// without a match gives a reader that tests false.
DictionaryReader LastEntryThatSays(KWArray entries, CString key, CString text) {
  for (i32 index = KWArrayCount(entries); index-- > 0;)
    if (const DictionaryReader entry(KWArrayValueAt(entries, index)); entry.Says(key, text))
      return entry;
  return DictionaryReader(nullptr);
}

// The place of the rate among a parameter's choices; -1 for none.
i32 IndexOfRate(FourCC format, KWArray choices, i32 bitsPerSecond) {
  // The comparison is itself the index: 8000 gives 0 and 13000 gives 1, whatever the list holds.
  if (format == 'Qclp') return bitsPerSecond >= 10000;  // half rate, full rate
  if (format != 'aac ' && format != 'samr') return -1;
  // The choices are numbers in bits per second for 'samr' but text in thousands for 'aac ', so
  // 96000 is looked up as "96". The division drops the rest, and 96500 finds the same choice.
  const OwnedKW<KWObject> wanted(
      format == 'samr'
          ? static_cast<KWObject>(NewKWNumber(bitsPerSecond).release())
          : KWStringFromFormat(nullptr, nullptr, KWStringFromLiteral("%d"), bitsPerSecond / 1000));
  if (!wanted) throw std::bad_alloc();
  for (i32 index = 0; index < KWArrayCount(choices); ++index)
    if (KWObjectsEqual(KWArrayValueAt(choices, index), wanted.get())) return index;
  return -1;
}

}  // namespace

void ChooseBitRate(FourCC format, KWArray codecSettings, i32 bitsPerSecond) {
  const DictionaryReader codec = LastEntryThatSays(codecSettings, "converter", "CodecConverter");
  const DictionaryReader rate = LastEntryThatSays(codec.Array("parameters"), "key", "Bit Rate");
  if (!rate) return;
  const i32 index = IndexOfRate(format, rate.Array("available values"), bitsPerSecond);
  if (index >= 0 && !StoreInDictionary(rate.Get(), "current value", NewKWNumber(index).get()))
    throw std::bad_alloc();
}

}  // namespace exporting
