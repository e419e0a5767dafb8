/*
 * Shows a codec's nested settings as groups of rows, and writes a chosen value back into the same
 * structure. AddCodecGroups stores the converter's name and the parameter's key with each row;
 * SetParameter later finds the parameter by that pair. The small readers check an object's kind
 * before using it, so a part of another kind yields nothing rather than a wrong cast.
 */
#include "settings/stdaudio/dialog/codec_parameters.h"

#include <algorithm>

#include "host/owned_keelwork.h"

namespace stdaudio {
namespace {

// Bits that can be combined: 3 is both advanced and hidden.
enum Hint : i32 { kAdvanced = 1, kHidden = 2 };

KWObject Member(KWObject dictionary, CString key) {
  if (KWObjectTypeID(dictionary) != KWDictionaryTypeID()) return nullptr;
  return KWDictionaryValue(static_cast<KWDictionary>(dictionary), KWStringFromLiteral(key));
}

Text TextAt(KWObject dictionary, CString key) { return TextOfString(Member(dictionary, key)); }

// The pointers are borrowed from the array and are valid only while it keeps its values.
std::vector<KWObject> ValuesOf(KWObject object) {
  if (KWObjectTypeID(object) != KWArrayTypeID()) return {};
  const auto array = static_cast<KWArray>(object);
  std::vector<KWObject> values(KWArrayCount(array));
  i32 index = 0;
  for (KWObject& value : values) value = KWArrayValueAt(array, index++);
  return values;
}

std::optional<i32> NumberOf(KWObject object) {
  if (KWObjectTypeID(object) != KWNumberTypeID()) return std::nullopt;
  i32 number = 0;
  KWNumberRead(static_cast<KWNumber>(object), kKWNumberI32, &number);
  return number;
}

// Keys of parameters that the dialog already has controls for. They are compared exactly, in
// capitals and spaces too.
bool HasOwnControl(const Text& key) {
  return key == u"Channel Configuration" || key == u"Sample Rate" || key == u"Priming Method" ||
         key == u"Quality";
}

// "current value" is a place in "available values", not one of the values: with 64, 96 and 128
// available, a current value of 1 selects 96. Each entry therefore carries its place as its
// number. Without "limited values" nothing is restricted; with it, only values equal to a listed
// one count as allowed.
ChoiceList ChoicesOf(KWObject parameter) {
  const KWObject limits = Member(parameter, "limited values");
  const std::vector<KWObject> allowed = ValuesOf(limits);
  const std::optional<i32> current = NumberOf(Member(parameter, "current value"));
  ChoiceList list;
  for (const KWObject value : ValuesOf(Member(parameter, "available values"))) {
    const std::optional<i32> number = NumberOf(value);
    const auto isValue = [value](KWObject other) { return KWObjectsEqual(value, other); };
    list.Add({number ? TextOfAscii(std::to_string(*number)) : TextOfString(value),
              f64(list.Count()), !limits || std::ranges::any_of(allowed, isValue)},
             list.Count() == current);
  }
  return list;
}

Text TitleOf(KWObject converter, const DialogTexts& texts) {
  const Text name = TextAt(converter, "name");
  // The mere presence of this key counts, whatever its value.
  return Member(converter, "DontAppendSettingsText") ? name : Filled(texts.titlePattern, name);
}

// Alters the dictionary in place, preferring "slider value" where both keys exist. Finding a key
// proves that the parameter is a dictionary, which the cast below relies on. With neither key
// there is nothing to store, and that is a success.
Status StoreValue(KWObject parameter, i32 value) {
  const CString key = Member(parameter, "slider value") ? "slider value" : "current value";
  if (!Member(parameter, key)) return kSuccess;
  const OwnedKW<KWNumber> number = NewKWNumber(value);
  if (!number) return kOutOfMemory;
  KWDictionaryStore(static_cast<KWDictionary>(parameter), KWStringFromLiteral(key), number.get());
  return kSuccess;
}

}  // namespace

void AddCodecGroups(KWArray codecSettings, const ParameterFilter& filter, const DialogTexts& texts,
                    Panel& panel) {
  // The hint bits that exclude a parameter. With neither kind shown this is 3; with only advanced
  // ones shown it is 2, so a parameter with hint 3 is still left out.
  const i32 unwanted = (filter.showsAdvanced ? 0 : kAdvanced) | (filter.showsHidden ? 0 : kHidden);
  for (const KWObject converter : ValuesOf(codecSettings)) {
    const Text name = TextAt(converter, "converter");
    if (name == u"SampleRateConverter" && !filter.showsDuplicates) continue;
    Group group{TitleOf(converter, texts), {}};
    for (const KWObject parameter : ValuesOf(Member(converter, "parameters"))) {
      const Text key = TextAt(parameter, "key");
      // Without a key SetParameter could not find the parameter again.
      if (key.empty() || (HasOwnControl(key) && !filter.showsDuplicates)) continue;
      const i32 hint = NumberOf(Member(parameter, "hint")).value_or(0);
      // Noted before the filter drops the parameter, so the panel knows of advanced parameters
      // even while they are not shown.
      if (hint & kAdvanced) panel.hasAdvancedParameters = true;
      if (hint & unwanted) continue;
      const Text label = TextAt(parameter, "name");
      group.rows.push_back({Filled(texts.labelPattern, label.empty() ? key : label),
                            ChoicesOf(parameter),
                            TextAt(parameter, "unit"),
                            {name, key}});
    }
    if (!group.rows.empty()) panel.groups.push_back(std::move(group));
  }
}

// Stops at the first parameter that matches both names. A converter of the right name without that
// key does not end the search, as a later one of the same name may have it.
Status SetParameter(KWArray codecSettings, const ParameterName& name, i32 value) {
  for (const KWObject converter : ValuesOf(codecSettings)) {
    if (TextAt(converter, "converter") != name.converter) continue;
    for (const KWObject parameter : ValuesOf(Member(converter, "parameters")))
      if (TextAt(parameter, "key") == name.key) return StoreValue(parameter, value);
  }
  return kSuccess;
}

}  // namespace stdaudio
