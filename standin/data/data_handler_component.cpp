/*
 * Each open instance has a DataHandler record, and the client's calls become operations on the
 * reference and places it holds. SetDataRef names the storage, OpenFor puts an opened place on the
 * reading or writing side, and the transfers then use that side; calls made too early get
 * kBadParameter or kFileNotOpen. Naming other storage empties both sides, so opening has to be
 * done again. Calls arrive through DispatchUnlessLacking, whose address also tells PlaceWrittenBy
 * which instances have such a record.
 */
#include "host/data_handler_calls.h"
#include "host/length_prefixed.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "runtime/property_table.h"
#include "standin/components/registry.h"
#include "standin/data/data_handler.h"
#include "standin/data/data_reference.h"
#include "standin/data/file_types.h"
#include "standin/movies/file/movie_storage.h"

// The data handlers: a shell over a place. There is one component for each type of reference.

namespace {

struct DataHandler {
  Instance self;
  DataReference reference;  // of type 0 until it is set
  SharedPlace reading, writing;

  // The writing side comes first, so a client that has opened only for writing can still read back
  // and measure what it wrote. Null when neither side is open.
  DataPlace* Readable() const { return writing ? writing.get() : reading.get(); }
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<DataHandler>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(DataHandler* handler, Instance) { return FreeInstanceRecord(handler); }

// ---- The reference ----

void Name(DataHandler& handler, DataReference reference) {
  // Open places belong to the old reference, so they go with it.
  handler.reference = std::move(reference);
  handler.reading = handler.writing = nullptr;
}

ComponentResult SetDataRef(DataHandler* handler, Handle dataRef) {
  DataReference reference;
  // A reference handle does not say what type it is. The subtype of the component that the
  // instance was opened from decides how its bytes are read.
  const FourCC type = registry.FindInstance(handler->self)->subtype;
  // Reading into a local leaves the handler's reference and open places as they were when the new
  // one is malformed.
  if (const Status status = ReadDataReference(dataRef, type, reference)) return status;
  Name(*handler, std::move(reference));
  return kSuccess;
}

ComponentResult GetDataRefAs(DataHandler* handler, FourCC type, Handle* dataRef) {
  *dataRef = nullptr;
  DataReference reference = handler->reference;
  if (reference.type == 0) return kBadParameter;
  // A file can be expressed as 'alis' or 'url ', so either converts to the other. 'hndl' converts
  // to nothing else, even when it names a temporary file: asking it for 'url ' gives kNoHandler,
  // and so does asking an 'alis' for 'hndl'.
  if (type != reference.type && (reference.type == 'hndl' || (type != 'alis' && type != 'url ')))
    return kNoHandler;
  reference.type = type;
  return NewReferenceHandle(reference, *dataRef);
}

ComponentResult GetDataRef(DataHandler* handler, Handle* dataRef) {
  // With no reference set the type is 0, and GetDataRefAs refuses that.
  return GetDataRefAs(handler, handler->reference.type, dataRef);
}

ComponentResult SetWriteMode(DataHandler* handler, u32 mode) {
  if (handler->reference.type == 0 || mode != kWriteToTemporaryFile) return kBadParameter;
  // What is written beside the file is meant to take its place.
  if (const Status status = CheckReplaceable(handler->reference)) return status;
  // Only the name changes here; no file is made yet. The client learns the new name from
  // GetDataRef, and has to open for writing after this call, since Name drops whatever was open.
  Name(*handler, TemporaryBeside(handler->reference));
  return kSuccess;
}

// ---- The file as a whole ----

ComponentResult MakeFile(DataHandler* handler, FourCC creator, Bool8) {
  if (handler->reference.type == 0) return kBadParameter;
  // The type stays 0 until SetFileType, so until then IsMovieFile goes by the contents. For a
  // handle the creator is not recorded.
  return CreateStorage(handler->reference, {0, creator});
}

ComponentResult MakeFileWithFlags(DataHandler* handler, FourCC creator, Bool8 deleteExisting, u32) {
  // Neither the flags nor deleteExisting matter: CreateStorage empties what is already there.
  return MakeFile(handler, creator, deleteExisting);
}

// Both sides are dropped before the deletion is tried, so the client must open again even if it is
// refused.
ComponentResult RemoveFile(DataHandler* handler) {
  handler->reading = handler->writing = nullptr;  // Windows deletes no open file
  return DeleteStorage(handler->reference);
}

ComponentResult SetFileType(DataHandler* handler, FourCC type) {
  // Only the type is written, so the creator given to MakeFile survives. A handle has no type to
  // keep, yet the call succeeds.
  if (handler->reference.IsFile()) TypeOfFile(handler->reference.path).type = type;
  return handler->reference.type == 0 ? kBadParameter : kSuccess;
}

// Files that this process did not make have no type, but their contents tell.
bool IsMovieFile(const DataReference& file) {
  // A recorded type decides alone: 'MooV' makes even an empty file a movie, and another type hides
  // a real one.
  if (const FourCC type = TypeOfFile(file.path).type) return type == 'MooV';
  return movie_file::HoldsMovie(*PlaceOf(file, PlaceAccess::kRead));
}

ComponentResult GetMimeType(DataHandler* handler, u8* text) {
  if (!handler->reference.IsFile() || !IsMovieFile(handler->reference)) return kNoHandler;
  StoreText("video/x-lumetra", {text, kTextFieldSize});
  return kSuccess;
}

// A place reaches its side only once it has opened, so a side that is not null has been opened. If
// opening fails, whatever that side held before stays.
template <PlaceAccess Access>
ComponentResult OpenFor(DataHandler* handler) {
  if (handler->reference.type == 0) return kBadParameter;
  // To store a movie in the file that it reads, open the file for writing first.
  if constexpr (Access == PlaceAccess::kWrite)
    if (const Status status = CheckReplaceable(handler->reference)) return status;
  SharedPlace place = PlaceOf(handler->reference, Access);
  if (const Status status = place->Open(Access)) return status;
  (Access == PlaceAccess::kWrite ? handler->writing : handler->reading) = std::move(place);
  return kSuccess;
}

template <SharedPlace DataHandler::*Side>
ComponentResult CloseSide(DataHandler* handler) {
  // The side is emptied first, so it counts as closed even when Close reports an error. Closing a
  // side that is not open succeeds.
  const SharedPlace place = std::exchange(handler->*Side, nullptr);
  return place ? place->Close() : kSuccess;
}

template <class Size>
ComponentResult GetFileSize(DataHandler* handler, Size* size) {
  u64 bytes;
  if (!handler->Readable()) return kFileNotOpen;
  if (const Status status = handler->Readable()->Size(bytes)) return status;
  // A file of 5,000,000,000 bytes exceeds the u32 limit of 4,294,967,295 and gives
  // kFileOffsetTooLarge, while the i64 variant returns it. On an error *size is left alone.
  if (!std::in_range<Size>(bytes)) return kFileOffsetTooLarge;
  *size = static_cast<Size>(bytes);
  return kSuccess;
}

// ---- Transfers ----

Status Finish(Status status, DataHandlerDoneProc done, void* refCon) {
  // Transfers are over before the call returns, so done runs at once, with the status that is also
  // returned. Calls rejected before they reach a place never run it.
  if (done) done(status, refCon);
  return status;
}

ComponentResult Write64(DataHandler* handler, const u8* data, const i64* offset, u32 size,
                        DataHandlerDoneProc done, void* refCon) {
  // Places take unsigned offsets, so a negative one must stop here or it would turn into a huge
  // one. Null data is accepted only for zero bytes.
  if (!offset || *offset < 0 || (!data && size != 0)) return kBadParameter;
  if (!handler->writing) return kFileNotOpen;
  return Finish(handler->writing->Write(*offset, {data, size}), done, refCon);
}

ComponentResult Read64(DataHandler* handler, u8* buffer, const i64* offset, u32 size,
                       DataHandlerDoneProc done, void* refCon) {
  if (!offset || *offset < 0 || (!buffer && size != 0)) return kBadParameter;
  if (!handler->Readable()) return kFileNotOpen;
  return Finish(handler->Readable()->Read(*offset, {buffer, size}), done, refCon);
}

template <auto Transfer64, class Byte>
ComponentResult WithShortOffset(DataHandler* handler, Byte* bytes, u32 offset, u32 size,
                                DataHandlerDoneProc done, void* refCon) {
  // A pointer to this local is enough because the transfer does not outlast the call. Widening
  // from u32 cannot give a negative offset.
  const i64 wide = offset;
  return Transfer64(handler, bytes, &wide, size, done, refCon);
}

ComponentResult StoreMovie(DataHandler* handler, Movie movie, u32) {
  return HostMovieStoreViaHandler(movie, handler->self);
}

ComponentResult GetProperty(DataHandler*, FourCC propertyClass, FourCC id, u32 size, void* value,
                            u32* sizeUsed) {
  if (propertyClass != 'dhlr' || id != 'volf') return kPropertyUnknown;
  // A larger buffer will do; sizeUsed, which may be null, says that four bytes count.
  if (!value || size < sizeof(u32)) return kPropertySizeWrong;
  StorePropertyValue<u32>(value, kVolumeReservesSpace);
  if (sizeUsed) *sizeUsed = sizeof(u32);
  return kSuccess;
}

// The selector comes from the call object that clients use, so the two sides cannot drift apart.
template <const auto& Call, auto Handler>
using Serves = On<Call.selector, Handler>;

using Selectors = SelectorTable<
    On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>,
    Serves<CallComponentGetProperty, GetProperty>, Serves<CallDataHandlerSetDataRef, SetDataRef>,
    Serves<CallDataHandlerGetDataRef, GetDataRef>,
    Serves<CallDataHandlerGetDataRefAs, GetDataRefAs>,
    Serves<CallDataHandlerSetWriteMode, SetWriteMode>, Serves<CallDataHandlerCreateFile, MakeFile>,
    Serves<CallDataHandlerCreateFileWithFlags, MakeFileWithFlags>,
    Serves<CallDataHandlerDeleteFile, RemoveFile>, Serves<CallDataHandlerSetFileType, SetFileType>,
    Serves<CallDataHandlerGetMimeType, GetMimeType>,
    Serves<CallDataHandlerOpenForWrite, OpenFor<PlaceAccess::kWrite>>,
    Serves<CallDataHandlerOpenForRead, OpenFor<PlaceAccess::kRead>>,
    Serves<CallDataHandlerCloseForWrite, CloseSide<&DataHandler::writing>>,
    Serves<CallDataHandlerCloseForRead, CloseSide<&DataHandler::reading>>,
    Serves<CallDataHandlerGetFileSize64, GetFileSize<i64>>,
    Serves<CallDataHandlerGetFileSize, GetFileSize<u32>>, Serves<CallDataHandlerWrite64, Write64>,
    Serves<CallDataHandlerWrite, WithShortOffset<Write64, const u8>>,
    Serves<CallDataHandlerRead64, Read64>, Serves<CallDataHandlerRead, WithShortOffset<Read64, u8>>,
    Serves<CallDataHandlerStoreMovie, StoreMovie>, Accepted<CallDataHandlerSetReadHints.selector>,
    Accepted<CallDataHandlerReserveSpace64.selector>>;

ComponentResult DispatchUnlessLacking(ComponentParamBlock* block, void* storage) {
  const std::set<i16>& lacking = selectorsThatDataHandlersLack;
  if (lacking.contains(block->selector)) return kSelectorUnsupported;
  // CanDo carries the selector it asks about as its first parameter. Answering 0 here keeps it in
  // step with the refusal above.
  if (block->selector == CanDo::selector && lacking.contains(static_cast<i16>(block->params[0])))
    return 0;
  return Dispatch<Selectors>(block, storage);
}

}  // namespace

SharedPlace PlaceWrittenBy(Instance handler) {
  const InstanceEntry* entry = registry.FindInstance(handler);
  // Comparing the dispatch function proves that the storage is a DataHandler; without it the cast
  // below could misread another component's record.
  if (!entry || entry->component->dispatch != DispatchUnlessLacking) return nullptr;
  return static_cast<DataHandler*>(entry->storage)->writing;
}

// The type registered here as subtype is what SetDataRef later reads to interpret references.
void RegisterDataHandlers() {
  for (const auto& [type, name] : {std::pair<FourCC, const char*>{'alis', "File data handler"},
                                   {'url ', "URL data handler"},
                                   {'hndl', "Handle data handler"}})
    registry.Register({'dhlr', type, 'brnl', 0, 0}, name, "", DispatchUnlessLacking, nullptr);
}
