/*
 * Opens and runs a chain of up to three host parts that turns a client's sound into the output
 * format: an input converter, a mixer and an output converter. Open builds them and writes back
 * into the settings what the converters made of formats and cookies. Pull then works from the end:
 * the output converter calls back for its input, which comes from the source itself or, where
 * there is a mixer, through MixNext. source_ and owedStatus_ carry state between Pull and these
 * callbacks.
 */
#include "settings/stdaudio/chain/chain.h"

#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/model/layouts.h"
#include "support/no_throw.h"

namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;

// One that the converter does not take is dropped.
AudioStatus OfferCookie(const Converter& converter, FourCC id, Side& side) {
  if (side.cookie.empty()) return kSuccess;
  // A cookie that does not fit the format counts as refused without being shown to the converter.
  // Refusal empties side.cookie, but only a lack of memory is passed on as an error.
  const AudioStatus status = CookieFits(side.cookie, side.format)
                                 ? converter.WriteBytes(id, side.cookie)
                                 : kBadSoundFormat;
  if (status != kSuccess) side.cookie.clear();
  return status == kOutOfMemory ? kOutOfMemory : kSuccess;
}

AudioStatus TakeCookie(const Converter& converter, FourCC id, Side& side) {
  Bytes own;
  const AudioStatus status = converter.ReadBytes(id, own);
  if (!own.empty()) side.cookie = std::move(own);
  return status;
}

AudioStatus ExchangeInputCookie(const Converter& converter, Side& input) {
  const AudioStatus status = OfferCookie(converter, 'dmgc', input);
  return status ? status : TakeCookie(converter, 'dmgc', input);
}

// A converter that refuses one goes on with its own.
void OfferLayout(const Converter& converter, FourCC id, const Side& side) {
  if (!side.layout.empty()) converter.WriteBytes(id, side.layout);
}

bool IsDiscrete(const Side& side) { return HostChannelLayoutIsDiscrete(RecordOf(side.layout)); }

AudioStatus TakeFormat(const Converter& converter, FourCC id, Side& side, CString debugLabel) {
  StreamFormatRecord format{};
  if (const AudioStatus status = converter.Read(id, format)) return status;
  // One channel is laid out the same either way, so the flag is dropped before formats are
  // compared and kept.
  if (IsPcm(format) && format.channelsPerFrame == 1) format.formatFlags &= ~kNonInterleaved;
  if (debugLabel && !SameFormat(format, side.format)) PrintCorrectedFormat(format, debugLabel);
  side.format = format;
  return kSuccess;
}

void AskEncoderForPacketFrames(StreamFormatRecord& format) {
  const OwnedInstance encoder(HostComponentOpenDefault('aenc', format.format));
  if (!encoder) return;
  u32 size = sizeof format.framesPerPacket;
  CallAudioEncoderGetProperty(encoder.Get(), 'pakf', &size, &format.framesPerPacket);
}

// A converter that follows its input knows nothing of the rates that the client allows.
bool ConverterMayFollow(const Settings& settings) {
  return settings.followsInputRate &&
         (settings.rates.allowed.empty() ||
          settings.output.format.sampleRate == settings.input.format.sampleRate);
}

// Holds its converter by reference, so it must not outlive the chain that the converter belongs
// to.
struct NewValue {
  const Converter& converter;
  FourCC id;
  Bytes bytes;
};

// In which a converter differs from a model; false where it cannot become the same.
bool ListNewValues(const Converter& converter, const Converter& model,
                   std::vector<NewValue>& values) {
  for (const FourCC id : {'ajsr', 'icl ', 'ocl ', 'dmgc', 'cmgc'}) {
    Bytes own, wanted;
    if (converter.ReadBytes(id, own) || model.ReadBytes(id, wanted)) return false;
    if (own == wanted) continue;
    // The model has no value where this converter has one, a difference that counts as one that
    // writing cannot settle.
    if (wanted.empty()) return false;
    values.push_back({converter, id, std::move(wanted)});
  }
  return true;
}

}  // namespace

