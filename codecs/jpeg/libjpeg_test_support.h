#pragma once

#include <jpeglib.h>

#include <cstdio>
#include <cstdlib>
#include <span>
#include <vector>

#include "support/types.h"

// Reads and writes JPEG images with libjpeg, for tests that hold this library against it.
namespace libjpeg {

struct Pixels {
  int width = 0, height = 0, channels = 0;
  std::vector<u8> bytes;
  bool operator==(const Pixels&) const = default;
};

struct Failure {};

// Counts warnings and turns errors into exceptions, as libjpeg's own handler ends the process.
struct ErrorManager : jpeg_error_mgr {
  ErrorManager() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr) { throw Failure(); };
    emit_message = [](j_common_ptr info, int level) { info->err->num_warnings += level < 0; };
  }
};

// The decoded pixels, or none when libjpeg finds anything to complain about, a warning included.
inline Pixels Decode(std::span<const u8> image) {
  Pixels pixels;
  ErrorManager error;
  jpeg_decompress_struct info{};
  info.err = &error;
  jpeg_create_decompress(&info);
  try {
    jpeg_mem_src(&info, image.data(), image.size());
    jpeg_read_header(&info, TRUE);
    jpeg_start_decompress(&info);
    pixels.width = info.output_width;
    pixels.height = info.output_height;
    pixels.channels = info.output_components;
    const std::size_t rowBytes = std::size_t{info.output_width} * info.output_components;
    pixels.bytes.resize(rowBytes * info.output_height);
    while (info.output_scanline < info.output_height) {
      JSAMPROW row = &pixels.bytes[rowBytes * info.output_scanline];
      jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
  } catch (Failure) {
    ++error.num_warnings;
  }
  jpeg_destroy_decompress(&info);
  return error.num_warnings == 0 ? pixels : Pixels{};
}

struct EncodeOptions {
  int quality = 75;
  int sampling = 0x22;  // of the first component: across, down
  int restartInterval = 0;
  bool ownHuffmanTables = false;
  std::vector<u8> app1{};  // stored as it is, when not empty
};

// libjpeg writes one segment for each table.
inline std::vector<u8> Encode(const Pixels& pixels, const EncodeOptions& options) {
  ErrorManager error;
  jpeg_compress_struct info{};
  info.err = &error;
  jpeg_create_compress(&info);
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&info, &bytes, &size);
  info.image_width = pixels.width;
  info.image_height = pixels.height;
  info.input_components = pixels.channels;
  info.in_color_space = pixels.channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
  jpeg_set_defaults(&info);
  jpeg_set_quality(&info, options.quality, TRUE);
  info.comp_info[0].h_samp_factor = options.sampling >> 4;
  info.comp_info[0].v_samp_factor = options.sampling & 15;
  info.restart_interval = options.restartInterval;
  info.optimize_coding = options.ownHuffmanTables;
  jpeg_start_compress(&info, TRUE);
  if (!options.app1.empty())
    jpeg_write_marker(&info, JPEG_APP0 + 1, options.app1.data(), options.app1.size());
  while (info.next_scanline < info.image_height) {
    JSAMPROW row = const_cast<u8*>(
        &pixels.bytes[std::size_t{info.next_scanline} * pixels.width * pixels.channels]);
    jpeg_write_scanlines(&info, &row, 1);
  }
  jpeg_finish_compress(&info);
  jpeg_destroy_compress(&info);
  std::vector<u8> image(bytes, bytes + size);
  std::free(bytes);
  return image;
}

}  // namespace libjpeg
