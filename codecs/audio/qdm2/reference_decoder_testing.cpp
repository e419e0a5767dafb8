/*
 * Decodes the tones of QDM2 packets, refusing whatever breaks the format. Parse checks a packet's
 * size and checksum, then takes its sub-packets off the front in their fixed order, first the
 * envelope and then the tones from the longest level to the shortest. Each sub-packet is read bit
 * by bit through Huffman codes that are built from weights at start-up. AddTone spreads a tone
 * over the spectra of overlapping blocks, and AddToSound turns these into samples. Decode collects
 * the spectra of all frames before it makes sound, since a tone can run on into the next frame.
 */
#include "codecs/audio/qdm2/reference_decoder_testing.h"

#include <algorithm>
#include <complex>
#include <numbers>
#include <numeric>

#include "codecs/audio/qdm2/reference_tables_testing.h"

namespace reference::qdm2 {
namespace {

using std::numbers::pi;

// kLongSize is a flag in the type byte: with it the size that follows has 16 bits, without it 8.
constexpr int kPacketType = 2, kEnvelopeType = 9, kShortestTonesType = 17, kLongSize = 128;

// In this format the least significant bit comes first, in bytes and in fields.
class LowBits {
 public:
  explicit LowBits(std::span<const u8> bytes) : bytes_(bytes) {}

  // The first bit read becomes the lowest of the value: from a byte 0x16, Read(3) gives 6 and the
  // next Read(2) gives 2.
  int Read(int count) {
    int value = 0;
    for (int i = 0; i < count; ++i, ++position_) {
      Require(position_ / 8 < bytes_.size(), "a sub-packet ends too early");
      value |= (bytes_[position_ / 8] >> position_ % 8 & 1) << i;
    }
    return value;
  }
  void RequireEnd() {
    // Reads the bits left in the current byte, 3 of them at position 13, and wants them to be 0.
    // This has to come first, as it moves the position that is then compared with the end.
    Require(Read(-position_ & 7) == 0 && position_ / 8 == bytes_.size(),
            "a sub-packet does not end in its last byte");
  }

 private:
  std::span<const u8> bytes_;
  std::size_t position_ = 0;
};

// The tree of Huffman's procedure; symbol 0 is the escape, symbol v + 1 the value v.
class Code {
 public:
  // Joins the two lightest nodes until one is left, the root, which is thus the last in nodes_. A
  // new node goes before its equals, so of equal weights the older is joined first; another order
  // would give other codes. Weights 1 and 2 for the values 0 and 1 give value 1 the code 1, value
  // 0 the code 00 and the escape 01. A value of weight 0 gets no code and can only be sent by the
  // escape.
  Code(const Weights& weights) {
    std::vector<int> heaviestFirst;
    const auto enter = [&](Node node) {
      const auto lighter = [&](int other) { return nodes_[other].weight <= node.weight; };
      heaviestFirst.insert(std::ranges::find_if(heaviestFirst, lighter), int(nodes_.size()));
      nodes_.push_back(node);
    };
    enter({1, 0});
    for (int value = 0; value < std::ssize(weights); ++value)
      if (weights[value] != 0) enter({weights[value], value + 1});
    while (heaviestFirst.size() > 1) {
      const int one = heaviestFirst.back(), zero = heaviestFirst.end()[-2];
      heaviestFirst.resize(heaviestFirst.size() - 2);
      enter({nodes_[zero].weight + nodes_[one].weight, kBranch, {zero, one}});
    }
  }

  int Direct(LowBits& bits) const {
    const Node* node = &nodes_.back();
    while (node->symbol == kBranch) node = &nodes_[node->next[bits.Read(1)]];
    // The escape is followed by 3 bits for a length of 1 to 8, then by the value itself, so
    // anything up to 255 can come out and callers check the range.
    return node->symbol == 0 ? bits.Read(bits.Read(3) + 1) : node->symbol - 1;
  }

