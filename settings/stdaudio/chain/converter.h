/*
 * Wraps one host converter: Open makes it for a pair of formats, and its properties are then read
 * and written by id, as plain values or as bytes of any length. A converter that was not opened
 * tests false.
 */
#pragma once

#include <optional>

#include "host/audio_converters.h"
#include "host/owned.h"
#include "settings/stdaudio/model/bytes.h"

namespace stdaudio {

// Owns one of the host's audio converters, or none.
class Converter {
 public:
  AudioStatus Open(const StreamFormatRecord& from, const StreamFormatRecord& to) {
    return HostAudioConverterOpen(&from, &to, converter_.Out());
  }

  AudioConverter Get() const { return converter_.Get(); }
  explicit operator bool() const { return Get() != nullptr; }

  struct Extent {
    u32 size = 0;  // 0 = it has no such property
    Bool8 isWritable = 0;
  };
  // A failed question counts as size 0, whatever the host may have written before it failed.
  Extent Describe(FourCC id) const {
    Extent extent;
    const AudioStatus status =
        HostAudioConverterDescribeProperty(Get(), id, &extent.size, &extent.isWritable);
    return status == kSuccess ? extent : Extent{};
  }

  template <class T>
  AudioStatus Read(FourCC id, T& value) const {
    u32 size = sizeof value;
    return HostAudioConverterReadProperty(Get(), id, &size, &value);
  }
  template <class T>
  std::optional<T> Value(FourCC id) const {
    // Zeroed first, so that a property shorter than T does not leave stray bytes in the rest.
    T value{};
    return Read(id, value) == kSuccess ? std::optional(value) : std::nullopt;
  }
  // No bytes where it has no such property, or fails.
  AudioStatus ReadBytes(FourCC id, Bytes& bytes) const {
    // The size is asked first to make room, and the bytes are then cut to what the read reports:
    // 100 described and 60 read leave 60.
    u32 size = Describe(id).size;
    bytes.resize(size);
    const AudioStatus status =
        size > 0 ? HostAudioConverterReadProperty(Get(), id, &size, bytes.data()) : kSuccess;
    bytes.resize(status == kSuccess ? std::min(size, SizeOf(bytes)) : 0);
    return status;
  }

  AudioStatus WriteBytes(FourCC id, ByteView bytes) const {
    return HostAudioConverterWriteProperty(Get(), id, SizeOf(bytes), AddressOf(bytes));
  }
  template <class T>
  AudioStatus Write(FourCC id, const T& value) const {
    return WriteBytes(id, BytesOfValue(value));
  }

 private:
  Owned<AudioConverter, HostAudioConverterClose> converter_;
};

}  // namespace stdaudio
