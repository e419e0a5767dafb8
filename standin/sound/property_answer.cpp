/*
 * Keeps a property's value as bytes, or as a function that makes an object on demand, so that its
 * size can be told without making anything.
 */
#include "standin/sound/property_answer.h"

#include <algorithm>

#include "host/component_calls.h"

PropertyAnswer::PropertyAnswer(const void* bytes, std::size_t size)
    : bytes_(static_cast<const u8*>(bytes), static_cast<const u8*>(bytes) + size) {}

PropertyAnswer PropertyAnswer::OfObject(std::function<keelwork::Reference()> make) {
  // The empty object only lends its size; CopyTo never hands out these bytes.
  PropertyAnswer answer = Of(KWObject{});
  answer.make_ = std::move(make);
  return answer;
}

PropertyAnswer PropertyAnswer::OfText(std::string text) {
  return OfObject([text] { return keelwork::New(keelwork::String(text.begin(), text.end())); });
}

u32 PropertyAnswer::Size() const { return static_cast<u32>(bytes_.size()); }

Status PropertyAnswer::CopyTo(u32 room, void* value, u32* used) const {
  // Both checks come before the object is made, since one that could not be delivered would have
  // no owner.
  if (!value) return kBadParameter;
  if (room < Size()) return kPropertySizeWrong;
  if (make_) {
    // Each read makes a new object, and Take passes its ownership to the reader.
    const KWObject object = make_().Take();
    if (!object) return kOutOfMemory;
    std::memcpy(value, &object, sizeof object);
  } else {
    std::ranges::copy(bytes_, static_cast<u8*>(value));
  }
  if (used) *used = Size();
  return kSuccess;
}

void DescribeAnswer(const MaybeAnswer& answer, bool isSettable, FourCC* type, u32* size,
                    u32* flags) {
  u32 allowed = Property::kReadable;
  if (isSettable) allowed |= Property::kSettable;
  if (answer && answer->IsObject())
    allowed |= Property::kKeelworkObject | Property::kCallerReleases;
  if (type) *type = 'opaq';
  if (size) *size = answer ? answer->Size() : 0;
  if (flags) *flags = answer ? allowed : 0;
}
