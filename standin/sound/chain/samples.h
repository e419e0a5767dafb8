#pragma once

#include <functional>
#include <span>
#include <vector>

#include "support/status.h"

// Between the stages of a chain sound is interleaved, with full scale at 1. A double holds every
// form of linear PCM exactly.
using Sample = f64;
// Takes whole frames, which are good only during the call.
using SampleSink = std::function<Status(std::span<const Sample>)>;

// Stages hand on about so many samples at a time, which stay in the nearest cache.
constexpr std::size_t kBlockSamples = 2048;

// What one side has made and the other has not taken yet. Taking moves a read position, so that it
// costs the same however much is waiting.
template <class T>
class Queue {
 public:
  std::span<const T> Waiting() const { return std::span(items_).subspan(front_); }
  void Drop(std::size_t count) { front_ += count; }
  void Clear() { front_ = items_.size(); }

  void Append(std::span<const T> more) {
    Compact();
    items_.insert(items_.end(), more.begin(), more.end());
  }
  // Room at the end, to be filled at once; it holds zeros.
  std::span<T> Grow(std::size_t count) {
    Compact();
    items_.resize(items_.size() + count);
    return std::span(items_).last(count);
  }

 private:
  void Compact() {
    if (front_ < items_.size() - front_) return;
    items_.erase(items_.begin(), items_.begin() + static_cast<std::ptrdiff_t>(front_));
    front_ = 0;
  }

  std::vector<T> items_;
  std::size_t front_ = 0;
};
