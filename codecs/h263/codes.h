#pragma once

#include "codecs/macroblocks/motion_vector_codes.h"

// The codes of ITU-T H.263. code_lists.h says how the lists are read.
namespace h263 {

constexpr BitCode kPictureStartCode{0x20, 22}, kGobStartCode{1, 17};
constexpr BitCode kCoded{0, 1}, kNotCoded{1, 1};  // COD

// Each is followed by the type that also changes the quantiser. Type 2, with four vectors, is never
// sent.
constexpr u32 kInterType = 0, kIntraType = 3;

// MCBPC. An event is written as 10 x type + the pattern of the chroma blocks.
constexpr u32 kEventsOfType = 10;
inline constexpr auto kIntraPictureTypeCodes = macroblocks::CodesOfEvents<5 * kEventsOfType>({
    {1, {30}},
    {3, {33, 32, 31}},
    {4, {40}},
    {6, {43, 42, 41}},
});
inline constexpr auto kInterPictureTypeCodes = macroblocks::CodesOfEvents<5 * kEventsOfType>({
    {1, {0}},
    {3, {10, 20}},
    {4, {1, 2}},
    {5, {30}},
    {6, {3, 40}},
    {7, {11, 12, 21, 22, 33}},
    {8, {23, 31, 32}},
    {9, {13, 41, 42, 43}},
});

// CBPY of an intra macroblock; any other takes the code of the inverse pattern.
inline constexpr auto kLumaPatternCodes = macroblocks::CodesOfEvents<16>({
    {2, {15}},
    {4, {7, 11, 3, 13, 5, 14, 10, 12, 0}},
    {5, {1, 2, 4, 8}},
    {6, {9, 6}},
});

// DQUANT, of -2, -1, 1 or 2.
constexpr BitCode QuantiserStepCode(int step) {
  return {static_cast<u32>(step < 0 ? -step - 1 : step + 1), 2};
}

// TCOEF, without the sign bit. An event is written as 10000 x last + 100 x run + level.
constexpr u32 kEventsOfRun = 100, kLastEvents = 10000, kEscapeEvent = 0;
inline constexpr auto kEventCodes = macroblocks::CodesOfEvents<kLastEvents + 64 * kEventsOfRun>({
    {4, {2, 201}},
    {3, {101}},
    {2, {1}},
    {4, {10001}},
    {5, {301, 401, 501}},
    {6, {3, 102, 601, 701, 801, 901, 10101, 10201, 10301, 10401}},
    {7, {4, 1001, 1101, 1201, 10501, 10601, 10701, 10801}},
    {8, {5, 103, 202, 1301, 1401, 10901, 11001, 11101, 11201, 11301, 11401, 11501, 11601}},
    {9, {6, 7, 302, 402, 1501, 1601, 1701, 1801, 1901, 2001, 2101, 2201}},
    {9, {10002, 11701, 11801, 11901, 12001, 12101, 12201, 12301, 12401}},
    {10, {8, 9}},
    {7, {kEscapeEvent}},
    {12, {14001, 13901, 13801, 13701, 13601, 13501, 13401, 13301}},
    {12, {2601, 2501, 1002, 603, 503, 403, 204, 106}},
    {11, {13201, 13101, 13001, 12901, 2401, 2301, 105, 12}},
    {10, {104, 203, 303, 502, 602, 702, 802, 902, 12501, 12601, 12701, 12801}},
    {11, {10, 11, 10003, 10102}},
});

// All the bits of a level that is not 0, behind a run of up to 63 zeros.
constexpr BitCode CoefficientCode(bool last, u32 run, int level) {
  if (const u32 magnitude = level < 0 ? -level : level; magnitude < kEventsOfRun)
    if (const BitCode code = kEventCodes[last * kLastEvents + run * kEventsOfRun + magnitude];
        code.length > 0)
      return code.Then({level < 0, 1});
  return kEventCodes[kEscapeEvent].Then({last, 1}).Then({run, 6}).Then({static_cast<u8>(level), 8});
}

}  // namespace h263
