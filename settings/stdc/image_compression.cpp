#include "settings/stdc/compression_arguments.h"
#include "settings/stdc/default_settings.h"
#include "settings/stdc/handlers.h"
#include "support/scope_exit.h"

namespace stdc {

namespace {

// The settings of one operation.
struct ImageSettings {
  SptlRecord sptl{};
  std::optional<std::vector<u8>> codec;
};

std::optional<ImageSettings> ReadSettings(const SettingsChain& chain) {
  const auto sptl = chain.Read<SptlRecord>('sptl');
  if (!sptl) return std::nullopt;
  ImageSettings settings{*sptl, std::nullopt};
  if (const auto codec = chain.Find('cdec')) settings.codec.emplace(codec->begin(), codec->end());
  return settings;
}

// Without settings the user is asked for some, which then serve this one operation. 1 = cancelled.
ComponentResult EnsureSettings(Settings* settings, const Source& source, ImageSettings* used) {
  auto found = ReadSettings(settings->chain);
  if (!found) {
    if (DefaultsFrom(settings, source, false) != 0) return kInformationUnsupported;
    SetTestImage(settings, source, nullptr, 0);
    const ComponentResult answer = RequestImageSettings(settings);
    SetTestImage(settings, {}, nullptr, 0);
    found = ReadSettings(settings->chain);
    settings->chain = {};
    settings->settingsChanged = true;
    if (answer == 1) return 1;
  }
  if (!found) return kInformationUnsupported;
  *used = std::move(*found);
  return 0;
}

// Runs compress(settings, codec) with the codec that the settings ask for.
template <class Compress>
ComponentResult CompressWithSettings(Settings* settings, const Source& source, Compress compress) {
  ImageSettings used;
  if (const ComponentResult result = EnsureSettings(settings, source, &used)) return result;
  const Instance codec = OpenCodecWithSettings(used.sptl.codec, used.codec);
  const ScopeExit close([codec] { HostComponentCloseInstance(codec); });
  return compress(used.sptl, codec ? codec : used.sptl.codec);
}

// Pictures and picture files are compressed alike, each by a routine of its own.
template <class Routine, class Picture>
ComponentResult CompressDrawing(Settings* settings, const Source& image, const Routine& routine,
                                Picture source, Picture destination) {
  constexpr u16 kRecompress = 0x10;
  return CompressWithSettings(
      settings, image, [&](const SptlRecord& sptl, Component codec) -> ComponentResult {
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
  if (!source) return kBadParameter;
  const Rect whole = (*source)->bounds;
  if (!area) area = &whole;

  const auto compress = [&](const SptlRecord& sptl, Component codec) -> ComponentResult {
    u32 size = 0;
    Status status = HostImageMaxCompressionSize(source, area, sptl.depth, sptl.spatialQuality,
                                                sptl.codecType, codec, &size);
    if (status != kSuccess) return status;
    OwnedHandle bytes(HostHandleNewChecked(size, &status));
    if (!bytes) return status;
    OwnedHandle made(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc), &status));
    if (!made) return status;

    HostHandleLock(bytes.Get());
    status = HostImageCompress(source, area, sptl.depth, sptl.spatialQuality, sptl.codecType, codec,
                               ColoursForDepth(*settings, sptl.depth), settings->compressionFlags,
                               0, nullptr, ProgressArgument(*settings), made.Get(), *bytes.Get());
    HostHandleUnlock(bytes.Get());
    if (status != kSuccess) return status;
    HostHandleResize(bytes.Get(), static_cast<ImageFormatDesc*>(*made.Get())->dataSize);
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

ComponentResult CompressPictureFile(Settings* settings, i16 source, i16 destination) {
  return CompressDrawing(settings, Source::File(source), HostPictureFileCompress, source,
                         destination);
}

}  // namespace stdc
