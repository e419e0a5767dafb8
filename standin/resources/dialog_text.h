#pragma once

#include "standin/resources/resource_entry.h"
#include "standin/resources/resource_text.h"

// The entries of a resource file that make dialogs. A dialog has its id, width, height and title;
// an item the next number, its kind, and its left, top, width and height.
//
//   dialog -19170 320 200 "Size"                   'DLOG' and 'DITL' of that id
//     1 button 230 166  76  22 "OK"
//     2 button 146 166  76  22 "Cancel"
//     3 box     14  10 292 146 "Picture"           a titled frame, never hit
//     4 popup   26  32 180  22 menu -19170         a menu that is missing can be given later
//     5 text    26  62  50  22 "Width:"
//     6 field   80  62  60  22 "640"               the text may be left out
//     7 slider 150  62 140  22 0 1024              least and largest value
//     8 check   26  94 120  18 "Keep ratio"
//     9 radio   26 118 120  18 "Crop"
//    10 user   160  94 130  42 disabled            drawn by its procedure; any item may be disabled
//   items 'dito' 128                               items alone, under any type
//     1 check 0 0 120 18 "Fast"
//   menu -19170 "Scale" disabled "100 %" "50 %" - "Custom"
//   cursor -19071 1 1 " X " "X.X" " X "            hot spot (left, top); rows: X black, . white
//
// A line of text is 14 pixels high, and stands in the middle of an item that has no room for two:
// give a label the top and height of what it names. Texts wrap. Buttons, pop-ups, fields and
// sliders look best 22 high, check boxes and radio buttons 18; the title of a box takes its first
// 14 rows. `lumetra dialog FILE.lmr ID OUT.ppm` draws a dialog and tells what does not fit.

namespace resource_text {

std::vector<Resource> ReadDialog(Entry& entry);
Resource ReadItems(Entry& entry);
Resource ReadMenu(Entry& entry);
Resource ReadCursor(Entry& entry);

}  // namespace resource_text
