#pragma once

#include "codecs/svq1/code_tables.h"
#include "codecs/svq1/codebook_vectors.h"
#include "codecs/svq1/reference_decoder_testing.h"

namespace svq1 {

// The decoder that proves the compressor, with the tables that the two share.
inline reference::svq1::Decoder NewDecoder() {
  const auto codesOf = [](std::span<const BitCode> table, int mean) {
    reference::Codes<int> codes;
    for (const BitCode code : table) codes.Add(code.bits, static_cast<int>(code.length), mean++);
    return codes;
  };
  return reference::svq1::Decoder(
      {kCodebookVectors, codesOf(kIntraMeanCodes, 0), codesOf(kInterMeanCodes, kLeastInterMean)});
}

}  // namespace svq1