  // Classes widen as they rise: four of one value each, four of two, four of four and so on. Class
  // 5 starts at 1 + 1 + 1 + 1 + 2 = 6 and reads one more bit, for 6 or 7.
  int ByClass(LowBits& bits) const {
    const int valueClass = Direct(bits);
    Require(valueClass <= 64, "a class beyond the ladder");
    int lowest = 0;
    for (int below = 0; below < valueClass; ++below) lowest += 1 << below / 4;
    return lowest + bits.Read(valueClass / 4);
  }

 private:
  static constexpr int kBranch = -1;
  struct Node {
    int weight, symbol;
    std::array<int, 2> next{};
  };
  std::vector<Node> nodes_;
};

const Code kStart = kStartWeights, kStep = kStepWeights, kRun = kRunWeights;
const Code kAmplitude = kAmplitudeWeights, kAmplitudeDifference = kAmplitudeDifferenceWeights;
const Code kPhaseDifference = kPhaseDifferenceWeights;
const Code kPosition[] = {kPositionWeights[0], kPositionWeights[1], kPositionWeights[2],
                          kPositionWeights[3], kPositionWeights[4]};

// Takes the header of a packet or sub-packet off the front and answers the size that it gives.
std::size_t TakeHeader(std::span<const u8>& rest, int type) {
  Bits bits(rest);
  const int first = bits.Read(8);
  Require((first & ~kLongSize) == type, "a packet or sub-packet of another type");
  const std::size_t size = bits.Read(first & kLongSize ? 16 : 8);
  rest = rest.subspan(bits.Position() / 8);
  Require(size <= rest.size(), "a size beyond the packet");
  return size;
}

// The reader sees the bytes of this sub-packet alone, so a damaged one cannot run on into the
// next.
LowBits TakeSubPacket(std::span<const u8>& rest, int type) {
  const std::size_t size = TakeHeader(rest, type);
  const LowBits bits(rest.first(size));
  rest = rest.subspan(size);
  return bits;
}

// A row is a first level and then straight pieces that must end exactly at the eighth. A piece
// from 10 with length 3 and a folded step of 4 has a rise of -2 and gives 10, 9, 8, as the
// division cuts toward 0.
std::array<int, 8> ReadEnvelopeRow(LowBits& bits) {
  std::array<int, 8> row{kStart.Direct(bits)};
  for (int from = 0; from < 7;) {
    const int length = kRun.Direct(bits) + 1, folded = kStep.Direct(bits);
    Require(from + length <= 7, "a piece of the envelope leaves the frame");
    // Odd numbers rise and even ones fall: 1, 2, 3, 4 stand for 1, -1, 2, -2.
    const int rise = folded % 2 ? (folded + 1) / 2 : -folded / 2;
    for (int i = 1; i <= length; ++i) row[from + i] = row[from] + i * rise / length;
    from += length;
    Require(row[from] >= 0, "an envelope below 0");
  }
  return row;
}

// In stereo, bit 0 of kind is the channel sent first, and bit 1 says that the other has the tone
// too, given as differences from the first. A phase of 1 less 3 wraps to 6. The tone is a copy, so
// the caller's position stays as it is.
void ReadToneChannels(LowBits& bits, Tone tone, int channels, std::vector<Tone>& tones) {
  const int kind = channels > 1 ? bits.Read(2) : 0;
  tone.channel = kind & 1;
  tone.amplitude = kAmplitude.Direct(bits);
  tone.phase = bits.Read(3);
  tones.push_back(tone);
  if (kind < 2) return;
  tone.channel ^= 1;
  tone.amplitude -= kAmplitudeDifference.Direct(bits);
  tone.phase = (tone.phase - kPhaseDifference.Direct(bits)) & 7;
  Require(tone.amplitude >= 0, "an amplitude below 0");
  tones.push_back(tone);
}

void ReadTones(LowBits bits, int level, int halfBlock, int channels, std::vector<Tone>& tones) {
  const int step = halfBlock << level, frameSize = 16 * halfBlock;
  Tone tone{level, 0, 0, 0, 0, 0};
  while (tone.time < frameSize) {
    // 0 goes on by one step and 1 by eight; both start again at frequency 0. From 2 on, the value
    // less 1 is added to the frequency, so tones of one step rise strictly. No mark ends the list:
    // it ends when the time reaches the frame.
    if (const int value = kPosition[level].ByClass(bits); value < 2) {
      tone.time += value == 0 ? step : 8 * step;
      tone.frequency = 0;
    } else {
      tone.frequency += value - 1;
      Require(tone.frequency < step, "a tone above half the sample rate");
      ReadToneChannels(bits, tone, channels, tones);
    }
  }
  Require(tone.time == frameSize, "steps beyond the frame");
  bits.RequireEnd();
}

// The spectra of blocks that overlap by half, by the number of the block and of the bin.
using Spectra = std::map<int, std::map<int, std::complex<double>>>;

void AddTone(const Tone& tone, int firstBlock, Spectra& spectra) {
  const double half = AmplitudeOfLevel(tone.amplitude) / 2, phase = pi * tone.phase / 4;
  // A tone covers this many half blocks, and so one block fewer, as blocks overlap by half: 1
  // block at level 0 and 31 at level 4.
  const int bin = tone.frequency >> tone.level, halves = 2 << tone.level;
  for (int j = 1; j < halves; ++j) {
    auto& spectrum = spectra[firstBlock + j - 1];
    const auto add = [&](int offset, std::complex<double> value) {
      // A bin below 0 folds back as its conjugate, as in the spectrum of any real signal: -1 adds
      // to bin 1.
      spectrum[std::abs(bin + offset)] += bin + offset < 0 ? std::conj(value) : value;
    };
    // The tone's phase at the middle of block j, taken back to the start of the block by the half
    // block's turn of its bin, and by a quarter turn from sine to cosine.
    const double turned = phase - pi * bin + j * (2 * tone.frequency + 1) * pi / halves - pi / 2;
    const std::complex<double> u =
        tone.level == 0 ? std::polar(half, phase)
                        : std::polar(half * std::pow(std::sin(pi * j / halves), 2), turned);
    add(0, u);
    // Opposite values in neighbouring bins cancel at the start of the block and add up in its
    // middle, which gives the block its sine window.
    add(1, -u);
    if (tone.level < 2 || bin >= 60) continue;
    // The row depends on where the tone lies within its bin: level 2 uses rows 0 to 3, level 3
    // rows 4 to 11 and level 4 rows 12 to 27. The amounts added below sum to 0, so the block still
    // starts from 0.
    const double* c = kLeakage[(1 << tone.level) - 4 + tone.frequency % (1 << tone.level)];
    add(-2, -c[4] * u);
    add(-1, (c[3] - c[0]) * u);
    add(0, -(c[2] + c[3]) * u);
    add(1, (c[1] + c[4]) * u);
    add(2, (c[0] - c[1]) * u);
    add(3, c[2] * u);
  }
}

void AddToSound(const Spectra& spectra, int halfBlock, std::vector<double>& sound) {
  const int size = 2 * halfBlock;
  std::vector<std::complex<double>> circle(size);
  // The factor 2 stands for the mirrored half of the spectrum, which is not stored.
  for (int n = 0; n < size; ++n) circle[n] = std::polar(2.0, 2 * pi * n / size);
  for (const auto& [block, spectrum] : spectra) {
    const std::size_t start = block * halfBlock;
    sound.resize(std::max(sound.size(), start + size));
    for (const auto& [bin, value] : spectrum)
      for (int n = 0; n < size && bin < halfBlock; ++n) {
        // The mask replaces a remainder, as size is a power of two: bin 3 at n = 50 is 150, or 22
        // on a circle of 128.
        const std::complex<double> turn = circle[bin * n & (size - 1)];
        sound[start + n] += value.real() * turn.real() - value.imag() * turn.imag();
      }
  }
}

}  // namespace

double AmplitudeOfLevel(int level) {
  constexpr double lowest[] = {0.1767767, 0.4267765, 0.6035535, 0.8535535, 1.2071068};
  Require(level <= 46, "an amplitude beyond the table");
  // From 5 on, two levels double the amplitude: 5 is 431 / 256, 6 is 304 / 128 and 7 is 431 / 128.
  // A level must not be negative here, which ReadToneChannels sees to.
  return level < 5 ? lowest[level] : std::ldexp(level % 2 ? 431 : 304, level / 2 - 10);
}

Decoder::Decoder(int channels, int sampleRate, int bitRate)
    : channels_(channels),
      sampleRate_(sampleRate),
      bitRate_(bitRate),
      rateClass_((sampleRate >= 16000) + (sampleRate >= 32000)),
      halfBlock_(64 << rateClass_) {}

int Decoder::PacketSize() const {
  // Counts in units of two bytes, so the size is even: 4096 samples at 44100 Hz and 24000 bits a
  // second give 2229 bits, 139 units and 278 bytes.
  return static_cast<int>(i64{FrameSize()} * bitRate_ / sampleRate_ / 16 * 2);
}

Packet Decoder::Parse(std::span<const u8> packet) const {
  Require(std::ssize(packet) == PacketSize(), "a packet of another size");
  std::span<const u8> rest = packet;
  const std::size_t size = TakeHeader(rest, kPacketType);
  Require(size == rest.size() && size >= 2, "a wrong packet size");
  const int sum = std::accumulate(packet.begin(), packet.end(), 0);
  // The two bytes hold the sum of all the others, high byte first. As sum includes them too, they
  // count once more here: 0x048b is 1163, and a packet that holds it must add up to 1163 + 4 + 139
  // = 1306.
  Require((257 * rest[0] + 2 * rest[1] - sum) % 65536 == 0, "a wrong checksum");
  rest = rest.subspan(2);

  Packet parsed;
  parsed.envelope.resize(channels_);
  LowBits envelope = TakeSubPacket(rest, kEnvelopeType);
  const int groups = kSentGroups[(bitRate_ > 8000) + (bitRate_ >= 16000)][rateClass_];
  for (int group = 0; group < groups; ++group)
    for (auto& rows : parsed.envelope) rows.push_back(ReadEnvelopeRow(envelope));
  envelope.RequireEnd();

  // All five sub-packets must be there, even without tones. Their types move up with the rate
  // class, so level 4 is 21 at 8000 Hz and 23 at 44100 Hz.
  for (int level = 4; level >= 0; --level)
    ReadTones(TakeSubPacket(rest, kShortestTonesType + rateClass_ + level), level, halfBlock_,
              channels_, parsed.tones);
  Require(Bits(rest).OnlyZerosLeft(), "data behind the last sub-packet");
  return parsed;
}

void Decoder::Draw(const Tone& tone, int frame, std::vector<double>& sound) const {
  Spectra spectra;
  AddTone(tone, 16 * frame + tone.time / halfBlock_, spectra);
  AddToSound(spectra, halfBlock_, sound);
}

std::vector<std::vector<double>> Decoder::Decode(std::span<const u8> packets) const {
  const std::size_t size = PacketSize();
  Require(packets.size() % size == 0, "a packet is cut off");
  const int frames = static_cast<int>(packets.size() / size);
  std::vector<Spectra> spectra(channels_);
  for (int frame = 0; frame < frames; ++frame)
    for (const Tone& tone : Parse(packets.subspan(frame * size, size)).tones)
      AddTone(tone, 16 * frame + tone.time / halfBlock_, spectra[tone.channel]);
  std::vector<std::vector<double>> sounds(channels_);
  for (int channel = 0; channel < channels_; ++channel) {
    AddToSound(spectra[channel], halfBlock_, sounds[channel]);
    // Cuts off what the last tones draw beyond the final frame, and fills up a channel that had
    // few tones or none.
    sounds[channel].resize(frames * FrameSize());
  }
  return sounds;
}

}  // namespace reference::qdm2
