/*
 * Works out the level of each input channel in each output channel. Both sides first get a layout,
 * their own or a usual one; the input's is expanded into single channels, and the host is asked
 * about each of these against the whole output. Where the host has no answer, a channel goes by
 * its number.
 */
#include "settings/stdaudio/chain/mix_map.h"

#include "host/memory.h"
#include "host/owned.h"
#include "settings/stdaudio/model/layouts.h"

namespace stdaudio {
namespace {

using enum ChannelDescription::Label;
using Channels = std::vector<ChannelDescription>;

Bytes InputLayout(const Side& input) {
  const u32 count = input.format.channelsPerFrame;
  if (!input.layout.empty()) return input.layout;
  // More than two channels without a layout all count as centre.
  return count <= 2 ? MonoOrStereoLayout(count)
                    : LayoutOfChannels(Channels(count, {kCentre, 0, {}}));
}

Bytes OutputLayout(const Side& output) {
  const u32 count = output.format.channelsPerFrame;
  if (!output.layout.empty()) return output.layout;
  if (count <= 2) return MonoOrStereoLayout(count);
  Channels channels(count, {kUnknown, 0, {}});
  // There are at least three channels here. The rest stay unknown, so plain stereo fills the first
  // two.
  channels[0].label = kLeft;
  channels[1].label = kRight;
  return LayoutOfChannels(channels);
}

AudioStatus DescribeChannels(const Bytes& layout, Channels& channels) {
  Owned<ChannelLayoutRecord*, HostBlockRelease> block;
  if (const Status status = HostChannelLayoutExpand(RecordOf(layout), block.Out())) return status;
  // The host may succeed without giving a block; the layout's own descriptions are then used. The
  // block is released on return, so its channels are copied.
  if (const ChannelLayoutRecord* const expanded = block.Get())
    channels.assign(+expanded->descriptions, +expanded->descriptions + expanded->descriptionCount);
  else
    channels = DescriptionsIn(layout).value_or(Channels());
  return kSuccess;
}

bool AskForRow(const ChannelDescription& channel, const Bytes& output, std::span<f32> row) {
  const ChannelLayoutRecord alone{ChannelLayoutRecord::kByDescriptions, 0, 1, {channel}};
  const LayoutPairSpecifier pair{&alone, RecordOf(output)};
  // The answer is one row, with one level for each output channel: 24 bytes for six.
  u32 size = static_cast<u32>(row.size_bytes());
  return HostAudioFormatReadProperty('mmap', sizeof pair, &pair, &size, row.data()) == kSuccess;
}

// A channel that the host does not place keeps its number: that of its label, else its place in the
// source. One that is not in use stays silent.
void FillRow(ChannelDescription channel, u32 place, const Bytes& output, std::span<f32> row) {
  if (AskForRow(channel, output, row) || channel.label == kUnused) return;
  if (channel.label == kUnknown) {
    channel.label = kCentre;
    if (AskForRow(channel, output, row)) return;
  }
  // A label of kDiscrete | 3 gives 3 wherever the channel stands. A number beyond the outputs
  // leaves the row silent.
  const u32 discrete = channel.label & 0xFFFF;
  const u32 number = channel.label == (kDiscrete | discrete) ? discrete : place;
  if (number < row.size()) row[number] = 1;
}

}  // namespace

AudioStatus MapChannels(const Side& input, const Side& output, MixMap& map) {
  Channels channels;
  if (const AudioStatus status = DescribeChannels(InputLayout(input), channels)) return status;
  const Bytes outputLayout = OutputLayout(output);
  map.inputs = input.format.channelsPerFrame;
  map.outputs = output.format.channelsPerFrame;
  // All levels start at 0, so input channels beyond those that the layout describes stay silent.
  map.levels.assign(std::size_t{map.inputs} * map.outputs, 0);
  for (u32 in = 0; in < map.inputs && in < channels.size(); ++in)
    FillRow(channels[in], in, outputLayout, map.Row(in));
  return kSuccess;
}

}  // namespace stdaudio
