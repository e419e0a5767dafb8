#pragma once

#include <deque>
#include <vector>

#include "host/component_calls.h"
#include "host/owned_instance.h"
#include "host/sound_component_calls.h"
#include "standin/host_testing.h"

// For tests of sound components: a chain whose source hands out buffers that the test lines up.
namespace audio {

// Records what else reaches it. A buffer's memory ends with its data.
class ScriptedSource {
 public:
  struct Buffer {
    ExtendedSoundBufferRecord record;
    std::vector<u8> bytes;
  };

  void Add(FourCC format, u16 channels, u16 sampleSize, u32 frames, std::vector<u8> bytes,
           u32 flags = 0) {
    ExtendedSoundBufferRecord record{};
    record.base = {flags, format, channels, sampleSize, 48000u << 16, frames, nullptr, 0};
    record.extendedFlags = ExtendedSoundBufferRecord::kHasBufferSize;  // if it is extended
    record.bufferSize = static_cast<u32>(bytes.size());
    buffers.push_back({record, std::vector<u8>(bytes)});
  }

  Instance Open() {
    const ComponentSpec spec{'sour', 'test', 'test', 0, 0};
    const Component component = HostComponentRegister(&spec, Answer, 1, nullptr, nullptr, nullptr);
    OwnedInstance& instance = instances_.emplace_back(HostComponentOpenInstance(component));
    HostComponentSetStorage(instance.Get(), this);
    return instance.Get();
  }

  // The record that it handed out last.
  const SoundBufferRecord& Given() const { return given_.record.base; }

  std::deque<Buffer> buffers;
  ComponentResult result = 0;       // of all calls but those for data
  ComponentResult resultAtEnd = 0;  // with 0 there is a record without frames
  bool hasNoRecord = false;         // then null in its place
  std::vector<i16> selectors;       // that came here, but those for data
  SoundBufferRecord requestedOutput{};

 private:
  static ComponentResult Answer(ComponentParamBlock* block, void* storage) {
    auto* const source = static_cast<ScriptedSource*>(storage);
    if (!source) return 0;  // opening
    if (block->selector == 4)
      return source->GetSourceData(reinterpret_cast<SoundBufferRecord**>(block->params[0]));
    source->selectors.push_back(block->selector);
    if (block->selector == 5)
      source->requestedOutput = *reinterpret_cast<const SoundBufferRecord*>(block->params[0]);
    return source->result;
  }

  ComponentResult GetSourceData(SoundBufferRecord** record) {
    if (buffers.empty()) {
      if (resultAtEnd != 0 || hasNoRecord) {
        *record = nullptr;
        return resultAtEnd;
      }
      given_.record.base.sampleCount = 0;
    } else {
      given_ = std::move(buffers.front());
      buffers.pop_front();
      given_.record.base.buffer = given_.bytes.data();
    }
    *record = &given_.record.base;
    return 0;
  }

  Buffer given_{};
  std::vector<OwnedInstance> instances_;  // while one is open, its component stays registered
};

class SoundChainTest : public HostTest {
 protected:
  // Opens the component with the source behind it.
  void OpenChain(FourCC type, FourCC subtype) {
    component = HostComponentOpenDefault(type, subtype);
    ASSERT_NE(component, 0u);
    CallSoundComponentSetSource(component, 0, source.Open());
    source.selectors.clear();
  }
  void TearDown() override {
    HostComponentCloseInstance(component);
    HostTest::TearDown();
  }

  // One call for data. The record is a copy; null pointers become one of zeros.
  SoundBufferRecord Pull() {
    SoundBufferRecord* record = nullptr;
    result = CallSoundComponentGetSourceData(component, &record);
    return record ? *record : SoundBufferRecord{};
  }

  // Calls until there is nothing more, and joins the data.
  std::vector<u8> PullAll() {
    std::vector<u8> joined;
    for (SoundBufferRecord record = Pull(); record.sampleCount > 0; record = Pull()) {
      joined.insert(joined.end(), record.buffer, record.buffer + ByteCount(record));
    }
    return joined;
  }

  u32 ByteCount(const SoundBufferRecord& record) {
    if (record.format == 'raw ' || record.format == 'sowt')
      return record.sampleCount * record.channels * record.sampleSize / 8;
    PacketFormatInfo info{};
    info.recordSize = sizeof info;
    CallSoundComponentGetInfo(component, 0, 'cmfa', &info);
    return record.sampleCount / info.samplesPerPacket * info.bytesPerPacket * record.channels;
  }

  ScriptedSource source;
  Instance component = 0;
  ComponentResult result = 0;  // of the last Pull
};

}  // namespace audio
