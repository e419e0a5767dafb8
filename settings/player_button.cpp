/*
 * Reads an indexed string from the resources and sends it to the default player component.
 */
#include "settings/player_button.h"

#include "host/handle_bytes.h"
#include "host/movie_player_calls.h"
#include "host/resources.h"

namespace settings {

void PlayerButtonHit(i16 index) {
  constexpr i16 kTexts = -19068;
  const Instance player = HostComponentOpenDefault('play', 0x00737464);
  if (!player) return;
  u8 text[256];
  HostGetIndexedString(text, kTexts, index);
  // The first byte is the length, so the characters start at 1.
  CallPlayerAction(player, kPlayerText, NewHandle({text + 1, text[0]}).Get());
  HostComponentCloseInstance(player);
}

}  // namespace settings
