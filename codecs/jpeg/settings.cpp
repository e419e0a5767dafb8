/*
 * Stores a compressor's settings as typed atoms in a container, reads them back, and words the
 * options for display. Reading overwrites only what it finds and accepts, so the caller's values
 * serve as defaults. Both writers go through Write: WriteSettings gives it no base, while
 * ReplaceOptions passes the container itself to keep what it holds. The subtype decides which
 * options are stored or read.
 */
#include "codecs/jpeg/settings.h"

#include "dialogs/resource_texts.h"
#include "dialogs/summary_line.h"

namespace jpeg {
namespace {

constexpr FourCC kFieldCountAtom = 'fiel', kFieldOrderAtom = 'fdom', kRtpModeAtom = 'rtpj',
                 kProfileAtom = 'iccp', kExifAtom = 'exdi', kQuantSegmentsAtom = 'jpqt';
constexpr u8 kEvenRowsFirst = 1, kOddRowsFirst = 2;

Status Write(const Settings& settings, FourCC subtype, Handle container, Handle base) {
  const Options& options = settings.options;
  const u8 order = options.evenRowsFirst ? kEvenRowsFirst : kOddRowsFirst;
  const auto mode = static_cast<u8>(options.rtpMode);
  std::vector<SettingBytes> atoms;
  const auto add = [&](FourCC type, std::span<const u8> bytes) {
    // An empty blob gets no atom; ReplaceOptions relies on this to leave a stored profile and
    // quantiser segments alone.
    if (!bytes.empty()) atoms.push_back({type, bytes});
  };
  if (HasFields(subtype)) {
    add(kFieldCountAtom, {&options.fieldCount, 1});
    add(kFieldOrderAtom, {&order, 1});
  }
  if (HasRtpMode(subtype)) add(kRtpModeAtom, {&mode, 1});
  add(kProfileAtom, settings.iccProfile);
  add(kQuantSegmentsAtom, settings.quantSegments);
  return WriteSettingsAtoms(container, atoms, base);
}

}  // namespace

void ReadOptions(Handle container, FourCC subtype, Options& options) {
  if (!IsSettingsContainer(container)) return;
  if (HasFields(subtype)) {
    // A missing atom reads as 0 and fails the test, as a stored 3 does, so the count is left as it
    // was.
    if (const u8 count = ReadSetting<u8>(container, kFieldCountAtom).value_or(0);
        count == 1 || count == 2)
      options.fieldCount = count;
    // Any stored value but 2 counts as even rows first.
    if (const auto order = ReadSetting<u8>(container, kFieldOrderAtom))
      options.evenRowsFirst = *order != kOddRowsFirst;
  }
  // kWithoutRestarts has to stay the highest mode, or those above it would be passed over here.
  if (const auto mode = ReadSetting<u8>(container, kRtpModeAtom);
      HasRtpMode(subtype) && mode && RtpMode{*mode} <= RtpMode::kWithoutRestarts)
    options.rtpMode = RtpMode{*mode};
}

void ReadSettings(Handle container, FourCC subtype, Settings& settings) {
  if (!IsSettingsContainer(container)) return;
  ReadOptions(container, subtype, settings.options);
  const auto read = [&](FourCC type, std::vector<u8>& kept) {
    if (const auto bytes = AtomBytesInPlace(container, AtomAt(container, {type})))
      kept.assign(bytes->begin(), bytes->end());
  };
  read(kProfileAtom, settings.iccProfile);
  read(kExifAtom, settings.exif);
  read(kQuantSegmentsAtom, settings.quantSegments);
}

Status WriteSettings(const Settings& settings, FourCC subtype, Handle container) {
  return Write(settings, subtype, container, nullptr);
}

Status ReplaceOptions(const Options& options, FourCC subtype, Handle container) {
  return Write({options, {}, {}, {}}, subtype, container, container);
}

std::string DescribeOptions(const Options& options, FourCC subtype) {
  constexpr i16 kTextsResource = -19130;
  // Numbers the strings of the resource from 1, so the order here must match theirs.
  enum Text : i16 { kCountLine = 1, kOrderLine, kEvenName, kOddName, kRtpLine, kPlainRtpLine };
  const auto text = [](Text index) { return ResourceText(kTextsResource, index); };
  std::string lines;
  if (subtype == 'mjpa' || subtype == 'mjpb') {
    lines = ReplaceCaretZero(text(kCountLine), std::to_string(options.fieldCount));
    // The order of the rows means something only with two fields.
    if (options.fieldCount == 2)
      lines +=
          ReplaceCaretZero(text(kOrderLine), text(options.evenRowsFirst ? kEvenName : kOddName));
  }
  if (options.rtpMode != RtpMode::kOff)
    lines += text(options.rtpMode == RtpMode::kWithRestarts ? kRtpLine : kPlainRtpLine) + '\r';
  return lines;
}

}  // namespace jpeg
