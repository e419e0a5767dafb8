#pragma once

#include <array>
#include <span>

#include "codecs/audio/qdm2/tones.h"

namespace audio::qdm2 {

struct Code {
  u32 bits = 0;  // the lowest is sent first
  int length = 0;
};

// A Huffman code. Decoders build the same from the same weights, so even the way in which ties are
// broken belongs to the format.
class CodeTable {
 public:
  static constexpr int kValues = 256;

  // The weights are those of the values from 0 on. A value without one is sent behind an escape.
  explicit CodeTable(std::span<const u16> weights);

  Code Of(int value) const { return codes_[value]; }
  Code Escape() const { return escape_; }

 private:
  std::array<Code, kValues> codes_;
  Code escape_;
};

struct CodeTables {
  CodeTable envelopeStart, envelopeStep, envelopeRun;
  CodeTable amplitude, amplitudeDifference, phaseDifference;
  std::array<CodeTable, kLevels> position;
};

const CodeTables& Codes();

}  // namespace audio::qdm2
