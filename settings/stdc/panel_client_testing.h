/*
 * Registers a component whose storage is the test object itself, so that calls from the settings
 * read and write fields that a test can look at or preset. The selector table at the end leads
 * each call to a static handler: plain fields share the Get and Set templates, and calls with
 * several values or with handles have handlers of their own. The object registers and opens its
 * component when it is made and closes the instance when it goes.
 */
#pragma once

#include <tuple>
#include <vector>

#include "host/handle_bytes.h"
#include "host/settings_panel_calls.h"
#include "runtime/dispatch.h"

// A component in whose dialog the settings are shown; it keeps them as one would, and is its own
// owner.
class TestClient {
 public:
  TestClient() {
    constexpr ComponentSpec spec{'clnt', 'test', 'mine', 0, 0};
    const Component component =
        HostComponentRegister(&spec, Dispatch<Selectors>, 1, nullptr, nullptr, nullptr);
    instance = HostComponentOpenInstance(component);
    // The handlers get this pointer as self, so the object must stay where it is; copying is ruled
    // out for that reason and because two destructors would close one instance.
    HostComponentSetStorage(instance, this);
  }
  ~TestClient() { HostComponentCloseInstance(instance); }
  TestClient(const TestClient&) = delete;

  Instance instance;
  FourCC codecType = 'jpeg';
  i16 depth = 24;
  u32 spatialQuality = 300, temporalQuality = 200, keyFrameRate = 5, dataRate = 1000;
  Fixed frameRate = 25 << 16;
  std::vector<u8> codecSettings{1, 2};
  int dataRateCalls = 0;
  std::vector<PanelOwnerCompressor> ownCompressors;  // these know qualities up to 100

 private:
  // Serves selectors -1 and -2 alike and leaves the storage alone, which is not yet set while the
  // instance is being opened.
  static ComponentResult Open(void*, Instance) { return 0; }

  // The field is a template argument, so each use in the table below becomes a plain function of
  // its own that needs no further data.
  template <auto Member, class T>
  static ComponentResult Get(TestClient* self, T* value) {
    *value = self->*Member;
    return 0;
  }
  template <auto Member, class T>
  static ComponentResult Set(TestClient* self, T value) {
    self->*Member = value;
    return 0;
  }
  static ComponentResult GetTypes(TestClient*, Handle* types) {
    *types = nullptr;
    return 0;
  }
  static ComponentResult GetCompressor(TestClient* self, i16* depth, Component* codec, u32* spatial,
                                       u32* temporal, u32* keys) {
    // Both lists must keep the same order. The compressor is answered as 0, so the client names a
    // codec type but no particular component.
    std::tie(*depth, *codec, *spatial, *temporal, *keys) =
        std::tuple(self->depth, 0, self->spatialQuality, self->temporalQuality, self->keyFrameRate);
    return 0;
  }
  static ComponentResult SetCompressor(TestClient* self, i16 depth, Component, u32 spatial,
                                       u32 temporal, u32 keys) {
    // The component is not kept, so GetCompressor goes on answering 0.
    std::tie(self->depth, self->spatialQuality, self->temporalQuality, self->keyFrameRate) =
        std::tuple(depth, spatial, temporal, keys);
    return 0;
  }
  static ComponentResult SetDataRate(TestClient* self, u32 rate) {
    self->dataRate = rate;
    // Counted even if the rate is the same, so that a test can see a needless call.
    ++self->dataRateCalls;
    return 0;
  }
  static ComponentResult GetCodecData(TestClient* self, Handle* data) {
    *data = NewHandle(self->codecSettings).Take();
    return 0;
  }
  static ComponentResult SetCodecData(TestClient* self, Handle data) {
    // Copied, because the sender may dispose of its handle right after the call.
    const std::span<const u8> bytes = HandleBytes(data);
    self->codecSettings.assign(bytes.begin(), bytes.end());
    return 0;
  }
  static ComponentResult ListCompressors(TestClient* self, Handle list) {
    const auto bytes = std::as_bytes(std::span(self->ownCompressors));
    HostHandleResize(list, static_cast<u32>(bytes.size()));
    // Goes by the size that the handle has after resizing, so that a failed attempt to enlarge it
    // does not lead to writing past its end.
    std::ranges::copy(bytes.first(HostHandleSize(list)), static_cast<std::byte*>(*list));
    return 0;
  }
  // Lowers a spatial quality of 300 to 100 and leaves the temporal one as it is.
  static ComponentResult CorrectQualities(TestClient*, FourCC, i16, const Rect*, u32* spatial, u32*,
                                          u16*) {
    *spatial = std::min(*spatial, u32{100});
    return 0;
  }

  using Selectors =
      SelectorTable<On<-1, Open>, On<-2, Open>, On<1001, Get<&TestClient::instance, Instance>>,
                    On<1002, GetTypes>, On<1003, Get<&TestClient::codecType, FourCC>>,
                    On<1004, Set<&TestClient::codecType, FourCC>>, On<1005, GetCompressor>,
                    On<1006, SetCompressor>, On<1007, Get<&TestClient::frameRate, Fixed>>,
                    On<1008, Set<&TestClient::frameRate, Fixed>>,
                    On<1009, Get<&TestClient::dataRate, u32>>, On<1010, SetDataRate>,
                    On<1011, GetCodecData>, On<1012, SetCodecData>, On<1101, ListCompressors>,
                    On<1102, CorrectQualities>>;
};
