/*
 * Answers the selectors of the video settings component and leaves some others to the StdC
 * instance inside it. Open makes the record, opens that instance and sets this component as its
 * target; Close closes the one and frees the other. A selector is looked up among the handlers
 * here first, and only one without a handler is either refused or passed on. The options for a
 * session begin as StdC's and have the stored scaling, aperture and aspect added.
 */
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "settings/stdvideo/instance.h"
#include "support/exported.h"

// StdVideo: the standard settings for the compression of video. It stands on a StdC of its own and
// adds the size and shape of the frames.
namespace stdvideo {
namespace {

ComponentResult SetTarget(Video* video, Instance target) {
  CallComponentSetTarget(video->stdc, target);
  return 0;
}

ComponentResult Open(void*, Instance self) {
  Video* video = NewInstanceRecord<Video>(self);
  if (!video) return kOutOfMemory;
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'imag', &video->stdc))
    return status;
  return SetTarget(video, self);
}

ComponentResult Close(Video* video, Instance) {
  // There is no record when Open found no memory for one, and so no inner instance to close.
  if (video) HostComponentCloseInstance(video->stdc);
  return FreeInstanceRecord(video);
}

ComponentResult SetTestPicture(Video* video, PictureHandle picture, const Rect* part, i16 flags) {
  return video->testImage.Set(settings::Source::Picture(picture), part, flags);
}

// One body serves selectors 5 and 6, which differ in the type of their source. Of the test images
// only a picture, selector 4, is taken.
template <class Source>
ComponentResult RefuseTestImage(Video*, Source, const Rect*, i16) {
  return kNotOffered;
}

ComponentResult GetSessionOptions(Video* video, CompressionOptions* options) {
  if (!options) return kBadParameter;
  *options = nullptr;
  // Filled in apart from the client's variable, which stays null unless all properties could be
  // set.
  CompressionOptions made = nullptr;
  if (const auto result = CallStdCompressionGetSessionOptions(video->stdc, &made)) return result;
  Status status = kSuccess;
  // The first failure sticks: later calls do nothing, and its status is what the client gets. The
  // size comes from the type of the value, so values must be passed in the exact type of the
  // property.
  const auto set = [&](FourCC id, const auto& value) {
    if (status == kSuccess)
      status = HostCompressionOptionsSetProperty(made, 'icso', id, sizeof value, &value);
  };
  const StoredGeometry stored = ReadStoredGeometry(*video);
  // The mode 'fit ' is not handed to a session, whose own mode is used in its place. With 'fit '
  // stored and 'sc2c' for the session, 'scam' becomes 'sc2c'; if that is zero too, 'scam' is not
  // set.
  const bool sessionKnowsMode = stored.scalingMode != 0 && stored.scalingMode != 'fit ';
  if (const FourCC mode = sessionKnowsMode ? stored.scalingMode : video->sessionScalingMode)
    set('scam', mode);
  if (stored.aperture.Given()) set('clap', stored.aperture);
  if (stored.aspect.Given()) set('pasp', stored.aspect);
  if (status == kSuccess)
    *options = made;
  else
    HostCompressionOptionsRelease(made);
  return status;
}

using Own =
    SelectorTable<On<-13, SetProperty>, On<-12, GetProperty>, On<-11, GetPropertyInfo>,
                  On<-6, SetTarget>, Version<0x0003001C>, CanDoOrAsk<&Video::stdc>, On<-2, Close>,
                  On<-1, Open>, On<4, SetTestPicture>, On<5, RefuseTestImage<i16>>,
                  On<6, RefuseTestImage<PixMapHandle>>, On<14, RequestSequenceSettings>,
                  On<18, DefaultsFromPicture>, On<19, DefaultsFromPictureFile>,
                  On<20, DefaultsFromPixMap>, On<26, GetSummary>, On<27, SettingsToAtoms>,
                  On<28, SettingsFromAtoms>, On<31, GetSessionOptions>, On<32, GetSummaryString>>;

// StdC's compression and panels are not offered through this component.
struct Selectors {
  static SelectorTableEntry LookUp(i16 selector) {
    const SelectorTableEntry entry = Own::LookUp(selector);
    // An entry that is not handled and not refused goes back as it is, which makes the dispatcher
    // pass the call to StdC.
    if (entry.handler == kNotHandled && IsRefused(selector)) return {kUnsupported, 0};
    return entry;
  }

  static constexpr bool IsRefused(i16 selector) {
    // These are left to StdC although they lie in the refused range: 21 is passed on, while 23 is
    // refused. Selector 4 lies in the range as well, but its handler is found before this is
    // asked.
    for (const i16 passed : {10, 21, 22, 24, 25})
      if (selector == passed) return false;
    return (selector >= -16 && selector <= 32) || selector == 128 || selector == 129 ||
           (selector >= 512 && selector <= 525);
  }
};

}  // namespace
}  // namespace stdvideo

// The pointer to the member tells the dispatcher where a record keeps the instance that calls are
// passed on to.
EXPORTED ComponentResult StdVideo_ComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<stdvideo::Selectors, &stdvideo::Video::stdc>(block, storage);
}
