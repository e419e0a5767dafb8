#pragma once

#include <map>

#include "runtime/system.h"
#include "settings/stdaudio/dialog/panel_layout.h"

namespace stdaudio {

// The controls of the dialog's window, on Windows. They show a view, and change only what differs
// from the one before. An entry's place in its control is its place in the view.
class Controls {
 public:
  explicit Controls(HWND window) : window_(window) {}

  // The text of the rate stays while the user is typing there.
  void Show(const View& view, bool keepsRateText);
  void ShowPreviewRow(bool isShown);  // once

  // What a list shows; null for other items. It has no label, unit or parameter outside the panel.
  Row* RowOf(int item);
  // Draws an entry of a list; false for what needs no drawing.
  bool Draw(const DRAWITEMSTRUCT& request);

  Text TextOf(int item) const;
  void SetText(int item, const Text& text) const;
  bool IsChecked(int item) const { return IsDlgButtonChecked(window_, item) == BST_CHECKED; }
  void Check(int item, bool isChecked) const { CheckDlgButton(window_, item, isChecked); }
  int Selection(int item) const { return static_cast<int>(Send(item, CB_GETCURSEL)); }
  void Select(int item, int index) const { Send(item, CB_SETCURSEL, index); }

 private:
  // Controls of one kind that were made for the panel. Each showing uses them from the first on.
  struct Pool {
    const wchar_t* windowClass;
    DWORD style, extendedStyle;
    std::vector<int> items = {};
    std::size_t used = 0;
  };

  HWND Handle(int item) const { return GetDlgItem(window_, item); }
  LRESULT Send(int item, UINT message, WPARAM first = 0, LPARAM second = 0) const {
    return SendMessageW(Handle(item), message, first, second);
  }
  Box BoxOf(int item) const;
  Extent Measure(const Text& text) const;

  int ListOf(const ParameterName& parameter, int itemBefore) const;
  void ShowPanel(const Panel& panel);
  int ShowPiece(const Piece& piece, const Panel& panel);
  int TakeFrom(Pool& pool);
  void ShowList(int item, const Row& row);
  void Refill(int item, const ChoiceList& list);
  void Place(int item, Box box, int behind) const;
  void Grow(int height, std::initializer_list<int> lowered) const;

  const HWND window_;
  std::map<int, Row> rows_;
  Pool texts_{L"STATIC", WS_CHILD | SS_NOPREFIX, 0};
  Pool lists_{L"COMBOBOX",
              WS_CHILD | WS_VSCROLL | WS_BORDER | WS_TABSTOP | CBS_DROPDOWNLIST |
                  CBS_OWNERDRAWFIXED | CBS_HASSTRINGS,
              WS_EX_NOPARENTNOTIFY};
  int madeCount_ = 0;
};

}  // namespace stdaudio
