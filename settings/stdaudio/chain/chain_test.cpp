/*
 * Pulls sound through a whole audio client and compares what comes out with known bytes, levels or
 * lengths. A Source hands out its bytes piece by piece through the input callback, and Pull calls
 * the convert function until a call brings no packets or an error. PullAll wraps both for the
 * plain case and resets the client, so that one client can serve several runs. The hook that runs
 * before each piece lets a test fail, or change a setting, in the middle of a conversion.
 */
#include <fstream>
#include <random>

#include "codecs/audio/qdm2/settings.h"
#include "host/audio_mixer_calls.h"
#include "settings/stdaudio/stdaudio_testing.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

namespace stdaudio {
namespace {

using Samples = std::vector<f32>;

class StdAudioConversion : public HostTest {};

// Interleaved sound, given in pieces.
struct Source {
  // A view only: the bytes behind it have to outlive the source, which moves its start forward as
  // it gives them out.
  ByteView rest;
  // The piece is the largest number of packets for one call, whatever number the caller asks for.
  u32 packetBytes, piece = 1000;
  // Runs on each call, the last one included, which finds no sound left. Its error is answered in
  // place of a piece.
  std::function<AudioStatus()> before = [] { return kSuccess; };

  static AudioStatus Give(Instance, u32* packets, SoundBufferList* data, PacketDescription**,
                          void* self) {
    Source& source = *static_cast<Source*>(self);
    // Nothing has been written or taken from the rest at this point, so a failed call loses no
    // sound.
    if (const AudioStatus status = source.before()) return status;
    *packets = std::min(source.piece, SizeOf(source.rest) / source.packetBytes);
    // Once the rest is used up this is 0 bytes and 0 packets with success, which is how the source
    // says that the sound has ended.
    data->buffers[0].byteSize = *packets * source.packetBytes;
    data->buffers[0].data = const_cast<u8*>(source.rest.data());
    source.rest = source.rest.subspan(data->buffers[0].byteSize);
    return kSuccess;
  }
};

// Up to the end or the first error.
AudioStatus Pull(const AudioClient& audio, Source& source, u32 piece, Bytes& all) {
  // Read once, so a test that changes the output format on the way has to keep the bytes per
  // packet.
  const StreamFormatRecord format = audio.Output();
  Bytes room(piece * format.bytesPerPacket);
  for (;;) {
    u32 packets = piece;
    // Made anew on each pass, so that each call is offered the whole room again.
    SoundBufferList list{1, {{format.channelsPerFrame, SizeOf(room), room.data()}}};
    const auto status =
        CallStdAudioConvertWithInputProc(audio, Source::Give, &source, &packets, &list, nullptr);
    // The bytes are kept before the status is looked at, because frames may come together with an
    // error or with the end.
    all.insert(all.end(), room.begin(), room.begin() + packets * format.bytesPerPacket);
    if (status || packets == 0) return status;
  }
}

Bytes PullAll(const AudioClient& audio, ByteView sound, u32 inputPiece = 1000, u32 piece = 1000) {
  // The packet size comes from the client's own input format, so the format has to be set before
  // the call.
  Source source{sound, audio.Get<StreamFormatRecord>('isbd').bytesPerPacket, inputPiece};
  Bytes all;
  EXPECT_EQ(Pull(audio, source, piece, all), kSuccess);
  // After the end of the sound the client has to be reset before it can start on another.
  EXPECT_EQ(CallStdAudioReset(audio), kSuccess);
  return all;
}

Bytes Noise(std::size_t size) {
  // The fixed seed gives the same bytes in each run, so a failure can be repeated.
  std::mt19937 random(1);
  Bytes noise(size);
  std::ranges::generate(noise, [&] { return static_cast<u8>(random()); });
  return noise;
}

// Needs the sox command. Its -D turns dithering off, as random dither in the shorter forms would
// make a comparison byte by byte impossible.
TEST_F(StdAudioConversion, MakesTheBytesThatSoxMakes) {
  const struct {
    u32 bits, flags;
    std::string options;
  } forms[] = {{8, kUnsignedSamples, "-e unsigned -b 8"}, {8, kSignedLittle, "-e signed -b 8"},
               {16, kSignedBig, "-e signed -b 16 -B"},    {16, kSignedLittle, "-e signed -b 16 -L"},
               {24, kSignedBig, "-e signed -b 24 -B"},    {24, kSignedLittle, "-e signed -b 24 -L"},
               {32, kSignedBig, "-e signed -b 32 -B"},    {32, kSignedLittle, "-e signed -b 32 -L"},
               {32, kFloatBig, "-e float -b 32 -B"},      {32, kFloatLittle, "-e float -b 32 -L"},
               {64, kFloatBig, "-e float -b 64 -B"},      {64, kFloatLittle, "-e float -b 64 -L"}};
  const TemporaryFolder folder;
  // A stereo frame of 24 bits takes 6 bytes, so these are 300 frames.
  const Bytes sound = Noise(6 * 300);
  std::ofstream(folder / "in.raw", std::ios::binary)
      .write(reinterpret_cast<const char*>(sound.data()), sound.size());
  const AudioClient audio;
  for (const auto& to : forms) {
    const std::string made = RunCommand("sox -V0 -D -r 48000 -c 2 -e signed -b 24 -L " +
                                        Quote(folder / "in.raw") + " -t raw " + to.options + " -")
                                 .output;
    audio.Convert(Pcm(24, kSignedLittle, 2), Pcm(to.bits, to.flags, 2));
    EXPECT_EQ(PullAll(audio, sound), Bytes(made.begin(), made.end())) << to.options;
  }
}

// The first case averages its channels, (0.25 + 0.125) / 2 = 0.1875, and the second puts its one
// channel at full level into both outputs. The last two go by label and not by position: 0.5 is
// labelled right and arrives in the second channel. All levels are sums of powers of two, which
// f32 holds exactly, so they can be compared for equality.
TEST_F(StdAudioConversion, MixesByTheLayouts) {
  const ChannelDescription swapped[] = {{ChannelDescription::kRight, 0, {}},
                                        {ChannelDescription::kCentre, 0, {}},
                                        {ChannelDescription::kLeft, 0, {}}};
  const ChannelDescription rightFirst[] = {swapped[0], swapped[2]};
  const struct {
    Samples frame;
    Bytes layout;
    Samples mixed;
  } cases[] = {{{0.25, 0.125}, {}, {0.1875}},
               {{0.25}, {}, {0.25, 0.25}},
               {{0.25, 0.125}, {}, {0.25, 0.125, 0, 0, 0, 0}},
               {{0.5, 0, 0.125}, LayoutOfChannels(swapped), {0.125, 0.5}},
               {{0.5, 0.125}, LayoutOfChannels(rightFirst), {0.125, 0.5, 0}}};
  for (const auto& c : cases) {
    const AudioClient audio;
    audio.Convert(Pcm(32, kFloatLittle, static_cast<u32>(c.frame.size())),
                  Pcm(32, kFloatLittle, static_cast<u32>(c.mixed.size())));
    EXPECT_EQ(audio.Set('icly', c.layout), kSuccess);
    EXPECT_EQ(ListOf<f32>(PullAll(audio, BytesOfList(c.frame))), c.mixed) << &c - cases;
  }
}

// Against a discrete output layout a channel keeps its position. In the last case 0.25 is marked
// unused and is dropped, yet 0.125 still lands in the third channel and does not move up into the
// gap.
TEST_F(StdAudioConversion, ChannelsThatNoNamePlacesStayInTheirOrder) {
  const ChannelDescription withGap[] = {{ChannelDescription::kRight, 0, {}},
                                        {ChannelDescription::kUnused, 0, {}},
                                        {ChannelDescription::kUnknown, 0, {}}};
  const struct {
    Samples frame;
    Bytes layout;
    Samples mixed;
  } cases[] = {{{0.5}, {}, {0.5, 0, 0, 0, 0, 0}},
               {{0.5, 0.25}, {}, {0.5, 0.25, 0, 0, 0, 0}},
               {{0.5, 0.25, 0.125}, {}, {0.5, 0.25, 0.125, 0, 0, 0}},
               {{0.5, 0.25, 0.125}, LayoutOfChannels(withGap), {0.5, 0, 0.125, 0, 0, 0}}};
  for (const auto& c : cases) {
    const AudioClient audio;
    // The six output channels are settled while the input has six as well; only then does the
    // input shrink to the frame of the case.
    EXPECT_EQ(audio.Set('isbd', Pcm(32, kFloatLittle, 6)), kSuccess);
    EXPECT_EQ(audio.Set('icly', LayoutOfTag(ChannelLayoutRecord::kDiscrete | 6)), kSuccess);
    EXPECT_EQ(audio.Set('osbd', audio.Output()), kSuccess) << "which stays then";
    EXPECT_EQ(audio.Set('isbd', Pcm(32, kFloatLittle, static_cast<u32>(c.frame.size()))), kSuccess);
    EXPECT_EQ(audio.Set('icly', c.layout), kSuccess);
    EXPECT_EQ(ListOf<f32>(PullAll(audio, BytesOfList(c.frame))), c.mixed) << &c - cases;
  }
}

// Without any format set, the source is asked for 128 separate channels. Each holds 1/256, so
// together they make 128 / 256 = 0.5, which is 0x4000 in 16 bits.
TEST_F(StdAudioConversion, AFreshInstanceConverts) {
  const AudioSettingsInputProc fill = [](Instance, u32* frames, SoundBufferList* data,
                                         PacketDescription**, void*) -> AudioStatus {
    EXPECT_EQ(data->count, 128u);
    for (const SoundBuffer& buffer : BuffersOf(*data))
      std::fill_n(static_cast<f32*>(buffer.data), *frames, 1.0f / 256);
    return kSuccess;
  };
  const AudioClient audio;
  std::vector<i16> samples(2 * 200);
  SoundBufferList list{1, {{2, 4 * 200, samples.data()}}};
  u32 packets = 0;
  // Asking for 0 packets is an error of its own and not the end of the sound.
  EXPECT_EQ(CallStdAudioConvertWithInputProc(audio, fill, nullptr, &packets, &list, nullptr), -50);
  packets = 200;
  EXPECT_EQ(CallStdAudioConvertWithInputProc(audio, fill, nullptr, &packets, &list, nullptr), 0);
  EXPECT_EQ(packets, 200u);
  EXPECT_NEAR(samples.back(), 0x4000, 2);
}

TEST_F(StdAudioConversion, PiecesOfAnySizeJoinToTheSameSound) {
  const Bytes sound = Noise(4 * 10000);
  const AudioClient audio;
  audio.Convert(Pcm(16, kSignedBig, 2), Pcm(16, kSignedLittle, 1, 44100));
  const Bytes whole = PullAll(audio, sound);
  // 10000 frames at 48000 Hz become 10000 * 44100 / 48000 = 9187.5 frames at 44100 Hz, of 2 bytes
  // each.
  EXPECT_NEAR(whole.size(), 2 * 9188, 2);
  // Tiny pieces on either side and large ones on both have to give the bytes of the plain run, so
  // nothing may be lost or repeated where pieces meet.
  for (const auto [inputPiece, piece] : {std::array{7u, 5000u}, {10000, 13}, {10000, 9000}})
    EXPECT_EQ(PullAll(audio, sound, inputPiece, piece), whole);
  // The mixer starts with slices of 4096 frames. Pulls of 9000 output frames need more input than
  // that at once, so the slice must have grown.
  EXPECT_GT(audio.Get<u32>(kMixerSliceFrames, 'gmix'), 9000u);
}

TEST_F(StdAudioConversion, AnErrorBehindSomeFramesIsAnsweredAfterThem) {
  const Bytes sound = Noise(4 * 300);
  const AudioClient audio;
  audio.Convert(Pcm(16, kSignedBig, 2), Pcm(16, kSignedBig, 1));
  int asked = 0;
  // The first call gives 100 frames and the second fails.
  Source source{sound, 4, 100, [&] { return ++asked == 2 ? kReadFailed : kSuccess; }};
  Bytes all;
  EXPECT_EQ(Pull(audio, source, 1000, all), kReadFailed);
  // The 100 mono frames of 2 bytes come out before the error ends the pull.
  EXPECT_EQ(all.size(), 2u * 100);
}

// Each value is set while the source is asked for its second piece, when 30000 frames are already
// inside. The result may be longer than that of an undisturbed run but not shorter, and the client
// must report the value afterwards.
TEST_F(StdAudioConversion, AValueThatLeavesTheFormatsLosesNoSound) {
  const Bytes cookie = audio::qdm2::WaveChain({.bitRate = 24010});
  const struct {
    StreamFormatRecord from, to;
    FourCC id;
    Bytes value;
  } cases[] = {
      {Pcm(16, kSignedBig, 2), Pcm(16, kSignedLittle, 2), 'icly', LayoutOfTag(102 << 16 | 2)},
      {Pcm(16, kSignedBig, 2), Pcm(16, kSignedLittle, 2), 'clay', LayoutOfTag(102 << 16 | 2)},
      {Pcm(16, kSignedBig, 2), Pcm(16, kSignedLittle, 1), 'icly', LayoutOfTag(102 << 16 | 2)},
      {Pcm(16, kSignedBig, 1), Pcm(16, kSignedLittle, 2), 'clay', LayoutOfTag(102 << 16 | 2)},
      {Pcm(16, kSignedBig, 2), Pcm(16, kSignedLittle, 1), 'crl#',
       CopyOf(BytesOfList(
           std::vector<u32>{ChannelLayoutRecord::kMono, ChannelLayoutRecord::kStereo}))},
      {Pcm(16, kSignedBig, 2), Coded('QDM2', 2, 44100), 'kuki', cookie},
  };
  const Bytes sound = Noise(4 * 48000);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const AudioClient audio;
    audio.Convert(c.from, c.to);
    const Bytes whole = PullAll(audio, sound, 30000);
    int asked = 0;
    // The 48000 frames go in as 30000, 18000 and an empty last piece, so the second call still has
    // sound to give.
    Source source{sound, c.from.bytesPerPacket, 30000,
                  [&] { return ++asked == 2 ? audio.SetBytes(c.id, c.value) : kSuccess; }};
    Bytes all;
    EXPECT_EQ(Pull(audio, source, 100, all), kSuccess);
    EXPECT_GE(all.size(), whole.size());
    EXPECT_EQ(audio.List(c.id), c.value);
  }
}

TEST_F(StdAudioConversion, ANewLayoutIsHeardFromThereOn) {
  const ChannelDescription swapped[] = {{ChannelDescription::kRight, 0, {}},
                                        {ChannelDescription::kLeft, 0, {}}};
  // With two channels the number stays the same and no mixer is needed; with six there is one. The
  // new layout has to take effect on both ways.
  for (const u32 channels : {2, 6}) {
    const AudioClient audio;
    audio.Convert(Pcm(32, kFloatLittle, 2), Pcm(32, kFloatLittle, channels));
    const Samples frames{0.25, 0.125, 0.25, 0.125};
    int asked = 0;
    // One frame goes in and one is asked for at a time, so the layout changes exactly between the
    // first and the second frame.
    Source source{BytesOfList(frames), 8, 1, [&] {
                    return ++asked == 2 ? audio.Set('icly', LayoutOfChannels(swapped)) : kSuccess;
                  }};
    Bytes all;
    EXPECT_EQ(Pull(audio, source, 1, all), kSuccess);
    const auto heard = ListOf<f32>(all);
    ASSERT_EQ(heard.size(), 2 * channels);
    EXPECT_EQ(std::pair(heard[0], heard[1]), std::pair(0.25f, 0.125f));
    // The second frame starts at index channels, and its two levels have changed places.
    EXPECT_EQ(std::pair(heard[channels], heard[channels + 1]), std::pair(0.125f, 0.25f));
  }
}

TEST_F(StdAudioConversion, TheSourceMayChangeTheSettings) {
  const Bytes sound = Noise(4 * 300);
  const AudioClient audio;
  audio.Convert(Pcm(16, kSignedBig, 2), Pcm(16, kSignedBig, 1));
  // Sets the output format again on each call, from inside the conversion that is asking. Both
  // forms take 2 bytes per packet, so the room in Pull still fits.
  Source source{sound, 4, 100, [&] { return audio.Set('osbd', Pcm(16, kSignedLittle, 1)); }};
  Bytes all;
  EXPECT_EQ(Pull(audio, source, 1000, all), kSuccess);
  EXPECT_EQ(all.size(), 2u * 300);
}

}  // namespace
}  // namespace stdaudio
