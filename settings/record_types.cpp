#include "settings/record_types.h"

#include <algorithm>

#include "support/byte_order.h"

namespace settings {

namespace {

constexpr RecordType kRecordTypes[] = {
    {'sptl', 14, "4=24"},
    {'tprl', 12, "444"},
    {'drat', 16, "4444"},
    {'cmfr', 4, "4"},
    {'psfr', 4, "4"},
    {'mfra', 4, "4"},
    {'misk', 4, "4"},
    {'mpso', 1, ""},
    {'bfra', 1, ""},
    {'mpes', 2, ""},
    {'ends', 2, "", RecordType::kSetting, false},
    {'hard', 20, "44444"},
    {'tmpd', 600, "", RecordType::kSetting, false},
    {'cdec', RecordType::kAnySize, ""},
    {'pasp', 8, "44", RecordType::kVideoSetting},
    {'clap', 32, "44444444", RecordType::kVideoSetting},
    {'dint', 1, "", RecordType::kVideoSetting},
    {'uenf', 1, "", RecordType::kVideoSetting},
    {'iwdt', 4, "4", RecordType::kVideoSetting},
    {'ihgt', 4, "4", RecordType::kVideoSetting},
    {'pwdt', 4, "4", RecordType::kVideoSetting},
    {'phgt', 4, "4", RecordType::kVideoSetting},
    {'scam', 4, "4", RecordType::kVideoSetting},
    {'cflg', 2, "2", RecordType::kCarried},
    {'clut', RecordType::kAnySize, "42+", RecordType::kCarried},
};

template <std::integral T>
void SwapAt(u8* at) {
  StoreBig(at, LoadLittle<T>(at));
}

}  // namespace

const RecordType* FindRecordType(FourCC type) {
  const auto found = std::ranges::find(kRecordTypes, type, &RecordType::type);
  return found == std::end(kRecordTypes) ? nullptr : found;
}

void SwapFields(const RecordType& type, std::span<u8> data) {
  for (const char* field = type.fields; *field;) {
    const std::size_t width = *field == '2' ? 2 : 4;
    if (data.size() < width) return;
    if (*field == '4') SwapAt<u32>(data.data());
    if (*field == '2') SwapAt<u16>(data.data());
    data = data.subspan(width);
    if (field[1] != '+') ++field;
  }
}

bool IsSound(const RecordType& type, std::span<const u8> data) {
  if (type.type == 'clut') {
    // u32 seed, u16 flags, u16 number of the last entry, then entries of 8 bytes.
    return data.size() >= 8 && data.size() / 8 >= LoadLittle<u16>(&data[6]) + 2u;
  }
  return type.size == RecordType::kAnySize || type.size == data.size();
}

}  // namespace settings
