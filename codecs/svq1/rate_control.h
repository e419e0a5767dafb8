#pragma once

#include <array>

#include "codecs/macroblocks/frame_request.h"
#include "codecs/svq1/settings.h"

// The scale says how much absolute error a bit is worth. It is fixed by the quality, or follows the
// balance: how many bits the sequence is ahead of its data rate.
namespace svq1 {

using macroblocks::RateRequest;

constexpr int kPlanes = 3, kLuma = 0;
template <class Value>
using ByPlane = std::array<Value, kPlanes>;

// To the nearest 32nd, as nearly every step of a scale is.
f32 Snapped(f64 value);

// A value, whose calls stand in the order in which a frame makes them.
class RateControl {
 public:
  explicit RateControl(const ByPlane<int>& macroblocks) : macroblocks_(macroblocks) {}

  // The settings' indexes are in range. Frames are numbered from 0.
  void BeginFrame(const RateRequest& request, const Settings& settings, i64 number, bool isKey);
  void CountHeader(int bits);

  // Answers the scale by which the plane's block types are decided.
  f32 BeginPlane(int plane);
  int Budget() const { return budget_; }  // of a macroblock; 0 without a data rate
  f32 NextScale() { return Scale(runningBalance_, plane_); }
  void CountMacroblock(int bits);
  void EndPlane(int bits, f32 meanError);

  // Whether the frame, whose last plane is filled up with so many bits, is to be left out.
  bool Drops(int paddingBits);
  f32 LargestScale() const { return largestScale_; }

  // Either of these ends the frame.
  void CountDropped();
  void CountDelivered(i64 bits, int estimatedTrailerBits);

 private:
  enum class LumaUse { kAboutItsBudget, kLittle, kMuch };
  static constexpr f32 kNoCap = 1e6f;

  bool HasDataRate() const { return budget_ > 0; }
  i64 FrameBudget() const;
  void BeginWithDataRate(const RateRequest& request, const Settings& settings, bool followsKey);
  f32 Scale(i64 balance, int plane);
  f32 ChromaScale(f32 pressure, int plane) const;
  i64 DebtLimit() const;
  int Charged(int bits);
  void AdaptChromaRatios();
  void Settle();

  ByPlane<int> macroblocks_;

  // Handed from frame to frame.
  i64 balance_ = 0;
  i64 keyDebt_ = 0, repayment_ = 0;  // what key frames overspent, and a frame's share of that
  i64 droppedCredit_ = 0, droppedFrames_ = 0;
  ByPlane<f32> ratios_ = {1, 1, 1}, meanErrors_ = {1, 1, 1};
  ByPlane<i64> recentBits_ = {};
  LumaUse lumaUse_ = LumaUse::kAboutItsBudget;

  // Of the frame.
  i64 number_ = 0;
  bool isKey_ = true, isLong_ = false, mayDrop_ = false, isCapped_ = false;
  int keyFrameRate_ = 0, budget_ = 0;
  i32 constant_ = 0;
  i64 lumaOffset_ = 0, chromaOffset_ = 0;  // the first frames begin as if they were behind
  f32 fixedScale_ = 0, cap_ = kNoCap, largestScale_ = 0, debtShare_ = 0;
  i64 balanceBeforeFrame_ = 0, frameDebt_ = 0, macroblocksDone_ = 0;
  ByPlane<i64> bits_ = {};  // the luma's with the header
  ByPlane<f32> frameErrors_ = {};

  // Of the plane.
  int plane_ = kLuma;
  i64 runningBalance_ = 0, debtBeforePlane_ = 0;
};

}  // namespace svq1
