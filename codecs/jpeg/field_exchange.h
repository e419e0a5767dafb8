#pragma once

#include <optional>
#include <span>

#include "support/types.h"

// A Motion-JPEG frame made of fields of others, which are copied as they are.
namespace jpeg {

struct StoredField {
  std::span<const u8> bytes;  // with the fill behind it
  std::size_t headerPosition;
};

struct FieldPair {
  StoredField first, second;

  std::size_t Size() const { return first.bytes.size() + second.bytes.size(); }
};

constexpr u32 kFlagsOfFirstFrame = 0x0F;

// The flags are those of CallImageCodecCombineFields. Nothing when they name no source for one of
// the fields, or when a frame lacks the field or is damaged. Format A has markers, B has none.
std::optional<FieldPair> ChooseFields(u32 flags, std::span<const u8> frame1,
                                      std::span<const u8> frame2, bool hasMarkers);

// The output has the size of the pair.
void JoinFields(const FieldPair& fields, std::span<u8> output);

}  // namespace jpeg
