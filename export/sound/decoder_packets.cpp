/*
 * Asks a format's decoder how its packets are made up, and builds the settings that an MPEG-4
 * audio decoder needs for such a question. A missing decoder, refused settings or no answer leave
 * the packets empty with a status of success; only a lack of memory is reported.
 */
#include "export/sound/decoder_packets.h"

#include "export/questions.h"
#include "host/locked_handle.h"
#include "host/owned_instance.h"
#include "host/sound_component_calls.h"
#include "support/byte_writer.h"

namespace exporting {

Status AskDecoderForPackets(FourCC format, std::span<const u8> settings, bool mayVary,
                            std::optional<PacketFormatInfo>& packets) {
  packets.reset();
  MemoryWatch watch;
  OwnedInstance decoder;
  if (!watch(HostComponentOpenDefaultOut('sdec', format, decoder.Out()))) return watch.Failure();

  // The result is ignored: a decoder that does not know this selector can still answer the
  // question below.
  if (mayVary) CallSoundComponentSetInfo(decoder.Get(), 0, 'cvbr', reinterpret_cast<void*>(1));
  if (!settings.empty()) {
    const OwnedHandle chain = NewLockedHandle(settings);
    if (!watch(CallSoundComponentSetInfo(decoder.Get(), 0, 'wave', *chain.Get())))
      return watch.Failure();
  }
  PacketFormatInfo info{};
  info.recordSize = sizeof info;
  if (watch(CallSoundComponentGetInfo(decoder.Get(), 0, 'cmfa', &info))) packets = info;
  return watch.Failure();
}

std::vector<u8> Mpeg4AudioSettings(std::span<const u8> cookie) {
  constexpr u32 kAtomWithWord = 12, kEndAtom = 8;
  // Three atoms of size, type and one word, the last one lengthened by the cookie, then an end
  // atom. A cookie of 2 bytes makes 36 + 2 + 8 = 46 bytes, with 14 as the size of 'esds'.
  std::vector<u8> chain(3 * kAtomWithWord + cookie.size() + kEndAtom);
  ByteWriter writer(chain);
  const auto add = [&](std::initializer_list<u32> words) {
    for (const u32 word : words) writer.Big(word);
  };
  add({kAtomWithWord, 'frma', 'mp4a'});
  add({kAtomWithWord, 'mp4a', 0});
  add({kAtomWithWord + static_cast<u32>(cookie.size()), 'esds', 0});
  writer.Bytes(cookie);
  add({kEndAtom, 0});
  return chain;
}

}  // namespace exporting
