/*
 * Reads the visible child controls of a native window through the Win32 API and turns them into
 * lines of text, or the window's contents into an offscreen picture. The public functions start
 * from the window's handle and leave each question about a single control to a small helper.
 * Places are compared in screen coordinates, so a control and its window can be measured against
 * each other. Listing and fault finding walk the same ordered list of controls, which decides the
 * order of their lines.
 */
#include <algorithm>

#include "host/rectangles.h"
#include "runtime/system.h"
#include "standin/dialogs/native_windows.h"
#include "standin/drawing/offscreens.h"
#include "standin/drawing/pixel_maps.h"

namespace {

HWND HandleOf(const NativeWindow& window) { return static_cast<HWND>(window.handle); }

// In the order of the tab key.
std::vector<HWND> VisibleControls(const NativeWindow& window) {
  std::vector<HWND> controls;
  for (HWND each = GetWindow(HandleOf(window), GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
    if (IsWindowVisible(each)) controls.push_back(each);
  return controls;
}

std::string NumberOf(HWND control) { return std::to_string(GetDlgCtrlID(control)); }

RECT PlaceOf(HWND window) {
  RECT place{};
  GetWindowRect(window, &place);
  return place;
}

std::string ShapeOf(HWND control) {
  char name[32] = {};
  GetClassNameA(control, name, sizeof name);
  const LONG style = GetWindowLongW(control, GWL_STYLE);
  // CBS_DROPDOWNLIST is 3, the bits of CBS_SIMPLE (1) and CBS_DROPDOWN (2) together, so the masked
  // style must equal all of it. An editable CBS_DROPDOWN leaves 2 and is a field.
  if (lstrcmpiA(name, "ComboBox") == 0)
    return (style & CBS_DROPDOWNLIST) == CBS_DROPDOWNLIST ? "popup" : "field";
  if (lstrcmpiA(name, "Button") != 0) return "text";
  // The type is a number in the low bits, not a set of flags. BS_GROUPBOX is 7 and BS_AUTOCHECKBOX
  // is 3, so a test of single bits would take a box for a check.
  const LONG type = style & BS_TYPEMASK;
  return type == BS_GROUPBOX ? "box" : type == BS_AUTOCHECKBOX ? "check" : "button";
}

// Without the marks of the keys that reach it.
std::string TextOf(HWND control) {
  // One more for the closing null that GetWindowTextA writes. Its result does not count that null,
  // so the resize cuts it off again.
  std::string text(GetWindowTextLengthA(control) + 1, 0);
  text.resize(GetWindowTextA(control, text.data(), static_cast<int>(text.size())));
  std::erase(text, '&');
  return text;
}

bool TextFits(HWND control) {
  const std::string text = TextOf(control);
  const HDC context = GetDC(control);
  // A fresh context has the system font, which would measure wrongly. A control without a font of
  // its own answers null, and then that default stays.
  SelectObject(context, reinterpret_cast<HFONT>(SendMessageW(control, WM_GETFONT, 0, 0)));
  SIZE size{};
  GetTextExtentPoint32A(context, text.c_str(), static_cast<int>(text.size()), &size);
  ReleaseDC(control, context);
  const RECT place = PlaceOf(control);
  return size.cx <= place.right - place.left;
}

// The union equals the outer rectangle only if the inner one adds nothing to it; shared edges
// still count as inside. With 0 to 100 outside and 90 to 110 inside, the union ends at 110 and the
// test fails.
bool IsInside(const RECT& inner, const RECT& outer) {
  RECT both{};
  return UnionRect(&both, &inner, &outer) && EqualRect(&both, &outer);
}

// Rectangles that merely touch have no common part. A control wholly inside an earlier group box
// is no fault, but one that crosses its border is, and so is a box that comes after its contents.
bool LiesOver(HWND control, HWND earlier) {
  const RECT place = PlaceOf(control), other = PlaceOf(earlier);
  RECT common{};
  return IntersectRect(&common, &place, &other) &&
         !(ShapeOf(earlier) == "box" && IsInside(place, other));
}

// B G R and a spare byte, from the top. PrintWindow would leave them empty.
std::vector<u8> PixelsOf(HWND window, int width, int height) {
  const HDC screen = GetDC(window), memory = CreateCompatibleDC(screen);
  const HBITMAP bitmap = CreateCompatibleBitmap(screen, width, height);
  const HGDIOBJ before = SelectObject(memory, bitmap);
  BitBlt(memory, 0, 0, width, height, screen, 0, 0, SRCCOPY);
  // GetDIBits needs a bitmap that is selected into no context.
  SelectObject(memory, before);
  // The negative height asks for rows from the top. At 32 bits a row needs no padding, hence
  // exactly 4 bytes for each pixel.
  BITMAPINFO form{{sizeof form.bmiHeader, width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0}, {}};
  std::vector<u8> pixels(4 * width * height);
  GetDIBits(memory, bitmap, 0, height, pixels.data(), &form, DIB_RGB_COLORS);
  DeleteObject(static_cast<HGDIOBJ>(bitmap));
  DeleteDC(memory);
  ReleaseDC(window, screen);
  return pixels;
}

}  // namespace

std::string DescribeNativeItem(const NativeWindow& window, int item) {
  const HWND control = GetDlgItem(HandleOf(window), item);
  if (!control) return "missing";
  if (!IsWindowVisible(control)) return "hidden";
  const std::string shape = ShapeOf(control);
  std::string words = shape + " \"" + TextOf(control) + '"';
  if (shape == "check") words += SendMessageW(control, BM_GETCHECK, 0, 0) ? " on" : " off";
  return IsWindowEnabled(control) ? words : words + " dimmed";
}

std::string ListNativeItems(const NativeWindow& window) {
  std::string lines;
  for (const HWND control : VisibleControls(window))
    lines += NumberOf(control) + ' ' + DescribeNativeItem(window, GetDlgCtrlID(control)) + '\n';
  return lines;
}

std::string ListNativeLayoutFaults(const NativeWindow& window) {
  const std::vector<HWND> controls = VisibleControls(window);
  std::string lines;
  for (auto control = controls.begin(); control != controls.end(); ++control) {
    const auto report = [&](const std::string& fault) {
      lines += "item " + NumberOf(*control) + ' ' + fault + '\n';
    };
    if (!IsInside(PlaceOf(*control), PlaceOf(HandleOf(window)))) report("leaves the window");
    // Only earlier controls are compared, so an overlapping pair is reported once, under the later
    // of the two.
    for (auto earlier = controls.begin(); earlier != control; ++earlier)
      if (LiesOver(*control, *earlier)) report("lies over item " + NumberOf(*earlier));
    if (!TextFits(*control)) report("has no room for \"" + TextOf(*control) + '"');
  }
  return lines;
}

Status TakeNativePicture(const NativeWindow& window, Offscreen* picture) {
  RECT inside{};  // the title bar may be the screen's own, which no program sees
  GetClientRect(HandleOf(window), &inside);
  const int width = inside.right, height = inside.bottom;
  if (const Status status =
          NewOffscreen(picture, 32, RectOfSize(width, height), nullptr, nullptr, 0))
    return status;
  const std::vector<u8> pixels = PixelsOf(HandleOf(window), width, height);
  const PixMap& map = MapOf(*picture);
  const u8* from = pixels.data();
  for (int y = 0; y < height; ++y) {
    u8* to = static_cast<u8*>(map.base) + y * RowBytesOf(map);
    // The source runs on without gaps, while each target row starts at its own multiple of the row
    // bytes. The bytes 10 20 30 00 become FF 30 20 10.
    for (int x = 0; x < width; ++x, from += 4) {
      *to++ = 0xFF;
      to = std::reverse_copy(from, from + 3, to);
    }
  }
  return kSuccess;
}
