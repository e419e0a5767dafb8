/*
 * Builds the text that describes a client's settings, a line for each one that applies. GetSummary
 * opens the resource files, then Summarise reads the records of the settings chain, puts their
 * values into templates through Line and appends what the codec says of itself. The compressor's
 * record is read first because the traits found with it decide whether later lines may appear.
 */
#include <algorithm>

#include "dialogs/number_text.h"
#include "dialogs/resource_files.h"
#include "dialogs/resource_texts.h"
#include "dialogs/summary_line.h"
#include "host/length_prefixed.h"
#include "settings/depth_names.h"
#include "settings/stdc/compression_arguments.h"
#include "settings/stdc/handlers.h"
#include "support/no_throw.h"
#include "support/scope_exit.h"

namespace stdc {

namespace {

constexpr i16 kTemplates = -19070, kQualityNames = -19069;
// Each value is the place of a text in the list kTemplates, so the numbers must change together
// with that resource.
enum Template : i16 {
  kCompressor = 1,
  kQuality = 2,
  kFrameRate = 3,
  kKeyFrames = 4,
  kKilobytes = 5,
  kKilobits = 6,
  kDepth = 7,
  kFrameReordering = 17,
  kMultiPass = 18,
};

// The value takes the place of ^0 in the template. Templates for plain switches get an empty
// value.
std::string Line(Template index, std::string_view value) {
  return ReplaceCaretZero(ResourceText(kTemplates, index), value);
}

std::string QualityName(u32 quality) {
  // Names for none, low, medium, high and best, at 0, 256, 512, 768 and 1024.
  const u32 nearest = (std::min(quality, 1024u) + 128) / 256;
  // The names start at the third text of the list, so the index runs from 3 to 7.
  return ResourceText(kQualityNames, static_cast<i16>(3 + nearest));
}

// What the compressor says of settings of its own.
std::string DescribeCodecSettings(Component codec, const SettingsChain& chain) {
  const Instance instance = OpenCodecWithSettings(codec, chain.Find('cdec'));
  // Closes the instance on every way out, also when copying the text throws.
  const ScopeExit close([instance] { HostComponentCloseInstance(instance); });
  OwnedHandle text;
  if (instance) CallStdCompressionGetSettingsDescription(instance, text.Out());
  const std::span<const u8> characters = HandleBytes(text.Get());
  return {characters.begin(), characters.end()};
}

std::string Summarise(const Settings& settings) {
  const SettingsChain& chain = settings.chain;
  std::string text;
  // The traits stay zero when no compressor is found. The lines that ask for one of its abilities
  // then drop out by themselves.
  CodecTraits traits{};
  Component codec = 0;
  if (const auto sptl = chain.Read<SptlRecord>('sptl')) {
    codec = FindCodec(chain, *sptl);
    if (HostCodecGetTraits(&traits, sptl->codecType, codec) == kSuccess) {
      text += Line(kCompressor, TextOf(traits.name));
      const std::vector<DepthName> depths = settings::DepthNames(traits.depthFlags);
      // The depth is worth a line only if the compressor offers a choice. A stored depth that is
      // not on offer, such as 0, gets none.
      for (const DepthName& depth : depths)
        if (depths.size() > 1 && depth.depth == static_cast<u32>(sptl->depth))
          text += Line(kDepth, depth.name);
    }
    // Stands outside the check above, so the quality is named even when the compressor is unknown.
    text += Line(kQuality, QualityName(sptl->spatialQuality));
  }
  if (const auto tprl = chain.Read<TprlRecord>('tprl')) {
    if (tprl->frameRate != 0) text += Line(kFrameRate, FixedToText(tprl->frameRate));
    if (tprl->keyFrameRate != 0) text += Line(kKeyFrames, std::to_string(tprl->keyFrameRate));
  }
  const auto drat = chain.Read<DratRecord>('drat');
  // The rate is in bytes per second. Times 64 is times 65536 / 1024, which gives kilobytes in
  // 16.16: 102400 becomes 6553600, shown as 100. The product needs 64 bits. In kilobits, 102400 *
  // 8 / 1024 is 800.
  if (drat && drat->dataRate != 0 && (traits.compressFlags & CodecTraits::kCanLimitDataRate))
    text += settings.prefFlags & kPrefKilobits
                ? Line(kKilobits, FormatDecimal(drat->dataRate * 8.0 / 1024, 0))
                : Line(kKilobytes, FixedToText(i64{drat->dataRate} * 64));
  if (settings.prefFlags & kPrefSessionOptions) {
    if (chain.Read<u8>('bfra').value_or(0) &&
        (traits.compressFlags & CodecTraits::kCanReorderFrames))
      text += Line(kFrameReordering, "");
    const auto mpes = chain.Read<MpesRecord>('mpes');
    if (mpes && mpes->multiPass && (traits.compressFlags & CodecTraits::kCanRunPasses))
      text += Line(kMultiPass, "");
  }
  return text + DescribeCodecSettings(codec, chain);
}

}  // namespace

// Always answers 0; the text is null when it could not be made.
ComponentResult GetSummary(Settings* settings, Handle* text) {
  // The one case that does not answer 0, as there is no place for a text.
  if (!text) return kBadParameter;
  *text = nullptr;
  // Must stay open while Summarise runs, since the templates and names come from these files.
  const OpenResourceFiles files(settings->self);
  if (!files.Ok()) return 0;
  // An exception must not cross the component call; if one is thrown, the text stays null.
  WithoutThrowing([&] {
    const std::string summary = Summarise(*settings);
    return HostHandleFromBytes(summary.data(), text, static_cast<u32>(summary.size()));
  });
  return 0;
}

}  // namespace stdc
