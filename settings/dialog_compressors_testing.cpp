/*
 * Implements the test compressors behind one dispatch table, whose handlers branch on the type
 * that Open notes in the instance record. Their settings are one byte, which GetSettings and
 * SetSettings move between a handle and the record. For the panel, Install shows that byte in the
 * check box and notes the dialog and the first item, which Validate needs later; Remove takes the
 * check box back into the record, where GetSettings finds it.
 */
#include "settings/dialog_compressors_testing.h"

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_testing.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/resource_texts.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/test_orders.h"

namespace dialog_compressors {

namespace {

constexpr char kResources[] = R"(
dialog 700 200 50 "Own"
  1 button 110 14 76 22 "OK"
  2 button  26 14 76 22 "Cancel"
items 'DITL' 701
  1 check   0  0 120 18 ""
  2 field   0 26 120 22 "name"
strings 701 "Fast"
)";

struct Kind {
  FourCC type;
  const char* name;
  u32 compressFlags, depthFlags;
  u8 options;
};

using enum CodecTraits::CompressFlag;
constexpr u32 kAll = kMakesDifferenceFrames | kCanReorderFrames | kCanRunPasses | kCanLimitDataRate;
// The last number goes out as 'ccop': 8 is CompressorEntry::kKnowsLimitKinds and 1 is
// kHasNoQuality.
constexpr Kind kKinds[] = {
    {'able', "Able", kAll, 0x68, 8}, {'avrg', "Average", kAll, 0x68, 0},
    {'bare', "Bare", 0, 0, 1},       {'dlog', "Dialog", 0, 0x40, 0},
    {'pane', "Panel", 0, 0x40, 0},   {'void', "Void", 0, 0x40, 0},
};

struct Codec {
  Instance self;
  FourCC type;
  u8 fast;
  Dialog dialog;
  i16 first;
};

ComponentResult Open(void*, Instance self) {
  Codec* codec = NewInstanceRecord<Codec>(self);
  if (!codec) return kOutOfMemory;
  ComponentSpec spec{};
  HostComponentGetDescription(self, &spec);
  codec->type = spec.subtype;
  return 0;
}
ComponentResult Close(Codec* codec, Instance) { return FreeInstanceRecord(codec); }

// This answers for the dialog and the panel: 'able' denies even selectors that the table serves.
// 'void' agrees to everything, so that it takes GetItems to find out that there is no panel.
ComponentResult Can(Codec* codec, i16 selector) {
  const bool hasPanel = codec->type == 'pane' || codec->type == 'void';
  return hasPanel || (codec->type == 'dlog' && selector == 11);
}

ComponentResult GetInfo(Codec* codec, CodecTraits* traits) {
  // The result is used without a check for the end, so a type has to be in kKinds before it is
  // registered.
  const Kind& kind = *std::ranges::find(kKinds, codec->type, &Kind::type);
  *traits = {{}, {}, kind.compressFlags, kind.depthFlags, {}};
  StoreText(kind.name, traits->name);
  return 0;
}

// Counts for the whole program and is never reset, so a test should compare it with an earlier
// value.
int picturesSeen = 0;

ComponentResult GetTime(Codec* codec, PixMapHandle picture, const Rect*, i16, u32* spatial, u32*,
                        u32*) {
  // The others leave the quality alone. 'avrg' clears its low eight bits, so 800 becomes 768.
  if (codec->type != 'avrg') return 0;
  *spatial &= ~255u;
  picturesSeen += picture != nullptr;
  return 0;
}

ComponentResult Put(Handle settings, u8 byte) {
  HostHandleResize(settings, 1);
  // The size of the handle, not the result of the call, tells whether there is room for the byte.
  if (HandleBytes(settings).empty()) return kOutOfMemory;
  HandleBytes(settings)[0] = byte;
  return 0;
}

ComponentResult RunDialog(Codec* codec, Handle settings, const Rect*, DialogFilterProc filter) {
  // The byte is written before the dialog runs, so it is in the handle after Cancel too; the
  // result tells the two apart.
  Put(settings, 7);
  return ModalDialog(codec->self, 700).NextHit(filter) == kOkItem ? kSuccess : kCancelled;
}

ComponentResult GetSettings(Codec* codec, Handle settings) { return Put(settings, codec->fast); }
ComponentResult SetSettings(Codec* codec, Handle settings) {
  // An empty handle means off, and any byte but 0 becomes 1.
  codec->fast = !HandleBytes(settings).empty() && HandleBytes(settings)[0];
  return 0;
}

ComponentResult GetItems(Codec* codec, Handle* items, Point*) {
  // Once detached, the items no longer belong to the resource file and are the caller's. 'void'
  // leaves the pointer as it came and still reports success.
  if (codec->type == 'pane' && (*items = HostResourceGet('DITL', 701))) HostResourceDetach(*items);
  return 0;
}
ComponentResult Install(Codec* codec, Dialog dialog, i16 first) {
  codec->dialog = dialog;
  codec->first = first;
  // first is the number of items before the panel: after ten of the dialog's own, the check box is
  // item 11 and the field item 12.
  SetDialogItemText(dialog, first + 1, ResourceText(701, 1));
  SetDialogItemValue(dialog, first + 1, codec->fast);
  return 0;
}
ComponentResult Hit(Codec*, Dialog dialog, i16, i16 item) {
  // The item is already numbered within the whole dialog, so first is not added.
  SetDialogItemValue(dialog, item, !GetDialogItemValue(dialog, item));
  return 0;
}
ComponentResult Remove(Codec* codec, Dialog dialog, i16 first) {
  codec->fast = GetDialogItemValue(dialog, first + 1) != 0;
  return 0;
}
ComponentResult Validate(Codec* codec, Bool8* valid) {
  *valid = !GetDialogItemText(codec->dialog, codec->first + 2).empty();
  return 0;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, On<-3, Can>, Version<1>, On<0, GetInfo>,
                  On<1, GetTime>, On<11, RunDialog>, On<12, GetSettings>, On<13, SetSettings>,
                  On<46, GetItems>, On<47, Install>, On<49, Hit>, On<50, Remove>, On<51, Validate>>;

Component RegisterBy(FourCC maker, FourCC type, const char* name) {
  const ComponentSpec spec{'imco', type, maker, 0, 0};
  u8 field[32];
  StoreText(name, field);
  return HostComponentRegister(&spec, Dispatch<Selectors>, 1, NewHandle(field).Get(), nullptr,
                               nullptr);
}

}  // namespace

void Register() {
  const TestResources own(kResources);
  for (const Kind& kind : kKinds) {
    // Readers take 'ccop' as one big-endian number, so the options sit in the last byte.
    const u8 options[] = {0, 0, 0, kind.options};
    StandInPublishResource(RegisterBy('mine', kind.type, kind.name), 'ccop', 1, sizeof options,
                           options);
  }
}

Component RegisterOther(FourCC type, const char* name) {
  const TestResources own(kResources);
  // No 'ccop' is published here, so the options of such a compressor read as 0 whatever its type
  // has in kKinds.
  return RegisterBy('test', type, name);
}

int PicturesSeen() { return picturesSeen; }

}  // namespace dialog_compressors
