#pragma once

#include <bit>
#include <span>

#include "codecs/audio/qdm2/fitting.h"
#include "codecs/audio/qdm2/tone_search.h"

// QDM2 sends sound as tones and noise, in packets of one length. The road of a packet:
//
//   sample_window    five frames of sound
//   short_block_map  how loud it is, when and where
//   tone_search      tones of five lengths, the longest first (peak_spectrum); tone_synthesis
//                    takes each out of the window
//   tone_selection   those that would be missed most
//   envelope         how loud the rest is (filterbank)
//   fitting          as much of both as there is room for, in bits (sub_packets)
//   packet           headers and checksum
namespace audio::qdm2 {

// Encodes one sound. All memory is allocated when it is made.
class Encoder {
 public:
  // The settings have passed Check.
  explicit Encoder(const Settings& settings);

  const Settings& GetSettings() const { return settings_; }

  // The samples of each channel that the next packet waits for.
  int Wanted() const { return window_.Room(); }
  // Interleaved 16-bit samples, no more than are wanted.
  void Take(std::span<const u8> pcm, std::endian order) { window_.Append(pcm, order); }
  bool HoldsSound() const { return !window_.IsEmpty(); }

  // Writes PacketBytes() bytes: whenever no more samples are wanted, and at the end of the sound
  // for as long as it holds any.
  void WriteNextPacket(std::span<u8> packet);

 private:
  void TakeOutTones();
  void TakeOutTones(Place place);

  Settings settings_;
  SampleWindow window_;
  ShortBlockMap map_;
  ToneSearch search_;
  ToneSynthesis synthesis_;
  FrameTones tones_, nextTones_;
  ToneSelection selection_;
  EnvelopeMeter meter_;
  Payloads payloads_;
};

}  // namespace audio::qdm2
