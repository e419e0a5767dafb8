/*
 * Opens a settings component for each test and closes it afterwards, with helpers that set, read
 * and store its settings through the host's calls. Set, Has and Summary work on settings_, while
 * Get and GetBytes can also take another instance, such as one from OpenSettings, which the test
 * then has to close itself.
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
    // kind_ is read here, so a derived fixture has to change it before this runs.
    settings_ = HostComponentOpenDefault('scdi', kind_);
  }
  void TearDown() override {
    // Closed before the worlds go, so that pixels given to the component outlast it.
    EXPECT_EQ(HostComponentCloseInstance(settings_), kSuccess);
    for (const Offscreen world : worlds_) HostOffscreenRelease(world);
    HostTest::TearDown();
  }

  static Instance OpenSettings() { return HostComponentOpenDefault('scdi', 'imag'); }

  template <class T>
  ComponentResult Set(FourCC type, const T& value) {
    // The component gets the address of the value; for a handle that is the address of the handle,
    // not of its bytes.
    return CallStdCompressionSetInfo(settings_, type, &value);
  }
  ComponentResult SetBytes(FourCC type, std::span<const u8> bytes) {
    // Freed on return, so the component must not rely on this handle afterwards.
    const OwnedHandle handle = NewHandle(bytes);
    return Set(type, handle.Get());
  }

  template <class T>
  static T Get(Instance settings, FourCC type) {
    // Stays zero if the call writes nothing, so the test goes on with a defined value.
    T value{};
    EXPECT_EQ(CallStdCompressionGetInfo(settings, type, &value), 0);
    return value;
  }
  template <class T>
  T Get(FourCC type) {
    return Get<T>(settings_, type);
  }
  static std::vector<u8> GetBytes(Instance settings, FourCC type) {
    // The handle that the component gives is the caller's to free, which happens once its bytes
    // are copied.
    return BytesIn(OwnedHandle(Get<Handle>(settings, type)));
  }
  std::vector<u8> GetBytes(FourCC type) { return GetBytes(settings_, type); }

  // Pixels of 16 x 16, all 0, that last as long as the test.
  PixMapHandle NewPixels(i16 depth, ColourTable colours = nullptr) {
    constexpr Rect bounds{0, 0, 16, 16};
    EXPECT_EQ(HostOffscreenNew(&worlds_.emplace_back(), depth, &bounds, colours, nullptr, 0), 0);
    return HostOffscreenPixmap(worlds_.back());
  }

  // A picture of images, drawn one over the other.
  static OwnedHandle Draw(const std::vector<PixMapHandle>& images) {
    constexpr Rect frame{0, 0, 16, 16};
    OwnedHandle picture(HostPictureRecordBegin(&frame));
    // Copying an image onto itself leaves its pixels as they are, while the open picture records
    // the drawing.
    for (const PixMapHandle image : images)
      HostPixelsCopy(image, image, &frame, &frame, 0, nullptr);
    HostPictureRecordEnd();
    return picture;
  }

  // Null asks for no value, just whether there is one.
  bool Has(FourCC type) { return CallStdCompressionGetInfo(settings_, type, nullptr) == 0; }

  static std::vector<u8> BytesIn(const OwnedHandle& handle) {
    const std::span<u8> bytes = HandleBytes(handle.Get());
    return {bytes.begin(), bytes.end()};
  }
  static OwnedHandle Stored(Instance settings) {
    OwnedHandle container;
    EXPECT_EQ(CallStdCompressionGetSettingsAtoms(settings, container.Out()), 0);
    return container;
  }
  std::string Summary() const {
    OwnedHandle text;
    EXPECT_EQ(CallStdCompressionGetSettingsDescription(settings_, text.Out()), 0);
    const std::vector<u8> letters = BytesIn(text);
    return {letters.begin(), letters.end()};
  }

  // Stores, restores into a fresh instance and stores again, also with memory failing.
  void ExpectContainerComesBack() const {
    const OwnedHandle stored = Stored(settings_);
    FailEachAllocation([&] {
      Instance fresh = 0;
      OwnedHandle again;
      ComponentResult result = HostComponentOpenDefaultOut('scdi', kind_, &fresh);
      if (result == 0) result = CallStdCompressionSetSettingsAtoms(fresh, stored.Get());
      if (result == 0) result = CallStdCompressionGetSettingsAtoms(fresh, again.Out());
      // A run may fail, but one that reports success must give the same bytes.
      EXPECT_TRUE(result != 0 || BytesIn(again) == BytesIn(stored));
      HostComponentCloseInstance(fresh);
      return static_cast<Status>(result);
    });
  }

  FourCC kind_ = 'imag';  // of the component under test
  Instance settings_ = 0;

 private:
  std::vector<Offscreen> worlds_;
};
