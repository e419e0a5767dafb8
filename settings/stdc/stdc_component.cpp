/*
 * Receives the calls made to the component and hands each to the handler that the table lists for
 * its selector. Open creates the Settings record that the other handlers work on, and Close ends
 * any sequence and frees it. The small handlers here just store or return single fields of that
 * record.
 */
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "settings/stdc/handlers.h"
#include "support/exported.h"

// StdC: the standard settings for the compression of images. A client chooses settings, stores and
// restores them, and compresses images and sequences with them.

namespace stdc {

namespace {

// The first parameter is an untyped pointer because no Settings exists until this has made one.
ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Settings>(self) ? 0 : kOutOfMemory;
}

ComponentResult Close(Settings* settings, Instance) {
  // The record can be null, for instance after an Open that ran out of memory. The sequence has to
  // end first, while the record it belongs to still exists.
  if (settings) EndSequence(settings);
  return FreeInstanceRecord(settings);
}

// A video settings component makes itself the target, and so opens the settings for video only.
ComponentResult SetTarget(Settings* settings, Instance target) {
  ComponentSpec spec{};
  // When the description cannot be had, the earlier subtype stays and the call still answers 0.
  if (HostComponentGetDescription(target, &spec) == kSuccess)
    settings->targetSubtype = spec.subtype;
  return 0;
}

// The flags are kept as given, without a check, and GetCompressFlags returns the same bits.
ComponentResult SetCompressFlags(Settings* settings, u32 flags) {
  settings->compressFlags = flags;
  return 0;
}

ComponentResult GetCompressFlags(Settings* settings, u32* flags) {
  // The check comes before the write, so a null pointer gets an error and not a crash.
  if (!flags) return kBadParameter;
  *flags = settings->compressFlags;
  return 0;
}

// Stands in the table for selector 514, so that this call succeeds without any work.
ComponentResult NothingToDo(Settings*) { return 0; }

using Selectors = SelectorTable<
    On<-6, SetTarget>, Version<0x0003001C>, CanDo, On<-2, Close>, On<-1, Open>,
    On<1, RunSettingsDialog>, On<2, PositionRectangle>, On<3, PositionDialog>,
    On<4, SetTestImagePicture>, On<5, SetTestImageFile>, On<6, SetTestImagePixMap>,
    On<7, BestScreenRectangle>, On<8, AddClientCompressor>, On<10, RequestImageSettings>,
    On<11, CompressImage>, On<12, CompressPicture>, On<13, CompressPictureFile>,
    On<14, RequestSequenceSettings>, On<15, BeginSequence>, On<16, CompressFrame>,
    On<17, EndSequence>, On<18, DefaultsFromPicture>, On<19, DefaultsFromPictureFile>,
    On<20, DefaultsFromPixMap>, On<21, GetInformation>, On<22, SetInformation>,
    On<23, NewOffscreen>, On<24, SetCompressFlags>, On<25, GetCompressFlags>, On<26, GetSummary>,
    On<27, SettingsToAtoms>, On<28, SettingsFromAtoms>, On<29, CompressFrameAsync>,
    On<30, RunPendingCompletion>, On<31, GetSessionOptions>, On<128, RunSizeDialog>,
    On<512, GetPanelItems>, On<514, NothingToDo>, On<515, InstallPanel>, On<516, PanelEvent>,
    On<517, PanelItemHit>, On<518, RemovePanel>, On<521, PanelSettingsToUserData>,
    On<522, PanelSettingsFromUserData>, On<523, ValidatePanel>, On<525, GetPanelItemsOfKind>>;

}  // namespace

}  // namespace stdc

// The entry point that the host calls. The selector in the block picks the handler, and storage is
// the instance's record.
EXPORTED ComponentResult StdCComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<stdc::Selectors>(block, storage);
}
