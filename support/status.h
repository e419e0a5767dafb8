#pragma once

#include "support/types.h"

using Status = i16;  // 0 success, negative errors

// The statuses that more than one component, or a component and the host, answer.
constexpr Status kSuccess = 0;
constexpr Status kBadParameter = -50;
constexpr Status kOutOfMemory = -108;
constexpr Status kCancelled = -128;
constexpr Status kTextNotMade = -4960;  // a KWString that could not be made

// Files and resources
constexpr Status kDiskFull = -34;
constexpr Status kWriteFailed = -36;
constexpr Status kReadFailed = -36;  // also: the bytes of a sample are missing
constexpr Status kFileNotOpen = -38;
constexpr Status kEndOfData = -39;
constexpr Status kFileNotFound = -43;
constexpr Status kFileInUse = -47;
constexpr Status kCannotOpenFile = -54;
constexpr Status kResourceMissing = -192;
constexpr Status kResourceFileMissing = -193;
constexpr Status kFileTooLarge = -1309;  // for its format, or for the disk's
constexpr Status kPathTooLong = -2110;
constexpr Status kFileOffsetTooLarge = -2125;  // beyond 4 GB, for a handler with 32-bit offsets

// The host and its components
constexpr Status kNoHandler = -2003;    // nothing serves that format or data reference
constexpr Status kNoComponent = -2004;  // none matches the search, or it does not open
constexpr Status kHostTooOld = -2056;
constexpr Status kOutputInUse = -2090;
constexpr Status kEntryPointMissing = -2094;
constexpr Status kHostNotBound = -2095;

// Movies, tracks and media
constexpr Status kDamagedMovie = -2002;
constexpr Status kBadMedia = -2008;
constexpr Status kNoTrack = -2009;  // also: none that can be used
constexpr Status kNoMovie = -2010;
constexpr Status kSamplesElsewhere = -2012;  // in a place that is gone, or that a file cannot name
constexpr Status kBadTime = -2015;
constexpr Status kUnsupportedType = -2018;  // of media, or of the samples in it
constexpr Status kNoSampleDescription = -2039;
constexpr Status kBadSampleDescription = -2041;
constexpr Status kNoMovieInFile = -2048;

// Atoms
constexpr Status kAtomMissing = -2101;
constexpr Status kAtomExists = -2105;
constexpr Status kBadAtom = -2106;
constexpr Status kBadAtomContainer = -2107;

// Properties
constexpr Status kBadValueSize = -210;  // more than the buffer holds, or less than is needed
constexpr Status kPropertyNotListenable = -2053;
constexpr Status kPropertyNotReadable = -2183;
constexpr Status kPropertySizeWrong = -2184;
constexpr Status kPropertyNotSettable = -2191;
constexpr Status kPropertyUnknown = -2195;
constexpr Status kPropertyNotReady = -2200;  // it has no value yet, or can only be set later

// Sound
constexpr Status kBadSoundFormat = -206;
constexpr Status kVariableRateRefused = -213;
constexpr Status kSoundFormatUnknown = -223;
constexpr Status kSoundInfoUnknown = -231;  // a type of information, or a converter's setting
constexpr Status kNoOutputConverter = -2209;

// Image codecs and effects
constexpr Status kCodecCannotDo = -8960;  // a format, sampling or frame that the codec can't handle
constexpr Status kDescriptionMismatch = -8962;  // image descriptions that don't belong together
constexpr Status kBufferTooSmall = -8966;       // also: a flush or data-loading procedure failed
constexpr Status kStoppedByProgress = -8967;
constexpr Status kDamagedData = -8969;
constexpr Status kInformationUnsupported = -8971;  // information type not served, or absent
constexpr Status kDepthUnsupported = -8972;
constexpr Status kEffectAccepted = -8986;  // no error: the user confirmed the effects dialog
constexpr Status kCodecEngineFailed = -8987;
