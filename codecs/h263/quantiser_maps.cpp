/*
 * Derives quantisers from the activity of the macroblocks. ShapedQuantisers finds which activities
 * count as high, adjusts the picture's quantiser for each macroblock of the source and lets Slope
 * even out the sequence in coding order. FinestSafeQuantisers uses only the lower limits that the
 * activities set.
 */
#include "codecs/h263/quantiser_maps.h"

#include "codecs/macroblocks/quantiser.h"

namespace h263 {
namespace {

constexpr int kStep = kLargestQuantiserStep;
constexpr int kActivities = 256;

// A straight line from 1 to the quantiser that all levels fit, rounded.
int FinestSafeQuantiser(int activity) {
  constexpr int kViolent = 95, kRise = macroblocks::kAlwaysFitting - 1;
  // With kAlwaysFitting at 8, an activity of 34 gives 1 + (238 + 47) / 95 = 4, and from 95 on the
  // result stays 8.
  return 1 + (std::min(activity, kViolent) * kRise + kViolent / 2) / kViolent;
}

// The lowest activity that counts as high: above the median, and where five sixths are reached.
int HighActivity(const PicturePlan& plan) {
  std::array<int, kActivities> histogram{};
  ForEachPlace(plan.source, [&](Place place) { ++histogram[plan[place].activity]; });
  const int count = plan.source.MacroblockCount();

  // For activities 0 to 5, half of the six is reached with 2, the scan starts at 4 with three
  // counted, and 5 makes it five of six, so 5 is high. If the scan runs to its end the answer is
  // 256, which no u8 activity attains.
  int median = 0;
  for (int below = 0; below < count / 2;) below += histogram[median++];
  int activity = median % kActivities + 1;
  for (int running = count / 2; activity < kActivities; ++activity)
    if ((running += histogram[activity]) >= count * 5 / 6) break;
  return activity;
}

int ForHighActivity(int quantiser) { return std::max(quantiser - 4, std::min(quantiser, 6)); }
int ForIntra(int quantiser) { return std::max(quantiser - 10, std::min(quantiser, 6)); }

// The quantisers of the source's macroblocks in coding order. One that stands out from the
// picture's bends the last five toward it; any other gives way itself.
class Slope {
 public:
  explicit Slope(int pictureQuantiser) : pictureQuantiser_(pictureQuantiser) {}

  int operator[](int index) const { return values_[index]; }

  void Append(int wanted, int finest) {
    const int index = count_++;
    finest_[index] = finest;
    int& value = values_[index] = std::max(wanted, finest);
    if (index == 0) return;

    const int oldest = std::max(index - kBent, 0);
    int i = index;
    // A finer value pulls its predecessors down in steps of two, though not below their own
    // finest; a coarser one lifts them in the same way.
    if (value < pictureQuantiser_)
      for (; i > oldest && CanLower(i - 1, values_[i] + kStep); --i)
        values_[i - 1] = values_[i] + kStep;
    else if (value > pictureQuantiser_)
      for (; i > oldest && values_[i - 1] < values_[i] - kStep; --i)
        values_[i - 1] = values_[i] - kStep;
    // Where the bending stopped short, the new value yields and stays within two of the one
    // before.
    value = std::clamp(value, values_[index - 1] - kStep, values_[index - 1] + kStep);
  }

 private:
  static constexpr int kBent = 5;

  bool CanLower(int index, int to) const { return values_[index] > to && to >= finest_[index]; }

  int pictureQuantiser_;
  int count_ = 0;
  std::array<int, kCif.MacroblockCount()> values_, finest_;
};

}  // namespace

int BaseQuantiser(u32 spatialQuality, bool intra) {
  const int quantiser = macroblocks::QuantiserOfQuality(spatialQuality);
  return intra ? std::max(quantiser / 2, std::min(quantiser, 4)) : quantiser;
}

QuantiserMap ShapedQuantisers(const PicturePlan& plan, int quantiser) {
  const int high = HighActivity(plan);
  Slope slope(quantiser);
  ForEachPlace(plan.source, [&](Place place) {
    const MacroblockPlan& macroblock = plan[place];
    const int wanted = macroblock.activity >= high ? ForHighActivity(quantiser) : quantiser;
    slope.Append(macroblock.intra ? ForIntra(wanted) : wanted,
                 FinestSafeQuantiser(macroblock.activity));
  });

  QuantiserMap map;
  int last = -1;
  ForEachPlace(plan.format, [&](Place place) {
    // Both walks take the covered places in the same order, so their count is the index in the
    // slope. Places outside the source repeat the latest value.
    last += plan.Covers(place);
    map[place] = static_cast<u8>(slope[last]);
  });
  return map;
}

QuantiserMap FinestSafeQuantisers(const PicturePlan& plan) {
  QuantiserMap map;
  int quantiser = 0;
  for (int row = plan.source.Rows() - 1; row >= 0; --row)
    for (int column = plan.source.Columns() - 1; column >= 0; --column) {
      // Going backward prepares each rise: an 8 is preceded by 6, 4 and 2. A fall may be steeper.
      quantiser = std::max(FinestSafeQuantiser(plan[{column, row}].activity), quantiser - kStep);
      map[{column, row}] = static_cast<u8>(quantiser);
    }
  return map;
}

}  // namespace h263
