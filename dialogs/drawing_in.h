#pragma once

#include "host/drawing.h"

// While it lives the port is current. Afterwards the port has its clip, colours, pen and text
// settings again, and the one before it is current.
class DrawingIn {
 public:
  explicit DrawingIn(Port port) : before_(HostPortGetCurrent()) {
    HostPortSetCurrent(port);
    HostDrawStateSave(&state_);
  }
  ~DrawingIn() {
    HostDrawStateRestore(&state_);
    HostPortSetCurrent(before_);
  }
  DrawingIn(const DrawingIn&) = delete;
  DrawingIn& operator=(const DrawingIn&) = delete;

 private:
  Port before_;
  DrawState state_{};
};
