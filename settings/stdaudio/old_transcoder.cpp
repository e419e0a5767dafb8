/*
 * Decides by identifier and version whether the process is one of a few known programs in version
 * 2.1. A main bundle with an identifier is compared with kPrograms; one without is taken for a
 * tool and judged by the info of the folder above it. The version has to match in both cases.
 */
#include "settings/stdaudio/old_transcoder.h"

#include <algorithm>

#include "host/owned_keelwork.h"

namespace stdaudio {
namespace {

constexpr CString kPrograms[] = {"com.brindle.vantor.Vantor",
                                 "servicecontroller:com.brindle.thrumb.transcoder.thrumb",
                                 "servicecontroller:com.brindle.thrumb.transcoderx"};
constexpr CString kHomeOfTools = "com.brindle.vantor.ThrumbUtil";

bool Is(KWString string, CString text) {
  return string && KWStringOrder(string, KWStringFromLiteral(text), 0) == 0;
}

KWString TextIn(KWDictionary info, CString nameOfKey) {
  // The lookup gives the address of a variable that holds the key, hence the second step.
  const KWObject key = *static_cast<KWObject*>(HostGatedSymbolLookup(nameOfKey));
  const KWObject value = info && key ? KWDictionaryValue(info, key) : nullptr;
  // A value that is no string becomes null, which Is and HasOldVersion treat as no match.
  return KWObjectTypeID(value) == KWStringTypeID() ? static_cast<KWString>(value) : nullptr;
}

bool HasOldVersion(KWDictionary info) {
  const KWString version = TextIn(info, "kKWBundleVersionKey");
  // The dot belongs to the prefix: 2.1.3 matches, 2.10 does not.
  return version &&
         (Is(version, "2.1") || KWStringStartsWith(version, KWStringFromLiteral("2.1.")));
}

// A tool has no identifier: it lies in the folder of its application.
bool IsOldTool(KWBundle bundle) {
  const OwnedKW<KWURL> place(KWBundleLocation(bundle));
  const OwnedKW<KWURL> folder(place ? KWURLDerive(nullptr, place.get()) : nullptr);
  const OwnedKW<KWDictionary> info(folder ? KWBundleInfoAtURL(folder.get()) : nullptr);
  return Is(TextIn(info.get(), "kKWBundleIdentifierKey"), kHomeOfTools) &&
         HasOldVersion(info.get());
}

}  // namespace

bool RunsInOldTranscoder() {
  const KWBundle bundle = KWBundleMain();
  if (!bundle) return false;
  const KWString identifier = KWBundleIdentifierOf(bundle);
  if (!identifier) return IsOldTool(bundle);
  return std::ranges::any_of(kPrograms, [&](CString name) { return Is(identifier, name); }) &&
         HasOldVersion(KWBundleInfo(bundle));
}

}  // namespace stdaudio
