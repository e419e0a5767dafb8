#include "codecs/dv/inverse_dct.h"

#include <emmintrin.h>

#include <algorithm>

#include "support/numbers.h"

// The transform is written once, over a number type: a single value for the plain form, a row of
// eight for the fast one. Sums wrap at 16 bits in both; only damaged frames come that far.
namespace dv {
namespace {

struct Value {
  i16 value;

  friend Value operator+(Value a, Value b) { return {static_cast<i16>(a.value + b.value)}; }
  friend Value operator-(Value a, Value b) { return {static_cast<i16>(a.value - b.value)}; }

  // The product with a fraction of 32768, rounded.
  template <int factor>
  Value Times() const {
    return {static_cast<i16>((value * factor + 16384) >> 15)};
  }
};

struct Row {
  __m128i values;

  friend Row operator+(Row a, Row b) { return {_mm_add_epi16(a.values, b.values)}; }
  friend Row operator-(Row a, Row b) { return {_mm_sub_epi16(a.values, b.values)}; }

  template <int factor>
  Row Times() const {
    const __m128i factors = _mm_set1_epi16(factor);
    const __m128i high = _mm_mulhi_epi16(values, factors);
    const __m128i low = _mm_mullo_epi16(values, factors);
    // Bits 14 and 15 of the product, rounded to one place less; the mean rounds up.
    const __m128i rounded = _mm_avg_epu16(_mm_srli_epi16(low, 14), _mm_setzero_si128());
    return {_mm_add_epi16(_mm_add_epi16(high, high), rounded)};
  }
};

constexpr int kTan1 = 6518;   // tan(pi/16) x 32768
constexpr int kTan2 = 13573;  // tan(2 pi/16)
constexpr int kTan3 = 21895;  // tan(3 pi/16)
constexpr int kCos4 = 23170;  // cos(4 pi/16)

// The inverse 8-point DCT without the scale factors that the weights hold.
template <class T>
inline void Transform8(T (&x)[8]) {
  const T a = x[1] + x[7].template Times<kTan1>();
  const T b = x[1].template Times<kTan1>() - x[7];
  const T c = x[3] + x[5].template Times<kTan3>();
  const T d = x[5] + x[3].template Times<-kTan3>();
  const T e = x[2] + x[6].template Times<kTan2>();
  const T f = x[2].template Times<kTan2>() - x[6];
  const T s = a + c, u = a - c, v = b + d, w = b - d;
  const T g = x[0] + x[4] + e, h = x[0] + x[4] - e;
  const T p = x[0] - x[4] + f, q = x[0] - x[4] - f;
  const T m = (w + u).template Times<kCos4>();
  const T n = (u - w).template Times<kCos4>();
  x[0] = g + s;
  x[1] = p + m;
  x[2] = q + n;
  x[3] = h + v;
  x[4] = h - v;
  x[5] = q - n;
  x[6] = p - m;
  x[7] = g - s;
}

// Two inverse 4-point DCTs: of the sum of the fields (x[0] to x[3]) and of their difference. Even
// results are rows of the first field.
template <class T>
void Transform248(T (&x)[8]) {
  const T a = x[2] + x[6], b = x[0] + x[4], c = x[3] + x[7], e = x[1] + x[5];
  const T f = x[2] - x[6], g = x[0] - x[4], h = x[1] - x[5], k = x[3] - x[7];
  const auto scaled = [](T z) { return z.template Times<kTan2>() + z; };
  const T first = scaled(e - c), second = scaled(h - k);
  x[0] = a + b + (c + e);
  x[1] = f + g + (h + k);
  x[2] = (b - a) - (c + e) + first;
  x[3] = (g - f) - (h + k) + second;
  x[4] = (b - a) - first + (c + e);
  x[5] = (g - f) - second + (h + k);
  x[6] = a + b - (c + e);
  x[7] = f + g - (h + k);
}

template <class T>
void TransformColumns(T (&rows)[8], DctMode mode, PictureSize size) {
  if (mode == DctMode::k248)
    Transform248(rows);
  else
    Transform8(rows);
  if (size == PictureSize::kFull) return;
  rows[1] = rows[2];
  rows[2] = rows[4];
  rows[3] = rows[6];
}

// Results come in 1/64 and around 0; samples lie around 128.
constexpr int kBias = 128 * 64 + 32;
constexpr int kPairBias = 2 * 128 * 64 + 64;

i16 ToSample(int result) { return Saturate<i16>(result + kBias) >> 6; }
i16 ToPairSample(int sum) { return static_cast<i16>((sum + kPairBias) >> 7); }

inline void Transpose(Row (&rows)[8]) {
  __m128i a[8], b[8];
  for (int i = 0; i < 4; ++i) {
    a[2 * i] = _mm_unpacklo_epi16(rows[i].values, rows[i + 4].values);
    a[2 * i + 1] = _mm_unpackhi_epi16(rows[i].values, rows[i + 4].values);
  }
  for (int i = 0; i < 4; ++i) {
    b[2 * i] = _mm_unpacklo_epi16(a[i], a[i + 4]);
    b[2 * i + 1] = _mm_unpackhi_epi16(a[i], a[i + 4]);
  }
  for (int i = 0; i < 4; ++i) {
    rows[2 * i].values = _mm_unpacklo_epi16(b[i], b[i + 4]);
    rows[2 * i + 1].values = _mm_unpackhi_epi16(b[i], b[i + 4]);
  }
}

void FillFlat(DecodedBlock& block) { std::ranges::fill(block.values, ToSample(block.values[0])); }

}  // namespace

void InverseDct(DecodedBlock& block, PictureSize size) {
  if (block.next == 1) return FillFlat(block);
  const auto rowAddress = [&](int i) { return reinterpret_cast<__m128i*>(block.values + 8 * i); };
  Row rows[8];
  for (int i = 0; i < 8; ++i) rows[i].values = _mm_load_si128(rowAddress(i));
  TransformColumns(rows, block.mode, size);
  Transpose(rows);
  Transform8(rows);
  Transpose(rows);
  if (size == PictureSize::kHalf) {
    for (int i = 0; i < 4; ++i) {
      const __m128i sums = _mm_madd_epi16(rows[i].values, _mm_set1_epi16(1));
      const __m128i samples = _mm_srai_epi32(_mm_add_epi32(sums, _mm_set1_epi32(kPairBias)), 7);
      _mm_store_si128(rowAddress(i), _mm_packs_epi32(samples, samples));
    }
    return;
  }
  for (int i = 0; i < (size == PictureSize::kFull ? 8 : 4); ++i) {
    const __m128i biased = _mm_adds_epi16(rows[i].values, _mm_set1_epi16(kBias));
    _mm_store_si128(rowAddress(i), _mm_srai_epi16(biased, 6));
  }
}

void PlainInverseDct(DecodedBlock& block, PictureSize size) {
  if (block.next == 1) return FillFlat(block);
  Value values[8][8];
  for (int column = 0; column < 8; ++column) {
    Value line[8];
    for (int row = 0; row < 8; ++row) line[row].value = block.values[8 * row + column];
    TransformColumns(line, block.mode, size);
    for (int row = 0; row < 8; ++row) values[row][column] = line[row];
  }
  for (int row = 0; row < (size == PictureSize::kFull ? 8 : 4); ++row) {
    Transform8(values[row]);
    i16* const samples = block.values + 8 * row;
    if (size == PictureSize::kHalf)
      for (int i = 0; i < 4; ++i)
        samples[i] = ToPairSample(values[row][2 * i].value + values[row][2 * i + 1].value);
    else
      for (int i = 0; i < 8; ++i) samples[i] = ToSample(values[row][i].value);
  }
}

}  // namespace dv
