#pragma once

#include "settings/stdc/instance.h"

// Changes of the settings chain that both single settings and stored ones make.
namespace stdc {

// Stores 'tprl'. A frame lasts as long as its rate says, until a client gives it a duration of its
// own.
void SetTiming(SettingsChain& chain, const TprlRecord& tprl);

// Takes other settings in place of all. A panel client hears of them.
void ReplaceChain(Settings& settings, SettingsChain chain);

}  // namespace stdc
