/*
 * Puts the video settings into words by adding a line for the size and one for the scaling to
 * StdC's own description. Lines gathers the pieces, which are loaded from the component's string
 * lists, and holds back the whole text if one could not be loaded. The size is derived from the
 * stored geometry and the compressor's answers, so these are asked for before anything is written.
 * A line that cannot be told for certain is left out rather than reported as an error.
 */
#include <algorithm>
#include <string>

#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/keelwork.h"
#include "host/length_prefixed.h"
#include "settings/stdvideo/instance.h"

namespace stdvideo {
namespace {

struct TextId {
  i16 list, index;
};
constexpr TextId kScalingLabel{-18570, 3}, kSizeLabel{-18570, 4};
constexpr TextId kEncodersSize{-18565, 1}, kSourcesSize{-18565, 2}, kFurtherSize{-18565, 3},
    kSize{-18565, 4};
constexpr i16 kModeNames = -18568;
constexpr FourCC kNamedModes[] = {'sc2c', 'sp2p', 'lett', 'trim', 'fit '};

// Adds lines of texts that stand apart by spaces, and remembers one that could not be loaded.
class Lines {
 public:
  Lines(Instance component, std::span<const u8> before)
      : component_(component), text_(before.begin(), before.end()) {
    // StdC's text may stop in the middle of a line, and the first added line must not run on from
    // it.
    End();
  }

  void Add(TextId id, Size size = {}) {
    u8 loaded[256];
    if (const Status status = HostComponentLoadIndexedString(component_, loaded, id.list, id.index))
      status_ = status;
    std::string piece(TextOf(loaded));
    // The first of each mark is replaced, so "^0 x ^1" with 720 and 480 becomes "720 x 480". A
    // text without marks stays as it is, and its size can be omitted.
    for (const auto& [mark, value] : {std::pair{"^0", size.width}, std::pair{"^1", size.height}})
      if (const std::size_t at = piece.find(mark); at != piece.npos)
        piece.replace(at, 2, std::to_string(value));
    if (!AtLineStart()) text_ += ' ';
    text_ += piece;
  }

  void End() {
    if (!AtLineStart()) text_ += '\r';
  }

  Status HandOut(Handle* text) const {
    // A failed load wins over the text, so the client never gets one with a piece missing.
    return status_ ? status_
                   : HostHandleFromBytes(text_.data(), text, static_cast<u32>(text_.size()));
  }

 private:
  bool AtLineStart() const { return text_.empty() || text_.back() == '\r'; }

  Instance component_;
  std::string text_;
  Status status_ = kSuccess;
};

void AddSizeLine(const Video& video, const StoredGeometry& stored, Lines& lines) {
  EncoderAnswers encoder;
  const ComponentResult asked = AskEncoder(video, &encoder);
  // If the frame is to be the compressor's and asking it failed, no size is known. An answer of
  // unsupported information is no obstacle: the geometry is then derived from the stored values
  // alone.
  if (stored.useEncoderFrame && asked != 0 && asked != kInformationUnsupported) return;
  const Geometry geometry = DeriveGeometry(stored, encoder);
  if (geometry.frame.width == 0 || geometry.frame.height == 0) return;
  lines.Add(kSizeLabel);
  lines.Add(kSize, geometry.frame);
  // The display size is told only if the compressor answered and it differs from the frame, as in
  // 720 x 480 (640 x 480).
  if (asked == 0 && geometry.display != geometry.frame) lines.Add(kFurtherSize, geometry.display);
  // The compressor's frame is asked about first, because it applies even when no size is wanted,
  // which would otherwise be put down to the source.
  if (stored.useEncoderFrame && geometry.encoderHasFrame)
    lines.Add(kEncodersSize);
  else if (stored.wanted == Size{})
    lines.Add(kSourcesSize);
  lines.End();
}

void AddScalingLine(const StoredGeometry& stored, Lines& lines) {
  const FourCC mode = stored.scalingMode == 'fitn' ? 'fit ' : stored.scalingMode;
  const auto named = std::ranges::find(kNamedModes, mode);
  if (named == std::end(kNamedModes)) return;
  lines.Add(kScalingLabel);
  // The names are counted from 1 in the order of kNamedModes: 'sc2c' is 1 and 'fit ' is 5.
  lines.Add({kModeNames, static_cast<i16>(named - kNamedModes + 1)});
  // The size line has the frame after fitting, so the size that it was fitted into is told here.
  if (mode == 'fit ') lines.Add(kFurtherSize, stored.wanted);
  lines.End();
}

// Null when StdC could not make one.
OwnedHandle SummaryOfStdC(const Video& video) {
  OwnedHandle text;
  CallStdCompressionGetSettingsDescription(video.stdc, text.Out());
  return text;
}

}  // namespace

ComponentResult GetSummary(Video* video, Handle* text) {
  if (!text) return kBadParameter;
  *text = nullptr;
  // The handle lives until the end of this statement, and by then Lines has copied its bytes.
  Lines lines(video->self, HandleBytes(SummaryOfStdC(*video).Get()));
  const StoredGeometry stored = ReadStoredGeometry(*video);
  AddSizeLine(*video, stored, lines);
  AddScalingLine(stored, lines);
  return lines.HandOut(text);
}

ComponentResult GetSummaryString(Video* video, KWString* string) {
  if (!string) return kBadParameter;
  *string = nullptr;
  const OwnedHandle summary = SummaryOfStdC(*video);
  if (!summary) return kTextNotMade;
  const std::span<const u8> bytes = HandleBytes(summary.Get());
  const std::string text = std::string(bytes.begin(), bytes.end()) + "and some more.\n";
  *string = KWStringFromBytes(nullptr, text.data(), static_cast<i32>(text.size()),
                              kKWEncodingLatin1, false);
  return *string ? kSuccess : kTextNotMade;
}

}  // namespace stdvideo
