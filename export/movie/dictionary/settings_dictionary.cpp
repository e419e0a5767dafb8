/*
 * Converts the exporter's settings to a keyed dictionary and back. Both directions treat video,
 * sound and saving as separate parts, and one MemoryWatch collects the failure that decides the
 * result. Reading works on a copy of the settings, which replaces the exporter's only at the end.
 */
#include "export/movie/dictionary/settings_dictionary.h"

#include "host/handle_bytes.h"

namespace exporting {
namespace {

constexpr CString kIdentifier = "com.brindle.lumetra.settings.export";
constexpr FourCC kEnabled = 'enbl';

// The time scale and the style are whole numbers that are stored as if they were 16.16.
void WriteSaving(const ExportSettings& settings, DictionaryWriter& top) {
  DictionaryWriter saving;
  saving.Bool("SaveForInternet", settings.fastStart);
  saving.FixedNumber("InternetFormat", static_cast<u16>(settings.saveStyle));
  saving.DataIfAny("HinterSettings", settings.hints.Get());
  top.Child("SaveOptions", saving);
  // The key is left out for 0, and a missing key is read as 0 again.
  if (settings.movieTimeScale > 0) top.FixedNumber("MovieTimeScale", settings.movieTimeScale);
}

void ReadSaving(const DictionaryReader& top, ExportSettings& settings) {
  // Set before the test for SaveOptions, so a dictionary without that child still resets the time
  // scale.
  settings.movieTimeScale = top.FixedNumber("MovieTimeScale").value_or(0);
  const DictionaryReader saving = top.Child("SaveOptions");
  if (!saving) return;
  settings.fastStart = saving.Bool("SaveForInternet").value_or(true);
  const auto style = saving.FixedNumber("InternetFormat");
  if (style) settings.hints.Reset();  // then their key is left out only where there are none
  if (const auto hints = saving.Data("HinterSettings")) {
    settings.hints = NewHandle(*hints);
    // Hints without a style imply the hinted one; a style that is given is applied afterwards and
    // wins.
    settings.saveStyle = SaveStyle::kHinted;
  }
  if (style) settings.saveStyle = SaveStyle{static_cast<u16>(*style)};
}

}  // namespace

ComponentResult GetSettingsDictionary(MovieExporter* exporter, u32, KWDictionary* dictionary) {
  if (!dictionary) return kBadParameter;
  *dictionary = nullptr;
  const ExportSettings& settings = exporter->settings;
  DictionaryWriter top;
  top.Text("TypeIdentifier", kIdentifier);
  top.Code("Type", 'spit');
  top.Code("Target", 'MooV');
  top.Text("Version", "1.0");
  top.Text("Name", "Most Recent Settings");

  MemoryWatch watch;
  if (settings.exportsVideo) {
    // The child is added only if its entries could be written, while the mode below is written in
    // either case. A kind that is not exported gets neither key, which reads back as off.
    if (DictionaryWriter video; watch(WriteVideoEntries(settings, video)))
      top.Child("VideoSettings", video);
    top.Code("VideoMode", kEnabled);
  }
  if (settings.exportsSound) {
    if (DictionaryWriter sound; watch(WriteSoundEntries(*exporter, sound)))
      top.Child("AudioSettings", sound);
    top.Code("AudioMode", kEnabled);
  }
  WriteSaving(settings, top);
  // The caller's pointer was cleared at the start, so it stays null after a failure.
  if (watch.Failure() == kSuccess) *dictionary = top.Take();
  return watch.Failure();
}

ComponentResult SetSettingsDictionary(MovieExporter* exporter, u32, KWDictionary dictionary) {
  const DictionaryReader top(dictionary);
  if (!top.Says("TypeIdentifier", kIdentifier) || top.Code("Type") != FourCC{'spit'} ||
      top.Code("Target") != FourCC{'MooV'})
    return kBadParameter;

  // Older clients say "Sound" for "Audio".
  ExportSettings settings = CopyOf(exporter->settings);
  // Kept beside the copied settings because the flat sound settings can be understood only
  // together with this switch; both are committed together below.
  Bool8 audioSettings = exporter->switches.audioSettings;
  settings.exportsVideo = top.Code("VideoMode") == kEnabled;
  // SoundMode counts only where AudioMode is absent. An AudioMode with another value turns sound
  // off.
  settings.exportsSound = top.Code(top.Code("AudioMode") ? "AudioMode" : "SoundMode") == kEnabled;
  MemoryWatch watch;
  // Without this child the copy keeps the exporter's present video settings; the same holds for
  // sound.
  if (const DictionaryReader video = top.Child("VideoSettings"))
    watch(ReadVideoEntries(video, settings));
  if (const DictionaryReader sound =
          top.Child(top.Child("AudioSettings") ? "AudioSettings" : "SoundSettings"))
    watch(ReadSoundEntries(sound, !exporter->switches.olderSoundConverter, audioSettings,
                           settings.sound));
  ReadSaving(top, settings);
  if (watch.Failure() == kSuccess) {
    exporter->settings = std::move(settings);
    exporter->switches.audioSettings = audioSettings;
  }
  return watch.Failure();
}

}  // namespace exporting
