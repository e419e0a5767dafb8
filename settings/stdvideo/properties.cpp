/*
 * Answers and sets the properties of a video settings instance, guided by one table of types,
 * sizes and access. A stored value lives either in a field of Video or in StdC under the same id.
 * A derived one is computed anew for each request: ReadStoredGeometry gathers the settings,
 * AskEncoder opens the chosen compressor where its word is needed, and DeriveGeometry joins the
 * two. AskEncoder closes the compressor again before it returns.
 */
#include "host/component_calls.h"
#include "host/components.h"
#include "host/image_codec_calls.h"
#include "host/owned_handle.h"
#include "runtime/property_table.h"
#include "settings/image_compressors.h"
#include "settings/records.h"
#include "settings/stdvideo/instance.h"
#include "support/scope_exit.h"

namespace stdvideo {
namespace {

constexpr FourCC kClass = 'scdv';
constexpr u32 kStored = Property::kReadWrite, kDerived = Property::kReadable;

// A new derived entry also needs a case in StoreDerived that writes exactly the size given here; a
// stored one that OwnField does not name goes to StdC.
constexpr Property kProperties[] = {
    {kClass, 'iwdt', 'long', 4, kStored},
    {kClass, 'ihgt', 'long', 4, kStored},
    {kClass, 'pwdt', 'long', 4, kStored},
    {kClass, 'phgt', 'long', 4, kStored},
    {kClass, 'swdt', 'long', 4, kStored},
    {kClass, 'shgt', 'long', 4, kStored},
    {kClass, 'scam', 'code', 4, kStored},
    {kClass, 'dscm', 'code', 4, kStored},
    {kClass, 'clap', 'opaq', sizeof(CleanAperture), kStored},
    {kClass, 'pasp', 'opaq', sizeof(PixelAspect), kStored},
    {kClass, 'dint', 'bool', 1, kStored},
    {kClass, 'uenf', 'bool', 1, kStored},
    {kClass, 'tmpd', 'opaq', 600, kStored},
    {kClass, 'henf', 'bool', 1, kDerived},
    {kClass, 'derw', 'long', 4, kDerived},
    {kClass, 'derh', 'long', 4, kDerived},
    {kClass, 'drpw', 'long', 4, kDerived},
    {kClass, 'drph', 'long', 4, kDerived},
    {kClass, 'dedw', 'long', 4, kDerived},
    {kClass, 'dedh', 'long', 4, kDerived},
    {kClass, 'derc', 'clap', sizeof(CleanAperture), kDerived},
    {kClass, 'derp', 'pasp', sizeof(PixelAspect), kDerived},
};

// The stored values that go into no container. Null for those that StdC keeps.
u32* OwnField(Video& video, FourCC id) {
  return id == 'swdt'   ? &video.source.width
         : id == 'shgt' ? &video.source.height
         : id == 'dscm' ? &video.sessionScalingMode
                        : nullptr;
}

// On success the caller must close the compressor. The codec type is set even if opening fails,
// once 'sptl' could be read.
ComponentResult OpenChosenCompressor(const Video& video, FourCC* codecType, Instance* compressor) {
  settings::SptlRecord sptl{};
  if (const auto result = CallStdCompressionGetInfo(video.stdc, 'sptl', &sptl)) return result;
  const Component chosen =
      ChosenImageCompressor(sptl.codec, sptl.codecType, video.Read<FourCC>('cmfr'));
  OwnedHandle own;
  ComponentResult result = CallStdCompressionGetInfo(video.stdc, 'cdec', own.Out());
  // Without stored codec settings the compressor gets an empty handle, and their absence is not an
  // error.
  if (result == kInformationUnsupported) result = HostHandleFromBytes(nullptr, own.Out(), 0);
  if (result == 0) result = HostComponentOpenInstanceOut(chosen, compressor);
  // The result is not looked at, so a compressor that turns the settings down is still asked.
  if (result == 0) CallImageCodecSetSettings(*compressor, own.Get());
  *codecType = sptl.codecType;
  return result;
}

// Leaves the answer empty on failure. A compressor that does not know the property merely has
// nothing to say, so that gives 0, while other errors are passed on.
template <class T>
ComponentResult Ask(Instance compressor, FourCC id, std::optional<T>& answer) {
  T value{};
  const ComponentResult result =
      CallComponentGetProperty(compressor, 'imco', id, sizeof value, &value, nullptr);
  if (result == 0) answer = value;
  return result == kSelectorUnsupported || result == kPropertyUnknown ? 0 : result;
}

void StoreDerived(const Geometry& geometry, FourCC id, void* value) {
  switch (id) {
    case 'henf':
      return StorePropertyValue(value, Bool8{geometry.encoderHasFrame});
    case 'derw':
      return StorePropertyValue(value, geometry.frame.width);
    case 'derh':
      return StorePropertyValue(value, geometry.frame.height);
    case 'drpw':
      return StorePropertyValue(value, geometry.track.width);
    case 'drph':
      return StorePropertyValue(value, geometry.track.height);
    case 'dedw':
      return StorePropertyValue(value, geometry.display.width);
    case 'dedh':
      return StorePropertyValue(value, geometry.display.height);
    case 'derc':
      return StorePropertyValue(value, geometry.aperture);
    case 'derp':
      return StorePropertyValue(value, geometry.aspect);
  }
}

// The four plain sizes can do without a compressor; the other values fail as asking it does.
ComponentResult GetDerived(const Video& video, FourCC id, void* value) {
  const StoredGeometry stored = ReadStoredGeometry(video);
  // With the encoder's frame unused, these four depend on stored settings alone, so no compressor
  // is opened for them.
  const bool plainSize = id == 'derw' || id == 'derh' || id == 'drpw' || id == 'drph';
  EncoderAnswers encoder;
  if (!plainSize || stored.useEncoderFrame) {
    const ComponentResult result = AskEncoder(video, &encoder);
    // Where a plain size goes on after this error, the answers hold no height, so DeriveGeometry
    // falls back on the stored settings.
    if (result != 0 && !(plainSize && result == kInformationUnsupported)) return result;
  }
  const Geometry geometry = DeriveGeometry(stored, encoder);
  // A shape error matters only if the encoder's own shape is used, and only to the display sizes,
  // aperture and aspect that come from it.
  if (stored.useEncoderFrame && geometry.encoderHasFrame && !plainSize && id != 'henf' &&
      encoder.shapeFailure != 0)
    return encoder.shapeFailure;
  StoreDerived(geometry, id, value);
  return 0;
}

}  // namespace

// DeriveGeometry takes zeros for what was not set, so settings that StdC lacks need no check here.
StoredGeometry ReadStoredGeometry(const Video& video) {
  return {.wanted = {video.Read<u32>('iwdt'), video.Read<u32>('ihgt')},
          .track = {video.Read<u32>('pwdt'), video.Read<u32>('phgt')},
          .source = video.source,
          .scalingMode = video.Read<FourCC>('scam'),
          .aperture = video.Read<CleanAperture>('clap'),
          .aspect = video.Read<PixelAspect>('pasp'),
          .useEncoderFrame = video.Read<u8>('uenf') != 0};
}

ComponentResult AskEncoder(const Video& video, EncoderAnswers* answers) {
  Instance compressor = 0;
  if (const auto result = OpenChosenCompressor(video, &answers->codecType, &compressor))
    return result;
  const ScopeExit close([compressor] { HostComponentCloseInstance(compressor); });
  // Errors for these four are dropped, and a size without an answer stays empty.
  Ask(compressor, 'enwi', answers->width);
  Ask(compressor, 'enhe', answers->height);
  Ask(compressor, 'enpw', answers->trackWidth);
  Ask(compressor, 'enph', answers->trackHeight);
  // Both are asked whatever the first returns; if both fail, the error for 'enpa' is kept. The
  // function still returns 0, leaving GetDerived to judge.
  for (const ComponentResult result :
       {Ask(compressor, 'encl', answers->aperture), Ask(compressor, 'enpa', answers->aspect)})
    if (result != 0) answers->shapeFailure = result;
  return 0;
}

ComponentResult GetPropertyInfo(Video*, FourCC propertyClass, FourCC id, FourCC* type, u32* size,
                                u32* flags) {
  if (propertyClass != kClass) return kPropertyUnknown;
  const Property* property = FindProperty(kProperties, propertyClass, id);
  // An unknown id of this class is still described, with zeros and read-write flags, before the
  // error is returned; another class leaves the outputs untouched.
  DescribeProperty(property ? *property : Property{0, 0, 0, 0, kStored}, type, size, flags);
  return property ? kSuccess : kPropertyUnknown;
}

ComponentResult GetProperty(Video* video, FourCC propertyClass, FourCC id, u32 bufferSize,
                            void* value, u32* sizeUsed) {
  const Property* property = FindProperty(kProperties, propertyClass, id);
  if (!property) return kPropertyUnknown;
  // StdC is not told the buffer's size, so too small a buffer has to be stopped here. A larger one
  // is fine, and sizeUsed then tells how much was filled.
  if (property->size > bufferSize) return kBadValueSize;
  if (!value) return kBadParameter;
  ComponentResult result = 0;
  if (const u32* field = OwnField(*video, id))
    StorePropertyValue(value, *field);
  else if (property->flags == kDerived)
    result = GetDerived(*video, id, value);
  else
    result = CallStdCompressionGetInfo(video->stdc, id, value);
  if (result == 0 && sizeUsed) *sizeUsed = property->size;
  return result;
}

ComponentResult SetProperty(Video* video, FourCC propertyClass, FourCC id, u32 size,
                            const void* value) {
  const Property* property = FindProperty(kProperties, propertyClass, id);
  if (!property) return kPropertyUnknown;
  if (property->flags == kDerived) return kPropertyNotSettable;
  // Setting needs the exact size, unlike reading; StdC gets only the pointer.
  if (size != property->size) return kPropertySizeWrong;
  if (!value) return kBadParameter;
  u32* field = OwnField(*video, id);
  if (!field) return CallStdCompressionSetInfo(video->stdc, id, value);
  *field = LoadPropertyValue<u32>(value);
  return 0;
}

}  // namespace stdvideo