// Equal channel counts need the output converter alone. Otherwise from becomes what the mixer puts
// out: with 6 channels at 48000 Hz in and 2 out, the mixer gets canonical sound of 6 channels,
// makes 2 at 48000 of it, and leaves any change of rate to the output converter.
AudioStatus Chain::Open(Settings& settings, KWArray codecSettings) {
  StreamFormatRecord from = settings.input.format;
  if (from.channelsPerFrame != settings.output.format.channelsPerFrame) {
    if (const AudioStatus status = OpenMixer(settings, from)) return status;
  } else if (settings.debug) {
    PrintInput(settings.input, input_);
  }
  if (const AudioStatus status = OpenOutput(settings, from, codecSettings)) return status;
  if (settings.debug) PrintOutput(settings.output, output_);
  return kSuccess;
}

AudioStatus Chain::OpenInput(Settings& settings, StreamFormatRecord& canonical) {
  Side& input = settings.input;
  // Input that is canonical already needs no converter: input_ is not opened, and MixNext then
  // asks the source directly.
  if (HostFormatIsCanonical(&input.format)) {
    canonical = input.format;
    canonical.formatFlags |= kNonInterleaved;
    return kSuccess;
  }
  AudioStatus status =
      HostFillCanonicalFormat(&canonical, input.format.sampleRate, input.format.channelsPerFrame);
  if (!status) status = input_.Open(input.format, canonical);
  if (!status) status = ExchangeInputCookie(input_, input);
  if (status) return status;
  // The mixer goes by the same layout, so the channels must not change places before it.
  for (const FourCC id : {'icl ', 'ocl '}) OfferLayout(input_, id, input);
  // Read back last, when the cookie and layouts are in place.
  return TakeFormat(input_, 'acid', input, settings.debug ? kInputLabel : nullptr);
}

AudioStatus Chain::OpenMixer(Settings& settings, StreamFormatRecord& mixed) {
  StreamFormatRecord canonical{};
  if (const AudioStatus status = OpenInput(settings, canonical)) return status;
  if (settings.debug) PrintInput(settings.input, input_);
  if (const Status status = HostFillCanonicalFormat(&mixed, canonical.sampleRate,
                                                    settings.output.format.channelsPerFrame))
    return status;
  return mixer_.Open({canonical, {}, settings.input.layout}, {mixed, {}, settings.output.layout},
                     settings.debug);
}

AudioStatus Chain::OpenOutput(Settings& settings, const StreamFormatRecord& from,
                              KWArray codecSettings) {
  Side &input = settings.input, &output = settings.output;
  if (const AudioStatus status = output_.Open(from, output.format)) return status;
  // Comes before ReadOutputFormat, which then reads the format with this already set.
  if (ConverterMayFollow(settings)) output_.Write('ajsr', 0.0);
  // Without a mixer this converter takes the client's own input, so it also needs the input's
  // cookie and layout. A discrete layout on either side keeps the input's layout back.
  if (!mixer_) {
    if (const AudioStatus status = ExchangeInputCookie(output_, input)) return status;
    if (!IsDiscrete(input) && !IsDiscrete(output)) OfferLayout(output_, 'icl ', input);
  }
  // Codec settings take the place of the stored cookie, which is then not offered; TakeCookie
  // below replaces it if the converter has one.
  if (codecSettings)
    output_.Write('acps', codecSettings);
  else if (const AudioStatus status = OfferCookie(output_, 'cmgc', output))
    return status;
  OfferLayout(output_, 'ocl ', output);
  if (const AudioStatus status = TakeCookie(output_, 'cmgc', output)) return status;
  return ReadOutputFormat(settings);
}

AudioStatus Chain::ReadOutputFormat(Settings& settings) const {
  Side& output = settings.output;
  const AudioStatus status =
      TakeFormat(output_, 'acod', output, settings.debug ? kOutputLabel : nullptr);
  if (!status && output.format.framesPerPacket == 0) AskEncoderForPacketFrames(output.format);
  return status;
}

AudioStatus Chain::Pull(const SoundSource& source, u32* packets, SoundBufferList* output,
                        PacketDescription* descriptions) {
  // Kept because the callbacks are given no more than a pointer to the chain.
  source_ = source;
  return HostAudioConverterPull(output_.Get(), mixer_ ? AskMixer : AskSource, this, packets, output,
                                descriptions);
}

