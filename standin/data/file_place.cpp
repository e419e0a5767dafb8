/*
 * A FilePlace reads and writes one file through a stream that it opens when needed. Size, Read and
 * Write each call Open with the access they require, so they also work on a place that was never
 * opened or has been closed. openFor_ records what the stream is open for, and access for writing
 * covers reading too.
 */
#include "standin/data/file_place.h"

#include <fstream>
#include <optional>
#include <utility>

#include "os/files.h"
#include "standin/system/disk.h"

namespace {

namespace fs = std::filesystem;

Status OpenStream(const fs::path& path, std::ios::openmode mode, std::fstream& stream) {
  std::error_code error;
  // Some systems let a stream open a folder for reading, so folders are turned away beforehand.
  if (fs::is_directory(path, error)) return kCannotOpenFile;
  // Without a buffer, written bytes reach the file at once and other places on it can read them.
  // This is promised only before the first transfer.
  stream.rdbuf()->pubsetbuf(nullptr, 0);
  stream.open(path, mode | std::ios::binary);
  return stream.is_open() ? kSuccess : OpenFailure();
}

class FilePlace final : public DataPlace {
 public:
  FilePlace(const fs::path& path, PlaceAccess access) : DataPlace(access), path_(path) {}

  Status Open(PlaceAccess access) override {
    // An earlier read past the end leaves the stream failed, and every later transfer would then
    // fail too.
    stream_.clear();
    if (openFor_ == access || openFor_ == PlaceAccess::kWrite) return kSuccess;
    std::ios::openmode mode = std::ios::in;
    if (access == PlaceAccess::kWrite) {
      std::error_code error;
      // Without trunc, opening for both reading and writing fails on a missing file; with it, an
      // existing one is emptied. So trunc is used only when the file is surely absent, and an
      // error in finding out counts as present.
      mode |= fs::exists(path_, error) || error ? std::ios::out : std::ios::out | std::ios::trunc;
    }
    // If opening fails below, the place then counts as closed.
    openFor_.reset();
    stream_.close();
    if (const Status status = OpenStream(path_, mode, stream_)) return status;
    openFor_ = access;
    return kSuccess;
  }

  Status Size(u64& size) override {
    if (const Status status = Open(PlaceAccess::kRead)) return status;
    const std::streamoff end = stream_.rdbuf()->pubseekoff(0, std::ios::end);
    size = static_cast<u64>(end);
    return end < 0 ? kReadFailed : kSuccess;
  }

  Status Read(u64 offset, std::span<u8> bytes) override {
    if (const Status status = Open(PlaceAccess::kRead)) return status;
    stream_.seekg(static_cast<std::streamoff>(offset));
    stream_.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes));
    // A short read fails without setting bad, so it is told apart from a device error.
    return stream_ ? kSuccess : stream_.bad() ? kReadFailed : kEndOfData;
  }

  Status Write(u64 offset, std::span<const u8> bytes) override {
    if (const Status status = Open(PlaceAccess::kWrite)) return status;
    if (const Status status = disk.AdmitWrite()) return status;
    stream_.seekp(static_cast<std::streamoff>(offset));
    stream_.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return stream_ ? kSuccess : WriteFailure();
  }

  Status Close() override {
    const bool written = std::exchange(openFor_, std::nullopt) == PlaceAccess::kWrite;
    stream_.clear();
    stream_.close();
    // Closing a stream that was not open marks it failed, so its state counts only after writing.
    if (!written) return kSuccess;
    if (const Status status = disk.AdmitWrite()) return status;
    return stream_ ? kSuccess : WriteFailure();
  }

  bool IsSame(const DataPlace& other) const override {
    const auto* place = dynamic_cast<const FilePlace*>(&other);
    std::error_code error;
    // Equal paths match even if the file does not exist; equivalent also finds one file under two
    // names.
    return place && (place->path_ == path_ || fs::equivalent(place->path_, path_, error));
  }

 private:
  fs::path path_;
  std::fstream stream_;
  std::optional<PlaceAccess> openFor_;
};

}  // namespace

SharedPlace NewFilePlace(const fs::path& path, PlaceAccess access) {
  return std::make_shared<FilePlace>(path, access);
}

Status MakeEmptyFile(const fs::path& path) {
  std::fstream stream;
  return OpenStream(path, std::ios::out | std::ios::trunc, stream);
}
