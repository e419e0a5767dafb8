/*
 * Writes the state of a conversion to the standard error stream, partly through the host's own
 * printers. PrintInput opens a block with an arrow and PrintOutput closes it, so whatever is
 * printed between the two calls falls inside the block.
 */
#include "settings/stdaudio/chain/debug_texts.h"

#include <string>

namespace stdaudio {
namespace {

constexpr CString kIndent = "\t\t";

void PrintCookie(const Bytes& cookie, CString label) {
  HostDebugPrintBytes(AddressOf(cookie), stderr, SizeOf(cookie), kIndent, label);
}

void PrintConverter(const Converter& converter, const std::string& name) {
  // Not every chain has a converter on each side; without one its lines are left out.
  if (!converter) return;
  Bytes bytes;
  for (const auto& [id, what] :
       {std::pair{'icl ', " (InputLayout):"}, std::pair{'ocl ', " (OutputLayout):"}}) {
    // The status can be ignored, since a failed read leaves the bytes empty and nothing of the
    // previous property remains.
    converter.ReadBytes(id, bytes);
    if (!bytes.empty()) PrintLayout(bytes, (name + what).c_str());
  }
  converter.ReadBytes('chmp', bytes);
  const std::vector<i32> map = ListOf<i32>(bytes);
  if (!map.empty()) std::fprintf(stderr, "%s%s (Map): { ", kIndent, name.c_str());
  // The entry has to be a reference: its address tells whether it is the last one, which closes
  // the brace. A map of 1 and 0 prints as { 1, 0 }.
  for (const i32& source : map)
    std::fprintf(stderr, "%ld%s", long{source}, &source == &map.back() ? " }\n" : ", ");
}

}  // namespace

void PrintInput(const Side& input, const Converter& converter) {
  HostDebugPrintFormat(&input.format, stderr, "-------------------------------->\n\t", kInputLabel);
  PrintLayout(input.layout, "StdAudio inChannelLayout:");
  PrintConverter(converter, "StdAudio inConverter");
  PrintCookie(input.cookie, "StdAudio inMagicCookie:");
}

void PrintOutput(const Side& output, const Converter& converter) {
  HostDebugPrintFormat(&output.format, stderr, "\t", kOutputLabel);
  PrintLayout(output.layout, "StdAudio outChannelLayout:");
  PrintConverter(converter, "StdAudio outConverter");
  if (output.cookie.empty())
    std::fputs("\t\tStdAudio outMagicCookie: (NULL)\n", stderr);
  else
    PrintCookie(output.cookie, "StdAudio outMagicCookie:");
  std::fputs("<--------------------------------\n", stderr);
}

void PrintCorrectedFormat(const StreamFormatRecord& format, CString label) {
  HostDebugPrintFormat(&format, stderr, "- (SYNCHRONIZE ASBD) ------->\n\t", label);
  std::fputs("<--------\n", stderr);
}

// Outputs run across and inputs run down, so each line shows where one input channel goes. The map
// is not const because Row gives out levels that can be written.
void PrintMixMap(MixMap& map) {
  std::fputs("\t\tStdAudio MixMap:\n\t\t\t", stderr);
  for (u32 out = 0; out < map.outputs; ++out) std::fprintf(stderr, "out[%02u]\t", out);
  for (u32 in = 0; in < map.inputs; ++in) {
    std::fprintf(stderr, "\n\t\tin[%02u]:\t", in);
    for (const f32 level : map.Row(in)) std::fprintf(stderr, "(%0.3f)\t", level);
  }
  std::fputc('\n', stderr);
}

void PrintLayout(const Bytes& layout, CString label) {
  HostDebugPrintLayout(AddressOf(layout), stderr, kIndent, label);
}

void PrintCookieChange(const Bytes& cookie, CString text) {
  if (cookie.empty())
    std::fprintf(stderr, "%s%s to NULL\n", kIndent, text);
  else
    PrintCookie(cookie, (std::string(text) + ":").c_str());
}

}  // namespace stdaudio
