#pragma once

#include "settings/settings_chain.h"

// The chain and its records, which nearly every file here uses, by their short names.
namespace stdc {

using settings::DratRecord;
using settings::HardRecord;
using settings::MpesRecord;
using settings::SettingsChain;
using settings::SptlRecord;
using settings::TprlRecord;

}  // namespace stdc
