#pragma once

#include "settings/stdc/instance.h"

// Changes of the settings chain that both single settings and stored ones make.
namespace stdc {

// Stores 'tprl', which the duration of a frame follows.
void SetTiming(SettingsChain& chain, const TprlRecord& tprl);

// Takes other settings in place of all. A panel client hears of them.
void ReplaceChain(Settings& settings, SettingsChain chain);

}  // namespace stdc
