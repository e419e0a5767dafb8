#pragma once

#include <string>
#include <vector>

#include "codecs/jpeg/frame_compressor.h"
#include "codecs/shell/settings_container.h"

// What a host stores of a JPEG compressor, and the container that it is kept in.
namespace jpeg {

constexpr bool HasFields(FourCC subtype) { return subtype != 'jpeg'; }
constexpr bool HasRtpMode(FourCC subtype) { return subtype == 'jpeg' || subtype == 'mjpa'; }

// What a user can choose.
struct Options {
  u8 fieldCount = 2;
  bool evenRowsFirst = true;
  RtpMode rtpMode = RtpMode::kOff;
};

struct Settings {
  Options options;
  std::vector<u8> iccProfile, exif, quantSegments;
};

// What the container does not name, or the subtype does not have, stays as it is. Data that are no
// container name nothing.
void ReadOptions(Handle container, FourCC subtype, Options& options);
void ReadSettings(Handle container, FourCC subtype, Settings& settings);

// Exif data belong to one picture and are left out.
Status WriteSettings(const Settings& settings, FourCC subtype, Handle container);
// Keeps all else that the container holds.
Status ReplaceOptions(const Options& options, FourCC subtype, Handle container);

// A line for each option worth telling. The component's resource file has to be open.
std::string DescribeOptions(const Options& options, FourCC subtype);

}  // namespace jpeg
