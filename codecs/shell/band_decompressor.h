#pragma once

#include <type_traits>

#include "codecs/frame_data.h"
#include "host/component_calls.h"
#include "host/image_codec_calls.h"
#include "host/image_records.h"
#include "host/owned_handle.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"

// The shell of an image decompressor that stands on the host's base image codec. The base codec
// runs the protocol and calls back for what only the decompressor knows: before a picture,
// preflight (512) says which destinations can be drawn, and 513 how large a record the host is to
// keep for each frame; then, frame by frame, come 517, for each band begin band (514), draw band
// (515) and end band (516), and 518. A decompressor is an instance record, a table and its
// handlers:
//
//   struct Decompressor : BandDecompressor {
//     WantedFormats formats;
//   };
//
//   using Selectors = BandDecompressorTable<
//       66, On<-1, OpenBandDecompressor<Decompressor>>,
//       On<-2, CloseBandDecompressor<Decompressor>>, Version<0x00030016>,
//       On<0, GetCodecInfo>, On<7, ForwardSelector7>, On<512, Preflight>,
//       On<513, SetUpFrameRecord<Band>>, On<514, BeginBand>, On<515, DrawBand>,
//       Accepted<516>, Accepted<517>, Accepted<518>>;
//
//   EXPORTED ComponentResult NAMEComponentDispatch(ComponentParamBlock* block, void* storage) {
//     return DispatchDelegating<Selectors, &BandDecompressor::baseCodec>(block, storage);
//   }

// The start of the instance record.
struct BandDecompressor {
  Instance self;
  Instance baseCodec;  // 0 when it could not be opened
  FourCC type;         // of the component, as the host knows it
  FourCC subtype;      // the codec type that the instance was opened for
};

// Selector -1: makes the record and the base codec, whose calls then come to the new instance. A
// codec with more to do calls it first; what fails after it, close cleans up.
template <class Record>
ComponentResult OpenBandDecompressor(Record*, Instance self) {
  static_assert(std::is_base_of_v<BandDecompressor, Record>);
  ComponentSpec own;
  if (const Status status = HostComponentGetDescription(self, &own)) return status;
  Record* record = NewInstanceRecord<Record>(self);
  if (!record) return kOutOfMemory;
  record->type = own.type;
  record->subtype = own.subtype;
  if (const Status status = HostComponentOpenDefaultOut('imdc', 'base', &record->baseCodec))
    return status;
  CallComponentSetTarget(record->baseCodec, self);
  return kSuccess;
}

// Selector -2. What else the record holds, its members release.
template <class Record>
ComponentResult CloseBandDecompressor(Record* record, Instance) {
  if (record) HostComponentCloseInstance(record->baseCodec);
  return FreeInstanceRecord(record);
}

inline ComponentResult ForwardSelector7(BandDecompressor* decompressor, ParamSlot value) {
  return CallImageCodecSelector7(decompressor->baseCodec, value);
}

// Selector 513: the host keeps a FrameRecord for each frame, filled with zeros at first.
template <class FrameRecord, u8 Flag19 = 0>
ComponentResult SetUpFrameRecord(BandDecompressor*, DecompressorSetupInfo* info) {
  static_assert(std::is_trivially_copyable_v<FrameRecord>);
  info->frameRecordSize = sizeof(FrameRecord);
  if (Flag19 != 0) info->flag19 = Flag19;
  return kSuccess;
}

template <class FrameRecord>
FrameRecord& FrameRecordOf(const BandDrawRecord* band) {
  return *static_cast<FrameRecord*>(band->frameRecord);
}

inline DataLoader LoaderOf(const BandDrawRecord& band) {
  return {band.dataLoad.proc, band.dataLoad.refCon};
}

// A selector table that refuses the selectors from -15 to LastRefused that have no row, except the
// few that the base codec answers for every decompressor. All others without a row go to the base
// codec.
template <i16 LastRefused, class... Rows>
class BandDecompressorTable {
 public:
  static SelectorTableEntry LookUp(i16 selector) {
    const SelectorTableEntry entry = Table::LookUp(selector);
    if (entry.handler == kNotHandled && IsRefused(selector)) return {kUnsupported, 0};
    return entry;
  }

 private:
  using Table = SelectorTable<CanDoOrAsk<&BandDecompressor::baseCodec>, Rows...>;

  static constexpr bool IsRefused(i16 selector) {
    for (const i16 answered : {-6, 5, 6, 14, 25, 52, 53})
      if (selector == answered) return false;
    return selector >= -15 && selector <= LastRefused;
  }
};

// The pixel formats that preflight offers the host, the preferred one first. The host reads the
// list until the next preflight.
class WantedFormats {
 public:
  // Starts the list anew. False without memory.
  bool Start();
  void Add(FourCC format);
  // Adds the host's own formats of a depth, 8, 16 or 32, the preferred one first; 0 = none.
  void AddOfDepth(u32 depth, FourCC preferred);
  Handle List() const { return list_.Get(); }

 private:
  static constexpr int kRoom = 33;  // for the 0 at the end, too

  FourCC* Formats() const { return static_cast<FourCC*>(*list_.Get()); }

  OwnedHandle list_;
  int count_ = 0;
};
