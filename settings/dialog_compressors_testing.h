#pragma once

#include "host/components.h"

// Compressors that compress nothing, for the tests of settings dialogs. They are registered once in
// a program.
//
//   'able' "Able"      key frames, reordering, passes, data rate of both kinds; depths 8, 24, 32
//   'avrg' "Average"   the same, but with one kind of data rate, and qualities in steps of 256
//   'bare' "Bare"      neither a quality nor any depth
//   'dlog' "Dialog"    its own dialog, which OK leaves with the one byte 7 as settings; depth 24
//   'pane' "Panel"     a panel: a check box, whose value is its one byte of settings, and a field,
//                      which must not be empty; depth 24
//   'void' "Void"      says that it has a panel, but gives no items
//
// Their dialog, their panel and its texts lie in a resource file of their own.
namespace dialog_compressors {

void Register();

// One more of these types, by the maker 'test' and with that name.
Component RegisterOther(FourCC type, const char* name);

// How often 'avrg' has seen a picture when it was asked to correct qualities.
int PicturesSeen();

}  // namespace dialog_compressors
