/*
 * Gives each test a freshly opened instance of the settings component, with short calls to set and
 * read its settings by four-character code. It also makes pixels and pictures to serve as test
 * images. Fixtures that override SetUp or TearDown must call these too, since the instance is
 * opened and closed here.
 */
#pragma once

#include <vector>

#include "host/components.h"
#include "host/drawing.h"
#include "host/handle_bytes.h"
#include "host/offscreens.h"
#include "host/settings_calls.h"
#include "settings/records.h"
#include "standin/host_testing.h"

// Tests that use the settings component as its clients do, through the host.
class SettingsTest : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    settings_ = OpenSettings();
  }
  void TearDown() override {
    // The instance goes first, as it may have been given pixels of these offscreens as its test
    // image.
    EXPECT_EQ(HostComponentCloseInstance(settings_), kSuccess);
    for (const Offscreen world : worlds_) HostOffscreenRelease(world);
    HostTest::TearDown();
  }

  // The caller closes what it opens; only settings_ is closed by the fixture.
  static Instance OpenSettings() { return HostComponentOpenDefault('scdi', 'imag'); }

  // No size is passed on, so T must have exactly the layout that the setting has: u8 for 'bfra',
  // for example.
  template <class T>
  ComponentResult Set(FourCC type, const T& value) {
    return CallStdCompressionSetInfo(settings_, type, &value);
  }
  ComponentResult SetBytes(FourCC type, std::span<const u8> bytes) {
    // The handle lives only for the duration of the call.
    const OwnedHandle handle = NewHandle(bytes);
    return Set(type, handle.Get());
  }

  template <class T>
  static T Get(Instance settings, FourCC type) {
    T value{};
    EXPECT_EQ(CallStdCompressionGetInfo(settings, type, &value), 0);
    return value;
  }
  template <class T>
  T Get(FourCC type) {
    return Get<T>(settings_, type);
  }
  static std::vector<u8> GetBytes(Instance settings, FourCC type) {
    // Takes ownership of the handle received, so the bytes are copied out before it is released.
    const OwnedHandle handle(Get<Handle>(settings, type));
    const std::span<u8> bytes = HandleBytes(handle.Get());
    return {bytes.begin(), bytes.end()};
  }
  std::vector<u8> GetBytes(FourCC type) { return GetBytes(settings_, type); }

  // Pixels of 16 x 16, all 0, that last as long as the test.
  PixMapHandle NewPixels(i16 depth, ColourTable colours = nullptr) {
    constexpr Rect bounds{0, 0, 16, 16};
    // The pixmap belongs to the offscreen, which worlds_ keeps until TearDown.
    EXPECT_EQ(HostOffscreenNew(&worlds_.emplace_back(), depth, &bounds, colours, nullptr, 0), 0);
    return HostOffscreenPixmap(worlds_.back());
  }

  // A picture of images, drawn one over the other.
  static OwnedHandle Draw(const std::vector<PixMapHandle>& images) {
    constexpr Rect frame{0, 0, 16, 16};
    OwnedHandle picture(HostPictureRecordBegin(&frame));
    // Each image is copied onto itself: what counts is that the copy is recorded in the picture.
    for (const PixMapHandle image : images)
      HostPixelsCopy(image, image, &frame, &frame, 0, nullptr);
    HostPictureRecordEnd();
    return picture;
  }

  // With no place for a value, the call only tells whether the setting is there.
  bool Has(FourCC type) { return CallStdCompressionGetInfo(settings_, type, nullptr) == 0; }

  Instance settings_ = 0;

 private:
  std::vector<Offscreen> worlds_;
};
