/*
 * Works out property values at the moment of the call and hands each one over through a reference.
 * A value comes from the settings of the instance, from the output of its conversion chain, or
 * from the host, which is asked about a description, format or layout made from those settings.
 * Arrays and handles under construction sit in owning wrappers, so an early return frees them and
 * ownership passes to the caller only at the end.
 */
#include "settings/stdaudio/getters.h"

#include "host/handle_bytes.h"
#include "settings/stdaudio/descriptions.h"
#include "settings/stdaudio/flat_settings.h"
#include "settings/stdaudio/format_questions.h"
#include "settings/stdaudio/property_table.h"

namespace stdaudio {
namespace {

AudioStatus GetDescription(const Side& side, SoundDescHandle& description) {
  OwnedHandle made;
  const AudioStatus status = Describe(side, made);
  // The handle changes hands whatever Describe answered, so a caller goes by the status before
  // using it.
  description = made.Take();
  return status;
}

template <class T>
AudioStatus AskDescription(const Audio& audio, FourCC propertyClass, FourCC id, T& value) {
  // Made for this one question; the wrapper frees it on either way out.
  OwnedHandle description;
  if (const AudioStatus status = Describe(audio.settings.output, description)) return status;
  return HostSoundDescriptionGetProperty(description.Get(), propertyClass, id, sizeof value, &value,
                                         nullptr);
}

AudioStatus GetLayoutNames(const Settings& settings, std::span<const u32> tags, KWArray& names) {
  OwnedKW<KWArray> array = NewKWArray();
  if (!array) return kOutOfMemory;
  const Bytes& custom = settings.CustomLayout();
  for (const u32 tag : tags) {
    KWString name = nullptr;
    // The custom layout needs its full bytes, because its descriptions cannot be told by a tag.
    // Any other tag becomes a layout of that tag alone.
    const Bytes layout = tag == kCustomTag && !custom.empty() ? custom : LayoutOfTag(tag);
    // One failure gives up the whole list, so the names that are handed out match the tags index
    // for index.
    if (const AudioStatus status = AskForValue('lonm', layout, name)) return status;
    // The temporary owner lets go of the name after the append, so the array has to hold a
    // reference of its own.
    KWArrayAppend(array.get(), OwnedKW<KWString>(name).get());
  }
  names = array.release();
  return kSuccess;
}

}  // namespace

AudioStatus GetPropertyList(Audio& audio, KWData& list) {
  std::vector<Property> entries;
  for (const PropertyRow& row : PropertyTable())
    if (row.id != 'chlp') entries.push_back(CurrentState(audio, row));
  // The view points into entries, which is gone on return, so the data object has to own a copy.
  const ByteView bytes = BytesOfList(entries);
  list = KWDataNew(nullptr, bytes.data(), static_cast<i32>(bytes.size()));
  return list ? kSuccess : kOutOfMemory;
}

AudioStatus GetFlatSettings(Audio& audio, Handle& flat) {
  Bytes bytes;
  if (const AudioStatus status = Flatten(audio, bytes)) return status;
  flat = NewHandle(bytes).Take();
  return kSuccess;
}

AudioStatus GetInputDescription(Audio& audio, SoundDescHandle& description) {
  return GetDescription(audio.settings.input, description);
}

AudioStatus GetOutputDescription(Audio& audio, SoundDescHandle& description) {
  return GetDescription(audio.settings.output, description);
}

AudioStatus GetCodecSettings(Audio& audio, KWArray& codecSettings) {
  return audio.chain->Output().Read('acps', codecSettings);
}

AudioStatus GetBitRate(Audio& audio, u32& bitRate) {
  return AskDescription(audio, 'sdes', 'brat', bitRate);
}

AudioStatus GetLargestPacket(Audio& audio, u32& bytes) {
  return audio.chain->Output().Read('xops', bytes);
}

AudioStatus GetHasOptionsDialog(Audio& audio, u8& has) {
  // A chain without such a converter, or one that does not answer, counts as having no dialog; the
  // getter itself succeeds in either case.
  const SoundConverter older =
      audio.chain->Output().Value<SoundConverter>('gcsc').value_or(nullptr);
  u16 answer = 0;
  const bool answers = older && HostSoundConversionGetSetting(older, 'optd', &answer) == kSuccess;
  has = answers ? static_cast<u8>(answer) : 0;
  return kSuccess;
}

AudioStatus GetNeedsPacketDescriptions(Audio& audio, u8& needs) {
  const StreamFormatRecord& format = audio.settings.output.format;
  u32 isFramedOutside = 0;
  const AudioStatus status = AskForValue('fexf', BytesOfValue(format), isFramedOutside);
  // A packet field of 0 means that the size varies. If the host says yes, 1024 frames and 0 bytes
  // per packet give 1, while 1 frame and 4 bytes give 0.
  needs = isFramedOutside && (format.bytesPerPacket == 0 || format.framesPerPacket == 0);
  return status;
}

AudioStatus GetFormatNames(Audio& audio, KWArray& names) {
  OwnedKW<KWArray> array = NewKWArray();
  if (!array) return kOutOfMemory;
  // NameOfFormat also answers for formats that the host cannot name, so the names match the
  // available formats one for one.
  for (const FourCC format : audio.settings.formats.available)
    KWArrayAppend(array.get(), NameOfFormat(format).get());
  names = array.release();
  return kSuccess;
}

// An empty layout reaches the host as a null address with size 0.
AudioStatus GetInputLayoutName(Audio& audio, KWString& name) {
  return AskForValue('lonm', audio.settings.input.layout, name);
}

AudioStatus GetOutputLayoutName(Audio& audio, KWString& name) {
  return AskForValue('lonm', audio.settings.output.layout, name);
}

AudioStatus GetAvailableLayoutNames(Audio& audio, KWArray& names) {
  return GetLayoutNames(audio.settings, audio.settings.layouts.available, names);
}

AudioStatus GetApplicableLayoutNames(Audio& audio, KWArray& names) {
  return GetLayoutNames(audio.settings, audio.settings.layouts.applicable, names);
}

AudioStatus GetOutputText(Audio& audio, FourCC id, KWString& text) {
  return AskDescription(audio, 'audi', id, text);
}

}  // namespace stdaudio
