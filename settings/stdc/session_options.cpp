/*
 * Turns the stored settings into an options object for a compression session. GetSessionOptions
 * creates the object, SetOptions reads the records and hands them on through an OptionsWriter, and
 * the client receives the object only if every step succeeded. The writer keeps the first failure
 * and skips what follows, so the steps need no checks of their own. Several passes also need a
 * storage in a temporary folder, which is noted in the settings.
 */
#include "host/sessions.h"
#include "settings/stdc/compression_arguments.h"
#include "settings/stdc/handlers.h"
#include "support/scope_exit.h"

// The settings as the options of a compression session, which compresses frame by frame and may do
// so in several passes.

namespace stdc {

namespace {

// Tries the second volume only if the first has no such folder. The path is made from the folder
// found, so it comes after, and is then validated.
Status FindTemporaryFolder(TmpdRecord* record) {
  const auto find = [record](i16 volume) {
    return HostRuntimeFindFolder(volume, 'temp', 1, &record->volume, &record->directory,
                                 &record->folder);
  };
  Status status = find(-32763);
  if (status != kSuccess) status = find(-32765);
  if (status == kSuccess) status = HostRuntimeFolderPath(&record->folder, record->path, 0x80000000);
  if (status == kSuccess) status = HostFileValidatePath(record->path, 0);
  return status;
}

// Sets options until one fails.
class OptionsWriter {
 public:
  explicit OptionsWriter(CompressionOptions options) : options_(options) {}

  template <class T>
  void Set(FourCC id, const T& value) {
    Set(id, &value, sizeof value);
  }
  void Set(FourCC id, const void* value, u32 size) {
    if (status_ == kSuccess)
      status_ = HostCompressionOptionsSetProperty(options_, 'icso', id, size, value);
  }
  template <class Routine>
  void Switch(const Routine& routine) {
    if (status_ == kSuccess) status_ = routine(options_, 1);
  }
  // Takes kSuccess too, which changes nothing, so a status can be passed on unchecked.
  void Fail(Status status) {
    if (status_ == kSuccess) status_ = status;
  }
  Status Result() const { return status_; }

 private:
  CompressionOptions options_;
  Status status_ = kSuccess;
};

// Compares whole records byte for byte; a folder that differs anywhere counts as foreign and is
// replaced by a newly found one.
bool IsOwnPassFolder(const Settings& settings, const TmpdRecord& folder) {
  return settings.passFolder &&
         std::memcmp(&folder, &*settings.passFolder, sizeof(TmpdRecord)) == 0;
}

void SetPassStorage(Settings* settings, OptionsWriter& options) {
  auto folder = settings->chain.Read<TmpdRecord>('tmpd');
  if (!folder || !IsOwnPassFolder(*settings, *folder)) {
    folder.emplace();
    // Leaves before the chain is written, so a folder that was not found is never stored.
    if (const Status status = FindTemporaryFolder(&*folder)) return options.Fail(status);
    settings->chain.Write('tmpd', *folder);
  }
  MultiPassStorage storage = nullptr;
  const Status status = HostMultiPassStorageNew(0, &*folder, 0, 0, &storage);
  const ScopeExit release([storage] { HostMultiPassStorageRelease(storage); });
  // Comes before Set: after a failure the writer skips the storage, which may still be null.
  options.Fail(status);
  options.Set('imps', storage);
}

// A session fails with options that its compressor refuses.
bool TakesSettings(Component codec, std::span<const u8> codecSettings) {
  // A trial opening: the instance is closed at once, and only whether there was one counts.
  const Instance instance = OpenCodecWithSettings(codec, codecSettings);
  HostComponentCloseInstance(instance);
  return instance != 0;
}

void SetOptions(Settings* settings, OptionsWriter& options) {
  const SettingsChain& chain = settings->chain;
  const auto sptl = chain.Read<SptlRecord>('sptl').value_or(SptlRecord{});
  const auto tprl = chain.Read<TprlRecord>('tprl').value_or(TprlRecord{});
  const auto drat = chain.Read<DratRecord>('drat').value_or(DratRecord{});
  const auto hard = chain.Read<HardRecord>('hard').value_or(HardRecord{});

  const Component codec = FindCodec(chain, sptl);
  if (codec != 0) options.Set('imco', codec);

  if (chain.Read<MpesRecord>('mpes').value_or(MpesRecord{}).multiPass)
    SetPassStorage(settings, options);
  // Temporal quality 0 means key frames only, so neither this nor the key frame rate below is set.
  if (tprl.temporalQuality != 0) options.Switch(HostCompressionOptionsAllowTemporal);
  if (const u32 psfr = chain.Read<u32>('psfr').value_or(0)) options.Set('psfr', psfr);
  if (chain.Read<u8>('bfra').value_or(0)) options.Switch(HostCompressionOptionsAllowReordering);
  if (settings->compressFlags & kDropsSimilarFrames)
    options.Switch(HostCompressionOptionsAllowDropping);
  options.Switch(HostCompressionOptionsSetUnusedFlag);
  // The dialogs store empty settings for a compressor whose options nobody has opened.
  if (const auto codecSettings = chain.Find('cdec');
      codecSettings && !codecSettings->empty() && TakesSettings(codec, *codecSettings)) {
    const OwnedHandle handle = NewHandle(*codecSettings);
    options.Set('cost', handle.Get());
  }
  // The braces fix the type and with it the size that Set passes on: the depth goes out as four
  // bytes, however the record holds it.
  options.Set('deep', i32{sptl.depth});
  options.Set('qual', u32{sptl.spatialQuality});
  if (tprl.temporalQuality != 0) options.Set('kyfr', u32{tprl.keyFrameRate});
  options.Set('aver', u32{drat.dataRate});
  // Only the limits in use are passed: two of them make a size of two Limit entries, and with none
  // the option is left out.
  if (hard.UsedLimits() != 0)
    options.Set('hard', hard.limits, hard.UsedLimits() * sizeof(HardRecord::Limit));
  if (tprl.frameRate != 0) options.Set('fran', Fixed{tprl.frameRate});
  options.Set('ends', chain.Read<u16>('ends').value_or(0));
}

}  // namespace

ComponentResult GetSessionOptions(Settings* settings, CompressionOptions* options) {
  if (!options || !(settings->prefFlags & kPrefSessionOptions)) return kBadParameter;
  // The symbol is the address of a variable that holds the allocator, hence the dereference below.
  const auto allocator =
      static_cast<const KWAllocator*>(HostGatedSymbolLookup("kKWAllocatorDefault"));
  CompressionOptions made = nullptr;
  if (const Status status = HostCompressionOptionsNew(*allocator, &made)) return status;
  // Frees the object on a failure below. Once dismissed, it belongs to the caller, whose pointer
  // is left untouched until then.
  ScopeExit release([made] { HostCompressionOptionsRelease(made); });
  OptionsWriter writer(made);
  SetOptions(settings, writer);
  if (writer.Result() != kSuccess) return writer.Result();
  release.Dismiss();
  *options = made;
  return 0;
}

}  // namespace stdc
