/*
 * Helpers for tests that drive the component through its public calls. AudioClient reads and
 * writes the properties of its instance, and AudioListener registers for the properties that
 * instance lists and collects the ids it hears.
 */
#include "settings/stdaudio/stdaudio_testing.h"

namespace {

std::vector<Property> PropertiesOf(const AudioClient& client) {
  const OwnedKW<KWData> list(client.Get<KWData>('list', 'pnfo'));
  return stdaudio::ListOf<Property>(
      {KWDataBytes(list.get()), static_cast<u32>(KWDataLength(list.get()))});
}

KWObject Entry(KWObject dictionary, CString key) {
  return KWDictionaryValue(static_cast<KWDictionary>(dictionary), KWStringFromLiteral(key));
}

}  // namespace

OwnedHandle AudioClient::Container() const {
  OwnedHandle container;
  EXPECT_EQ(CallStdCompressionGetSettingsAtoms(instance_, container.Out()), kSuccess);
  return container;
}

// Values that the caller releases are left out: their bytes are references, which can differ
// between instances with equal settings. 'ssta' yields a handle, so its contents are added through
// Flat instead.
std::map<FourCC, AudioClient::Bytes> AudioClient::State() const {
  std::map<FourCC, Bytes> state{{'ssta', Flat()}};
  for (const Property& property : PropertiesOf(*this))
    if (property.flags & Property::kAnnounced && !(property.flags & Property::kCallerReleases))
      state[property.id] = List(property.id);
  return state;
}

// The choice is stored as its position: with "32", "64" and "96" available, "96" writes 2. An
// unknown text writes the number of choices, one past the last position, and leaves the verdict to
// the component.
ComponentResult AudioClient::SetKilobits(CString text) const {
  const OwnedKW<KWArray> array(Get<KWArray>('cdst'));
  if (!array) return Set('cdst', array.get());
  const auto parameters = static_cast<KWArray>(Entry(KWArrayValueAt(array.get(), 0), "parameters"));
  const auto parameter = static_cast<KWDictionary>(KWArrayValueAt(parameters, 0));
  const auto choices = static_cast<KWArray>(Entry(parameter, "available values"));
  i32 index = 0;
  while (index < KWArrayCount(choices) &&
         !KWObjectsEqual(KWArrayValueAt(choices, index), KWStringFromLiteral(text)))
    ++index;
  KWDictionaryStore(parameter, KWStringFromLiteral("current value"), NewKWNumber(index).get());
  return Set('cdst', array.get());
}

AudioListener::AudioListener(const AudioClient& client) {
  const PropertyListenerProc hear = [](Instance, FourCC, FourCC id, void* self) {
    static_cast<AudioListener*>(self)->heard_.insert(id);
  };
  // The instance is given this object's address, so the listener must stay in place while the
  // client can still announce.
  for (const Property& property : PropertiesOf(client))
    CallStdAudioAddListener(client, property.propertyClass, property.id, hear, this);
}

std::string TextOf(OwnedKW<KWString> string) {
  std::vector<u16> units(KWStringLength(string.get()));
  KWStringUnicharsOutValue(string.get(), {0, static_cast<i32>(units.size())}, units.data());
  return {units.begin(), units.end()};
}
