/*
 * Writes one sound into a resource handle or a file: Begin puts down a header without sound, Write
 * adds data, and Finish writes the header again with the totals. Data for a resource is appended
 * at once, while data for a file is gathered and written in larger blocks. A file may already hold
 * something, so positions count from headerAt_, where this sound begins.
 */
#include "formats/sound/sound_output.h"

#include <algorithm>

#include "codecs/audio/sound_resource.h"
#include "export/questions.h"
#include "formats/sound/header_facts.h"
#include "host/handle_bytes.h"
#include "support/byte_writer.h"

namespace soundfile {
namespace {

// For a format that the host does not know it writes a compressed header, but not these fields.
Status CompleteCompressedHeader(Handle resource, const CodecParameters& sound, u32 packets) {
  using namespace sound_resource;
  u32 header = 0;
  if (const Status status = HostSoundFindHeader(resource, &header)) return status;
  // Writes one little-endian field, with both Reserve calls passing over what lies before it: for
  // a header at 20 and an offset of 22 it begins at byte 42. The result is false if the field does
  // not fit into the resource.
  const auto store = [&](std::size_t offset, auto value) {
    ByteWriter writer(HandleBytes(resource));
    writer.Reserve(header);
    writer.Reserve(offset);
    writer.Little(value);
    return writer.Ok();
  };
  const bool stored = store(kFramesAt, packets) && store(kFormatAt, sound.format) &&
                      store(kCompressionIdAt, i16{kByFormat}) &&
                      store(kCompressedSampleSizeAt, sound.sampleSize);
  return stored ? kSuccess : kBadParameter;
}

// One that cannot be read counts as a file that holds something.
Status HoldsNoSound(exporting::DataRef file, bool& holdsNone) {
  exporting::MemoryWatch works;
  OwnedInstance handler;
  i64 size = 0;
  std::vector<u8> beginning;
  // Must run after GetFileSize has set the size, which the order of the chain below ensures.
  const auto read = [&] {
    // A file shorter than kBytesThatTell is read whole.
    beginning.resize(std::min<u64>(size, kBytesThatTell));
    return exporting::ReadDataAtOffset(handler.Get(), beginning, 0);
  };
  holdsNone = works(exporting::OpenDataHandler(file, kDataRead, handler)) &&
              works(CallDataHandlerOpenForRead(handler.Get())) &&
              works(exporting::GetFileSize(handler.Get(), size)) && works(read()) &&
              BeginsWithoutSound(beginning);
  // A step that fails ends the chain with holdsNone false; the caller gets an error only if the
  // watch reports one.
  return works.Failure();
}

}  // namespace

Status SoundOutput::Begin(const CodecParameters& sound) {
  if (!IsResource()) {
    const Status status = GatherHeaderFacts(sound, fileSound_);
    return status ? status : BeginFile();
  }
  constexpr u32 kRoomForHeader = 100;
  resourceSound_ = {sound.format, sound.channels, sound.sampleSize, sound.sampleRate};
  // Gives the header writer room to work in. The handle is then cut to the length that was really
  // used, so that Write appends directly behind the header.
  if (const Status status = HostHandleResize(resource_, kRoomForHeader)) return status;
  if (const Status status = WriteResourceHeader()) return status;
  return HostHandleResize(resource_, headerSize_);
}

Status SoundOutput::Begin(const exporting::StreamSound& sound) {
  if (!IsResource()) {
    const Status status = GatherHeaderFacts(sound, fileSound_);
    return status ? status : BeginFile();
  }
  CodecParameters parameters;
  const Status status = ParametersOfStream(sound, parameters);
  return status ? status : Begin(parameters);
}

Status SoundOutput::BeginFile() {
  std::vector<u8> header;  // what it cannot describe costs no older file
  if (const Status status = BuildFileHeader(fileType_, fileSound_, {}, header)) return status;
  if (const Status status = OpenFile()) return status;
  // The end of what the file already holds: behind 1000 older bytes, a header of 54 begins at 1000
  // and its data at 1054. In an empty file the header begins at 0.
  if (const Status status = exporting::GetFileSize(file_.Handler(), headerAt_)) return status;
  headerSize_ = static_cast<u32>(header.size());
  data_ = {file_.Handler(), headerAt_ + headerSize_};
  return file_.WriteAt(headerAt_, header);
}

Status SoundOutput::OpenFile() {
  // Unless replacing was asked for, the older file is looked at: without sound it is replaced
  // after all, otherwise it is opened and kept.
  bool isReplaced = olderFile_ == kIsReplaced;
  if (!isReplaced)
    if (const Status status = HoldsNoSound(destination_, isReplaced)) return status;
  return isReplaced ? file_.Create(destination_, fileType_) : file_.Open(destination_);
}

Status SoundOutput::Write(std::span<const u8> data, u32 packets) {
  // Comes before anything is stored, so a refused piece changes neither the data nor the totals.
  if (!HasRoomFor(data.size())) return kTooMuchSound;
  const u32 size = static_cast<u32>(data.size());
  if (IsResource()) {
    if (const Status status = HostHandleAppendA(data.data(), resource_, size)) return status;
  } else {
    gathered_.insert(gathered_.end(), data.begin(), data.end());
  }
  totals_ = {totals_.bytes + size, totals_.packets + packets};
  // Each call of the handler seeks and writes, which costs more than small pieces do.
  constexpr std::size_t kBytesAtOnce = 256 * 1024;
  // Pieces of 100 KB are written with the third, when 300 KB have gathered. For a resource nothing
  // gathers, so this is plain success.
  return gathered_.size() < kBytesAtOnce ? kSuccess : WriteGathered();
}

Status SoundOutput::Finish() {
  if (IsResource()) return WriteResourceHeader();
  // The padding goes into the file but not into totals_, so the header does not count it as sound.
  gathered_.resize(gathered_.size() + PaddingBehind(fileType_, totals_.bytes));
  if (const Status status = WriteGathered()) return status;
  // The header says that there is no sound until all of it is written.
  if (const Status status = file_.Settle()) return status;
  std::vector<u8> header;
  if (const Status status = BuildFileHeader(fileType_, fileSound_, totals_, header)) return status;
  // Overwrites the first header in place, so it has to be as long as that one: the data begins
  // right behind it.
  if (const Status status = file_.WriteAt(headerAt_, header)) return status;
  return file_.Close();
}

Status SoundOutput::WriteGathered() {
  const Status status = data_.Append(gathered_);
  // Emptied after a failure too, so the same bytes are not written a second time.
  gathered_.clear();
  return status;
}

// Runs in Begin with totals of zero and again in Finish with the real ones.
Status SoundOutput::WriteResourceHeader() {
  constexpr i16 kMiddleC = 60;
  const CodecParameters& sound = resourceSound_;
  i16 length = 0;
  const Status status =
      HostSoundWriteHeader(resource_, sound.channels, sound.sampleRate, sound.sampleSize,
                           sound.format, kMiddleC, totals_.bytes, &length);
  headerSize_ = static_cast<u16>(length);
  if (status != kSoundFormatUnknown) return status;
  // An unknown format is no error while there is no data, which lets Begin succeed; the missing
  // fields are filled in by Finish. Data without any packets keeps the error.
  if (totals_.bytes == 0) return kSuccess;
  return totals_.packets ? CompleteCompressedHeader(resource_, sound, totals_.packets) : status;
}

}  // namespace soundfile
