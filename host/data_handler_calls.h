#pragma once

#include "host/component_call.h"
#include "host/files.h"
#include "host/movies.h"

// To a data handler, which reads and writes a file: open an instance, set its data reference,
// create the file if need be, open it for writing or reading. Closing the instance closes the file.
// Offsets count from the beginning of the file; without a done procedure a transfer ends inside the
// call.

// A data reference is a handle: 'alis' holds a native path that ends in a zero, 'url ' the text of
// a URL, 'hndl' a HandleDataRef (tracks.h), whose handle holds the file.

enum VolumeFlag : u32 { kVolumeReservesSpace = 64 };  // in property 'dhlr' 'volf'
enum WriteMode : u32 { kWriteToTemporaryFile = 1 };
enum CreateFileFlag : u32 { kReplaceFile = 1 };

using DataHandlerDoneProc = void (*)(Status status, void* refCon);

// Names the file, which need not exist; the reference is copied.
COMPONENT_CALL(101, CallDataHandlerSetDataRef, ComponentResult(Instance handler, Handle dataRef));
// A copy of the reference that it works on, released by the caller.
COMPONENT_CALL(69, CallDataHandlerGetDataRef, ComponentResult(Instance handler, Handle* dataRef));
// The same as a 'url ' or 'alis' reference; -2003 when it cannot be one.
COMPONENT_CALL(102, CallDataHandlerGetDataRefAs,
               ComponentResult(Instance handler, FourCC refType, Handle* dataRef));
// The temporary file lies beside the one that was named. It is named at once, made by the
// call that creates the file, and stays when the instance is closed.
COMPONENT_CALL(71, CallDataHandlerSetWriteMode, ComponentResult(Instance handler, u32 mode));
// Creates the file, or with kReplaceFile replaces it by an empty one. Callers go on with
// CallDataHandlerCreateFile when the selector is missing.
COMPONENT_CALL(65, CallDataHandlerCreateFileWithFlags,
               ComponentResult(Instance handler, FourCC creator, Bool8 deleteExisting, u32 flags));
// Creates the file, or replaces it by an empty one.
COMPONENT_CALL(25, CallDataHandlerCreateFile,
               ComponentResult(Instance handler, FourCC creator, Bool8 deleteExisting));
// Deletes the file; -43 when there is none.
COMPONENT_CALL(73, CallDataHandlerDeleteFile, ComponentResult(Instance handler));
// Sets the type of the file, such as 'MooV', which HostFileGetTypeInfo answers.
COMPONENT_CALL(103, CallDataHandlerSetFileType, ComponentResult(Instance handler, FourCC type));
// Opens the file as it is, or makes it; it can be read too.
COMPONENT_CALL(104, CallDataHandlerOpenForWrite, ComponentResult(Instance handler));
// Ends writing; 0 also when the file is not open. To a video output: ends exclusive use.
COMPONENT_CALL(6, CallDataHandlerCloseForWrite, ComponentResult(Instance handler));
// Opens the file to be read; -43 when there is none.
COMPONENT_CALL(105, CallDataHandlerOpenForRead, ComponentResult(Instance handler));
// Ends reading; 0 also when the file is not open.
COMPONENT_CALL(106, CallDataHandlerCloseForRead, ComponentResult(Instance handler));
// The size of the file, with what was written.
COMPONENT_CALL(107, CallDataHandlerGetFileSize64, ComponentResult(Instance handler, i64* size));
// The same in 32 bits; an error from 4 GB on.
COMPONENT_CALL(108, CallDataHandlerGetFileSize, ComponentResult(Instance handler, u32* size));
// Writes at an offset, over what is there or behind the end; a gap becomes zeros.
COMPONENT_CALL(109, CallDataHandlerWrite64,
               ComponentResult(Instance handler, const void* data, const i64* offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// The same with a 32-bit offset.
COMPONENT_CALL(110, CallDataHandlerWrite,
               ComponentResult(Instance handler, const void* data, u32 offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// Reads exactly size bytes, else -39.
COMPONENT_CALL(111, CallDataHandlerRead64,
               ComponentResult(Instance handler, void* buffer, const i64* offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// The same with a 32-bit offset.
COMPONENT_CALL(112, CallDataHandlerRead,
               ComponentResult(Instance handler, void* buffer, u32 offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// Tells how the file will be read; has no effect. Callers pass 1, 30, 600, 0, 0x7FFFFFFF.
COMPONENT_CALL(113, CallDataHandlerSetReadHints,
               ComponentResult(Instance handler, i32 hint1, i32 hint2, i32 hint3, i32 hint4,
                               i32 hint5));
// Reserves space, which does not change the size of the file.
COMPONENT_CALL(114, CallDataHandlerReserveSpace64,
               ComponentResult(Instance handler, const i64* bytes, u32 zero1, u32 zero2));
// Writes the movie header at the end of the file and closes its media data. When the file begins
// with a header of 48 bytes ('wide' at 36, 0 at 40, 'mdat' at 44), the u32 at 40 becomes the number
// of bytes from there to the movie header; from 4 GB on, 32 to 47 become u32 1, 'mdat' and the u64
// number from 32. The file is open for writing, and holds all the samples (else -2012).
COMPONENT_CALL(115, CallDataHandlerStoreMovie,
               ComponentResult(Instance handler, Movie movie, u32 flags));
// The MIME type of the data, in a 256-byte length-prefixed buffer; an error = none.
COMPONENT_CALL(116, CallDataHandlerGetMimeType, ComponentResult(Instance handler, u8* mimeType));

// ---- Opening a data handler ----

enum DataAccessFlag : u32 { kDataRead = 1, kDataWrite = 8 };

// The component that serves a data reference; 0 = none. Nothing is opened yet.
HOST_ROUTINE_GIVEN(0x070001, HostDataHandlerFind, "HostDataRefOpenHandler",
                   Component(Handle dataRef, FourCC refType, u32 flags));
// The same, and opens an instance, still without its reference; -2003 when there is none.
HOST_ROUTINE_GIVEN(0x070002, HostDataHandlerOpen, "HostGraphicsOpenFor",
                   Status(Handle dataRef, FourCC refType, u32 flags, Instance* handler));
// Prepares an import; the answer is for HostDataHandlerOpenWithRef.
HOST_ROUTINE(0x070003, HostImportPrepare, void*(Movie movie, u32 zero));
// Another answer for HostDataHandlerOpenWithRef.
HOST_ROUTINE_GIVEN(0x070004, HostImportGetContext, "HostImportQuery12", void*(Movie movie));
// Opens a data handler with its reference set, for an importer, which closes it.
HOST_ROUTINE_GIVEN(0x070005, HostDataHandlerOpenWithRef, "HostImportFinish",
                   Status(Handle dataRef, FourCC refType, void* zero1, void* zero2, void* context,
                          void* prepared, u32 flags, Instance* handler));
// Deletes the file that the reference names; -43 when there is none.
HOST_ROUTINE(0x070006, HostDataRefDeleteStorage, Status(Handle dataRef, FourCC refType));
