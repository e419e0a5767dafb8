#pragma once

#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/components.h"

// A resource file is readable text. An entry begins in the first column; lines that are indented
// continue it, "#" begins a comment. Numbers are decimal or 0x.., codes are written 'abcd' or as a
// number, texts "..".
//
//   component 'imco' 'jpeg' 'brnl' JPEG_CComponentDispatch "JPEG" flags 0x0 info "..."
//     publishes 'snfo' 1 00000000 20000000     last, if at all: data that any client may fetch
//   codec -19131 "JPEG" compress 0x0 depths 0x40
//   strings 1024 "First" "Second"
//   data 'thui' 128 00000001 00ff
//   file "codecs/jpeg/jpeg.lmr"       the lines that follow were copied from there
//
// dialog_text.h shows the entries for dialogs, item lists, menus and cursors.

struct Resource {
  FourCC type;
  i16 id;
  std::vector<u8> bytes;
  std::string name = {};
};

struct ComponentRegistration {
  ComponentSpec spec;
  std::string dispatch;  // the name under which the library exports it
  std::string name, info;
  std::optional<Resource> published;
};

struct ResourceSet {
  std::vector<ComponentRegistration> components;
  std::deque<Resource> resources;  // each stays in its place while others are added

  const Resource* Find(FourCC type, i16 id) const;
};

// Reads a resource file's text. A line that cannot be understood is left out, and an entry
// "FILE:LINE: reason" added to problems.
ResourceSet ReadResourceText(std::string_view text, const std::string& fileName,
                             std::vector<std::string>* problems);

// The index-th text, from 1, of the bytes of a string list; null when there is none.
const u8* StringInList(std::span<const u8> list, i16 index);
