/*
 * Registers the calls that set, name, measure and draw text. The setters only store a value in the
 * current port, and measuring builds its Font from that port at each call, so a change of font,
 * size or face counts from the next call on.
 */
#include "host/length_prefixed.h"
#include "host/text.h"
#include "standin/drawing/text.h"
#include "standin/routine_table.h"

namespace {

// The one font goes by these names.
constexpr std::pair<i16, std::string_view> kFontNames[] = {{kSystemFont, "System"},
                                                           {kSmallDialogFont, "Small"}};

}  // namespace

void ServeFonts(RoutineTable& host) {
  host.Serve(HostTextSetFont, [](i16 font) { PortOf(CurrentPort()).textFont = font; });
  host.Serve(HostTextSetSize, [](i16 size) { PortOf(CurrentPort()).textSize = size; });
  host.Serve(HostTextSetStyle, [](i16 face) { PortOf(CurrentPort()).textFace = face; });
  host.Serve(HostTextSetMode, [](i16 mode) { PortOf(CurrentPort()).textMode = mode; });

  // The name is made empty first, which is what an unknown number leaves behind.
  host.Serve(HostFontGetName, [](i16 font, u8* name) {
    *name = 0;
    for (const auto& [number, known] : kFontNames)
      if (number == font) StoreText(known, {name, kTextFieldSize});
  });
  host.Serve(HostFontGetNumber, [](PString name, i16* font) {
    *font = kSystemFont;
    for (const auto& [number, known] : kFontNames)
      if (known == TextOf(name)) *font = number;
  });

  host.Serve(HostTextStringWidth, [](PString text) {
    // Width has already been limited to the range of i16, so the cast loses nothing.
    return static_cast<i16>(FontOf(PortOf(CurrentPort())).Width(TextOf(text)));
  });
  host.Serve(HostTextDrawString, [](PString text) { DrawTextAtPen(TextOf(text)); });
  host.Serve(HostTextDrawInBox,
             [](const void* characters, i32 length, const Rect* box, i16 justification) {
               // A negative length would become a huge count when made unsigned, so it counts as
               // 0.
               const std::size_t count = std::max(length, 0);
               DrawTextInBox({static_cast<const char*>(characters), count}, *box, justification);
             });
}
