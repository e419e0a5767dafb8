/*
 * Opens the compressor of one chosen format, asks it what it can do, narrows the dialog's choices
 * to that, and works out what is stored on OK. Data goes both ways: the rate, the channels and any
 * settings bytes are told to the compressor, and the bytes it answers with replace the ones held.
 * A format for which no compressor opens runs through the same code, because Get and Set then
 * answer kNoHandler and the questions fall back to fixed answers.
 */
#include "settings/stdsound1/dialog/working_compressor.h"

#include "host/handle_bytes.h"
#include "host/sound_component_calls.h"
#include "settings/sound_compressors.h"
#include "settings/sound_formats.h"
#include "settings/stdsound1/instance.h"
#include "support/atoms.h"

namespace stdsound1 {
namespace {

constexpr u32 kTakesStereo = 0x800;  // of the component flags

// A lack of memory must not pass for something that the compressor cannot do.
ComponentResult Checked(ComponentResult result) {
  if (result == kOutOfMemory) throw std::bad_alloc();
  return result;
}

bool NamesFormat(std::span<const u8> atoms, FourCC format) {
  const auto named = AtomWalker(atoms).Next('frma');
  return named && ByteReader(named->data).Big<FourCC>() == format;
}

}  // namespace

WorkingCompressor::WorkingCompressor(Choices& choices, CodecSettings codecSettings,
                                     bool allowVariableRate)
    : format_(choices.format), codecSettings_(std::move(codecSettings)) {
  Checked(HostComponentOpenDefaultOut('scom', format_, codec_.Out()));
  // The 1 travels in the pointer itself and not behind it.
  if (allowVariableRate) Set('cvbr', reinterpret_cast<const void*>(1));
  if (codec_) flags_ = settings::FlagsOfSoundCodec(codec_.Get());

  Abilities able{.rates = AskRates(), .stereo = TakesStereo()};
  // The first fit must come before AgreeOn, so that the compressor is told a rate and channels
  // from its own range. Sample size and options are asked only once it has them, and the second
  // fit adds both.
  choices.FitTo(able);
  AgreeOn(choices);
  able.sampleSize = AskSampleSize();
  able.hasOptions = HasOptions();
  choices.FitTo(std::move(able));
}

void WorkingCompressor::RunOptionsDialog(const Choices& choices) {
  if (!codec_) return;
  settings::TellCompressor(codec_.Get(), {}, choices.rate, choices.channels);
  // With any other answer the settings held from before the dialog stay.
  if (Set('optd', nullptr) == 0) FetchSettings();
}

SoundSettings WorkingCompressor::Confirm(const Choices& choices) {
  // Bytes whose 'frma' atom names another format are dropped before they can reach this
  // compressor. What passes is copied, and is stored after all if the compressor hands back no
  // settings of its own.
  if (!codec_ || (codecSettings_ && !NamesFormat(*codecSettings_, format_))) codecSettings_.reset();
  const CodecSettings given = codecSettings_;
  AgreeOn(choices);

  u32 outputRate = 0;
  // Asked after AgreeOn, as the answer may depend on the rate just told. If 44100 was chosen and
  // the compressor answers 22050, the rate stored is 22050 and the input rate 44100; if both are
  // equal, the input rate is 0.
  if (!(flags_ & settings::kChangesRate) || Get('cort', &outputRate) != 0 || outputRate == 0)
    outputRate = choices.rate;
  return {.format = format_,
          .rate = outputRate,
          .inputRate = outputRate != choices.rate ? choices.rate : 0,
          .sampleSize = choices.sampleSize,
          .channels = choices.channels,
          .codecSettings = codecSettings_ ? codecSettings_ : given};
}

ComponentResult WorkingCompressor::Get(FourCC type, void* value) const {
  return codec_ ? Checked(CallSoundComponentGetInfo(codec_.Get(), 0, type, value)) : kNoHandler;
}

ComponentResult WorkingCompressor::Set(FourCC type, const void* value) const {
  return codec_ ? Checked(CallSoundComponentSetInfo(codec_.Get(), 0, type, value)) : kNoHandler;
}

bool WorkingCompressor::TakesStereo() const {
  ComponentSpec spec{};
  if (codec_) HostComponentGetDescription(codec_.Get(), &spec);
  return !codec_ || (spec.flags & kTakesStereo);
}

bool WorkingCompressor::HasOptions() const {
  u16 hasOptions = 0;
  return Get('optd', &hasOptions) == 0 && hasOptions;
}

std::vector<u32> WorkingCompressor::AskRates() const {
  SoundRateList list{};
  if (!(flags_ & settings::kHasRateList) || Get('crtl', &list) != 0) return {};
  const OwnedHandle handle(Handle{list.rates});
  std::vector<u32> rates;
  // Ends at the count or at the end of the handle, whichever comes first: a count of 5 over 12
  // bytes gives 3 rates.
  for (ByteReader reader(HandleBytes(handle.Get()));
       std::ssize(rates) < list.count && reader.Remaining() >= sizeof(u32);)
    rates.push_back(reader.Little<u32>());
  return rates;
}

u16 WorkingCompressor::AskSampleSize() const {
  if (settings::IsUncompressedSound(format_)) return 0;
  PacketFormatInfo packet{};
  packet.recordSize = sizeof packet;
  // The host is asked when the compressor does not answer. If neither fills the record,
  // bytesPerSample is still 0 and the result is 16.
  if (Get('cmfa', &packet) != 0) Checked(HostSoundCompressionInfo(-1, format_, 1, 8, &packet));
  return packet.bytesPerSample == 1 ? 8 : 16;
}

void WorkingCompressor::AgreeOn(const Choices& choices) {
  if (!codec_) return;
  settings::TellCompressor(
      codec_.Get(), codecSettings_ ? settings::EndedChain(*codecSettings_) : std::vector<u8>(),
      choices.rate, choices.channels);
  FetchSettings();
}

void WorkingCompressor::FetchSettings() {
  OwnedHandle own;
  // A failed call keeps the old settings, while a successful one without a handle clears them.
  if (settings::GetCompressorSettings(codec_.Get(), own) != 0) return;
  const std::span<const u8> bytes = HandleBytes(own.Get());
  codecSettings_ = own ? CodecSettings(std::in_place, bytes.begin(), bytes.end()) : std::nullopt;
}

}  // namespace stdsound1
