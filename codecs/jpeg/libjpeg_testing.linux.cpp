/*
 * Decodes and encodes JPEG streams with libjpeg for tests. DecodeJpeg yields RGB rows and the
 * first complaint. TestField::Make compresses the samples of a callback behind a placeholder
 * segment, then writes the Motion JPEG header over it, because the sizes are known only after
 * compression.
 */
#include <csetjmp>
#include <cstdlib>

#include "codecs/jpeg/decoder_testing.h"
#include "codecs/jpeg/libjpeg.h"
#include "codecs/jpeg/motion_jpeg_field_testing.h"

DecodedJpeg DecodeJpeg(std::span<const u8> stream) {
  struct Manager : jpeg_error_mgr {
    DecodedJpeg* decoded;
    std::jmp_buf escape;
  };
  DecodedJpeg decoded;
  Manager manager;
  manager.decoded = &decoded;

  jpeg_decompress_struct decoder;
  decoder.err = jpeg_std_error(&manager);
  // Warnings come with level -1 and trace messages with 0 or more. Only the first complaint is
  // kept, as later ones often follow from it.
  manager.emit_message = [](j_common_ptr info, int level) {
    auto& complaint = static_cast<Manager*>(info->err)->decoded->complaint;
    char text[JMSG_LENGTH_MAX];
    info->err->format_message(info, text);
    if (level < 0 && complaint.empty()) complaint = text;
  };
  // libjpeg relies on this handler not to return. Level -1 makes the error count as a complaint
  // before the jump.
  manager.error_exit = [](j_common_ptr info) {
    info->err->emit_message(info, -1);
    std::longjmp(static_cast<Manager*>(info->err)->escape, 1);
  };

  jpeg_create_decompress(&decoder);
  // An error comes back here with 1, which skips the decoding but still reaches the destruction
  // below.
  if (setjmp(manager.escape) == 0) {
    jpeg_mem_src(&decoder, stream.data(), stream.size());
    jpeg_read_header(&decoder, TRUE);
    // Must follow jpeg_read_header, which sets a default. Gray images also come out with 3 bytes a
    // pixel, as the buffer size assumes.
    decoder.out_color_space = JCS_RGB;
    jpeg_start_decompress(&decoder);
    decoded.width = decoder.output_width;
    decoded.height = decoder.output_height;
    decoded.rgb.resize(std::size_t{3} * decoded.width * decoded.height);
    while (decoder.output_scanline < decoder.output_height) {
      JSAMPROW row = &decoded.rgb[std::size_t{3} * decoded.width * decoder.output_scanline];
      jpeg_read_scanlines(&decoder, &row, 1);
    }
    jpeg_finish_decompress(&decoder);
  }
  jpeg_destroy_decompress(&decoder);
  return decoded;
}

std::vector<u8> jpeg::TestField::Make(u8 (*sample)(int x, int y, int channel)) const {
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
  // Must follow jpeg_set_defaults, which turns the JFIF segment on. Without that segment APP1
  // comes right behind SOI, so its contents start at byte 2 + 2 + 2 = 6.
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
  // Pads to a multiple of 16, so 1000 bytes become 1008. fieldSize is taken before this, and
  // paddedFieldSize after it.
  field.resize((field.size() + 15) / 16 * 16, 0xFF);
  header.paddedFieldSize = static_cast<u32>(field.size());
  header.nextFieldOffset = anotherFollows ? header.paddedFieldSize : 0;
  ByteWriter writer({&field[6], MotionJpegHeader::kSize});  // behind SOI, marker and length
  WriteMotionJpegHeader(header, writer);
  return field;
}
