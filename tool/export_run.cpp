/*
 * Takes an export from the name of its file to the line that tells what was written. RunExport
 * finds an exporter by extension, refuses options and codecs that do not suit it, and applies the
 * choice; Write then has the work fill a staging folder and moves the result out at the end. A
 * failure on the way becomes a message and an exit code, and leaves the files of that name as they
 * were.
 */
#include "tool/export_run.h"

#include <unistd.h>

#include <chrono>
#include <cstdio>

#include "host/movie_exporter_calls.h"
#include "os/files.h"
#include "support/code_text.h"
#include "tool/exporters.h"
#include "tool/files.h"
#include "tool/interrupts.h"
#include "tool/losses.h"
#include "tool/movie_files.h"
#include "tool/reasons.h"
#include "tool/registered.h"
#include "tool/staging_folder.h"

namespace {

// `done` is a 16.16 fraction: 0x8000 * 100 >> 16 shows 50. The exporter calls this while it works,
// so its answer is also the way an interrupt stops the export.
Status ShowProgress(Movie, i16 message, i16, Fixed done, void*) {
  if (isatty(STDERR_FILENO)) {
    // The five spaces cover what `%3d %%` printed, such as ` 50 %`.
    if (message == kProgressClose)
      std::fputs("\r     \r", stderr);
    else
      std::fprintf(stderr, "\r%3d %%", static_cast<int>(done * 100 >> 16));
  }
  return Interrupted() ? kCancelled : kSuccess;
}

// Tells what is wrong with a code, which the user need not have filled up with spaces.
int FailForCode(FourCC code, std::string_view reason) {
  const std::string text = CodeText(code);
  // "aac " is cut after its last letter, at 2 + 1. For a code of spaces alone npos + 1 wraps to 0,
  // which leaves an empty text.
  return Fail(text.substr(0, text.find_last_not_of(' ') + 1), reason);
}

void TellWritten(const std::vector<std::filesystem::path>& files, f64 seconds) {
  std::error_code ignored;
  f64 bytes = 0;
  for (const std::filesystem::path& file : files)
    bytes += static_cast<f64>(file_size(file, ignored));
  std::printf("%s", PathText(files.front()).c_str());
  if (files.size() > 1) std::printf(" to %s", PathText(files.back().filename()).c_str());
  std::printf(": %.2f MB, written in %.2f s\n", bytes / 1e6, seconds);
}

int Write(const char* name, const CodecChoice& choice, Instance exporter, const ExportWork& work) {
  const auto fail = [&](Status status) {
    return Fail(name, "was not written: " + ReasonOf(status, PathOf(name)));
  };
  StagingFolder folder(PathOf(name),
                       WritesSeries(exporter) ? StagingFolder::kSeries : StagingFolder::kOneFile);
  if (const Status status = folder.Error()) return fail(status);
  OwnedHandle alias;
  if (const Status status = AliasOfFile(PathText(folder.File()), alias)) return fail(status);

  CallMovieExporterSetProgressProc(exporter, ShowProgress, nullptr);
  const auto start = std::chrono::steady_clock::now();
  const Status status = work(exporter, alias.Get());
  if (status == kUnsupportedType)
    return Fail(name, "what this codec makes is not written into such a file");
  // The compressors were found, and a missing decoder of pictures has a status of its own.
  if (status == kNoComponent)
    return Fail(name, "was not written: its sound is in a format that cannot be read");
  if (status != kSuccess) return fail(status);
  const std::chrono::duration<f64> taken = std::chrono::steady_clock::now() - start;

  // Must come before MoveOut, since it reads the file where it was staged.
  const std::string loss = LossIn(folder.File(), choice, exporter);
  const std::vector<std::filesystem::path> files = folder.MoveOut();
  // Asked a second time because moving the files out can fail too.
  if (const Status status = folder.Error()) return fail(status);
  if (files.empty()) return fail(kNoTrack);
  TellWritten(files, taken.count());
  if (!loss.empty()) std::printf("%s: %s\n", name, loss.c_str());
  return 0;
}

}  // namespace

int RunExport(const char* name, const CodecChoice& choice, const ExportWork& work) {
  const OwnedInstance exporter = OpenExporterFor(PathOf(name));
  if (!exporter) return Fail(name, "its extension is none of" + WrittenExtensions());
  if (const char* option = OptionWithoutPlace(choice, exporter.Get()))
    return Fail(option, "means nothing for such a file");
  if (choice.video != 0 && !IsRegistered('imco', choice.video))
    return FailForCode(choice.video,
                       "there is no such compressor; `lumetra components` lists them as 'imco'");
  const Status applied = ApplyChoice(choice, exporter.Get());
  // An unknown compressor of sound is looked for only after the settings were refused, so a code
  // that the exporter accepts needs no 'scom' component.
  if (applied != kSuccess && choice.sound != 0 && !IsRegistered('scom', choice.sound))
    return FailForCode(choice.sound,
                       "there is no such compressor; `lumetra components` lists them as 'scom'");
  if (applied == kSoundFormatUnknown)
    return FailForCode(choice.sound, "sound of this format is not written into such a file");
  if (applied != kSuccess) return Fail(name, "cannot have these settings: " + ReasonOf(applied));
  return Write(name, choice, exporter.Get(), work);
}
