#pragma once

#include "settings/depth_names.h"
#include "settings/frame_milliseconds.h"
#include "settings/settings_chain.h"
#include "settings/test_image.h"

// What StdC shares with the other settings components and nearly every file here uses, by their
// short names.
namespace stdc {

using settings::DepthName;
using settings::DratRecord;
using settings::FrameMilliseconds;
using settings::HardRecord;
using settings::MpesRecord;
using settings::SettingsChain;
using settings::Source;
using settings::SptlRecord;
using settings::TestImage;
using settings::TprlRecord;
using enum settings::PrefFlags;

}  // namespace stdc
