#pragma once

#include "codecs/macroblocks/motion_vector_codes.h"

// The codes of ITU-T H.261. code_lists.h says how the lists are read.
namespace h261 {

constexpr BitCode kPictureStartCode{0x10, 20}, kGobStartCode{1, 16};

// Table 1, MBA: how far a macroblock is from the last one sent, 1 to 33.
constexpr BitCode AddressCode(int distance) { return macroblocks::kVectorCodes[distance - 1]; }

// Table 2, MTYPE. Every vector is sent with the loop filter, so the three types that have one
// without it are not needed.
struct TypeCodes {
  BitCode plain, withQuantiser;
};
constexpr TypeCodes kIntraTypes{{1, 4}, {1, 7}}, kInterTypes{{1, 1}, {1, 5}},
    kMovedTypes{{1, 2}, {1, 6}};
constexpr BitCode kMovedOnlyType{1, 3};

// Table 3, MVD, of -16 to 15.
using macroblocks::VectorCode;

// Table 4, CBP.
inline constexpr auto kPatternCodes = macroblocks::CodesOfEvents<64>({
    {3, {60}},
    {4, {4, 8, 16, 32}},
    {5, {12, 48, 20, 40, 28, 44, 52, 56, 1, 61, 2, 62}},
    {6, {24, 36, 3, 63}},
    {7, {5, 9, 17, 33, 6, 10, 18, 34}},
    {8, {7, 11, 19, 35, 13, 49, 21, 41, 14, 50, 22, 42, 15, 51}},
    {8, {23, 43, 25, 37, 26, 38, 29, 45, 53, 57, 30, 46, 54, 58}},
    {9, {31, 47, 55, 59, 27, 39}},
});

// Table 5, TCOEFF, without the sign bit. An event is written as 100 x run + level.
constexpr int kEventsOfRun = 100, kEndOfBlockEvent = 0, kEscapeEvent = kEventsOfRun;
inline constexpr auto kEventCodes = macroblocks::CodesOfEvents<27 * kEventsOfRun>({
    {2, {1, kEndOfBlockEvent}},
    {3, {101}},
    {4, {201, 2}},
    {5, {301, 401, 3}},
    {8, {1001, 5, 103, 302, 1101, 1201, 6, 1301}},
    {6, {501, 102, 601, 701}},
    {7, {801, 4, 901, 202}},
    {6, {kEscapeEvent}},
    {10, {402, 1401, 1501, 104, 203, 7, 502, 1601}},
    {12, {1701, 602, 8, 303, 105, 1801, 1901, 9, 2001, 2101, 702, 204, 10, 403, 802, 11}},
    {13, {2201, 2301, 2401, 2501, 2601, 12, 13, 14, 15, 106, 107, 205, 304, 503, 902, 1002}},
});
constexpr BitCode kEndOfBlock = kEventCodes[kEndOfBlockEvent];

// All the bits of a level that is not 0, behind a run of up to 63 zeros.
constexpr BitCode CoefficientCode(u32 run, int level) {
  const u32 magnitude = level < 0 ? -level : level, event = run * kEventsOfRun + magnitude;
  if (magnitude < kEventsOfRun && event < kEventCodes.size() && kEventCodes[event].length > 0)
    return kEventCodes[event].Then({level < 0, 1});
  return kEventCodes[kEscapeEvent].Then({run, 6}).Then({static_cast<u8>(level), 8});
}

// No block is empty, so a level of 1 or -1 in the first place takes the code of the end as well.
constexpr BitCode FirstOneCode(int level) { return BitCode{1, 1}.Then({level < 0, 1}); }

}  // namespace h261
