#include "settings/record_types.h"

#include <algorithm>

#include "support/byte_order.h"

namespace settings {

namespace {

constexpr RecordType kRecordTypes[] = {
    {'sptl', 14, "4=24"},                            // SptlRecord: compressor, depth, quality
    {'tprl', 12, "444"},                             // TprlRecord: frame rate, key frames
    {'drat', 16, "4444"},                            // DratRecord: data rate
    {'cmfr', 4, "4"},                                // who made the compressor; 0 = anybody
    {'psfr', 4, "4"},                                // most frames between partial sync frames
    {'mfra', 4, "4"},                                // highest frame rate
    {'misk', 4, "4"},                                // frames less similar become key frames
    {'mpso', 1, ""},                                 // passes may leave out samples of the source
    {'bfra', 1, ""},                                 // frames may be reordered
    {'mpes', 2, ""},                                 // MpesRecord: several passes
    {'ends', 2, "", RecordType::kSetting, false},    // frames allowed before start, after end
    {'hard', 20, "44444"},                           // HardRecord: limits of the data rate
    {'tmpd', 600, "", RecordType::kSetting, false},  // TmpdRecord: where passes keep their files
    {'cdec', RecordType::kAnySize, ""},              // the compressor's own settings

    {'pasp', 8, "44", RecordType::kVideoSetting},         // PixelAspect
    {'clap', 32, "44444444", RecordType::kVideoSetting},  // CleanAperture
    {'dint', 1, "", RecordType::kVideoSetting},           // deinterlaces the source
    {'uenf', 1, "", RecordType::kVideoSetting},           // the compressor chooses the frame size
    {'iwdt', 4, "4", RecordType::kVideoSetting},          // wanted width
    {'ihgt', 4, "4", RecordType::kVideoSetting},          // and height of frames
    {'pwdt', 4, "4", RecordType::kVideoSetting},          // width
    {'phgt', 4, "4", RecordType::kVideoSetting},          // and height at which they are shown
    {'scam', 4, "4", RecordType::kVideoSetting},          // how the source is scaled to the frame

    {'cflg', 2, "2", RecordType::kCarried},  // flags for the host's compression
    {'clut', RecordType::kAnySize, "42+", RecordType::kCarried},  // colour table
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
