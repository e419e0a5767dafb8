#pragma once

#include "support/types.h"

using Status = i16;  // 0 success, negative errors

// The statuses that more than one component answers.
constexpr Status kSuccess = 0;
constexpr Status kEndOfData = -39;
constexpr Status kFileNotFound = -43;
constexpr Status kBadParameter = -50;
constexpr Status kOutOfMemory = -108;
constexpr Status kCancelled = -128;
constexpr Status kResourceMissing = -192;
constexpr Status kBadSoundFormat = -206;
constexpr Status kValueTooLarge = -210;
constexpr Status kEntryPointMissing = -2094;
constexpr Status kHostNotBound = -2095;
constexpr Status kBadAtom = -2106;
constexpr Status kPathTooLong = -2110;
constexpr Status kPropertyNotReadable = -2183;
constexpr Status kPropertySizeWrong = -2184;
constexpr Status kPropertyNotSettable = -2191;
constexpr Status kPropertyUnknown = -2195;
constexpr Status kCodecCannotDo = -8960;  // a format, sampling or frame that the codec can't handle
constexpr Status kDescriptionMismatch = -8962;  // image descriptions that don't belong together
constexpr Status kBufferTooSmall = -8966;       // also: a flush or data-loading procedure failed
constexpr Status kStoppedByProgress = -8967;
constexpr Status kDamagedData = -8969;
constexpr Status kInformationUnsupported = -8971;  // information type not served, or absent
constexpr Status kDepthUnsupported = -8972;
