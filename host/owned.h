#pragma once

#include <utility>

// Something of the host's that a routine releases with its owner, whichever way the owner ends:
//
//   Owned<Offscreen, HostOffscreenRelease> world;
//   if (const Status status = HostOffscreenNew(world.Out(), ...)) return status;
template <class Value, const auto& Release>
class Owned {
 public:
  Owned() = default;
  explicit Owned(Value value) : value_(value) {}
  Owned(Owned&& other) : value_(other.Take()) {}
  Owned& operator=(Owned&& other) {
    Reset(other.Take());
    return *this;
  }
  ~Owned() { Reset(); }

  Value Get() const { return value_; }
  explicit operator bool() const { return value_ != Value{}; }

  // Gives it to the caller.
  Value Take() { return std::exchange(value_, Value{}); }
  void Reset(Value value = {}) {
    if (const Value old = std::exchange(value_, value)) Release(old);
  }

  // For a routine that stores a new one in a variable.
  Value* Out() {
    Reset();
    return &value_;
  }

 private:
  Value value_{};
};
