#pragma once

// A resource file with every kind of item, for the tests of what dialogs are made of.

namespace every_item {

constexpr short kDialog = 500, kSecondDialog = 501, kPanel = 502, kMenu = 500, kCursor = 500;
enum : short {
  kBox = 3,
  kPopup,
  kLabel,
  kWidth,
  kHeight,
  kSlider,
  kCheck,
  kMono,
  kStereo,
  kFrame,
  kTitle,
  kPane,
  kCount = kPane
};

constexpr char kResources[] = R"(
dialog 500 360 270 "Every item"
  1 button 270 236  76  22 "OK"
  2 button 186 236  76  22 "Cancel"
  3 box     14  10 332 116 "Picture"
  4 popup   26  32 180  22 menu 500
  5 text    26  62  50  22 "Size:"
  6 field   80  62  60  22 "640"
  7 field  146  62  60  22 "480"
  8 slider 216  62 117  22 0 1000
  9 check   26  96 140  18 "Keep the ratio"
 10 radio   26 160 100  18 "Mono"
 11 radio   26 184 100  18 "Stereo"
 12 user    14 143 332  80
 13 text    24 135  42  16 "Sound"
 14 user   160 156 172  56
menu 500 "Scale" disabled "100 %" " 50 %" - "Custom"
dialog 501 200 80 "Second"
  1 button 110 46 76 22 "OK"
  2 button  26 46 76 22 "Cancel"
  3 field   26 12 60 22
  4 popup  100 12 86 22 menu 500
items 'DITL' 502
  1 field   14 236 60 22 "new"
  2 popup   80 236 90 22 menu 500
cursor 500 1 1 " X " "X.X" " X "
)";

}  // namespace every_item
