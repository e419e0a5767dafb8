/*
 * Decodes one JPEG frame straight into the rows of a pixel map of the same size. DrawJpegFrame
 * sets up libjpeg's error handling and cleanup, then Decode does the work. A fatal error jumps
 * back into Decode, which returns false, and DrawJpegFrame reports kDamagedData.
 */
#include "standin/images/jpeg_frames.h"

#include <csetjmp>

#include "codecs/jpeg/libjpeg.h"
#include "standin/drawing/pixel_maps.h"
#include "support/scope_exit.h"

namespace {

struct Errors : jpeg_error_mgr {
  std::jmp_buf onFailure;
};

// libjpeg leaves this by a long jump when it fails, so nothing here may need a destructor.
bool Decode(jpeg_decompress_struct& decoder, Errors& errors, std::span<const u8> frame,
            const PixMap& pixels) {
  if (setjmp(errors.onFailure)) return false;
  jpeg_create_decompress(&decoder);
  jpeg_mem_src(&decoder, frame.data(), frame.size());
  jpeg_read_header(&decoder, TRUE);
  if (decoder.image_width != static_cast<u32>(WidthOf(pixels.bounds)) ||
      decoder.image_height != static_cast<u32>(HeightOf(pixels.bounds)))
    return false;
  decoder.out_color_space = JCS_EXT_ARGB;
  jpeg_start_decompress(&decoder);
  for (i32 y = pixels.bounds.top; y < pixels.bounds.bottom; ++y) {
    u8* row = PixelAt(pixels, pixels.bounds.left, y);
    jpeg_read_scanlines(&decoder, &row, 1);
  }
  // A warning means that libjpeg got over damaged data: the rows are drawn by then, yet the frame
  // still counts as damaged.
  return errors.num_warnings == 0;
}

}  // namespace

Status DrawJpegFrame(ImageDescHandle, std::span<const u8> frame, const PixMap& pixels) {
  Errors errors;
  jpeg_decompress_struct decoder{};
  decoder.err = jpeg_std_error(&errors);
  errors.error_exit = [](j_common_ptr failed) {
    std::longjmp(static_cast<Errors*>(failed->err)->onFailure, 1);
  };
  errors.output_message = [](j_common_ptr) {};
  // Stands here and not in Decode, which the long jump leaves: by the time this runs Decode has
  // returned, so the decoder is freed after a failure too.
  const ScopeExit release([&decoder] { jpeg_destroy_decompress(&decoder); });
  return Decode(decoder, errors, frame, pixels) ? kSuccess : kDamagedData;
}
