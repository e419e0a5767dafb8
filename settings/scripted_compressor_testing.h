/*
 * Acts as an image compressor that the host can open, and lets a test drive it through static
 * members. Register puts it up with the host; from then on each Compress call records the request
 * in asked, hands it to script and plays the frame that script returns. The static members are
 * shared by all instances, so a test calls Register before it sets a script of its own.
 */
#pragma once

#include <cstring>
#include <functional>
#include <vector>

#include "host/image_codec_calls.h"
#include "host/images.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"

// An image compressor for tests: a test says what becomes of each frame, and sees what was asked.
struct ScriptedCompressor {
  struct Frame {
    u32 size = 10;
    u8 similarity = 0;
    Status status = kSuccess;
  };
  struct Asked {
    bool keyFrame;
    DataRateParams dataRate;
    CodecProgressRecord progress;
  };

  // GetLargestSize reports this, so a script's frame must not be larger: Compress fills as many
  // bytes as the frame's size says.
  static constexpr u32 kLargestFrame = 100'000;

  static inline std::function<Frame(const Asked&)> script;
  static inline std::vector<Asked> asked;
  static inline std::vector<u8> codecSettings;  // what the last instance was given
  static inline Component component = 0;

  // Registers the compressor once in a program, as codec type 'test' and 'avc1'.
  static void Register() {
    // Script and records start afresh, so calls from an earlier test do not show.
    script = [](const Asked&) { return Frame(); };
    asked.clear();
    codecSettings.clear();
    // component ends as the one for 'test', the last of the two.
    for (const FourCC codecType : {'avc1', 'test'}) {
      const ComponentSpec spec{'imco', codecType, 'mine', 0, 0};
      component = HostComponentRegister(&spec, Dispatch<Selectors>, 1, nullptr, nullptr, nullptr);
    }
  }

 private:
  struct Record {
    Instance self;
  };

  static ComponentResult Open(void*, Instance self) {
    return NewInstanceRecord<Record>(self) ? kSuccess : kOutOfMemory;
  }
  static ComponentResult Close(Record* record, Instance) { return FreeInstanceRecord(record); }

  static ComponentResult GetInfo(Record*, CodecTraits* traits) {
    *traits = {.name = {8, 'S', 'c', 'r', 'i', 'p', 't', 'e', 'd'},
               .reserved32 = {},
               .compressFlags = CodecTraits::kMakesDifferenceFrames |
                                CodecTraits::kCanReorderFrames | CodecTraits::kCanRunPasses |
                                CodecTraits::kCanLimitDataRate,
               .depthFlags = CodecTraits::kDepth8 | CodecTraits::kDepth24 | CodecTraits::kDepth32,
               .reserved52 = {}};
    return 0;
  }
  static ComponentResult GetTime(Record*, PixMapHandle, const Rect*, i16, u32* spatialQuality, u32*,
                                 u32*) {
    // Makes an odd quality even, such as 513 to 512, which a test can see in the quality that
    // comes back.
    if (spatialQuality) *spatialQuality &= ~1u;
    return 0;
  }
  static ComponentResult GetLargestSize(Record*, PixMapHandle, const Rect*, i16, u32, u32* size) {
    *size = kLargestFrame;
    return 0;
  }
  static ComponentResult SetSettings(Record*, Handle settings) {
    const u8* bytes = static_cast<u8*>(*settings);
    codecSettings.assign(bytes, bytes + HostHandleSize(settings));
    return 0;
  }
  static ComponentResult Describe(Record*, Handle* text) {
    // 10 letters, without the terminating zero.
    return HostHandleFromBytes("Of its own", text, 10);
  }
  static ComponentResult PreCompress(Record*, FrameCompressRequest*) { return 0; }
  static ComponentResult Compress(Record*, FrameCompressRequest* request) {
    // The data rate is copied, since the request's pointer need not outlast the call; null gives a
    // record of zeros.
    asked.push_back({(request->callerFlags & FrameCompressRequest::kForceKeyFrame) != 0,
                     request->dataRate ? *request->dataRate : DataRateParams{}, request->progress});
    const Frame frame = script(asked.back());
    // Each byte of the frame is its similarity, so a test can tell frames apart by their content.
    std::memset(request->data, frame.similarity, frame.size);
    DescriptionOf(request->description).dataSize = static_cast<i32>(frame.size);
    // From a whole number to 16.16: 255 becomes 0x00FF0000.
    request->similarity = frame.similarity << 16;
    // With a failing status, too, data and size have been written.
    return frame.status;
  }

  using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<1>, On<0, GetInfo>,
                                  On<1, GetTime>, On<2, GetLargestSize>, On<3, PreCompress>,
                                  On<4, Compress>, On<13, SetSettings>, On<26, Describe>>;
};
