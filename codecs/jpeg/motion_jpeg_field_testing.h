#pragma once

#include <cstdlib>

#include "codecs/jpeg/decoder_testing.h"
#include "codecs/jpeg/motion_jpeg_header.h"

// Makes format A fields with libjpeg, for tests: its streams hold one segment for each table, and
// tables or restart intervals as one likes.
namespace jpeg {

struct TestField {
  int width, height, channels;
  int quality = 75;
  int sampling = 0x22;  // of the first component: across, down
  int restartInterval = 0;
  bool ownHuffmanTables = false;
  bool anotherFollows = false;

  std::vector<u8> Make(u8 (*sample)(int x, int y, int channel)) const {
    jpeg_compress_struct encoder{};
    jpeg_error_mgr errors;
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&encoder, &bytes, &size);
    encoder.image_width = width;
    encoder.image_height = height;
    encoder.input_components = channels;
    encoder.in_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&encoder);
    jpeg_set_quality(&encoder, quality, TRUE);
    encoder.comp_info[0].h_samp_factor = sampling >> 4;
    encoder.comp_info[0].v_samp_factor = sampling & 15;
    encoder.restart_interval = restartInterval;
    encoder.optimize_coding = ownHuffmanTables;
    encoder.write_JFIF_header = FALSE;
    jpeg_start_compress(&encoder, TRUE);
    const u8 noHeader[MotionJpegHeader::kSize]{};
    jpeg_write_marker(&encoder, JPEG_APP0 + 1, noHeader, sizeof noHeader);
    std::vector<u8> row(width * channels);
    for (int y = 0; y < height; ++y) {
      for (int i = 0; i < width * channels; ++i) row[i] = sample(i / channels, y, i % channels);
      JSAMPROW rows = row.data();
      jpeg_write_scanlines(&encoder, &rows, 1);
    }
    jpeg_finish_compress(&encoder);
    jpeg_destroy_compress(&encoder);
    std::vector<u8> field(bytes, bytes + size);
    std::free(bytes);

    MotionJpegHeader header;
    header.fieldSize = static_cast<u32>(field.size());
    field.resize((field.size() + 15) / 16 * 16, 0xFF);
    header.paddedFieldSize = static_cast<u32>(field.size());
    header.nextFieldOffset = anotherFollows ? header.paddedFieldSize : 0;
    ByteWriter writer({&field[6], MotionJpegHeader::kSize});  // behind SOI, marker and length
    WriteMotionJpegHeader(header, writer);
    return field;
  }
};

}  // namespace jpeg
