/*
 * Reads and writes the files that commands name, and prints a message on the standard error when
 * one fails. Reading builds up from OpenInput through ReadWholeFile to ReadPpmFile; each gives
 * back nothing once the reason is told, so a caller just stops. Writing goes through Replace,
 * which makes a new regular file in a staging folder and moves it out only when it is whole.
 */
#include "tool/files.h"

#include <algorithm>
#include <fstream>

#include "os/files.h"
#include "tool/exporters.h"
#include "tool/interrupts.h"
#include "tool/reasons.h"
#include "tool/staging_folder.h"

namespace {

Status WriteStatus(bool success) { return success ? kSuccess : WriteFailure(); }

Status Write(const std::filesystem::path& file, std::span<const u8> bytes) {
  std::ofstream output(file, std::ios::binary);
  if (!output) return OpenFailure();
  output.write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
  // Closing before the check writes out the last buffered bytes, so that a disk that is full only
  // then still counts as a failure.
  output.close();
  return WriteStatus(!output.fail());
}

Status Replace(const std::filesystem::path& file, std::span<const u8> bytes) {
  if (IsStandardOutput(file))
    return WriteStatus(std::fwrite(bytes.data(), 1, bytes.size(), stdout) == bytes.size() &&
                       std::fflush(stdout) == 0);
  // What a pipe or a device has taken cannot be moved there.
  std::error_code missing;
  if (exists(file, missing) && !is_regular_file(file, missing)) return Write(file, bytes);

  // Each early return comes before MoveOut, so an older file stays as it is until the new one is
  // complete. The second Error() answers for the move itself.
  StagingFolder folder(file);
  if (const Status status = folder.Error()) return status;
  if (const Status status = Write(folder.File(), bytes)) return status;
  folder.MoveOut();
  return folder.Error();
}

}  // namespace

// The views are copied into strings because %s needs a closing zero, which a view need not have.
int Fail(std::string_view subject, std::string_view reason) {
  std::fprintf(stderr, "lumetra: %s: %s\n", std::string(subject).c_str(),
               std::string(reason).c_str());
  return 1;
}

bool NamesMovie(const char* name) {
  const bool isMovie = ExtensionOf(PathOf(name)) == ".mov";
  if (!isMovie) Fail(name, "does not end in .mov, as the new movie must");
  return isMovie;
}

// With own = {".ppm"}, "a.ppm" and "a" pass, "a.gif" is refused, and "a.xyz" passes since no list
// knows it. `own` must not be empty, as the message names its first entry.
bool NamesPicture(const char* name, std::initializer_list<std::string_view> own) {
  const std::string extension = ExtensionOf(PathOf(name));
  if (extension.empty() || std::ranges::find(own, extension) != own.end()) return true;
  const std::string others = WrittenExtensions() + " .bmp .gif .jpeg .ppm .tif .tiff ";
  // The spaces on both sides let only whole extensions match: ".tif" is not found inside ".tiff".
  const bool isOther = others.find(' ' + extension + ' ') != others.npos;
  if (isOther)
    Fail(name, "does not end in " + std::string(*own.begin()) + ", as this picture must");
  return !isOther;
}

int FailToRead(std::string_view name, std::string_view reason) {
  return Fail(name, Interrupted() ? "was not read: " + ReasonOf(kCancelled) : std::string(reason));
}

InputFile OpenInput(const char* name) {
  const std::filesystem::path path = PathOf(name);
  std::error_code missing;
  // A directory is refused here, since Linux lets fopen open one and fails only at the first read.
  // The call also leaves in `missing` why the path could not be looked up.
  InputFile input(is_directory(path, missing) ? nullptr : OpenStream(path, "rb"));
  const Status status =
      missing == std::errc::no_such_file_or_directory ? kFileNotFound : kCannotOpenFile;
  if (!input) FailToRead(name, "cannot be opened: " + ReasonOf(status, path));
  return input;
}

std::optional<std::string> ReadWholeFile(const char* name) {
  const InputFile input = OpenInput(name);
  if (!input) return std::nullopt;
  std::string contents;
  char buffer[0x10000];
  while (const std::size_t count = std::fread(buffer, 1, sizeof buffer, input.get()))
    contents.append(buffer, count);
  // A count of 0 ends the loop at the end of the file and on an error alike; only ferror tells
  // them apart. What was read before an error is dropped.
  if (!std::ferror(input.get())) return contents;
  FailToRead(name, "cannot be read: " + ReasonOf(kReadFailed));
  return std::nullopt;
}

std::optional<Picture> ReadPpmFile(const char* name) {
  const std::optional<std::string> file = ReadWholeFile(name);
  if (!file) return std::nullopt;
  const std::span bytes(reinterpret_cast<const u8*>(file->data()), file->size());
  std::optional<Picture> picture = ReadPpm(bytes);
  if (const auto header = ReadPpmHeader(bytes); header && !header->FitsPixelMap())
    Fail(name, "is wider or higher than 32767 pixels");
  else if (!picture)
    Fail(name, "is not a whole PPM picture of 8 bits a sample (P6)");
  return picture;
}

bool WriteWholeFile(const char* name, std::span<const u8> bytes) {
  const Status status = Replace(PathOf(name), bytes);
  if (status != kSuccess) Fail(name, "cannot be written: " + ReasonOf(status, PathOf(name)));
  return status == kSuccess;
}

std::FILE* AnswerBeside(const char* name) {
  return IsStandardOutput(PathOf(name)) ? stderr : stdout;
}

bool Overwrites(const char* out, const char* in) {
  std::error_code missing;
  // Compares the files and not their names, so a link or another spelling of the path counts as
  // the same. A new file that does not exist yet gives false.
  const bool same = std::filesystem::equivalent(PathOf(in), PathOf(out), missing);
  if (same) Fail(out, "would be overwritten while it is read");
  return same;
}
