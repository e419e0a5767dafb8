#pragma once

#include <utility>
#include <vector>

#include "support/byte_writer.h"

// A sound resource made by hand. It shares no number with the code that reads or writes one.
struct HandMadeSound {
  u16 resourceFormat = 1;
  i16 modifiers = 1;  // in format 2 the reference count
  std::vector<u16> commands = {0x8051};
  u8 encoding = 0;
  u32 channels = 1, rate = 22050u << 16, frames = 0;
  u16 sampleSize = 8;
  FourCC format = 0;
  i16 compressionId = 0;
  std::vector<u8> data = {};

  // Only the first command from 0x8050 up names the header.
  std::vector<u8> Bytes() const {
    std::vector<u8> bytes(200 + data.size());
    ByteWriter writer(bytes);
    writer.Little(resourceFormat);
    writer.Little(modifiers);
    if (resourceFormat == 1 && modifiers > 0) writer.Fill(6 * modifiers, 0x80);
    writer.Little(static_cast<i16>(commands.size()));
    u32 offset = static_cast<u32>(writer.Position() + 8 * commands.size());
    for (const u16 command : commands) {
      writer.Little(u32{command});
      writer.Little(command >= 0x8050 ? std::exchange(offset, 0) : 0);
    }
    const std::span<u8> header = writer.Reserve(encoding == 0 ? 22 : 64);
    StoreLittle(&header[4], encoding == 0 ? frames : channels);
    StoreLittle(&header[8], rate);
    header[20] = encoding;
    if (encoding != 0) {
      StoreLittle(&header[22], frames);
      StoreLittle(&header[40], format);
      StoreLittle(&header[encoding == 0xFF ? 48 : 62], sampleSize);
      StoreLittle(&header[56], compressionId);
    }
    writer.Bytes(data);
    bytes.resize(writer.Position());
    return bytes;
  }
};
