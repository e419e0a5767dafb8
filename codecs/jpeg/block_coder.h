#pragma once

#include "codecs/jpeg/forward_dct.h"
#include "codecs/jpeg/huffman_codes.h"
#include "codecs/jpeg/jpeg_bit_writer.h"

namespace jpeg {

// The most that one block puts: 64 coefficients with codes of 16 bits and at most 11 more each.
inline constexpr int kMaxBlockBits = 64 * 27;

// Codes one block (ISO/IEC 10918-1, Annex F) and leaves its DC value in the predictor. False when a
// table lacks a code that the block needs; what was written is then of no use.
[[nodiscard]] bool EncodeJpegBlock(const QuantisedBlock& block, const HuffmanCodes& dc,
                                   const HuffmanCodes& ac, int& predictor, JpegBitWriter& writer);

}  // namespace jpeg
