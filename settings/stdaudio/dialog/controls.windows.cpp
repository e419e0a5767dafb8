/*
 * Fills, moves and paints the controls of the audio dialog so that they match a View. Show updates
 * the fixed lists and then calls ShowPanel, which has LayOut compute the pieces, gives each piece
 * a control and hides the rest. Labels and parameter lists come from two pools of windows that are
 * made on demand and reused at the next ShowPanel. The rows last shown stay in rows_ by item
 * number: Draw paints from them, Show finds the focused parameter in them, and Place tells by them
 * which items are lists.
 */
#include "settings/stdaudio/dialog/controls.h"

#include <algorithm>
#include <set>
#include <span>

#include "runtime/library_entry.h"
#include "settings/stdaudio/dialog/items.h"

namespace stdaudio {
namespace {

constexpr int kEntryInset = 2;

const wchar_t* Wide(const Text& text) { return reinterpret_cast<const wchar_t*>(text.c_str()); }

void DrawSeparator(HDC context, const RECT& place) {
  const LONG middle = (place.top + place.bottom) / 2;
  const RECT line{place.left - kEntryInset, middle, place.right + kEntryInset, middle + 1};
  FrameRect(context, &line, static_cast<HBRUSH>(GetStockObject(LTGRAY_BRUSH)));
}

// A disabled entry is not lit even when selected. The text colours are put back at the end, since
// the context is lent by whoever asked for the drawing.
void DrawEntry(HDC context, RECT place, const Entry& entry, bool isSelected) {
  const bool isLit = isSelected && entry.isEnabled;
  const int back = isLit ? COLOR_HIGHLIGHT : COLOR_WINDOW;
  const int ink = isLit ? COLOR_HIGHLIGHTTEXT : entry.isEnabled ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT;
  FillRect(context, &place, GetSysColorBrush(back));
  if (entry.isSeparator) return DrawSeparator(context, place);
  const COLORREF backBefore = SetBkColor(context, GetSysColor(back));
  const COLORREF inkBefore = SetTextColor(context, GetSysColor(ink));
  place.left += kEntryInset;
  DrawTextW(context, Wide(entry.text), -1, &place, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  SetBkColor(context, backBefore);
  SetTextColor(context, inkBefore);
}

}  // namespace

// ---- Single controls ----

Text Controls::TextOf(int item) const {
  // The length leaves out the closing zero, hence the one more; resize then cuts the text to the
  // count really copied, zero for an empty control.
  const int room = GetWindowTextLengthW(Handle(item)) + 1;
  Text text(room, 0);
  text.resize(GetWindowTextW(Handle(item), reinterpret_cast<wchar_t*>(text.data()), room));
  return text;
}

void Controls::SetText(int item, const Text& text) const {
  if (TextOf(item) != text) SetWindowTextW(Handle(item), Wide(text));
}

Box Controls::BoxOf(int item) const {
  RECT rect{};
  GetWindowRect(Handle(item), &rect);
  MapWindowPoints(HWND_DESKTOP, window_, reinterpret_cast<POINT*>(&rect), 2);
  return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}

// With the closing zero, which leaves a little room behind the text.
Extent Controls::Measure(const Text& text) const {
  const HDC context = GetDC(window_);
  const auto font = reinterpret_cast<HFONT>(Send(ITEM_FORMAT_LABEL, WM_GETFONT));
  const HGDIOBJ before = SelectObject(context, font);
  SIZE size{};
  GetTextExtentPoint32W(context, Wide(text), static_cast<int>(text.size()) + 1, &size);
  SelectObject(context, before);
  ReleaseDC(window_, context);
  return {size.cx, size.cy};
}

// ---- Lists ----

Row* Controls::RowOf(int item) {
  const auto found = rows_.find(item);
  return found == rows_.end() ? nullptr : &found->second;
}

void Controls::ShowList(int item, const Row& row) {
  Row& shown = rows_[item];
  // Compared before the copy is overwritten. Equal entries keep the control's contents, and the
  // choice is checked separately because a refill clears it.
  const bool differs = shown.list.entries != row.list.entries;
  shown = row;
  if (differs) Refill(item, row.list);
  if (Selection(item) != row.list.chosen) Select(item, row.list.chosen);
}

// The height that a list is given is the one that it has when it is open.
void Controls::Refill(int item, const ChoiceList& list) {
  constexpr int kSpareHeight = 5, kMostEntriesInSight = 24;
  Send(item, CB_RESETCONTENT);
  int widest = 0;
  for (const Entry& entry : list.entries) {
    Send(item, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(Wide(entry.text)));
    widest = std::max(widest, Measure(entry.text).width);
  }
  Send(item, CB_SETDROPPEDWIDTH, widest + 2 * kEntryInset + GetSystemMetrics(SM_CXVSCROLL));
  // One row is added for the closed part: 3 entries of 15 pixels give (3 + 1) * (15 + 5) = 80,
  // while 30 entries count as 24 and scroll.
  const int height = (std::min(list.Count(), kMostEntriesInSight) + 1) *
                     (static_cast<int>(Send(item, CB_GETITEMHEIGHT)) + kSpareHeight);
  SetWindowPos(Handle(item), nullptr, 0, 0, BoxOf(item).width, height,
               SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

bool Controls::Draw(const DRAWITEMSTRUCT& request) {
  const Row* const row = RowOf(static_cast<int>(request.CtlID));
  const int index = static_cast<int>(request.itemID);
  if (!row || !row->list.Has(index)) return false;
  DrawEntry(request.hDC, request.rcItem, row->list.entries[index],
            request.itemState & ODS_SELECTED);
  // DrawEntry shifts a copy of the rectangle, so the focus goes around the whole entry; drawn any
  // earlier, it would be covered by the fill.
  if (request.itemState & ODS_FOCUS) DrawFocusRect(request.hDC, &request.rcItem);
  return true;
}

// ---- The whole window ----

void Controls::Show(const View& view, bool keepsRateText) {
  ShowList(ITEM_FORMAT, {{}, view.formats});
  ShowList(ITEM_LAYOUT, {{}, view.layouts});
  if (!keepsRateText) {
    ShowList(ITEM_RATE, {{}, view.rates});
    SetText(ITEM_RATE, view.rates.entries[view.rates.chosen].text);
  }
  // The focused list and its parameter are noted before ShowPanel, which hands out the pooled
  // lists anew and may hide this window or put another parameter into it.
  const HWND focus = GetFocus();
  const int item = GetDlgCtrlID(focus);
  const Row* const row = RowOf(item);
  const ParameterName parameter = row ? row->parameter : ParameterName();
  ShowPanel(view.panel);
  EnableWindow(Handle(ITEM_ADVANCED), view.panel.hasAdvancedParameters);
  HWND next = parameter.key.empty() ? focus : Handle(ListOf(parameter, item));
  // A hidden or disabled window cannot keep the focus, so the format list takes over. The message
  // is sent only if the focus was inside this dialog and has to change.
  if (!IsWindowVisible(next) || !IsWindowEnabled(next)) next = Handle(ITEM_FORMAT);
  if (IsChild(window_, focus) && next != focus)
    SendMessageW(window_, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(next), TRUE);
}

// The list that shows a parameter now. One that is gone has a neighbour of its list before.
int Controls::ListOf(const ParameterName& parameter, int itemBefore) const {
  int neighbour = itemBefore;
  // Item numbers rise within the pool, so the last one not above the old item wins: with lists
  // 1019, 1021 and 1023 in use, a parameter gone from 1025 leads to 1023.
  for (const int item : std::span(lists_.items).first(lists_.used)) {
    if (rows_.at(item).parameter == parameter) return item;
    if (item <= itemBefore) neighbour = item;
  }
  return neighbour;
}

void Controls::ShowPanel(const Panel& panel) {
  // The frame is measured as it stands now, so growth adds to earlier growth, and the window does
  // not shrink for a smaller panel.
  const Box frame = BoxOf(ITEM_FRAME);
  PanelMetrics metrics{
      frame, BoxOf(ITEM_OPTIONS), {}, [this](const Text& text) { return Measure(text); }};
  for (int option = 0; option < kPcmOptions; ++option)
    metrics.checkBoxes[option] = BoxOf(ITEM_LITTLE_ENDIAN + option);
  const PanelLayout layout = LayOut(panel, metrics);
  if (layout.growth > 0) {
    Grow(layout.growth, {ITEM_PLAY, ITEM_BYPASS, ITEM_OK, ITEM_CANCEL});
    MoveWindow(Handle(ITEM_FRAME), frame.left, frame.top, frame.width, frame.height + layout.growth,
               TRUE);
  }

  texts_.used = lists_.used = 0;
  std::set<int> shown;
  int last = ITEM_FRAME;
  for (const Piece& piece : layout.pieces) {
    const int item = ShowPiece(piece, panel);
    // The exchange passes on the item placed before and remembers this one, which chains the
    // windows behind the frame in reading order.
    Place(item, piece.box, std::exchange(last, item));
    shown.insert(item);
  }
  for (int item = ITEM_OPTIONS; item < ITEM_FIRST_MADE + madeCount_; ++item)
    if (item != ITEM_PLAY && item != ITEM_BYPASS)
      ShowWindow(Handle(item), shown.contains(item) ? SW_SHOWNA : SW_HIDE);
}

// Answers the item that shows it.
int Controls::ShowPiece(const Piece& piece, const Panel& panel) {
  if (piece.text) {
    const int item = TakeFrom(texts_);
    const LONG style = GetWindowLongW(Handle(item), GWL_STYLE);
    const LONG wanted = (style & ~SS_TYPEMASK) | (piece.kind == Piece::kLabel ? SS_RIGHT : SS_LEFT);
    if (wanted != style) {
      SetWindowLongW(Handle(item), GWL_STYLE, wanted);
      // SetText skips an equal text, so a new alignment needs a repaint of its own.
      InvalidateRect(Handle(item), nullptr, TRUE);
    }
    SetText(item, *piece.text);
    return item;
  }
  if (piece.row) {
    const int item = piece.kind == Piece::kDepthList ? ITEM_DEPTH : TakeFrom(lists_);
    ShowList(item, *piece.row);
    return item;
  }
  if (piece.kind == Piece::kOptionsButton) return ITEM_OPTIONS;
  // Check box pieces exist only where panel.pcm is set, and their items have to be numbered in the
  // order of PcmOption.
  const int item = ITEM_LITTLE_ENDIAN + piece.option;
  Check(item, panel.pcm->options[piece.option].isChecked);
  EnableWindow(Handle(item), panel.pcm->options[piece.option].isEnabled);
  return item;
}

int Controls::TakeFrom(Pool& pool) {
  constexpr int kAnySize = 100;
  if (pool.used == pool.items.size()) {
    // Both pools share one counter, so their item numbers do not collide. It rises only once the
    // window exists, because ShowPanel takes it as the end of the made items.
    const int item = ITEM_FIRST_MADE + madeCount_;
    if (!CreateWindowExW(pool.extendedStyle, pool.windowClass, L"", pool.style, 0, 0, kAnySize,
                         kAnySize, window_, reinterpret_cast<HMENU>(INT_PTR{item}),
                         GetModuleInstance(), nullptr))
      throw std::bad_alloc();
    ++madeCount_;
    pool.items.push_back(item);
    Send(item, WM_SETFONT, Send(ITEM_FORMAT_LABEL, WM_GETFONT));
  }
  return pool.items[pool.used++];
}

// The order of the windows is that of the tab key.
void Controls::Place(int item, Box box, int behind) const {
  const Box before = BoxOf(item);
  const bool isList = rows_.contains(item);
  // The layout's height for a list is nominal. The closed height, which the control decides,
  // serves for the comparison below; SetWindowPos then gets the open height, or the drop-down part
  // would be cut short.
  if (isList) box.height = before.height;
  const UINT flags = box == before ? SWP_NOMOVE | SWP_NOSIZE : SWP_NOCOPYBITS;
  if (RECT open{}; isList && Send(item, CB_GETDROPPEDCONTROLRECT, 0, LPARAM(&open)))
    box.height = open.bottom - open.top;
  SetWindowPos(Handle(item), Handle(behind), box.left, box.top, box.width, box.height,
               flags | SWP_NOACTIVATE);
  if (box.left != before.left || box.top != before.top) InvalidateRect(window_, nullptr, TRUE);
}

void Controls::ShowPreviewRow(bool isShown) {
  // The row gets one and a half times the height of OK, 34 pixels for a button of 23. Each call
  // with true adds this room again.
  if (isShown) return Grow(BoxOf(ITEM_OK).height * 3 / 2, {ITEM_OK, ITEM_CANCEL});
  for (const int item : {ITEM_PLAY, ITEM_BYPASS}) ShowWindow(Handle(item), SW_HIDE);
}

void Controls::Grow(int height, std::initializer_list<int> lowered) const {
  RECT rect{};
  GetWindowRect(window_, &rect);
  MoveWindow(window_, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top + height,
             TRUE);
  for (const int item : lowered) {
    const Box box = BoxOf(item);
    MoveWindow(Handle(item), box.left, box.top + height, box.width, box.height, FALSE);
  }
  InvalidateRect(window_, nullptr, TRUE);
}

}  // namespace stdaudio
