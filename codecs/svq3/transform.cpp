/*
 * Transforms 4 by 4 blocks of numbers with the integer weights 13, 17 and 7, and back again. The
 * plain functions work on coefficients in memory, while TransformDifference and
 * AddInverseTransform do the same sums with vectors, straight from and into samples. The forward
 * way does not scale its result; the inverse rounds 20 fraction bits away at the very end, so both
 * dimensions are summed exactly before that. The DC functions put a second transform on the first
 * coefficients of several blocks.
 */
#include "codecs/svq3/transform.h"

#include "codecs/macroblocks/block_difference.h"

namespace svq3 {
namespace {

using macroblocks::ConstSamples;

constexpr int kFractionBits = 20;

// One dimension, of numbers or of vectors.
template <class T>
struct Four {
  T a, b, c, d;
};

// Each set of weights has the same sum of squares, 4 * 13 * 13 = 2 * (17 * 17 + 7 * 7) = 676. So
// Inverse after Forward gives the input times 676 in each dimension.
template <class T>
Four<T> Forward(const Four<T>& x) {
  const T outer = x.a + x.d, inner = x.b + x.c, outerSlope = x.a - x.d, innerSlope = x.b - x.c;
  return {13 * (outer + inner), 17 * outerSlope + 7 * innerSlope, 13 * (outer - inner),
          7 * outerSlope - 17 * innerSlope};
}

template <class T>
Four<T> Inverse(const Four<T>& x) {
  const T outer = 13 * (x.a + x.c), inner = 13 * (x.a - x.c);
  const T outerSlope = 17 * x.b + 7 * x.d, innerSlope = 7 * x.b - 17 * x.d;
  return {outer + outerSlope, inner + innerSlope, inner - innerSlope, outer - outerSlope};
}

// Adds one half before the shift, so halves go up: 1.5 becomes 2 and -1.5 becomes -1.
template <class T>
T Rounded(T sum) {
  return (sum + (1 << (kFractionBits - 1))) >> kFractionBits;
}

// Steps through each row and makes a column of it, so that twice is both dimensions.
template <auto Step>
Coefficients RowsToColumns(const Coefficients& in) {
  Coefficients out;
  for (int i = 0; i < 4; ++i) {
    const auto [a, b, c, d] = Step({in[4 * i], in[4 * i + 1], in[4 * i + 2], in[4 * i + 3]});
    out[i] = a, out[4 + i] = b, out[8 + i] = c, out[12 + i] = d;
  }
  return out;
}

using Row = i32 __attribute__((vector_size(16)));

// Pairs up the numbers of a with b and of c with d, then joins the pairs, so that each result
// holds one column.
Four<Row> Transposed(const Four<Row>& rows) {
  const __m128i ab0 = _mm_unpacklo_epi32(__m128i(rows.a), __m128i(rows.b));
  const __m128i ab2 = _mm_unpackhi_epi32(__m128i(rows.a), __m128i(rows.b));
  const __m128i cd0 = _mm_unpacklo_epi32(__m128i(rows.c), __m128i(rows.d));
  const __m128i cd2 = _mm_unpackhi_epi32(__m128i(rows.c), __m128i(rows.d));
  return {Row(_mm_unpacklo_epi64(ab0, cd0)), Row(_mm_unpackhi_epi64(ab0, cd0)),
          Row(_mm_unpacklo_epi64(ab2, cd2)), Row(_mm_unpackhi_epi64(ab2, cd2))};
}

// A block in 16 bits.
struct Words {
  __m128i upper, lower;
};

// The bytes are widened with zeros. The low half of the register holds rows 0 and 1, so upper
// means the upper half of the block.
Words Load(ConstSamples block) {
  const __m128i bytes = macroblocks::Gather<4, macroblocks::Pattern::kAll>(block), zero{};
  return {_mm_unpacklo_epi8(bytes, zero), _mm_unpackhi_epi8(bytes, zero)};
}

// Takes two rows of 16 bits and makes a row of 32 of their weighted sum.
Row Weighed(__m128i interleaved, i16 first, i16 second) {
  // The first weight sits in the low 16 bits of each pair. The unsigned cast keeps a negative one
  // from borrowing from the second: -17 and -7 would otherwise come out as -17 and -8.
  return Row(_mm_madd_epi16(interleaved, _mm_set1_epi32(second * 65536 + static_cast<u16>(first))));
}

}  // namespace

Coefficients Transform(const Coefficients& values) {
  return RowsToColumns<Forward<i32>>(RowsToColumns<Forward<i32>>(values));
}

Coefficients InverseTransform(const Coefficients& coefficients) {
  Coefficients sums = RowsToColumns<Inverse<i32>>(RowsToColumns<Inverse<i32>>(coefficients));
  for (i32& sum : sums) sum = Rounded(sum);
  return sums;
}

// Gives what Transform gives for source minus prediction. The columns are done first, on 16-bit
// differences, then the rows by transposing around Forward.
Coefficients TransformDifference(ConstSamples source, ConstSamples prediction) {
  const Words from = Load(source), less = Load(prediction);
  const __m128i rows01 = _mm_sub_epi16(from.upper, less.upper);
  const __m128i rows23 = _mm_sub_epi16(from.lower, less.lower);
  const __m128i rows02 = _mm_unpacklo_epi16(rows01, rows23);
  const __m128i rows13 = _mm_unpackhi_epi16(rows01, rows23);
  // Rows 0 and 2 are interleaved, as are 1 and 3, so the weights are paired that way too. The four
  // calls below spell out the weights of Forward.
  const auto weigh = [&](i16 w0, i16 w1, i16 w2, i16 w3) {
    return Weighed(rows02, w0, w2) + Weighed(rows13, w1, w3);
  };
  const Four<Row> columnsDone{weigh(13, 13, 13, 13), weigh(17, 7, -7, -17), weigh(13, -13, -13, 13),
                              weigh(7, -17, 17, -7)};
  return std::bit_cast<Coefficients>(Transposed(Forward(Transposed(columnsDone))));
}

void AddInverseTransform(const Coefficients& coefficients, macroblocks::Samples prediction) {
  const Four<Row> sums =
      Transposed(Inverse(Transposed(Inverse(std::bit_cast<Four<Row>>(coefficients)))));
  // The narrowing to bytes clamps each sample to 0 to 255, so 250 with 10 added becomes 255.
  const auto add = [](__m128i words, Row first, Row second) {
    return _mm_add_epi16(words, _mm_packs_epi32(__m128i(Rounded(first)), __m128i(Rounded(second))));
  };
  const Words before = Load(prediction);
  const Row rows =
      Row(_mm_packus_epi16(add(before.upper, sums.a, sums.b), add(before.lower, sums.c, sums.d)));
  for (int y = 0; y < 4; ++y) StoreLittle<i32>(prediction.Row(y), rows[y]);
}

// 49 / 32768 takes the gain of the first stage, 676, out again; 1538 is 2^20 over about that.
Coefficients TransformLumaDc(Coefficients firsts) {
  // The half has the sign of the number because the division cuts towards zero: 700 becomes 1 and
  // -700 becomes -1.
  for (i32& first : firsts) first = (49 * first + (first < 0 ? -16384 : 16384)) / 32768;
  return Transform(firsts);
}

// The results are scaled to serve as first coefficients of AddInverseTransform: a 4 becomes 6152,
// times 13 * 13 is 1039688, and that rounds to 1 for each sample of the block.
Coefficients InverseTransformLumaDc(const Coefficients& coefficients) {
  Coefficients firsts = InverseTransform(coefficients);
  for (i32& first : firsts) first *= 1538;
  return firsts;
}

// Sums and differences of a 2 by 2 group. Doing it twice gives the input back, apart from what
// halving cuts off towards zero: 3, 0, 0, 0 becomes four times 1.
Coefficients TransformChromaDc(const Coefficients& firsts) {
  const i32 a = firsts[0], b = firsts[1], c = firsts[2], d = firsts[3];
  return {(a + b + c + d) / 2, (a - b + c - d) / 2, (a + b - c - d) / 2, (a - b - c + d) / 2};
}

}  // namespace svq3
