#pragma once

#include <csetjmp>
#include <span>
#include <string>
#include <vector>

#include "codecs/jpeg/libjpeg.h"
#include "support/types.h"

// For tests: what an independent decoder makes of a JPEG stream.
struct DecodedJpeg {
  std::string complaint;  // the first error or warning; a sound stream has none
  int width = 0, height = 0;
  std::vector<u8> rgb;
};

inline DecodedJpeg DecodeJpeg(std::span<const u8> stream) {
  struct Manager : jpeg_error_mgr {
    DecodedJpeg* decoded;
    std::jmp_buf escape;
  };
  DecodedJpeg decoded;
  Manager manager;
  manager.decoded = &decoded;

  jpeg_decompress_struct decoder;
  decoder.err = jpeg_std_error(&manager);
  manager.emit_message = [](j_common_ptr info, int level) {
    auto& complaint = static_cast<Manager*>(info->err)->decoded->complaint;
    char text[JMSG_LENGTH_MAX];
    info->err->format_message(info, text);
    if (level < 0 && complaint.empty()) complaint = text;
  };
  manager.error_exit = [](j_common_ptr info) {
    info->err->emit_message(info, -1);
    std::longjmp(static_cast<Manager*>(info->err)->escape, 1);
  };

  jpeg_create_decompress(&decoder);
  if (setjmp(manager.escape) == 0) {
    jpeg_mem_src(&decoder, stream.data(), stream.size());
    jpeg_read_header(&decoder, TRUE);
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
