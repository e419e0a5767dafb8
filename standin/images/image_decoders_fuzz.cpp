#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "support/byte_reader.h"
#include "support/fuzz_target.h"

// An input is a byte each for decoder, width, height and depth, then the frame.
namespace {

constexpr FourCC kCodecTypes[] = {'raw ', '2vuy', 'gfxp', 'jpeg'};
constexpr Rect kBounds{0, 0, 9, 11};

std::vector<u8> Seed(u8 decoder, u8 depth, std::span<const u8> frame) {
  std::vector<u8> seed{decoder, kBounds.right, kBounds.bottom, depth};
  for (const u8 byte : frame) seed.push_back(byte);
  return seed;
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  ByteReader input({data, size});
  ImageFormatDesc record{};
  record.size = sizeof record;
  record.codecType = kCodecTypes[input.Big<u8>() % std::size(kCodecTypes)];
  record.width = input.Big<u8>();
  record.height = input.Big<u8>();
  record.depth = input.Big<u8>();
  record.dataSize = static_cast<i32>(input.Remaining());
  const OwnedHandle description = NewHandle({reinterpret_cast<const u8*>(&record), sizeof record});

  Offscreen world = nullptr;
  HostOffscreenNewForFormat(&world, 'yuvs', &kBounds, nullptr, nullptr, 0);
  HostImageDecompress(input.Take(input.Remaining()).data(), description.Get(),
                      HostOffscreenPixmap(world), nullptr, nullptr, kCopyMode, nullptr);
  HostOffscreenRelease(world);
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  Offscreen world = nullptr;
  HostOffscreenNewForFormat(&world, 4, &kBounds, nullptr, nullptr, 0);
  const PixMapHandle map = HostOffscreenPixmap(world);
  const OwnedHandle description(HostHandleNewA(0));
  std::vector<u8> jpeg(8000);
  HostImageCompress(map, nullptr, 24, 512, 'jpeg', 0, nullptr, 0, 8000, nullptr, nullptr,
                    description.Get(), jpeg.data());
  jpeg.resize(DescriptionOf(description.Get()).dataSize);

  const OwnedHandle picture(HostPictureRecordBegin(&kBounds));
  HostRectErase(&kBounds);
  HostPixelsCopy(map, map, &kBounds, &kBounds, kCopyMode, nullptr);
  HostImageDecompress(jpeg.data(), description.Get(), map, nullptr, nullptr, kCopyMode, nullptr);
  HostPictureRecordEnd();
  HostOffscreenRelease(world);

  const std::vector<u8> rows(9 * 11 * 3, 0x5A);
  return {Seed(0, 24, rows), Seed(0, 2, rows), Seed(1, 24, rows),
          Seed(2, 24, HandleBytes(picture.Get())), Seed(3, 24, jpeg)};
}
