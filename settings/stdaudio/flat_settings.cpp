/*
 * Writes the audio settings as a flat row of tagged records and restores them from one. Restoring
 * goes by stages: the records are read, an older form is modernised, the output is fitted and the
 * chain configured, and only then are the codec's own values written to that chain. The last stage
 * is skipped without an error when the fitted output differs from the stored one.
 */
#include "settings/stdaudio/flat_settings.h"

#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/model/stored_values.h"
#include "settings/stdaudio/old_transcoder.h"
#include "settings/stdaudio/setters.h"

namespace stdaudio {
namespace {

// Its settings where the codec has some, else its cookie.
AudioStatus AddCodecRecord(const Audio& audio, settings::RecordBuilder& records) {
  // The array stays null for a codec without settings. The cookie is then recorded in its place,
  // and if that is empty too, nothing is.
  OwnedKW<KWArray> array;
  if (const AudioStatus status = ReadCodecSettings(*audio.chain, array)) return status;
  if (array) {
    const OwnedKW<KWData> list(KWPlistToData(nullptr, array.get()));
    if (!list) return kOutOfMemory;
    records.Add('cdst', {KWDataBytes(list.get()), static_cast<u32>(KWDataLength(list.get()))});
  } else if (const Bytes& cookie = audio.settings.output.cookie; !cookie.empty()) {
    records.Add('kuki', cookie);
  }
  return kSuccess;
}

AudioStatus ReadArray(const Bytes& list, OwnedKW<KWObject>& array) {
  const OwnedKW<KWData> data(KWDataNew(nullptr, list.data(), static_cast<i32>(list.size())));
  if (!data) return kOutOfMemory;
  array.reset(KWPlistFromData(nullptr, data.get()));
  // A property list of another kind than an array is refused here, so Restore may cast the object
  // later.
  return KWObjectTypeID(array.get()) == KWArrayTypeID() ? kSuccess : kBadParameter;
}

void Modernise(Side& output, Origin origin) {
  HostPcmFormatFillOut(&output.format);
  // The bit rate in the cookie is restated only when all four conditions hold; settings from the
  // flat form keep their cookie as it is.
  if (origin == Origin::kContainer && output.format.format == 'aac ' &&
      HasMisstatedBitRate(output.cookie) && RunsInOldTranscoder())
    RestateBitRate(output.cookie);
}

// Only then are a codec's stored values still right.
bool CameBack(const StreamFormatRecord& stored, const StreamFormatRecord& made) {
  // A stored rate or flags of 0 leave the matter open and match anything, and flags are not
  // compared for 'aac '. A stored depth of 24 that was fitted to 16 does not match.
  return stored.format == made.format && stored.channelsPerFrame == made.channelsPerFrame &&
         stored.bitsPerChannel == made.bitsPerChannel &&
         (stored.sampleRate == 0 || stored.sampleRate == made.sampleRate) &&
         (stored.format == 'aac ' || stored.formatFlags == 0 ||
          stored.formatFlags == made.formatFlags);
}

AudioStatus RestoreOutput(Change& change, const StoredValues& values) {
  Settings& settings = change.settings;
  // A rate that was already chosen for the input outranks the stored one.
  if (values.inputRate && !settings.input.isChosen)
    settings.input.format.sampleRate = *values.inputRate;
  if (settings.debug && values.output.cookie != settings.output.cookie)
    PrintCookieChange(values.output.cookie, "StdAudio Set Settings changed outMagicCookie");
  settings.TakeOutput(values.output);
  settings.output.isChosen = true;
  settings.quality = values.quality.value_or(settings.quality);
  // Fitting works on a copy, so Restore can still compare the result with what was stored.
  StreamFormatRecord format = values.output.format;
  ObeyAllowedDepths(settings, format);
  const AudioStatus status = FitOutput(settings, format);
  return status ? status : change.Configure();
}

}  // namespace

AudioStatus Flatten(const Audio& audio, Bytes& flat) {
  const Settings& settings = audio.settings;
  settings::RecordBuilder records;
  records.AddValue('osbd', settings.output.format);
  // The rate of the input is recorded only when the output converter reports a value other than 0
  // for 'ajsr'.
  if (audio.chain->Output().Value<f64>('ajsr'))
    records.AddValue('aisr', settings.input.format.sampleRate);
  if (const AudioStatus status = AddCodecRecord(audio, records)) return status;
  if (!settings.output.layout.empty()) records.Add('clay', settings.output.layout);
  records.AddValue('reco', settings.followsInputRate);
  records.AddValue('qlty', settings.quality);
  // Assigned last, so a failure above leaves the caller's bytes untouched.
  flat = records.Bytes();
  return kSuccess;
}

AudioStatus Restore(Change& change, ByteView flat, Origin origin) {
  StoredValues values;
  if (const Status status = ReadStoredValues(flat, change.settings.formats.available, values))
    return status;
  OwnedKW<KWObject> array;
  // The codec's list is parsed before any setting changes, so a bad one is refused with the
  // settings still whole.
  if (values.codecSettings)
    if (const AudioStatus status = ReadArray(*values.codecSettings, array)) return status;
  if (values.isOlderForm) Modernise(values.output, origin);
  if (const AudioStatus status = RestoreOutput(change, values)) return status;

  if (!CameBack(values.output.format, change.settings.output.format)) return kSuccess;
  // The chain is fetched after RestoreOutput because configuring may have replaced it.
  const Converter& output = change.CurrentChain().Output();
  if (values.converterQuality) output.Write('cdqu', *values.converterQuality);
  if (!array || !output.Describe('acps').isWritable) return kSuccess;
  return WriteCodecSettings(change, static_cast<KWArray>(array.get()));
}

}  // namespace stdaudio
