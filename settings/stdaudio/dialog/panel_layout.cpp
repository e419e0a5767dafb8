/*
 * Computes where the parts of the panel go, without touching a window. A Column first measures the
 * labels and units of every row to find the widest; then LayOut adds titles, rows, the options
 * button and the check boxes from top to bottom while y_ moves down. The pieces come out in
 * reading order, together with the height that the frame lacks.
 */
#include "settings/stdaudio/dialog/panel_layout.h"

#include <algorithm>

namespace stdaudio {
namespace {

constexpr int kMargin = 6, kIndent = 12;
constexpr int kAboveTitle = 16, kGap = 14, kBelowCheckBox = 5;
constexpr int kListHeight = 16, kMiddleOfList = 11;  // its frame reaches into the gap below

// Sets the pieces one below the other.
class Column {
 public:
  Column(const Panel& panel, const PanelMetrics& metrics)
      : metrics_(metrics), frame_(metrics.frame), y_(frame_.top) {
    for (const Group& group : panel.groups)
      for (const Row& row : group.rows) MakeRoomFor(row);
    if (panel.pcm) MakeRoomFor(panel.pcm->depth);
  }

  void Skip(int height) { y_ += height; }

  void AddTitle(const Text& title) {
    const auto [width, height] = metrics_.measure(title);
    const int room = frame_.width - 2 * kMargin;
    Add({Piece::kText,
         {frame_.left + kMargin, y_ + kAboveTitle, std::min(width, room), height},
         &title});
  }

  void AddRow(const Row& row, Piece::Kind kind) {
    const int top = y_ + kGap;
    const auto beside = [top](int left, Extent size) {
      // Centres the text on the middle of the list: with top at 114, a height of 13 gives 114 + 11
      // - 6 = 119.
      return Box{left, top + kMiddleOfList - size.height / 2, size.width, size.height};
    };
    const Box label = beside(frame_.left + kIndent, label_);
    const Box unit = beside(frame_.Right() - kMargin - unit_.width, unit_);
    // With a frame from 10 to 310, a widest label of 80 and a widest unit of 20, the label spans
    // 22 to 102, the list 108 to 278 and the unit 284 to 304. Where no row has a unit, its margin
    // goes too.
    const int left = label.Right() + (label.width > 0 ? kMargin : 0);
    const int right = unit.left - (unit.width > 0 ? kMargin : 0);
    pieces_.push_back({Piece::kLabel, label, &row.label});
    // Add moves y_ to the bottom of the list; label and unit are pushed directly, as they stand
    // beside it.
    Add({kind, {left, top, right - left, kListHeight}, nullptr, &row});
    if (!row.unit.empty()) pieces_.push_back({Piece::kText, unit, &row.unit});
  }

  void AddOptionsButton() {
    Skip(kGap);
    Add({Piece::kOptionsButton, Lowered(metrics_.optionsButton)});
  }

  // One that is hidden keeps its room.
  void AddCheckBox(PcmOption option, bool isHidden) {
    const Box box = Lowered(metrics_.checkBoxes[option]);
    if (!isHidden) pieces_.push_back({Piece::kCheckBox, box, nullptr, nullptr, option});
    Skip(box.height + kBelowCheckBox);
  }

  // Pieces that end at 300 in a frame that ends at 290 give 300 + 14 - 290 = 24; a frame with room
  // to spare gives 0. The pieces are moved out, so the column is used up.
  PanelLayout Finish() { return {std::move(pieces_), std::max(y_ + kGap - frame_.Bottom(), 0)}; }

 private:
  void MakeRoomFor(const Row& row) {
    label_ = std::ranges::max(label_, metrics_.measure(row.label), {}, &Extent::width);
    if (!row.unit.empty())
      unit_ = std::ranges::max(unit_, metrics_.measure(row.unit), {}, &Extent::width);
  }
  Box Lowered(const Box& box) const { return {box.left, y_, box.width, box.height}; }
  void Add(const Piece& piece) {
    pieces_.push_back(piece);
    y_ = piece.box.Bottom();
  }

  const PanelMetrics& metrics_;
  const Box& frame_;
  int y_;
  Extent label_, unit_;  // the widest
  std::vector<Piece> pieces_;
};

}  // namespace

PanelLayout LayOut(const Panel& panel, const PanelMetrics& metrics) {
  Column column(panel, metrics);
  for (const Group& group : panel.groups) {
    column.AddTitle(group.title);
    for (const Row& row : group.rows) column.AddRow(row, Piece::kParameterList);
  }
  column.Skip(kGap);
  if (panel.optionsTitle) {
    column.AddTitle(*panel.optionsTitle);
    column.AddOptionsButton();
  }
  if (panel.pcm) {
    column.AddTitle(panel.pcm->title);
    column.AddRow(panel.pcm->depth, Piece::kDepthList);
    column.Skip(kGap);
    for (int option = 0; option < kPcmOptions; ++option)
      column.AddCheckBox(PcmOption(option), panel.pcm->options[option].isHidden);
  }
  return column.Finish();
}

}  // namespace stdaudio
