#pragma once

#include <functional>

#include "settings/stdaudio/dialog/view.h"

// Where the parts of the panel lie, in pixels of the window.
namespace stdaudio {

struct Extent {
  int width = 0, height = 0;
};

struct Box {
  int left = 0, top = 0, width = 0, height = 0;

  int Right() const { return left + width; }
  int Bottom() const { return top + height; }
  bool operator==(const Box&) const = default;
};

// What the template and its font decide.
struct PanelMetrics {
  Box frame, optionsButton;
  std::array<Box, kPcmOptions> checkBoxes;
  std::function<Extent(const Text&)> measure;
};

// Points into the panel of which it is a piece.
struct Piece {
  enum Kind { kText, kLabel, kParameterList, kOptionsButton, kDepthList, kCheckBox };

  Kind kind;  // a label is set to the right
  Box box;
  const Text* text = nullptr;
  const Row* row = nullptr;  // of a list
  PcmOption option = {};     // of a check box
};

struct PanelLayout {
  std::vector<Piece> pieces;  // in the order of reading; none for what is hidden
  int growth = 0;             // by how much the frame has to become higher
};

PanelLayout LayOut(const Panel& panel, const PanelMetrics& metrics);

}  // namespace stdaudio
