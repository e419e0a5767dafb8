/*
 * Carries an exporter's sound settings to and from a dictionary by way of a settings component,
 * which unpacks and packs their flat form. The component has one of two kinds: 'soun' answers
 * selectors for a few basic values, while 'audi' has properties that also cover channel layout,
 * cookie and codec settings. Writing opens the component on the stored settings and turns its
 * answers into keys. Reading sets the dictionary's values on a component, the format first, and
 * takes the flat settings back from it. The caller's handle and kind change only when all of that
 * has succeeded.
 */
#include <algorithm>
#include <cstdio>
#include <tuple>

#include "export/movie/dictionary/codec_bit_rate.h"
#include "export/movie/dictionary/settings_dictionary.h"
#include "export/movie/settings_bridge.h"
#include "export/sound/movie_sound.h"
#include "host/component_calls.h"
#include "host/settings_calls.h"
#include "support/byte_order.h"
#include "support/byte_reader.h"

namespace exporting {
namespace {

// What sound settings and audio settings both have.
struct BasicSound {
  FourCC format = 0;
  f32 sampleRate = 0;
  i32 sampleSize = 0, channels = 0, dataRate = 0;
};

// A data rate of 0 gets no key, and ReadBasic turns the missing key back into 0.
void WriteBasic(const BasicSound& sound, DictionaryWriter& entries) {
  entries.Code("AudioCodecType", sound.format);
  entries.Float("AudioSampleRate", sound.sampleRate);
  entries.Int("AudioSampleSize", sound.sampleSize);
  entries.Int("AudioChannels", sound.channels);
  if (sound.dataRate != 0) entries.Int("AudioDataRate", sound.dataRate);
}

BasicSound ReadBasic(const DictionaryReader& entries) {
  const auto count = [&](CString key) {
    // The later casts to i16 and u32 rely on this range: 70000 becomes 32767, and -1 or a missing
    // key becomes 0.
    return std::clamp(entries.Int(key).value_or(0), 0, INT16_MAX);
  };
  return {entries.Code("AudioCodecType").value_or(0),
          std::max(entries.Float("AudioSampleRate").value_or(0), 0.0f), count("AudioSampleSize"),
          count("AudioChannels"), entries.Int("AudioDataRate").value_or(0)};
}

// ---- Sound settings ----

Status GetSound(Instance component, BasicSound& sound) {
  Questions ask(
      [&](FourCC type, void* value) { return CallStdCompressionGetInfo(component, type, value); });
  FourCC format = 0;
  u32 rate = 0;
  i16 sampleSize = 0, channels = 0;
  ask('ssct', format);
  ask('ssrt', rate);
  ask('ssss', sampleSize);
  ask('sscc', channels);
  i32 dataRate = 0;
  // The result is not looked at, so a component without this property does not make the whole
  // query fail.
  CallComponentGetProperty(component, 'sdes', 'brat', sizeof dataRate, &dataRate, nullptr);
  // The rate is unsigned 16.16 fixed point: 44100 Hz arrives as 2890137600, which would be
  // negative in an i32. The values are handed over even when a question failed, so WriteSound
  // still has something to write.
  sound = {format, static_cast<f32>(rate / 65536.0), sampleSize, channels, dataRate};
  return ask.Failure();
}

Status WriteSound(Instance component, DictionaryWriter& entries) {
  BasicSound sound;
  const Status status = GetSound(component, sound);
  WriteBasic(sound, entries);
  return status;
}

Status ReadSound(const BasicSound& sound, Instance component) {
  BasicSound before, after;
  if (const Status status = GetSound(component, before)) return status;
  if (const ComponentResult result = CallStdCompressionSetInfo(component, 'ssct', &sound.format))
    return static_cast<Status>(result);
  MemoryWatch watch;
  // Zero means that the dictionary gave no value, so the component keeps its own. The rate is
  // capped because 65535 * 65536 = 4294901760 still fits a u32, while 65536 * 65536 does not.
  const auto set = [&](FourCC type, auto value) {
    if (value != 0) watch(CallStdCompressionSetInfo(component, type, &value));
  };
  set('ssrt', static_cast<u32>(std::min(sound.sampleRate, 65535.0f) * 65536.0));
  set('ssss', static_cast<i16>(sound.sampleSize));
  set('sscc', static_cast<i16>(sound.channels));
  // Unlike the values above, a data rate of 0 is set too, in place of any earlier rate.
  CallComponentSetProperty(component, 'sdes', 'brat', sizeof sound.dataRate, &sound.dataRate);

  // A codec's settings hold for the sound that they were made for.
  watch(GetSound(component, after));
  // Both sides were read from the component, so this compares what it accepted, not what was asked
  // for. Going from 44100 to 48000 resets the codec's settings; a new sample size alone does not.
  if (std::tie(after.format, after.sampleRate, after.channels) !=
      std::tie(before.format, before.sampleRate, before.channels))
    watch(CallStdCompressionSetInfo(component, 'cdec', nullptr));
  return watch.Failure();
}

// ---- Audio settings ----

template <class Value>
Status Get(Instance audio, FourCC id, Value& value) {
  return CallComponentGetProperty(audio, 'scda', id, sizeof value, &value, nullptr);
}

template <class Value>
Status Set(Instance audio, FourCC id, const Value& value) {
  return CallComponentSetProperty(audio, 'scda', id, sizeof value, &value);
}

Status SetBytes(Instance audio, FourCC id, std::span<const u8> bytes) {
  return CallComponentSetProperty(audio, 'scda', id, static_cast<u32>(bytes.size()), bytes.data());
}

// Empty where the property has no value.
std::vector<u8> GetBytes(Instance audio, FourCC id, MemoryWatch& watch) {
  u32 size = 0;
  watch(CallComponentGetPropertyInfo(audio, 'scda', id, nullptr, &size, nullptr));
  std::vector<u8> bytes(size);
  // The size goes in as the room there is and comes back as the bytes used, so the vector ends at
  // the real length; a failed read leaves it empty.
  if (size != 0)
    bytes.resize(
        watch(CallComponentGetProperty(audio, 'scda', id, size, bytes.data(), &size)) ? size : 0);
  return bytes;
}

// The caller owns the array; it is null when the property cannot be read.
OwnedKW<KWArray> GetCodecSettings(Instance audio, MemoryWatch& watch) {
  KWArray settings = nullptr;
  return OwnedKW<KWArray>(watch(Get(audio, 'cdst', settings)) ? settings : nullptr);
}

Status WriteAudio(Instance audio, DictionaryWriter& entries) {
  MemoryWatch watch;
  StreamFormatRecord format{};
  i32 dataRate = 0, quality = 0;
  if (const Status status = Get(audio, 'osbd', format)) return status;
  // When the component follows the source, the rate is written as 0, whatever the format record
  // holds.
  if (Bool8 followsSource = 0; watch(Get(audio, 'reco', followsSource)) && followsSource)
    format.sampleRate = 0;
  watch(Get(audio, 'brat', dataRate));
  WriteBasic(
      {format.format, static_cast<f32>(format.sampleRate), static_cast<i32>(format.bitsPerChannel),
       static_cast<i32>(format.channelsPerFrame), dataRate},
      entries);
  // Written even when 0: ReadAudio refuses a dictionary without this key, and ReadSoundEntries can
  // take its presence as the sign of audio settings. The casts to i32 and back keep the bits.
  entries.Int("AudioCodecTypeFlags", static_cast<i32>(format.formatFlags));

  for (const auto& [id, key] :
       {std::pair('clay', "AudioChannelLayout"), {'kuki', "AudioMagicCookie"}})
    if (const std::vector<u8> bytes = GetBytes(audio, id, watch); !bytes.empty())
      entries.Data(key, bytes);
  if (const OwnedKW<KWArray> settings = GetCodecSettings(audio, watch)) {
    const OwnedKW<KWData> flat(KWPlistToData(nullptr, settings.get()));
    if (!flat) return kOutOfMemory;
    entries.Data("AudioCodecSpecificSettingsArray",
                 {KWDataBytes(flat.get()), static_cast<u32>(KWDataLength(flat.get()))});
  }
  if (watch(Get(audio, 'qlty', quality))) entries.Int("AudioRenderQuality", quality);
  return watch.Failure();
}

bool IsWholeLayout(std::span<const u8> bytes) {
  ByteReader reader(bytes);
  reader.Skip(offsetof(ChannelLayoutRecord, descriptionCount));
  // The 64-bit product cannot wrap, so a damaged count such as 0xFFFFFFFF fails the comparison
  // instead of turning into a small size. Bytes after the last description are accepted.
  const u64 descriptions = reader.Little<u32>();
  return reader.Ok() && descriptions * sizeof(ChannelDescription) <= reader.Remaining();
}

// A tag corrects the number of channels; a layout counts when it agrees with that.
ChannelLayout ChooseLayout(const DictionaryReader& entries, u32 channels) {
  const u32 tag = static_cast<u32>(entries.Int("AudioChannelLayoutTag").value_or(0));
  if (tag != 0) channels = ChannelsOf(LayoutWithTag(tag));
  if (const auto bytes = entries.Data("AudioChannelLayout"); bytes && IsWholeLayout(*bytes)) {
    const ChannelLayout stored(bytes->begin(), bytes->end());
    // Without a tag, a stored stereo layout beside a channel count of 6 is passed over, and the
    // result is kDiscrete | 6.
    if (channels == 0 || channels == ChannelsOf(stored)) return stored;
  }
  if (tag != 0) return LayoutWithTag(tag);
  // No channel count at all means stereo. The discrete tag carries the count in its low 16 bits,
  // where ReadBasic's limit of 32767 keeps it.
  if (channels == 0 || channels == 2) return LayoutWithTag(ChannelLayoutRecord::kStereo);
  return LayoutWithTag(channels == 1 ? u32{ChannelLayoutRecord::kMono}
                                     : ChannelLayoutRecord::kDiscrete | channels);
}

StreamFormatRecord StreamOf(const BasicSound& sound, u32 flags, u32 channels) {
  StreamFormatRecord format{sound.sampleRate, sound.format, 0, 0, 0, 0, channels, 0, 0};
  if (sound.format == 'damr' || sound.format == 'amr ') format.format = 'samr';
  if (sound.format == 'mp4a') format.format = 'aac ';
  // The stored flags and sample size matter only for 'lpcm'. For other formats the host is asked
  // to complete the record from what is already in it, and its result is not looked at.
  if (sound.format == 'lpcm') {
    format.formatFlags = flags;
    format.bitsPerChannel = static_cast<u32>(sound.sampleSize);
    HostPcmFormatFillOut(&format);
  } else {
    u32 size = sizeof format;
    HostAudioFormatReadProperty('fmti', 0, nullptr, &size, &format);
  }
  return format;
}

void SetBitRate(Instance audio, FourCC format, i32 bitsPerSecond, MemoryWatch& watch) {
  const OwnedKW<KWArray> settings = GetCodecSettings(audio, watch);
  if (!settings) {
    char letters[4];
    StoreBig(reinterpret_cast<u8*>(letters), format);
    std::fprintf(stderr,
                 "SpitMovie: the audio codec %.4s did not return a codec settings array to update "
                 "data rate.\n",
                 letters);
    return;
  }
  // ChooseBitRate edits in place, so it gets a changeable deep copy; the component learns of the
  // new rate only through the Set below.
  const OwnedKW<KWObject> copy(KWPlistDeepCopy(nullptr, settings.get(), kKWPlistChangeable));
  if (!copy) throw std::bad_alloc();
  ChooseBitRate(format, static_cast<KWArray>(copy.get()), bitsPerSecond);
  watch(Set(audio, 'cdst', copy.get()));
}

Status ReadAudio(const BasicSound& sound, const DictionaryReader& entries, Instance audio) {
  const std::optional<i32> flags = entries.Int("AudioCodecTypeFlags");
  if (!flags) return kBadParameter;
  // The layout comes first because its channel count goes into the format, so that 'osbd' and
  // 'clay' agree: a tag for 6 channels overrules an AudioChannels of 2.
  const ChannelLayout layout = ChooseLayout(entries, static_cast<u32>(sound.channels));
  const StreamFormatRecord format = StreamOf(sound, static_cast<u32>(*flags), ChannelsOf(layout));

  MemoryWatch watch;
  if (const Status status = Set(audio, 'osbd', format)) return status;
  if (sound.dataRate > 0 && format.format != 'lpcm')
    SetBitRate(audio, format.format, sound.dataRate, watch);
  if (const Status status = SetBytes(audio, 'clay', layout)) return status;

  if (const auto cookie = entries.Data("AudioMagicCookie")) watch(SetBytes(audio, 'kuki', *cookie));
  // This follows SetBitRate, so a stored array replaces the one that was edited there.
  if (const auto bytes = entries.Data("AudioCodecSpecificSettingsArray")) {
    const OwnedKW<KWData> flat(KWDataNew(nullptr, bytes->data(), static_cast<i32>(bytes->size())));
    if (!flat) return kOutOfMemory;
    const OwnedKW<KWObject> settings(KWPlistFromData(nullptr, flat.get()));
    if (KWObjectTypeID(settings.get()) == KWArrayTypeID())
      watch(Set(audio, 'cdst', settings.get()));
  }
  if (const std::optional<i32> quality = entries.Int("AudioRenderQuality"))
    if (const Status status = Set(audio, 'qlty', *quality)) return status;
  return watch.Failure();
}

}  // namespace

Status WriteSoundEntries(const MovieExporter& exporter, DictionaryWriter& entries) {
  const FourCC kind = SoundSettingsKind(exporter);
  OwnedInstance component;
  if (const Status status = OpenSoundSettings(kind, exporter.settings.sound.Get(), component))
    return status;
  entries.Bool("AudioEnableHighResolution", kind == 'audi');
  return kind == 'audi' ? WriteAudio(component.Get(), entries)
                        : WriteSound(component.Get(), entries);
}

Status ReadSoundEntries(const DictionaryReader& entries, bool mayUseAudioSettings,
                        Bool8& usesAudioSettings, OwnedHandle& flat) {
  // Without the first key, the presence of AudioCodecTypeFlags decides, since WriteAudio writes it
  // and WriteSound does not. Where audio settings are not allowed, such a dictionary is still read
  // through 'soun' by its basic keys.
  const bool highResolution = entries.Bool("AudioEnableHighResolution")
                                  .value_or(entries.Int("AudioCodecTypeFlags").has_value()) &&
                              mayUseAudioSettings;
  const FourCC kind = highResolution ? 'audi' : 'soun';
  const bool isSameKind = highResolution == (usesAudioSettings != 0);
  // Flat settings of one kind are not given to a component of the other, so a change of kind
  // starts from the defaults.
  OwnedHandle loaded = isSameKind ? CopyOfHandle(flat.Get()) : OwnedHandle();
  // Without a codec type no component is opened: the old settings stay if the kind does, and a
  // change of kind leaves an empty handle.
  if (const BasicSound sound = ReadBasic(entries); sound.format != 0) {
    OwnedInstance component;
    if (const Status status = OpenSoundSettings(kind, loaded.Get(), component)) return status;
    if (const Status status = highResolution ? ReadAudio(sound, entries, component.Get())
                                             : ReadSound(sound, component.Get()))
      return status;
    if (const Status status = TakeFlatSettings(kind, component.Get(), loaded)) return status;
  }
  usesAudioSettings = highResolution;
  flat = std::move(loaded);
  return kSuccess;
}

}  // namespace exporting
