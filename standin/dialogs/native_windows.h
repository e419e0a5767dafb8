#pragma once

#include "standin/dialogs/input_queue.h"
#include "standin/dialogs/step_text.h"
#include "standin/drawing/ports.h"

// Windows of the system itself, which clients attach to the host. The host draws nothing on them.
struct NativeWindow {
  PortState port{{}};
  void* handle = nullptr;
  std::size_t dialogsBehind = 0;  // those of the host that were open before it

  Window AsWindow() { return reinterpret_cast<Window>(this); }
};

void AttachNativeWindow(void* handle);
void DetachNativeWindow(Window window);
// Each null where there is none.
NativeWindow* NativeWindowOf(Port port);
NativeWindow* NativeWindowWith(void* handle);
NativeWindow* FrontNativeWindow();

// ---- Their user, on Windows; elsewhere there is nothing to use or see ----

// Works through the input queue inside the window's own loop, with posted keys and clicks, and
// closes the window when that runs out. One that finds nothing posted is left to a person.
void BeginNativeUse(NativeWindow& window);
void EndNativeUse(NativeWindow& window);
// Does the beginning of a step, and answers the rest. Throws StepFailure.
std::vector<Input> DoNativeStep(NativeWindow& window, const Step& step);

// As inspection.h and redrawing.h do it for the host's own dialogs.
std::string DescribeNativeItem(const NativeWindow& window, int item);
std::string ListNativeItems(const NativeWindow& window);
std::string ListNativeLayoutFaults(const NativeWindow& window);
Status TakeNativePicture(const NativeWindow& window, Offscreen* picture);
