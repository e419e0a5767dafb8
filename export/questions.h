#pragma once

#include <functional>
#include <utility>

#include "host/owned_handle.h"

namespace exporting {

// Answers a question about the settings of a track. Take care: that of the movie exporter's video
// writes many of its answers and still returns -50.
using SettingsQuery = std::function<Status(FourCC code, void* value)>;

// For calls that may be refused without harm. Going on after a lack of memory would make another
// file than the one that was asked for, so that status is kept.
class MemoryWatch {
 public:
  // Whether the call succeeded.
  bool operator()(ComponentResult result) {
    if (result == kOutOfMemory) failure_ = kOutOfMemory;
    return result == kSuccess;
  }
  Status Failure() const { return failure_; }

 private:
  Status failure_ = kSuccess;
};

// A row of questions to one who need not know the answers; a value stays as it was without one.
class Questions {
 public:
  explicit Questions(SettingsQuery query) : query_(std::move(query)) {}

  template <class Value>
  bool operator()(FourCC code, Value& value) {
    return watch_(query_(code, &value));
  }

  // A handle that is written is the asker's, whatever the status.
  bool operator()(FourCC code, OwnedHandle& value) {
    Handle answer = nullptr;
    const bool answered = (*this)(code, answer) || answer;
    if (answered) value.Reset(answer);
    return answered;
  }

  Status Failure() const { return watch_.Failure(); }

 private:
  SettingsQuery query_;
  MemoryWatch watch_;
};

}  // namespace exporting
