/*
 * Gathers what a sound track is to become and turns it into a sound description. AskSoundSettings
 * first settles whether the answers come as a stream format or as single terms, then puts the same
 * questions to the exporter, if the source wishes it, and to the source. Both rounds fill the same
 * record, and a question without an answer leaves its field alone, so the later answers win one by
 * one. DescribeOutput fills what is still 0 from the source's format.
 */
#include "export/sound/sound_settings.h"

#include <charconv>

#include "export/sound/encoder_settings.h"
#include "host/owned_keelwork.h"

namespace exporting {
namespace {

Status AskDescribed(const SettingsQuery& query, DescribedSound& sound) {
  Questions ask(query);
  ask('ssrt', sound.sampleRate);
  ask('ssir', sound.encoderRate);
  ask('ssss', sound.sampleSize);
  ask('sscc', sound.channels);
  ask('cvbr', sound.mayVary);
  // Codec settings belong to a format. A newly answered one drops those of the round before, even
  // if it brings none itself.
  if (ask('ssct', sound.format)) sound.codecSettings.Reset();
  AskCodecSettings(ask, sound.codecSettings);
  if (sound.format == 'raw ' && sound.sampleSize == 16) sound.format = 'twos';
  return ask.Failure();
}

// A file has the channels of a frame side by side.
void MakeInterleaved(StreamFormatRecord& format) {
  if (format.format != 'lpcm' || !(format.formatFlags & StreamFormatRecord::kNonInterleaved))
    return;
  format.formatFlags &= ~u32{StreamFormatRecord::kNonInterleaved};
  format.bytesPerPacket *= format.channelsPerFrame;
  format.bytesPerFrame *= format.channelsPerFrame;
}

Status AskStream(const SettingsQuery& query, StreamSound& sound) {
  Questions ask(query);
  if (ask('osbd', sound.format)) {
    MakeInterleaved(sound.format);
    // A cookie goes with its format, so it is asked for only after a new one. The layout below may
    // come without a format.
    sound.cookie.clear();
    AskBytes(ask, 'mcsz', 'kuki', sound.cookie);
  }
  ask('qlty', sound.quality);
  if (sound.format.format != 'lpcm') sound.format.bitsPerChannel = 0;
  AskBytes(ask, 'clsz', 'clay', sound.layout);
  return ask.Failure();
}

// Null or anything but a dictionary gives null, so that lookups can be nested without checks
// between them.
KWObject EntryOf(KWObject dictionary, CString name) {
  if (!dictionary || KWObjectTypeID(dictionary) != KWDictionaryTypeID()) return nullptr;
  return KWDictionaryValue(static_cast<KWDictionary>(dictionary), KWStringFromLiteral(name));
}

i32 ChosenKilobits(FourCC format, KWObject codecSettings) {
  const KWObject entry = EntryOf(EntryOf(codecSettings, "parameters"), "Bit Rate");
  if ((format != 'aac ' && format != 'mp4a') || !entry || KWObjectTypeID(entry) != KWStringTypeID())
    return 0;
  const auto text = static_cast<KWString>(entry);
  char digits[12] = {};
  KWStringEncodeRangeValue(text, {0, KWStringLength(text)}, kKWEncodingAscii, 0, false,
                           reinterpret_cast<u8*>(digits), sizeof digits, nullptr);
  i32 kilobits = 0;
  // Reads the digits at the beginning and stops at the first other character, so "128 kbps" would
  // give 128. Without a leading number the 0 stays, which the caller takes for no choice.
  std::from_chars(std::begin(digits), std::end(digits), kilobits);
  return kilobits;
}

i32 EstimatedKilobits(const StreamFormatRecord& format) {
  const f64 frameBits = format.bitsPerChannel ? f64(format.channelsPerFrame) * format.bitsPerChannel
                        : format.bytesPerFrame ? format.bytesPerFrame
                                               : 32;
  const f64 kilobits = frameBits * format.sampleRate / 1000;
  // The range is checked before the cast, which is undefined for a value that i32 cannot hold.
  // 16-bit stereo at 44100 Hz gives 1411.
  return kilobits > 0 && kilobits < 0x1p31 ? static_cast<i32>(kilobits) : 0;
}

}  // namespace

void AskBytes(Questions& ask, FourCC sizeCode, FourCC code, std::vector<u8>& bytes) {
  u32 size = 0;
  if (!ask(sizeCode, size)) return;
  bytes.assign(size, 0);
  // The answer is written from the first byte on, over the whole size. An empty vector has no
  // first byte to pass.
  if (size != 0) ask(code, bytes.front());
}

Status AskSoundSettings(const DataSource& source, const SettingsQuery& exporter,
                        bool forAudioConverters, SoundSettings& sound) {
  const SettingsQuery ofSource = [&](FourCC code, void* value) {
    // These questions go to track 1, whichever track the source has.
    const bool general = code == 'hrau' || code == 'ucfg' || code == 'osbd';
    return source.Ask(code, value, general ? 1 : source.trackId);
  };
  Questions ask(ofSource);
  Bool8 offered = 0, asStream = 0, ofExporter = 0;
  if (forAudioConverters) exporter('hrau', &offered);
  // The source is asked only after the exporter has said yes; otherwise the single terms are used.
  if (offered) ask('hrau', asStream);
  if (asStream) sound.stream.emplace();

  const auto askAll = [&](const SettingsQuery& query) {
    return asStream ? AskStream(query, *sound.stream) : AskDescribed(query, sound.described);
  };
  if (ask('ucfg', ofExporter) && ofExporter)
    if (const Status status = askAll(exporter)) return status;
  if (const Status status = askAll(ofSource)) return status;

  if (asStream) {
    // One may come from the exporter, and the format from the source.
    if (ChannelsOf(sound.stream->layout) != sound.stream->format.channelsPerFrame)
      sound.stream->layout.clear();
    KWObject answer = nullptr;
    const OwnedKW<KWObject> codecSettings(ask('cdst', answer) ? answer : nullptr);
    const i32 chosen = ChosenKilobits(sound.stream->format.format, codecSettings.get());
    sound.kilobitsPerSecond = chosen != 0 ? chosen : EstimatedKilobits(sound.stream->format);
  }
  return ask.Failure();
}

Status DescribeOutput(const DescribedSound& output, const SoundFormatDesc& source,
                      OwnedHandle& description) {
  SoundFormatDesc made{};
  made.size = sizeof made;
  made.format = output.format ? output.format : source.format;
  made.channels = output.channels ? output.channels : source.channels;
  made.sampleSize = output.sampleSize ? output.sampleSize : source.sampleSize;
  made.sampleRate = output.sampleRate ? output.sampleRate : source.sampleRate;
  if (const Status status = HostHandleFromBytes(&made, description.Out(), sizeof made))
    return status;
  if (output.codecSettings)
    if (const Status status =
            HostSoundDescriptionAddExtension(description.Get(), output.codecSettings.Get(), 'wave'))
      return status;
  // Comes after the chosen settings are attached, so that it finds them in the description.
  return CompleteCodecSettings(description.Get());
}

}  // namespace exporting
