#pragma once

#include <map>
#include <set>

#include "host/component_calls.h"
#include "host/owned_keelwork.h"
#include "settings/settings_testing.h"
#include "settings/stdaudio/model/layouts.h"
#include "standin/sound/audio_testing.h"

// An instance of StdAudio, used as its clients do.
class AudioClient {
 public:
  using Bytes = stdaudio::Bytes;
  using Ids = std::vector<u32>;

  AudioClient() : instance_(HostComponentOpenDefault('scdi', 'audi')) {}
  AudioClient(const AudioClient&) = delete;
  ~AudioClient() { HostComponentCloseInstance(instance_); }
  operator Instance() const { return instance_; }

  ComponentResult SetBytes(FourCC id, std::span<const u8> bytes, FourCC of = 'scda') const {
    return CallComponentSetProperty(instance_, of, id, stdaudio::SizeOf(bytes), bytes.data());
  }
  template <class T>
  ComponentResult Set(FourCC id, const T& value, FourCC of = 'scda') const {
    return SetBytes(id, settings::BytesOfValue(value), of);
  }
  template <class T>
  ComponentResult Set(FourCC id, const std::vector<T>& list) const {
    return SetBytes(id, stdaudio::BytesOfList(list));
  }
  ComponentResult SetFlat(std::span<const u8> flat) const {
    return Set('ssta', NewHandle(flat).Get());
  }
  void Convert(const StreamFormatRecord& from, const StreamFormatRecord& to) const {
    EXPECT_EQ(Set('isbd', from), kSuccess);
    EXPECT_EQ(Set('osbd', to), kSuccess);
  }

  template <class T>
  T Get(FourCC id, FourCC of = 'scda') const {
    T value{};
    EXPECT_EQ(CallComponentGetProperty(instance_, of, id, sizeof value, &value, nullptr), kSuccess);
    return value;
  }
  // Empty where it has no value.
  template <class T = u8>
  std::vector<T> List(FourCC id) const {
    Bytes bytes(Info(id).size);
    if (!bytes.empty())
      CallComponentGetProperty(instance_, 'scda', id, stdaudio::SizeOf(bytes), bytes.data(),
                               nullptr);
    return stdaudio::ListOf<T>(bytes);
  }
  Property Info(FourCC id, FourCC of = 'scda') const {
    Property info{of, id, 0, 0, 0};
    CallComponentGetPropertyInfo(instance_, of, id, &info.type, &info.size, &info.flags);
    return info;
  }
  StreamFormatRecord Output() const { return Get<StreamFormatRecord>('osbd'); }
  u32 LayoutTag() const { return stdaudio::ValueOf<u32>(List('clay')); }
  Bytes Flat() const {
    return stdaudio::CopyOf(HandleBytes(OwnedHandle(Get<Handle>('ssta')).Get()));
  }
  OwnedHandle Container() const;

  // The bytes of every property that can be set or announced, as far as they are plain.
  std::map<FourCC, Bytes> State() const;

  // Chooses among the codec's settings, by the text of a choice.
  ComponentResult SetKilobits(CString text) const;

 private:
  Instance instance_;
};

// Keeps the ids of what an instance announces.
class AudioListener {
 public:
  explicit AudioListener(const AudioClient& client);
  // Since the last call.
  std::multiset<FourCC> Take() { return std::exchange(heard_, {}); }

 private:
  std::multiset<FourCC> heard_;
};

std::string TextOf(OwnedKW<KWString> string);
