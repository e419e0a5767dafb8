/*
 * Lets the user choose a byte order in a modal dialog: Show turns the order into the states of two
 * items, and Apply turns a hit on either back into an order.
 */
#include "codecs/audio/wide_pcm_dialog.h"

#include "dialogs/dialog_runner.h"

namespace audio {
namespace {

enum Item : i16 { kBigEndian = 3, kLittleEndian };

i16 DialogOf(FourCC format) {
  if (format == 'fl32') return -20444;
  if (format == 'fl64') return -20558;
  // Any format not named above gets the last dialog, as 'in32' does.
  return format == 'in24' ? -20605 : -20603;
}

ItemStates Show(std::endian order) {
  return {{.item = kBigEndian, .value = order == std::endian::big},
          {.item = kLittleEndian, .value = order == std::endian::little}};
}

Reaction Apply(std::endian& order, const Hit& hit) {
  if (hit.item == kBigEndian) order = std::endian::big;
  if (hit.item == kLittleEndian) order = std::endian::little;
  return {};
}

}  // namespace

void AskForByteOrder(Instance self, FourCC format, std::endian& order) {
  ModalDialog dialog(self, DialogOf(format), nullptr, kPlainDialog);
  RunDialog(dialog, order, Show, Apply);
}

}  // namespace audio
