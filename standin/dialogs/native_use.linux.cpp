/*
 * Answers for native windows on Linux, where none can be used: beginning and ending do nothing,
 * queries find no items, and steps and pictures are refused.
 */
#include "standin/dialogs/native_windows.h"

void BeginNativeUse(NativeWindow&) {}
void EndNativeUse(NativeWindow&) {}
std::vector<Input> DoNativeStep(NativeWindow&, const Step&) {
  throw StepFailure("native windows are used on Windows alone");
}

std::string DescribeNativeItem(const NativeWindow&, int) { return "missing"; }
std::string ListNativeItems(const NativeWindow&) { return ""; }
std::string ListNativeLayoutFaults(const NativeWindow&) { return ""; }
Status TakeNativePicture(const NativeWindow&, Offscreen*) { return kBadParameter; }
