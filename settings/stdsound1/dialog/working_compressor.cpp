#include "settings/stdsound1/dialog/working_compressor.h"

#include "host/locked_handle.h"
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
  if (allowVariableRate) Set('cvbr', reinterpret_cast<const void*>(1));
  if (codec_) flags_ = settings::FlagsOfSoundCodec(codec_.Get());
  GiveSettings();
  choices.FitTo(AskAbilities());
  GiveInput(choices);
  FetchSettings();
}

void WorkingCompressor::RunOptionsDialog(const Choices& choices) {
  GiveInput(choices);
  if (Set('optd', nullptr) == 0) FetchSettings();
}

SoundSettings WorkingCompressor::Confirm(const Choices& choices) {
  if (!codec_ || (codecSettings_ && !NamesFormat(*codecSettings_, format_))) codecSettings_.reset();
  GiveSettings();
  GiveInput(choices);
  const CodecSettings given = codecSettings_;
  FetchSettings();

  u32 outputRate = 0;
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

Abilities WorkingCompressor::AskAbilities() const {
  ComponentSpec spec{};
  if (codec_) HostComponentGetDescription(codec_.Get(), &spec);
  u16 hasOptions = 0;
  return {.rates = AskRates(),
          .sampleSize = AskSampleSize(),
          .stereo = !codec_ || (spec.flags & kTakesStereo),
          .hasOptions = Get('optd', &hasOptions) == 0 && hasOptions};
}

std::vector<u32> WorkingCompressor::AskRates() const {
  SoundRateList list{};
  if (!(flags_ & settings::kHasRateList) || Get('crtl', &list) != 0) return {};
  const OwnedHandle handle(Handle{list.rates});
  std::vector<u32> rates;
  for (ByteReader reader(HandleBytes(handle.Get()));
       std::ssize(rates) < list.count && reader.Remaining() >= sizeof(u32);)
    rates.push_back(reader.Little<u32>());
  return rates;
}

u16 WorkingCompressor::AskSampleSize() const {
  if (settings::IsUncompressedSound(format_)) return 0;
  PacketFormatInfo packet{};
  packet.recordSize = sizeof packet;
  if (Get('cmfa', &packet) != 0) Checked(HostSoundCompressionInfo(-1, format_, 1, 8, &packet));
  return packet.bytesPerSample == 1 ? 8 : 16;
}

// Not every compressor asks for the length, so the chain is given an end that it cannot miss.
void WorkingCompressor::GiveSettings() const {
  if (!codecSettings_) return;
  AtomBuilder chain;
  AtomWalker walker(*codecSettings_);
  for (auto atom = walker.Next(); atom && atom->type != 0; atom = walker.Next())
    chain.Add(atom->type, atom->data);
  chain.Add(0, {});
  Set('evaw', *NewLockedHandle(chain.Bytes()).Get());
}

void WorkingCompressor::GiveInput(const Choices& choices) const {
  const u32 channels = choices.channels;
  Set('cprt', &choices.rate);
  Set('cpct', &channels);
}

void WorkingCompressor::FetchSettings() {
  OwnedHandle own;
  if (Get('evaw', own.Out()) != 0) return;
  const std::span<const u8> bytes = HandleBytes(own.Get());
  codecSettings_ = own ? CodecSettings(std::in_place, bytes.begin(), bytes.end()) : std::nullopt;
}

}  // namespace stdsound1