AudioStatus Chain::AskSource(AudioConverter, u32* packets, SoundBufferList* data,
                             PacketDescription** descriptions, void* self) {
  const SoundSource& source = static_cast<Chain*>(self)->source_;
  return source.proc(source.settings, packets, data, descriptions, source.refCon);
}

AudioStatus Chain::AskMixer(AudioConverter, u32* frames, SoundBufferList* data,
                            PacketDescription** descriptions, void* self) {
  // The host's converter calls this, and an exception must not travel through it.
  const auto status = WithoutThrowing<AudioStatus>(
      [&] { return static_cast<Chain*>(self)->MixNext(*frames, data, descriptions); });
  if (status != kSuccess) *frames = 0;
  return status;
}

AudioStatus Chain::MixNext(u32& frames, SoundBufferList* data, PacketDescription** descriptions) {
  if (owedStatus_) return std::exchange(owedStatus_, kSuccess);
  SoundBufferList& room = mixer_.InputFor(frames);
  // frames goes in as the number wanted and comes back as the number that arrived, which is what
  // the mixer renders.
  const AudioStatus status =
      input_ ? HostAudioConverterPull(input_.Get(), AskSource, this, &frames, &room, nullptr)
             : AskSource(nullptr, &frames, &room, descriptions, this);
  if (frames == 0) return status;
  // Frames that came with a status are rendered first, and the status waits for the next call: 300
  // frames and an error give 300 mixed frames now, then the error once, with no frames.
  owedStatus_ = status;
  return mixer_.Render(frames, data);
}

AudioStatus Chain::Reset() {
  // A status still owed belongs to the sound before the reset and would otherwise come up at the
  // next pull from the mixer.
  owedStatus_ = kSuccess;
  AudioStatus status = input_ ? HostAudioConverterFlush(input_.Get()) : kSuccess;
  if (!status && mixer_) status = CallAudioMixerReset(mixer_.Get(), kMixerGlobal, 0);
  return status ? status : HostAudioConverterFlush(output_.Get());
}

// All is read before anything is written: a lack of memory must leave the chain as it was.
bool Chain::TakeValuesOf(Chain& other) {
  std::vector<NewValue> values;
  OwnedKW<KWArray> own, wanted;
  // The parts of other are read without a check, so it must have been opened with the same
  // arrangement of converters and mixer.
  if (input_ && !ListNewValues(input_, other.input_, values)) return false;
  if (!ListNewValues(output_, other.output_, values)) return false;
  if (ReadCodecSettings(*this, own) || ReadCodecSettings(other, wanted)) return false;
  // The value of 'acps' is a reference to the array, so the bytes hold a pointer, and wanted has
  // to live until they are written below.
  if (!KWObjectsEqual(own.get(), wanted.get()))
    values.push_back({output_, 'acps', CopyOf(BytesOfValue(wanted.get()))});

  for (const auto& [converter, id, bytes] : values)
    if (converter.WriteBytes(id, bytes) != kSuccess) return false;
  // Leaves other with the layouts that this chain had.
  if (mixer_) mixer_.SwapLayouts(other.mixer_);
  return true;
}

// Qualities that the output converter gives no value for stay empty, and WriteTo passes over them.
ConverterQualities::ConverterQualities(const Chain& chain) {
  for (std::size_t i = 0; i < kIds.size(); ++i) values_[i] = chain.Output().Value<u32>(kIds[i]);
}

void ConverterQualities::WriteTo(const Chain& chain) const {
  for (std::size_t i = 0; i < kIds.size(); ++i)
    if (values_[i]) chain.Output().Write(kIds[i], *values_[i]);
}

// Gives null with success where the property does not have the size of a reference. After a failed
// read codecSettings keeps what it had; otherwise it owns the array.
AudioStatus ReadCodecSettings(const Chain& chain, OwnedKW<KWArray>& codecSettings) {
  KWArray array = nullptr;
  if (chain.Output().Describe('acps').size == sizeof array)
    if (const AudioStatus status = chain.Output().Read('acps', array)) return status;
  codecSettings.reset(array);
  return kSuccess;
}

}  // namespace stdaudio
