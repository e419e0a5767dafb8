#pragma once

#include "host/settings_calls.h"
#include "settings/stdvideo/geometry.h"
#include "settings/test_image.h"

namespace stdvideo {

// The record of one open instance. All that is stored lives in its StdC.
struct Video {
  Instance self = 0;
  Instance stdc = 0;
  Size source;
  FourCC sessionScalingMode = 0;  // for sessions whose settings have none that a session knows
  settings::TestImage testImage;

  // Zeros for a setting that is absent.
  template <class T>
  T Read(FourCC type) const {
    T value{};
    CallStdCompressionGetInfo(stdc, type, &value);
    return value;
  }
  template <class T>
  ComponentResult Write(FourCC type, const T& value) {
    return CallStdCompressionSetInfo(stdc, type, &value);
  }
};

// defaults.cpp
ComponentResult DefaultsFromPicture(Video* video, PictureHandle picture, i16 motion);
ComponentResult DefaultsFromPictureFile(Video* video, i16 file, i16 motion);
ComponentResult DefaultsFromPixMap(Video* video, PixMapHandle map, i16 motion);
// Adds the defaults to what it lacks; what was set stays.
ComponentResult EnsureSettings(Video* video);

// dialog/request_settings.cpp
ComponentResult RequestSequenceSettings(Video* video);  // 1 = cancelled

// properties.cpp
ComponentResult GetPropertyInfo(Video* video, FourCC propertyClass, FourCC id, FourCC* type,
                                u32* size, u32* flags);
ComponentResult GetProperty(Video* video, FourCC propertyClass, FourCC id, u32 bufferSize,
                            void* value, u32* sizeUsed);
ComponentResult SetProperty(Video* video, FourCC propertyClass, FourCC id, u32 size,
                            const void* value);
StoredGeometry ReadStoredGeometry(const Video& video);
// Opens the chosen compressor with its settings to ask it. -8971 when none is named.
ComponentResult AskEncoder(const Video& video, EncoderAnswers* answers);

// settings_atoms.cpp
ComponentResult SettingsToAtoms(Video* video, AtomContainer* container);
ComponentResult SettingsFromAtoms(Video* video, AtomContainer container);

// summary.cpp
ComponentResult GetSummary(Video* video, Handle* text);
ComponentResult GetSummaryString(Video* video, KWString* string);

}  // namespace stdvideo
