#include "tool/files.h"

#include <cerrno>
#include <fstream>

#include "os/files.h"
#include "tool/interrupts.h"
#include "tool/movie_files.h"
#include "tool/staging_folder.h"

namespace {

Status Write(const std::filesystem::path& file, std::span<const u8> bytes) {
  std::ofstream output(file, std::ios::binary);
  if (!output) return kCannotOpenFile;
  output.write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
  output.close();
  return output ? kSuccess : errno == ENOSPC ? kDiskFull : kWriteFailed;
}

Status Replace(const std::filesystem::path& file, std::span<const u8> bytes) {
  // What a pipe or a device has taken cannot be moved there.
  std::error_code missing;
  if (exists(file, missing) && !is_regular_file(file, missing)) return Write(file, bytes);

  StagingFolder folder(file);
  if (const Status status = folder.Error()) return status;
  if (const Status status = Write(folder.File(), bytes)) return status;
  folder.MoveOut();
  return folder.Error();
}

}  // namespace

int Fail(std::string_view subject, std::string_view reason) {
  std::fprintf(stderr, "lumetra: %s: %s\n", std::string(subject).c_str(),
               std::string(reason).c_str());
  return 1;
}

bool NamesMovie(std::string_view name) {
  const bool isMovie = name.ends_with(".mov");
  if (!isMovie) Fail(name, "does not end in .mov, as the new movie must");
  return isMovie;
}

int FailToRead(std::string_view name, std::string_view reason) {
  return Fail(name, Interrupted() ? "was not read: " + ReasonOf(kCancelled) : std::string(reason));
}

InputFile OpenInput(const char* name) {
  InputFile input(OpenStream(PathOf(name), "rb"));
  if (!input) FailToRead(name, "cannot be opened");
  return input;
}

std::optional<std::string> ReadWholeFile(const char* name) {
  const InputFile input = OpenInput(name);
  if (!input) return std::nullopt;
  std::string contents;
  char buffer[0x10000];
  while (const std::size_t count = std::fread(buffer, 1, sizeof buffer, input.get()))
    contents.append(buffer, count);
  if (!std::ferror(input.get())) return contents;
  FailToRead(name, "cannot be read");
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
  if (status != kSuccess) Fail(name, "cannot be written: " + ReasonOf(status));
  return status == kSuccess;
}

bool Overwrites(const char* out, const char* in) {
  std::error_code missing;
  const bool same = std::filesystem::equivalent(PathOf(in), PathOf(out), missing);
  if (same) Fail(out, "would be overwritten while it is read");
  return same;
}
