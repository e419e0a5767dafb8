/*
 * Computes how loud each input channel is heard in each output, as one row of levels for each
 * input. RowsByLabel matches labels alone; RowsOfAll starts from its rows and finds places for
 * inputs left silent. LevelsByLabel uses the first for several outputs and may refuse, while
 * MixBetween uses the second and applies the volumes of the sides. For a single output both turn
 * to the mean of a stereo mix.
 */
#include "standin/sound/channel_levels.h"

#include <algorithm>

namespace {

using Labels = std::vector<u32>;
using Rows = std::vector<std::vector<f32>>;  // for each input its level in each output
using enum ChannelDescription::Label;

constexpr f32 kShared = 0.707f;  // ITU-R BS.775

bool IsSide(u32 label) { return label == kLeft || label == kRight; }
bool IsDiscrete(u32 label) { return (label & ~0xFFFFu) == kDiscrete; }
bool AreUnnamed(const Labels& labels) {
  return std::ranges::all_of(labels,
                             [](u32 label) { return label == kUnknown || IsDiscrete(label); });
}
bool IsStereo(const Labels& labels) {
  return labels.size() == 2 && std::ranges::all_of(labels, IsSide);
}
bool IsSilent(std::span<const f32> row) {
  return std::ranges::all_of(row, [](f32 level) { return level == 0; });
}

f32 LevelInStereo(u32 from, u32 to) {
  const bool isSurround = to == kLeft ? from == kLeftSurround : from == kRightSurround;
  return from == kCentre || isSurround ? kShared : 0;
}

Rows RowsByLabel(const Labels& inputs, const Labels& outputs) {
  const bool toStereo = IsStereo(outputs);
  const bool isMono = inputs == Labels{kCentre};
  Rows rows;
  for (const u32 from : inputs) {
    std::vector<f32>& row = rows.emplace_back();
    for (const u32 to : outputs) {
      // Two unknown labels are equal without being the same channel, so they do not match. A lone
      // centre reaches left and right at 1, but a centre among other inputs reaches them at
      // kShared.
      const bool isWhole = (from == to && from != kUnknown) || (isMono && IsSide(to));
      row.push_back(isWhole ? 1 : toStereo ? LevelInStereo(from, to) : 0);
    }
  }
  return rows;
}

// A channel that no name places keeps its position if nothing else is heard there, or goes to both
// sides. Low frequencies are no part of a mix, but stay where each channel is taken for itself.
Rows RowsOfAll(Labels inputs, const Labels& outputs) {
  const bool toStereo = IsStereo(outputs);
  // Taken as mono, a lone unnamed channel reaches both sides. By its position alone it would go
  // only to the left.
  if (toStereo && inputs.size() == 1 && AreUnnamed(inputs)) inputs = {kCentre};
  const bool takesLowFrequency = AreUnnamed(outputs);
  const Rows named = RowsByLabel(inputs, outputs);
  Rows rows = named;
  for (std::size_t k = 0; k < rows.size(); ++k) {
    // The tests look at the named rows, not at those being filled, so a channel placed earlier
    // does not push away a later one. Of three discrete channels into stereo, the first goes left,
    // the second right, and the third, which has no output at its position, to both at 0.707.
    if (!IsSilent(named[k]) || (inputs[k] == kLowFrequency && !takesLowFrequency)) continue;
    const auto isHeardThere = [k](const std::vector<f32>& row) { return row[k] != 0; };
    if (k < outputs.size() && std::ranges::none_of(named, isHeardThere))
      rows[k][k] = 1;
    else if (toStereo)
      rows[k] = {kShared, kShared};
  }
  return rows;
}

Rows MeansOfLeftAndRight(const Labels& inputs) {
  Rows rows = RowsOfAll(inputs, {kLeft, kRight});
  // A left channel has the levels 1 and 0, thus 0.5 here. A lone centre has 1 and 1, and stays at
  // 1.
  for (std::vector<f32>& row : rows) row = {(row[0] + row[1]) / 2};
  return rows;
}

}  // namespace

std::optional<std::vector<f32>> LevelsByLabel(const ChannelLayout& input,
                                              const ChannelLayout& output) {
  const Labels inputs = input.Labels(), outputs = output.Labels();
  const bool toMono = outputs.size() == 1;
  // Clients ask for each channel of a mix alone. A discrete one is no centre then, but one of many.
  if (toMono && inputs.size() == 1 && IsDiscrete(inputs[0])) return {{0.5}};
  const Rows rows = toMono ? MeansOfLeftAndRight(inputs) : RowsByLabel(inputs, outputs);
  // Between named layouts a silent row is a valid answer, as for low frequencies in stereo.
  if (!toMono && (AreUnnamed(inputs) || AreUnnamed(outputs)) && std::ranges::any_of(rows, IsSilent))
    return std::nullopt;
  std::vector<f32> levels;
  for (const std::vector<f32>& row : rows) levels.insert(levels.end(), row.begin(), row.end());
  return levels;
}

ChannelMix MixBetween(const ChannelLayout& input, const ChannelLayout& output, f32 left,
                      f32 right) {
  const Labels inputs = input.Labels(), outputs = output.Labels();
  const Rows rows = outputs.size() == 1 ? MeansOfLeftAndRight(inputs) : RowsOfAll(inputs, outputs);
  std::vector<f32> levels;
  for (std::size_t in = 0; in < inputs.size(); ++in) {
    for (std::size_t out = 0; out < outputs.size(); ++out) {
      // With left at 0.5 and right at 1, a left input into a mono output gets 0.5 * 0.5 = 0.25.
      // Where neither end is a side, the larger volume counts.
      const u32 side = IsSide(outputs[out]) ? outputs[out] : inputs[in];
      const f32 volume = side == kLeft ? left : side == kRight ? right : std::max(left, right);
      levels.push_back(rows[in][out] * volume);
    }
  }
  return {input.Channels(), output.Channels(), levels};
}
