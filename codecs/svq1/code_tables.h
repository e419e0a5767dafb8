/*
 * Builds at compile time the bit codes for block types, term counts and means, and answers them by
 * lookup. Term codes are spelled out as digits; mean codes are produced in order of length and
 * then dealt out to the means in a fixed order. Changing that order changes the meaning of the
 * bits, so whatever reads them must use the same tables.
 */
#pragma once

#include <string_view>

#include "codecs/macroblocks/code_lists.h"
#include "codecs/svq1/block_tree.h"

// The variable-length codes of the format, but for those of motion vectors, which are H.263's.
namespace svq1 {

// The values index the array in BlockTypeCode, so the order here and there must stay the same.
enum class BlockType : u8 { kOneVector, kFourVectors, kIntra, kSkipped };

constexpr BitCode BlockTypeCode(BlockType type) {
  constexpr BitCode kCodes[] = {{0b01, 2}, {0b001, 3}, {0b000, 3}, {0b1, 1}};
  return kCodes[static_cast<int>(type)];
}

// ---- How many terms a node has ----

using TermCodes = std::array<BitCode, kMostTerms + 1>;

// Each space moves on to the next number of terms, so "11 101 100" gives 11 to no terms, 101 to
// one and 100 to two. A row needs exactly seven single spaces; a doubled one would leave an empty
// code and shift the rest.
constexpr TermCodes TermCodesOf(std::string_view digits) {
  TermCodes codes{};
  for (int terms = 0; const char digit : digits)
    if (digit == ' ')
      ++terms;
    else
      codes[terms] = codes[terms].Then({digit == '1', 1});
  return codes;
}

// By coding and level.
inline constexpr TermCodes kTermCodes[2][kLevels] = {
    {TermCodesOf("00001 1 011 010 0011 0010 00000 0001"),
     TermCodesOf("0001 11 101 100 011 010 0000 001"),
     TermCodesOf("00001 1 011 00000 0011 010 0010 0001"),
     TermCodesOf("000001 1 01 000000 0011 0010 00001 0001"),
     TermCodesOf("000001 1 01 00011 00010 000000 00001 001"),
     TermCodesOf("0000001 1 01 001 0001 000001 0000000 00001")},
    {TermCodesOf("11 101 100 011 010 001 0001 0000"),
     TermCodesOf("11 101 100 011 010 001 0001 0000"),
     TermCodesOf("1 011 010 0011 0010 0001 00001 00000"),
     TermCodesOf("1 011 010 0011 0010 0001 00001 00000"),
     TermCodesOf("1 011 010 0011 0010 0001 00001 00000"),
     TermCodesOf("1 01 001 00011 00010 00001 000001 000000")}};

// ---- Means ----

constexpr int kLeastInterMean = -256;

inline constexpr auto kIntraMeanCodes = [] {
  constexpr auto kInOrder = macroblocks::CodesInOrder<256>({{2, 4},
                                                            {4, 6},
                                                            {9, 7},
                                                            {150, 8},
                                                            {79, 9},
                                                            {1, 10},
                                                            {1, 11},
                                                            {1, 12},
                                                            {1, 13},
                                                            {1, 14},
                                                            {1, 15},
                                                            {1, 16},
                                                            {1, 17},
                                                            {1, 18},
                                                            {1, 19},
                                                            {2, 20}});
  constexpr int kFirstRare = 238, kLastRare = 249;
  std::array<BitCode, 256> codes{};
  int next = 0;
  // These take the shortest codes: 25 and 26 get 4 bits, the next four 6 bits and 255 the first of
  // 7. Mean 0 has to be listed, as the loop below goes down only to 1.
  for (const int mean : {25, 26, 0, 149, 148, 27, 255}) codes[mean] = kInOrder[next++];
  // Outwards from 128. The length test skips means that already have a code, among them 128
  // itself, which distance 0 names twice.
  for (int distance = 0; distance < 128; ++distance)
    for (const int mean : {128 - distance, 128 + distance})
      if (codes[mean].length == 0 && (mean < kFirstRare || mean > kLastRare))
        codes[mean] = kInOrder[next++];
  // The last twelve codes are left for these: 238 gets 10 bits, 247 gets 19, and 248 and 249 get
  // 20.
  for (int mean = kFirstRare; mean <= kLastRare; ++mean) codes[mean] = kInOrder[next++];
  return codes;
}();

// From kLeastInterMean on.
inline constexpr auto kInterMeanCodes = [] {
  constexpr auto kInOrder = macroblocks::CodesInOrder<512>(
      {{1, 1},   {1, 3},   {1, 4},   {4, 5},   {5, 6},   {5, 7},   {6, 8},
       {11, 9},  {12, 10}, {12, 11}, {15, 12}, {16, 13}, {17, 14}, {17, 15},
       {18, 16}, {19, 17}, {22, 18}, {22, 19}, {23, 20}, {23, 21}, {262, 22}});
  std::array<BitCode, 512> codes{};
  int next = 0;
  const auto add = [&](int mean) { codes[mean - kLeastInterMean] = kInOrder[next++]; };
  for (const int mean : {0, 1, -1, -3, -2, 2, 3}) add(mean);
  // Codes alternate between plus and minus, so 4, -4, 5, -5 and 6 share the five codes of 6 bits.
  // -256 has no positive partner and comes last, which fills all 512 places.
  for (int size = 4; size < 256; ++size) add(size), add(-size);
  add(kLeastInterMean);
  return codes;
}();

// The mean is not checked: it must be 0 to 255 for intra and -256 to 255 for inter coding.
constexpr BitCode MeanCode(Coding coding, int mean) {
  return coding == kIntraCoding ? kIntraMeanCodes[mean] : kInterMeanCodes[mean - kLeastInterMean];
}

// Of a node with at least one term, without its mean's code and its split bit.
constexpr int BitsOfTerms(Coding coding, int level, int terms) {
  // For an intra node at level 5 with three terms, the code 001 takes 3 bits and the two stage
  // indices 4 each, 11 in all.
  return static_cast<int>(kTermCodes[coding][level][terms].length) + kIndexBits * (terms - 1);
}

}  // namespace svq1
