#pragma once

#include "host/stream_formats.h"
#include "settings/dialog_client.h"
#include "settings/stdaudio/model/bytes.h"

// All that a client can set or read, as one value. Nothing in this folder calls the host.
namespace stdaudio {

constexpr StreamFormatRecord kDefaultOutput{
    44100, 'lpcm', StreamFormatRecord::kSigned | StreamFormatRecord::kPacked, 4, 1, 4, 2, 16, 0};

// The sound that goes in, or comes out.
struct Side {
  StreamFormatRecord format{};
  Bytes cookie, layout;   // empty = none
  bool isChosen = false;  // by the client
};

template <class T>
struct Choices {
  std::vector<T> allowed;     // by the client; empty = all
  std::vector<T> available;   // those of them that the codec offers
  std::vector<T> applicable;  // those of them that suit this conversion
};

// The format flags that the client prescribes for an output of linear PCM.
struct PcmFlags {
  u32 mask = StreamFormatRecord::kNonInterleaved, values = 0;
};

struct Settings {
  Side input;
  Side output;                    // follows an input of linear PCM until it is chosen
  bool followsInputRate = false;  // the output's format names the rate that came of it
  u32 quality = 64;
  StreamFormatRecord lastPcmOutput = kDefaultOutput;

  Choices<FourCC> formats;  // no applicable ones
  Choices<AudioRateRange> rates;
  Choices<u32> depths;   // only linear PCM has available ones
  Choices<u32> layouts;  // their tags
  bool excludesVariableRate = false;
  PcmFlags pcmFlags;

  // Kept for the dialog.
  i32 prefFlags = 0x20;
  u32 chlp = 0;  // format flags whose check boxes are hidden
  settings::DialogClient dialogClient{};
  DialogExtras sheet{};
  Movie previewMovie = nullptr;
  Track previewTrack = nullptr;

  bool debug = false;

  // Each drops the cookie and the layout where they were another format's. An output rate of 0
  // follows the input.
  void TakeInputFormat(const StreamFormatRecord& format);
  void TakeOutputFormat(const StreamFormatRecord& format);
  // With cookie and layout as they are given.
  void TakeOutput(Side side);

  // The output's format as it was asked for: its rate is 0 where it follows the input.
  StreamFormatRecord WantedOutput() const;
  // The layout for which a tag of 0 stands in the lists; it may be none.
  const Bytes& CustomLayout() const;
};

bool SameButForRate(const StreamFormatRecord& a, const StreamFormatRecord& b);
bool SameFormat(const StreamFormatRecord& a, const StreamFormatRecord& b);
// Whether a cookie can be right for both.
bool SameStream(const StreamFormatRecord& a, const StreamFormatRecord& b);

// Leaves the packet fields to be filled out.
void Prescribe(PcmFlags flags, StreamFormatRecord& pcm);
// The flags of a lossless format tell the depth of its source; other formats stay as they are.
void NoteSourceDepth(const StreamFormatRecord& source, StreamFormatRecord& output);

// Of the five qualities that can be set, the one that stands for any number.
u32 QualityStep(u32 quality);

}  // namespace stdaudio
