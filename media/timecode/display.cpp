/*
 * Draws the current timecode as centred text and keeps the settings for that in the handler's
 * display. Draw fetches frame, definition and text through the target, compares the first two with
 * what it drew last, and paints when they differ or the caller demands it. The settings change
 * through the selectors or are replaced as a whole from an atom. Visibility goes through SetFlags
 * in both cases, since the base handler and the schedule must hear of it.
 */
#include <bit>

#include "host/arithmetic.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "host/text.h"
#include "host/tracks.h"
#include "media/timecode/handler.h"

namespace timecode {
namespace {

bool IsShown(const Handler& handler) { return handler.display.flags & Handler::kShown; }

// Compares value by value. Without a remembered drawing the answer is no, which makes Draw paint.
bool IsDrawn(const Handler& handler, const Handler::Drawn& now) {
  const auto valuesOf = [](const Handler::Drawn& drawn) {
    const TimecodeDefinition& definition = drawn.definition;
    return std::array<i64, 5>{drawn.frame, definition.flags, definition.timeScale,
                              definition.frameDuration, definition.framesPerSecond};
  };
  return handler.drawn && valuesOf(*handler.drawn) == valuesOf(now);
}

Status GetCurrentText(const Handler& handler, Handler::Drawn& now, std::string& text) {
  if (handler.hasWideSamples) {
    if (const Status status = CallTimeCodeGetCurrent64(handler.target, &now.frame, &now.definition))
      return status;
    return GetWideText(handler, now.definition, now.frame, text);
  }
  i32 frame = 0;
  TimecodeRecord record{};
  // Starts as an empty string, so there is something valid to read even if the conversion fails
  // without writing.
  u8 prefixed[kTextFieldSize] = {};
  if (const Status status =
          CallTimeCodeGetCurrent(handler.target, &frame, &now.definition, &record, nullptr))
    return status;
  const Status status = CallTimeCodeToText(handler.target, &now.definition, &record, prefixed);
  now.frame = frame;
  text = ::TextOf(prefixed);
  return status;
}

void DrawText(const Handler& handler, const std::string& text) {
  constexpr i16 kCentred = 1;
  const Display& display = handler.display;
  const auto foreground = std::bit_cast<RGBColour>(display.foreground),
             background = std::bit_cast<RGBColour>(display.background);
  // A Rect runs top, left, bottom, right, so the height comes before the width. The box starts at
  // the origin, and the matrix puts it in its place.
  Rect box{0, 0, HostFixedRound(handler.height), HostFixedRound(handler.width)};
  HostMatrixMapRect(&handler.matrix, &box, 0);

  // Saved before the first change and restored after the text, so that font, mode and colours
  // don't leak into later drawing.
  DrawState before{};
  HostDrawStateSave(&before);
  HostTextSetFont(display.font);
  HostTextSetStyle(display.face);
  HostTextSetMode(0);
  HostTextSetSize(display.size);
  HostColourSetFore(&foreground);
  HostColourSetBack(&background);
  HostTextDrawInBox(text.data(), static_cast<i32>(text.size()), &box, kCentred);
  HostDrawStateRestore(&before);
}

}  // namespace

// The mask confines the change to the visibility flags, leaving the base handler's others alone.
void AnnounceDisplay(const Handler& handler) {
  CallMediaHandlerSetFlags(handler.base, IsShown(handler) ? kHandlerShown : kHandlerHidden,
                           kHandlerVisibilityMask);
  HostTrackUpdate(handler.track);
  AnnounceNeedForTime(handler);
}

// Time is needed only while the handler is active, the rate isn't 0 and the text is shown. Each of
// these can change alone, so whoever changes one calls this again. A negative rate counts as
// running.
void AnnounceNeedForTime(const Handler& handler) {
  if (!handler.schedule) return;
  if (handler.active && handler.rate != 0 && IsShown(handler))
    HostSchedulingResume(handler.schedule);
  else
    HostSchedulingSuspend(handler.schedule);
}

// Only bits in the mask change: flags 2 with a new value 1 and mask 1 become 3. The host is told
// only if visibility really changed and there is a movie.
ComponentResult SetFlags(Handler* handler, i32 flags, i32 mask) {
  const bool wasShown = IsShown(*handler);
  handler->display.flags = static_cast<i16>((handler->display.flags & ~mask) | (flags & mask));
  if (IsShown(*handler) != wasShown && handler->movie) AnnounceDisplay(*handler);
  return kSuccess;
}

// Null brings back the defaults, but flags and pad survive. The flags survive in either case, as
// they belong to SetFlags.
ComponentResult SetDisplaySettings(Handler* handler, const TimecodeDisplaySettings* settings) {
  Display& display = handler->display;
  display = settings ? Display{display.flags,
                               settings->font,
                               settings->face,
                               settings->size,
                               settings->pad,
                               std::bit_cast<Display::Colour>(settings->foreground),
                               std::bit_cast<Display::Colour>(settings->background)}
                     : Display{.flags = display.flags, .pad = display.pad};
  // The name has to follow the font number, because ReadAtom trusts a stored name over the number.
  u8 name[kTextFieldSize] = {};
  HostFontGetName(display.font, name);
  display.fontName = ::TextOf(name);
  return kSuccess;
}

ComponentResult GetDisplaySettings(Handler* handler, TimecodeDisplaySettings* settings) {
  if (!settings) return kBadParameter;
  const Display& display = handler->display;
  *settings = {display.font,
               display.face,
               display.size,
               display.pad,
               std::bit_cast<RGBColour>(display.foreground),
               std::bit_cast<RGBColour>(display.background)};
  return kSuccess;
}

// Font numbers differ from machine to machine, so the name counts where there is one.
ComponentResult ReadAtom(Handler* handler, Handle atom) {
  std::optional<Display> read = ReadDisplayAtom(HandleBytes(atom));
  // An atom that can't be read leaves the display as it is and isn't an error.
  if (!read) return kSuccess;
  if (!read->fontName.empty()) {
    u8 name[kTextFieldSize];
    StoreText(read->fontName, name);
    HostFontGetNumber(name, &read->font);
  }
  // Must come before the display is replaced: SetFlags compares with the old flags, and would
  // otherwise see no change and announce nothing.
  SetFlags(handler, read->flags, -1);
  handler->display = *std::move(read);
  return kSuccess;
}

// The bytes are built outside the handle, as SetHandleBytes requires, because resizing may move
// its contents.
ComponentResult WriteAtom(Handler* handler, Handle atom) {
  return atom ? SetHandleBytes(atom, DisplayAtomOf(handler->display)) : kBadParameter;
}

ComponentResult Draw(Handler* handler, i32, i32 flags, i32* done, void*) {
  if (done) *done = 0;
  if (!IsShown(*handler)) return kSuccess;
  Handler::Drawn now{};
  std::string text;
  if (const Status status = GetCurrentText(*handler, now, text)) {
    // Forgetting the last drawing makes the next successful call paint, even for the same frame.
    handler->drawn.reset();
    return status;
  }
  if (!(flags & kHandlerMustDraw) && IsDrawn(*handler, now)) return kSuccess;
  DrawText(*handler, text);
  handler->drawn = now;
  if (done) *done = kHandlerDidDraw;
  return kSuccess;
}

}  // namespace timecode
