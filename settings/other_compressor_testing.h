/*
 * Registers a fake sound compressor and records what it is told, so that tests can compare it with
 * what they expect. The component calls Answer, which notes each request for information and
 * passes it to Get or Set. All state is static and thus shared by every instance, so a test calls
 * Register first to start from nothing.
 */
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "host/handle_bytes.h"
#include "host/sound_component_calls.h"
#include "standin/test_orders.h"
#include "support/byte_order.h"

// A sound compressor of another maker for tests of what compressors are told and asked. It takes
// two rates, halves them, and finds the end of its settings by their last atom alone.
struct OtherCompressor {
  static constexpr FourCC kFormat = 'othr';
  // 16.16 fixed point, so these are 32000 and 16000 samples a second.
  static constexpr u32 kRates[] = {32000u << 16, 16000u << 16};

  static inline FourCC settingsName;  // 'evaw' or 'wave'; it does not know the other
  static inline std::vector<u8> settings;
  static inline u32 rate, channels;
  static inline std::string notes;  // all types of information, with = where one was set

  static void Register(FourCC nameOfSettings) {
    settingsName = nameOfSettings;
    settings.clear();
    rate = channels = 0;
    notes.clear();
    const ComponentSpec spec{'scom', kFormat, 'mine', 0x800, 0};  // stereo
    // The component outlives a test, so a later call only resets the state above and does not
    // register twice.
    if (HostComponentNextMatch(0, &spec)) return;
    const Component codec = HostComponentRegister(&spec, Answer, 1, nullptr, nullptr, nullptr);
    const u8 hasRateListAndChangesRate[8] = {0, 0, 0, 0, 0, 0, 0, 12};
    StandInPublishResource(codec, 'snfo', 1, sizeof hasRateListAndChangesRate,
                           hasRateListAndChangesRate);
  }

 private:
  static ComponentResult Answer(ComponentParamBlock* block, void*) {
    // Selector 2 hands over the source, which this component closes when it is closed itself.
    if (block->selector == 2) source = static_cast<Instance>(block->params[1]);
    if (block->selector == -2) return HostComponentCloseInstance(std::exchange(source, 0));
    const auto type = static_cast<FourCC>(block->params[1]);
    void* const value = reinterpret_cast<void*>(block->params[2]);
    if (block->selector != 259 && block->selector != 260) return 0;
    u8 letters[4];
    StoreBig(letters, type);
    // Setting 'cprt' and then asking for 'cort' leaves "cprt= cort " here.
    notes.append(letters, letters + 4).append(block->selector == 260 ? "= " : " ");
    return block->selector == 260 ? Set(type, value) : Get(type, value);
  }

  static inline Instance source = 0;

  static ComponentResult Set(FourCC type, const void* value) {
    if (type == settingsName) {
      const u8* atom = static_cast<const u8*>(value);
      // Each atom begins with its own size, header included, and then its type. An atom of type 0
      // ends the walk and is not copied, so a lone end atom leaves the settings empty.
      for (settings.clear(); LoadBig<FourCC>(atom + 4) != 0; atom += LoadBig<u32>(atom))
        settings.insert(settings.end(), atom, atom + LoadBig<u32>(atom));
      return 0;
    }
    if (type != 'cprt' && type != 'cpct') return kSoundInfoUnknown;
    (type == 'cprt' ? rate : channels) = *static_cast<const u32*>(value);
    return 0;
  }

  static ComponentResult Get(FourCC type, void* value) {
    // The answer is a single end atom of 8 bytes, whatever was set before. A rate set to 32000 is
    // likewise answered under 'cort' as 16000.
    if (type == settingsName) {
      *static_cast<Handle*>(value) = NewHandle(std::vector<u8>{0, 0, 0, 8, 0, 0, 0, 0}).Take();
    } else if (type == 'crtl') {
      const auto* bytes = reinterpret_cast<const u8*>(kRates);
      *static_cast<SoundRateList*>(value) = {2, NewHandle({bytes, sizeof kRates}).Take()};
    } else if (type == 'cort') {
      *static_cast<u32*>(value) = rate / 2;
    } else if (type == 'cmfa') {
      *static_cast<PacketFormatInfo*>(value) = {
          sizeof(PacketFormatInfo), kFormat, -1, 1, 1, 1, 2, 0};
    } else {
      return kSoundInfoUnknown;
    }
    return 0;
  }
};
