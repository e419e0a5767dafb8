#pragma once

#include "support/types.h"

using Status = i16;  // 0 success, negative errors

// The statuses that more than one component answers.
enum : Status {
  kSuccess = 0,
  kEndOfData = -39,
  kFileNotFound = -43,
  kBadParameter = -50,
  kOutOfMemory = -108,
  kCancelled = -128,
  kResourceMissing = -192,
  kBadSoundFormat = -206,
  kValueTooLarge = -210,
  kEntryPointMissing = -2094,
  kHostNotBound = -2095,
  kBadAtom = -2106,
  kPathTooLong = -2110,
  kPropertyNotReadable = -2183,
  kPropertyNotSettable = -2191,
  kPropertyUnknown = -2195,
  kCodecCannotDo = -8960,        // a format, sampling or frame that the codec can't handle
  kDescriptionMismatch = -8962,  // image descriptions that don't belong together
  kBufferTooSmall = -8966,       // also: a flush or data-loading procedure failed
  kStoppedByProgress = -8967,
  kDamagedData = -8969,
  kInformationUnsupported = -8971,  // information type not served, or absent
  kDepthUnsupported = -8972,
};
