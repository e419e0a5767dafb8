/*
 * Turns a status into a clause for a message. The form that also takes a path asks the file system
 * first, since a folder, a pipe or a name that is too long shows there rather than in the status.
 * What it does not settle itself goes to the plain form.
 */
#include "tool/reasons.h"

#include "host/audio_converters.h"

std::string ReasonOf(Status status) {
  switch (status) {
    case kBadParameter:
      return "a name, a size or a setting is out of range";
    case kFileNotFound:
      return "no such file or folder";
    case kCannotOpenFile:
      return "access is denied";
    case kPathTooLong:
      return "its path is too long";
    case kResourceMissing:
      return "a resource is missing";
    case kFileInUse:
      return "the file is in use";
    case kResourceFileMissing:
      return "it needs a file with resources";
    case kDiskFull:
      return "the disk is full";
    case kFileTooLarge:
      return "it would be larger than such a file, or any on this disk, can be";
    case kReadFailed:
      return "the file is cut short, or the disk failed";
    case kEndOfData:
      return "the file ends too early";
    case kOutOfMemory:
      return "there is not enough memory";
    case kNoMovieInFile:
      return "it holds no movie";
    case kBadTime:
      return "a time is out of range";
    case kBadSampleDescription:
      return "it describes its pictures or sound wrongly";
    case kDamagedMovie:
      return "the movie is damaged";
    case kUnsupportedType:
      return "this kind of movie is not supported";
    case kCancelled:
      return "it was broken off";
    case kNoMovie:
      return "it needs a movie";
    case kNoTrack:
      return "the movie has nothing that such a file can hold";
    case kNoComponent:
      return "a component that this needs is missing";
    case kBadSoundFormat:
      return "there is no decoder for its sound";
    case kCannotConvertAudio:
      return "its sound cannot be converted like this";
    case kDepthUnsupported:
      return "the codec takes no pictures of this size or depth";
    case kCodecCannotDo:
      return "there is no codec for its pictures, or none that does what is asked";
    case kDamagedData:
      return "its pictures or its sound are damaged";
    default:
      // A code without words, kNoHandler among them, is still told by its number.
      return "status " + std::to_string(status);
  }
}

std::string ReasonOf(Status status, const std::filesystem::path& file) {
  std::error_code error;
  // With an error code given, this reports failure there instead of throwing. What it then returns
  // is neither a folder nor a device, so the tests below simply fail.
  const std::filesystem::file_status found = std::filesystem::status(file, error);
  if (error == std::errc::filename_too_long) return "its name is too long";
  if (status == kNoHandler && is_other(found)) return "it is a pipe or a device";
  if (status != kCannotOpenFile) return ReasonOf(status);
  if (is_directory(found)) return "it is a folder";
  // In "a.mov/b", where a.mov is a plain file, nothing can exist, so this is told as a missing
  // file and not as denied access.
  return ReasonOf(error == std::errc::not_a_directory ? kFileNotFound : status);
}
