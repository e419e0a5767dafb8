#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "standin/images/compression_options.h"
#include "standin/images/pixel_buffers.h"
#include "standin/images/planned_pass.h"
#include "standin/images/sequences.h"

// A session's description, which lives as long as one of its frames does.
using SharedDescription = std::shared_ptr<HeapHandle::element_type>;

struct EncodedFrameRecord {
  i32 references = 1;
  SharedDescription description;
  std::vector<u8> bytes;
  bool isKey = true;
  i64 duration = 0, displayOffset = 0;
  u32 validTimes = 0;
};

struct FrameOptionsRecord {
  bool forcesKeyFrame = false;
};

// A compression sequence that takes pixel buffers and hands its frames to a procedure. Each waits
// for the next that is not dropped, which tells how long it lasts, or for the client to ask for it.
struct CompressionSessionRecord {
 public:
  struct Setup {
    i32 width, height;
    FourCC codecType;
    i32 timeScale;
    CompressionOptions options;  // may be null
    EncodedFrameCallback callback;
  };
  struct Source {
    const PixelBufferRecord* buffer;  // null in a pass that needs none
    i64 duration;
    u32 validTimes;
    bool forcesKeyFrame;
  };

  explicit CompressionSessionRecord(const Setup& setup);
  Status Begin();

  ImageDescHandle Description() const { return description_.get(); }
  BufferAttributes WantedAttributes() const { return {32, setup_.width, setup_.height}; }

  // The client's procedure runs in these three, and may release the session.
  Status Encode(const Source& source);
  // Answers the first error of the procedure since the last time.
  Status Complete(bool all);
  Status EndPass();

  void Invalidate();

  // No codec here learns from a pass, so those that deliver nothing compress nothing.
  void BeginPass(u32 flags);
  u32 NextPassFlags() const { return Planned().flags; }
  // By how often it was asked since the last pass began.
  bool KnowsNextPass() { return ++queries_ >= Planned().queries; }
  Fixed ShareOfPass() const { return Planned().share; }

 private:
  template <class T>
  T Option(FourCC id, T otherwise) const {
    return options_ ? options_->Read<T>('icso', id).value_or(otherwise) : otherwise;
  }
  bool Allows(FourCC flag) const {
    return options_ && options_->Read<u8>('flag', flag).value_or(0);
  }

  PlannedPass Planned() const;  // the running pass, or the next one
  Status Describe(FourCC sourceFormat, i16 depth);
  const PixMap& Scaled(const PixelBufferRecord& buffer);
  Status Compress(const Source& source, EncodedFrameRecord& frame, u8& similarity);
  void Deliver(CountedObject<EncodedFrameRecord> frame);

  Setup setup_;
  CountedObject<CompressionOptionsRecord> options_;
  SharedDescription description_;
  OwnedObject<CompressionSequence> sequence_;
  std::optional<PixelStore> canvas_;  // for pictures that do not fill the frame
  ZeroedBytes output_;
  CountedObject<EncodedFrameRecord> waiting_;
  f64 overrun_ = 0;  // bytes beyond the data rate so far
  bool delivers_ = true;
  i32 passes_ = 0, queries_ = 0;
  Status callbackError_ = kSuccess;
};

// After that many passes sessions want the last one; 0 = never.
void WantLastPassAfter(i32 passes);
void PlanPasses(std::span<const PlannedPass> passes);
