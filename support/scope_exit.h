#pragma once

#include <utility>

// Runs an action when the scope ends, on every way out: releases what was made, restores what was
// saved. Dismiss() keeps the action from running, for what is handed on at the end.
template <class Action>
class ScopeExit {
 public:
  explicit ScopeExit(Action action) : action_(std::move(action)) {}
  ~ScopeExit() {
    if (armed_) action_();
  }
  ScopeExit(const ScopeExit&) = delete;
  ScopeExit& operator=(const ScopeExit&) = delete;

  void Dismiss() { armed_ = false; }

 private:
  Action action_;
  bool armed_ = true;
};
