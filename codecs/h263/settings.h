#pragma once

#include "codecs/shell/settings_container.h"

// What a user can choose, and the container that it is kept in.
namespace h263 {

// With any but the first, sources are scaled to that picture, up or down. Other codes can be
// stored, but nothing is compressed with them.
enum class SizeClass : FourCC {
  kBySource = 0,
  kSubQcif = 'sqcf',
  kQcif = 'qcif',
  kCif = 'cif ',
};

struct Settings {
  SizeClass sizeClass = SizeClass::kBySource;
  bool gradualRefresh = false;
};

constexpr FourCC kSizeClassAtom = 'scal', kRefreshAtom = 'iCyc';

inline Status WriteSettings(const Settings& settings, Handle container) {
  return WriteSettingsContainer(
      container, SettingAtom<u32>{kSizeClassAtom, static_cast<FourCC>(settings.sizeClass)},
      SettingAtom<u32>{kRefreshAtom, settings.gradualRefresh});
}

// What the container does not name stays as it is.
inline Status ReadSettings(Handle container, Settings& settings) {
  if (!IsSettingsContainer(container)) return kBadParameter;
  if (const auto code = ReadSetting<u32>(container, kSizeClassAtom))
    settings.sizeClass = static_cast<SizeClass>(*code);
  if (const auto on = ReadSetting<u32>(container, kRefreshAtom)) settings.gradualRefresh = *on != 0;
  return kSuccess;
}

}  // namespace h263
