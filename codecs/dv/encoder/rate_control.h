#pragma once

#include "codecs/dv/encoder/quantiser.h"

// Chooses the quantisation number (QNO) of every macroblock and the class of every block of an
// analysed segment so that it fits its room. A choice that does not fit leaves bitsLeft negative.
namespace dv {

// Chooses what loses no coefficient's bits, as far as one QNO can do for a whole macroblock.
void ChooseLosslessQuant(SegmentCoding& segment);

// A stage of the search: bits 0-1 are the QNO / 4; bit 2 puts the chroma blocks and bit 3 the luma
// blocks into class 3 instead of 2.
using RateState = u8;

// Looks for the finest quantisation that fits, from the state on that the segment before ended in.
// Answers the state that it ends in.
RateState SearchQuant(SegmentCoding& segment, RateState state);

// The choice for the lowest quality, whose few coefficients mostly fit as they are.
void ChooseFixedQuant(SegmentCoding& segment);

using QuantisedSegment = std::array<std::array<QuantisedBlock, kBlocks>, kSegmentBlocks>;

// Carries the choice out. Where the segment does not fit even so, its highest frequencies are
// dropped until it does.
void QuantiseSegment(SegmentCoding& segment, QuantisedSegment& quantised);

}  // namespace dv
