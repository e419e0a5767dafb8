/*
 * Reports an export to its client on one scale from 0 to kAll: Written covers the first part, or
 * all of it when no flattening follows, and Flattened covers the rest. Nothing is sent before
 * Open, which Flattened calls itself.
 */
#include "export/movie/export_progress.h"

#include "host/arithmetic.h"
#include "host/events.h"

namespace exporting {
namespace {

// Adding 5 before the division rounds to nearest: 524293 / 10 gives 52429 for 52428.8.
constexpr Fixed kAll = 0x10000, kShareOfWriting = (kAll * 8 + 5) / 10;

}  // namespace

ExportProgress::~ExportProgress() {
  if (open_) client_.Send(nullptr, kProgressClose, kProgressOfExport, flattens_ ? kAll : 0);
}

void ExportProgress::Open() {
  if (open_ || !client_) return;
  open_ = true;
  lastReport_ = HostEventTickCount();
  client_.Send(nullptr, kProgressOpen, kProgressOfExport, 0);
}

Status ExportProgress::Written(f64 share) {
  if (!open_) return kSuccess;
  lastReport_ = HostEventTickCount();
  const Fixed done =
      HostFixedMultiply(HostDoubleToFixedValue(share), flattens_ ? kShareOfWriting : kAll);
  return client_.Send(nullptr, kProgressUpdate, kProgressOfExportPass, done);
}

bool ExportProgress::IsDue() const {
  constexpr u32 kTicksPerSecond = 60;
  // The unsigned difference stays right when the tick count wraps around.
  return open_ && HostEventTickCount() - lastReport_ > kTicksPerSecond;
}

Status ExportProgress::Flattened(Movie movie, i16 message, i16, Fixed done, void* refCon) {
  ExportProgress& progress = *static_cast<ExportProgress*>(refCon);
  progress.Open();
  if (message != kProgressUpdate) return kSuccess;
  // A finished flattening gives 52429 + 13107 = 65536, which is exactly kAll.
  return progress.client_.Send(movie, kProgressUpdate, kProgressOfFlattening,
                               kShareOfWriting + HostFixedMultiply(done, kAll - kShareOfWriting));
}

void ExportProgress::FlatteningDone() {
  if (open_) client_.Send(nullptr, kProgressUpdate, kProgressOfFlattening, kAll);
}

}  // namespace exporting
