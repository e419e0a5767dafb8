/*
 * Holds pictures as rows of characters, one for each pixel, which DrawRows paints in the colours
 * of the item's state. Spaces are left unpainted and give the marks their round corners. The rows
 * of a picture are drawn from its top down, and their number is the height by which DrawMark
 * centres it.
 */
#pragma once

#include <span>
#include <string_view>

// The small pictures in controls: 'X' is their edge, '.' their face, 'o' the mark itself.
using Mark = std::span<const std::string_view>;

// clang-format off
constexpr std::string_view kCheckOffMark[] = {
    " XXXXXXXXXXX ",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    " XXXXXXXXXXX "};
// It covers exactly the pixels of the mark for off, so that drawing one over the other leaves
// nothing behind. The tick is made of face pixels.
constexpr std::string_view kCheckOnMark[] = {
    " ooooooooooo ",
    "ooooooooooooo",
    "ooooooooooooo",
    "oooooooooo.oo",
    "ooooooooo..oo",
    "oooooooo..ooo",
    "oo.oooo..oooo",
    "oo..oo..ooooo",
    "ooo....oooooo",
    "oooo..ooooooo",
    "ooooooooooooo",
    "ooooooooooooo",
    " ooooooooooo "};
constexpr std::string_view kRadioOffMark[] = {
    "    XXXXX    ",
    "  XX.....XX  ",
    " X.........X ",
    " X.........X ",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    "X...........X",
    " X.........X ",
    " X.........X ",
    "  XX.....XX  ",
    "    XXXXX    "};
constexpr std::string_view kRadioOnMark[] = {
    "    ooooo    ",
    "  ooooooooo  ",
    " ooooooooooo ",
    " ooooooooooo ",
    "ooooo...ooooo",
    "oooo.....oooo",
    "oooo.....oooo",
    "oooo.....oooo",
    "ooooo...ooooo",
    " ooooooooooo ",
    " ooooooooooo ",
    "  ooooooooo  ",
    "    ooooo    "};
constexpr std::string_view kArrowMark[] = {
    "ooooooo",
    " ooooo ",
    "  ooo  ",
    "   o   "};
// clang-format on
