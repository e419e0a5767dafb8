/*
 * Compresses a single image, picture or picture file with the instance's settings. Each entry
 * point wraps its host routine in a function of (sptl, codec) and hands it to
 * CompressWithSettings, which makes sure that there are settings, asking the user if need be.
 * CompressWith then reads them from the chain, opens the codec with its own settings and runs the
 * function. Settings that were asked for are gone when the call returns, whatever its result.
 */
#include "settings/stdc/compression_arguments.h"
#include "settings/stdc/default_settings.h"
#include "settings/stdc/handlers.h"
#include "support/scope_exit.h"

namespace stdc {

namespace {

// Runs compress(sptl, codec) with the codec that the settings ask for.
template <class Compress>
ComponentResult CompressWith(const SettingsChain& chain, Compress compress) {
  const auto sptl = chain.Read<SptlRecord>('sptl');
  if (!sptl) return kInformationUnsupported;
  const Component codec = FindCodec(chain, *sptl);
  const Instance instance = OpenCodecWithSettings(codec, chain.Find('cdec'));
  // Runs once compress has returned, so the instance stays open for as long as the host uses it.
  const ScopeExit close([instance] { HostComponentCloseInstance(instance); });
  // Without an open instance the component itself is passed on.
  return compress(*sptl, instance ? instance : codec);
}

// Without settings the user is asked for some, which then serve this one operation, and so do the
// colours that come with them. 1 = cancelled.
template <class Compress>
ComponentResult CompressWithSettings(Settings* settings, const Source& source, Compress compress) {
  if (!SettingsMissing(*settings, false)) return CompressWith(settings->chain, compress);

  // The client's colours are set aside so that they don't mix with those of this image. This guard
  // is declared before the one that empties the chain and therefore runs after it.
  OwnedHandle colours = std::move(settings->colourTable);
  const ScopeExit putBack([&] { settings->colourTable = std::move(colours); });
  if (DefaultsFrom(settings, source, false) != 0) return kInformationUnsupported;
  // Empties the chain entirely, including a 'cdec' that the client had set before the call.
  const ScopeExit empty([settings] {
    settings->chain = {};
    settings->settingsChanged = true;
  });
  // Gives the request the very image to be compressed as its test image. Clearing it afterwards
  // also means that a test image set earlier does not come back.
  settings->testImage.Set(source, nullptr, 0);
  const ComponentResult answer = RequestImageSettings(settings);
  settings->testImage.Set({}, nullptr, 0);
  // Only 1 ends it here; after any other answer the chain serves as it then stands, be it the
  // user's choice or the defaults.
  return answer == 1 ? 1 : CompressWith(settings->chain, compress);
}

// Pictures and picture files are compressed alike, each by a routine of its own.
template <class Routine, class Picture>
ComponentResult CompressDrawing(Settings* settings, const Source& image, const Routine& routine,
                                Picture source, Picture destination) {
  // One bit of the 'cflg' value: flags of 0x30 ask for recompression, flags of 0x20 do not.
  constexpr u16 kRecompress = 0x10;
  return CompressWithSettings(
      settings, image, [&](const SptlRecord& sptl, Component codec) -> ComponentResult {
        // Depth and colours are looked up only now, after a possible request, so they are the ones
        // settled on there.
        return routine(source, destination, sptl.depth, ColoursForDepth(*settings, sptl.depth),
                       sptl.spatialQuality, 0, (settings->compressionFlags & kRecompress) != 0,
                       ProgressArgument(*settings), sptl.codecType, codec);
      });
}

}  // namespace

ComponentResult CompressImage(Settings* settings, PixMapHandle source, const Rect* area,
                              ImageDescHandle* description, Handle* data) {
  if (!description || !data) return kBadParameter;
  *description = nullptr;
  *data = nullptr;
  // Checked after the results are nulled, so a caller who passes no source still finds null in
  // both.
  if (!source) return kBadParameter;
  const Rect whole = (*source)->bounds;
  if (!area) area = &whole;

  const auto compress = [&](const SptlRecord& sptl, Component codec) -> ComponentResult {
    u32 size = 0;
    // This is an upper bound for the data; the real size is known only after compressing.
    Status status = HostImageMaxCompressionSize(source, area, sptl.depth, sptl.spatialQuality,
                                                sptl.codecType, codec, &size);
    if (status != kSuccess) return status;
    OwnedHandle bytes(HostHandleNewChecked(size, &status));
    if (!bytes) return status;
    OwnedHandle made(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc), &status));
    if (!made) return status;

    // The host gets a bare pointer into the block, which must not move while it is being written.
    HostHandleLock(bytes.Get());
    status = HostImageCompress(source, area, sptl.depth, sptl.spatialQuality, sptl.codecType, codec,
                               ColoursForDepth(*settings, sptl.depth), settings->compressionFlags,
                               0, nullptr, ProgressArgument(*settings), made.Get(), *bytes.Get());
    HostHandleUnlock(bytes.Get());
    if (status != kSuccess) return status;
    // Cuts the block from the upper bound to what was written, such as 123 bytes. The caller gets
    // both handles only after this; on every earlier return their owners free them.
    HostHandleResize(bytes.Get(), DescriptionOf(made.Get()).dataSize);
    *description = made.Take();
    *data = bytes.Take();
    return 0;
  };
  return CompressWithSettings(settings, Source::Pixels(source), compress);
}

ComponentResult CompressPicture(Settings* settings, PictureHandle source,
                                PictureHandle destination) {
  return CompressDrawing(settings, Source::Picture(source), HostPictureCompress, source,
                         destination);
}

// When settings are missing the source file serves more than once: for the defaults, as the test
// image, and then as the input of the host routine.
ComponentResult CompressPictureFile(Settings* settings, i16 source, i16 destination) {
  return CompressDrawing(settings, Source::File(source), HostPictureFileCompress, source,
                         destination);
}

}  // namespace stdc
