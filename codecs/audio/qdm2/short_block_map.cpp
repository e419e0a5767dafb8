/*
 * Measures the loudness of each step of the window in bands, and answers from these rows how fast
 * the sound grows and how much a tone would be missed. Update fills the rows that are still
 * unmeasured, and DropFrame moves the rest forward, so older steps keep their values even if the
 * window has changed since.
 */
#include "codecs/audio/qdm2/short_block_map.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "codecs/audio/qdm2/phasors.h"
#include "codecs/audio/qdm2/square_roots.h"

namespace audio::qdm2 {
namespace {

// An eighth of silence, a rise over a quarter, a flat quarter, and the same backwards.
std::vector<f32> Taper(int size) {
  std::vector<f32> taper(size);
  for (int i = size / 8; i < size / 2; ++i) {
    const f64 sine = std::sin(2 * std::numbers::pi * std::min(i - size / 8, size / 4) / size);
    taper[i] = taper[size - 1 - i] = static_cast<f32>(sine * sine);
  }
  return taper;
}

}  // namespace

ShortBlockMap::ShortBlockMap(const Settings& settings)
    : channels_(settings.channels),
      bins_(settings.StepSamples()),
      taper_(Taper(2 * bins_)),
      bandStarts_{0},
      fft_(2 * bins_),
      block_(2 * bins_),
      re_(bins_),
      im_(bins_),
      magnitudes_(bins_) {
  // A band is a quarter of its start wide, but at least 3 bins, and the last is cut at the end. 64
  // bins give starts of 0, 3, 6, 9, 12, 15, 18, 22, 27, 33, 41, 51 and 63.
  for (u8 band = 0; bandStarts_.back() < bins_; ++band) {
    const int start = bandStarts_.back();
    bandStarts_.push_back(std::min(start + std::max(start / 4, 3), bins_));
    bandOfBin_.resize(bandStarts_.back(), band);
  }
}

void ShortBlockMap::Update(SampleWindow& window) {
  for (; measured_ < kSteps; ++measured_) {
    std::ranges::fill(magnitudes_, 0.0f);
    // A block starts half a step early, so that the flat part of the taper lies in the middle of
    // its step.
    for (int channel = 0; channel < channels_; ++channel)
      AddMagnitudes(window.Samples(channel, measured_ * bins_ - bins_ / 2, 2 * bins_));
    rows_[measured_] = MeanOfBands();
  }
}

void ShortBlockMap::AddMagnitudes(std::span<const f32> block) {
  constexpr f32 kFloor = 0.1f;
  std::ranges::transform(block, taper_, block_.begin(), std::multiplies());
  fft_.Forward(block_, {re_.data(), im_.data()});
  for (int bin = 0; bin < bins_; ++bin) re_[bin] = re_[bin] * re_[bin] + im_[bin] * im_[bin];
  TakeSquareRoots(re_);
  // The floor keeps loudness above 0, as MeanOfBands and Rise divide by it.
  for (int bin = 0; bin < bins_; ++bin) magnitudes_[bin] += std::max(re_[bin], kFloor);
}

ShortBlockMap::Row ShortBlockMap::MeanOfBands() const {
  Row row{};
  for (std::size_t band = 0; band + 1 < bandStarts_.size(); ++band) {
    const int start = bandStarts_[band], end = bandStarts_[band + 1];
    const int bassRelief = start == 0 ? 3 : start <= 10 ? 2 : 1;
    const f32 sum = std::accumulate(magnitudes_.begin() + start, magnitudes_.begin() + end, 0.0f);
    const f32 loudness = sum / static_cast<f32>(channels_ * (end - start) * bassRelief);
    row[band] = {loudness, 1 / std::sqrt(loudness)};
  }
  return row;
}

void ShortBlockMap::DropFrame() {
  // After an Update, 65 measured steps become 49, and the next Update measures 16. Without one
  // first, measured_ would turn negative.
  std::shift_left(rows_.begin(), rows_.end(), kFrameSteps);
  measured_ -= kFrameSteps;
}

f32 ShortBlockMap::Growth(Place place) const {
  constexpr int kBinsApart = 16;
  f32 sum = 0;
  // Falls count as 1, so they cannot cancel a rise elsewhere. The place must have at least two
  // steps, or the mean divides by 0.
  for (int step = place.start; step < place.start + place.Steps() - 1; ++step)
    for (int bin = kBinsApart / 2; bin < bins_; bin += kBinsApart)
      sum += std::max(Rise(step, bandOfBin_[bin]), 1.0f);
  return sum / static_cast<f32>((place.Steps() - 1) * (bins_ / kBinsApart));
}

f32 ShortBlockMap::Audibility(Place place, int frequency) const {
  constexpr f32 kMostOnset = 4;
  // A level up doubles the bins, so the shift leads back to a bin of the short block: 100 at level
  // 2 is 25.
  const int bin = frequency >> place.level, band = bandOfBin_[bin];
  f32 onset = 1;
  if (place.level <= 1 && bin > bins_ / 16)
    for (int i = 0; i < place.Steps() - 1; ++i)
      onset = std::max(onset, std::min(Rise(place.start + i, band), kMostOnset));
  f32 sum = 0;
  for (int i = 0; i < place.Steps(); ++i)
    sum += Swell(2 * i + 1, place.level + 2) * rows_[place.start + i][band].exposure;
  return sum * onset;
}

}  // namespace audio::qdm2
