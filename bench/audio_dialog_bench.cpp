/*
 * Times two answers of the audio dialog to a choice, each beside its unavoidable part. Building
 * the preview after a change of format stands beside converting the same sound alone, and laying
 * out a panel of codec parameters beside a deep copy of the settings that describe them. Scene
 * supplies the first pair with a movie, a component instance and direct access to that instance's
 * storage; ThirtyParameters supplies the second with its settings.
 */
#include <benchmark/benchmark.h>

#include "host/component_calls.h"
#include "host/owned_instance.h"
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/dialog/codec_parameters.h"
#include "settings/stdaudio/dialog/panel_layout.h"
#include "settings/stdaudio/dialog/preview.h"
#include "standin/movies/movie_testing.h"

// What the audio dialog does after a choice, beside the work that it cannot do without.
namespace stdaudio {
namespace {

constexpr u32 kFrames = 441000;

// Ten seconds of sound, and an instance that has them as its input and its preview.
struct Scene {
  // The body runs once all members exist. It gives the movie its sound track, sets the instance's
  // input format, and then puts the movie's bare pointer into the settings.
  Scene() {
    AddSoundTrack(movie.get(), sound);
    CallComponentSetProperty(instance.Get(), 'scda', 'isbd', sizeof kDefaultOutput,
                             &kDefaultOutput);
    audio.settings.previewMovie = movie.get();
  }
  void ChangeFormat() {
    // Picks whichever of the two formats is not set, so that no call asks for the current one
    // again.
    TakeFormat(audio, audio.settings.output.format.format == 'ima4' ? 'ulaw' : 'ima4');
  }

  std::vector<i16> sound = TestTone(kFrames);
  // The order of these members matters: audio is read out of instance, so it must follow it.
  // Destruction runs backwards, so the instance goes before the movie that its settings point to.
  OwnedMovie movie = NewTestMovie();
  OwnedInstance instance{HostComponentOpenDefault('scdi', 'audi')};
  Audio& audio = *static_cast<Audio*>(HostComponentGetStorage(instance.Get()));
};

void AudioDialogBuildsPreview(benchmark::State& state) {
  Scene scene;
  Preview preview(scene.audio);
  // The first preview is built before the loop and stays out of the measurement.
  preview.Play();
  for (auto _ : state) {
    scene.ChangeFormat();
    if (preview.Play()) state.SkipWithError("no preview");
  }
}

AudioStatus GiveOnce(Instance, u32* frames, SoundBufferList* data, PacketDescription**,
                     void* left) {
  // Takes the pointer and leaves null in its place, which makes the next call report the end of
  // the sound. The first call gives 441,000 frames in 1,764,000 bytes, however many were asked
  // for; the second gives 0 frames, 0 bytes and a null buffer.
  i16* const sound = std::exchange(*static_cast<i16**>(left), nullptr);
  *frames = sound ? kFrames : 0;
  data->buffers[0] = {2, 4 * *frames, sound};
  return kSuccess;
}

void AudioDialogConversionAlone(benchmark::State& state) {
  Scene scene;
  // Enough for stereo 'ulaw', at one byte a sample: 882,000 bytes. 'ima4' needs less, as it packs
  // 64 samples of a channel into 34 bytes.
  Bytes room(2 * kFrames);
  for (auto _ : state) {
    scene.ChangeFormat();
    // Set again in each pass, because GiveOnce clears it; otherwise later passes would find no
    // input.
    i16* left = scene.sound.data();
    // An upper limit that suits both formats: 'ulaw' has one frame in a packet, 'ima4' has 64.
    u32 packets = kFrames;
    SoundBufferList list{1, {{2, SizeOf(room), room.data()}}};
    if (CallStdAudioConvertWithInputProc(scene.instance.Get(), GiveOnce, &left, &packets, &list,
                                         nullptr))
      state.SkipWithError("no sound");
  }
}

OwnedKW<KWArray> ThirtyParameters() {
  const auto store = [](const OwnedKW<KWDictionary>& dictionary, CString key, KWObject value) {
    KWDictionaryStore(dictionary.get(), KWStringFromLiteral(key), value);
  };
  OwnedKW<KWArray> values = NewKWArray(), parameters = NewKWArray(), settings = NewKWArray();
  // The temporary gives up its number at the end of the statement, so this relies on the array
  // holding a reference of its own.
  for (i32 i = 0; i < 8; ++i) KWArrayAppend(values.get(), NewKWNumber(i).get());
  for (i32 i = 0; i < 30; ++i) {
    const OwnedKW<KWDictionary> parameter = NewKWDictionary();
    store(parameter, "key", KWStringFromLiteral("Parameter"));
    store(parameter, "name", KWStringFromLiteral("Name of a parameter"));
    // The same array of eight numbers, 0 to 7, stands in each of the thirty parameters.
    store(parameter, "available values", values.get());
    store(parameter, "current value", NewKWNumber(1).get());
    KWArrayAppend(parameters.get(), parameter.get());
  }
  const OwnedKW<KWDictionary> converter = NewKWDictionary();
  store(converter, "parameters", parameters.get());
  KWArrayAppend(settings.get(), converter.get());
  return settings;
}

void AudioDialogLaysOutPanel(benchmark::State& state) {
  const OwnedKW<KWArray> settings = ThirtyParameters();
  DialogTexts texts;
  texts.labelPattern = u"^0:";
  // Measures text without a font, one unit a character and 13 high, so "Name of a parameter" is 19
  // by 13. The time is thus that of the layout and not of text drawing.
  const PanelMetrics metrics{{}, {}, {}, [](const Text& text) {
                               return Extent{static_cast<int>(text.size()), 13};
                             }};
  for (auto _ : state) {
    // Made anew in each pass, since AddCodecGroups adds to the panel it is given.
    Panel panel;
    AddCodecGroups(settings.get(), {}, texts, panel);
    benchmark::DoNotOptimize(LayOut(panel, metrics));
  }
}

// A codec makes its settings anew for each reading.
void AudioDialogParametersCopied(benchmark::State& state) {
  const OwnedKW<KWArray> settings = ThirtyParameters();
  // Releasing each copy at once keeps memory from growing with the number of passes; the release
  // is part of the time.
  for (auto _ : state) KWObjectRelease(KWPlistDeepCopy(nullptr, settings.get(), 0));
}

// ChangeFormat alternates, so an even number of passes gives both formats an equal share of the
// mean.
BENCHMARK(AudioDialogBuildsPreview)->Iterations(20);
BENCHMARK(AudioDialogConversionAlone)->Iterations(20);
BENCHMARK(AudioDialogLaysOutPanel);
BENCHMARK(AudioDialogParametersCopied);

}  // namespace
}  // namespace stdaudio
