#pragma once

#include "host/component_call.h"
#include "host/files.h"
#include "host/movies.h"

// 74 and 75 stay unserved (can-do 0); everything else from 101 on.

// Order of use: open an instance, SetDataRef, (CreateFile..., SetFileType), OpenForWrite or
// OpenForRead, read or write, close. Closing the instance flushes and closes the file: most writers
// never send CloseForWrite. All offsets are absolute; all transfers are synchronous when done is 0.

// Data reference types : 'alis' = zero-terminated native path; 'url ' = URL text without
// terminator; 'hndl' = a HandleDataRef (movies.md), the handle's contents are the file. It also
// answers property 'dhlr' 'volf' (CallComponentGetProperty, 4 bytes; bit value 64 = space can be
// reserved).

using DataHandlerDoneProc = void (*)(Status status, void* refCon);

// Names the file; the handler copies the reference; the file need not exist.
COMPONENT_CALL(101, CallDataHandlerSetDataRef, ComponentResult(Instance handler, Handle dataRef));
// New copy of the reference it works on, released by the caller; after write mode 1 that of the
// temporary file, same reference type, usable after this instance was closed.
COMPONENT_CALL(69, CallDataHandlerGetDataRef, ComponentResult(Instance handler, Handle* dataRef));
// The reference converted to 'url ' (its bytes are the URL text) or 'alis', released by the caller;
// 'hndl' converts to nothing (-2003).
COMPONENT_CALL(102, CallDataHandlerGetDataRefAs,
               ComponentResult(Instance handler, FourCC refType, Handle* dataRef));
// Mode 1, sent after SetDataRef and before CreateFile: this instance now works on a temporary file
// beside the destination, which is named at once and made by the create call; closing does not
// delete it.
COMPONENT_CALL(71, CallDataHandlerSetWriteMode, ComponentResult(Instance handler, u32 mode));
// Flags 1 = create or replace: afterwards the file exists and is empty. Low 16 bits 0x8002
// (selector missing) send the caller to CreateFile, so tests need a handler without it.
COMPONENT_CALL(65, CallDataHandlerCreateFileWithFlags,
               ComponentResult(Instance handler, FourCC creator, Bool8 deleteExisting, u32 flags));
// Older form, used alone by SpitMovieSoundMgr; also leaves an empty file, whatever deleteExisting
// (always 0) says, so that an export over an old file works.
COMPONENT_CALL(25, CallDataHandlerCreateFile,
               ComponentResult(Instance handler, FourCC creator, Bool8 deleteExisting));
// Deletes the file of its reference (the temporary one in write mode 1); -43 when there is none;
// results ignored.
COMPONENT_CALL(73, CallDataHandlerDeleteFile, ComponentResult(Instance handler));
// File type 'MooV', 'VfW ', 'FLI ', 'dvc!' or the sound subtype; kept with the creator in the table
// that HostFileGetTypeInfo reads.
COMPONENT_CALL(103, CallDataHandlerSetFileType, ComponentResult(Instance handler, FourCC type));
// Opens without truncating; makes a missing file and allows reads too.
COMPONENT_CALL(104, CallDataHandlerOpenForWrite, ComponentResult(Instance handler));
// Flushes and ends writing; 0 also when not open.
COMPONENT_CALL(6, CallDataHandlerCloseForWrite, ComponentResult(Instance handler));
// -43 when the file is missing; needed before size and reads.
COMPONENT_CALL(105, CallDataHandlerOpenForRead, ComponentResult(Instance handler));
// 0 also when nothing was opened for reading.
COMPONENT_CALL(106, CallDataHandlerCloseForRead, ComponentResult(Instance handler));
// Current size in bytes, writes included = first write offset.
COMPONENT_CALL(107, CallDataHandlerGetFileSize64, ComponentResult(Instance handler, i64* size));
// The same in 32 bits, used alone by the sound exporters and the FLIC importer, else when the
// 64-bit form fails; an error from 4 GB on.
COMPONENT_CALL(108, CallDataHandlerGetFileSize, ComponentResult(Instance handler, u32* size));
// Writes at the offset, which is not advanced: size 0 allowed, over earlier bytes, behind the end
// (gap = zeros). On an error with a high word of 0 callers try Write.
COMPONENT_CALL(109, CallDataHandlerWrite64,
               ComponentResult(Instance handler, const void* data, const i64* offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// The same with a 32-bit offset.
COMPONENT_CALL(110, CallDataHandlerWrite,
               ComponentResult(Instance handler, const void* data, u32 offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// Reads exactly size bytes or answers -39; on an error with a high word of 0 callers try Read.
COMPONENT_CALL(111, CallDataHandlerRead64,
               ComponentResult(Instance handler, void* buffer, const i64* offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// The same with a 32-bit offset.
COMPONENT_CALL(112, CallDataHandlerRead,
               ComponentResult(Instance handler, void* buffer, u32 offset, u32 size,
                               DataHandlerDoneProc done, void* refCon));
// Gets 1, 30, 600, 0, 0x7FFFFFFF in this order before OpenForRead; no effect, 0.
COMPONENT_CALL(113, CallDataHandlerSetReadHints,
               ComponentResult(Instance handler, i32 hint1, i32 hint2, i32 hint3, i32 hint4,
                               i32 hint5));
// Optional pre-allocation; must not change the size that GetFileSize answers; result ignored.
COMPONENT_CALL(114, CallDataHandlerReserveSpace64,
               ComponentResult(Instance handler, const i64* bytes, u32 zero1, u32 zero2));
// Appends the movie header at the end of the file and closes the open media-data atom: when the
// file begins with the writer's 48-byte header ('wide' at 36, 'mdat' at 44, u32 0 at 40), the u32
// at 40 becomes the byte count from 40 to the movie header; from 4 GB on, 32 to 47 become {u32 1,
// 'mdat', u64 byte count from 32}. Low 16 bits 0x8002 send the caller to HostMovieStoreViaHandler,
// which has the same duties.
COMPONENT_CALL(115, CallDataHandlerStoreMovie,
               ComponentResult(Instance handler, Movie movie, u32 flags));
// MIME type of the data; an error = none, which is no failure. "video/x-lumetra" for files of type
// 'MooV', an error for others.
COMPONENT_CALL(116, CallDataHandlerGetMimeType, ComponentResult(Instance handler, u8* mimeType));

// Flags: 1 read, 8 write, 9 both.

// The data handler component that serves the reference, 0 = none. It opens nothing; open an
// instance and send SetDataRef next.
HOST_ROUTINE(0x070001, HostDataRefOpenHandler,
             Component(Handle dataRef, FourCC refType, u32 flags));
// The same two steps in one: an open data handler instance without its reference set; -2003 when no
// component serves the type.
HOST_ROUTINE(0x070002, HostGraphicsOpenFor,
             Status(Handle dataRef, FourCC refType, u32 flags, Instance* handler));
// Answer only handed to HostImportFinish; 0.
HOST_ROUTINE(0x070003, HostImportPrepare, void*(Movie movie, u32 zero));
// Answer only handed to HostImportFinish; 0.
HOST_ROUTINE(0x070004, HostImportQuery12, void*(Movie movie));
// Opens a data handler with the reference already set; the importer goes on with OpenForRead and
// closes the instance at the end. Errors end the import.
HOST_ROUTINE(0x070005, HostImportFinish,
             Status(Handle dataRef, FourCC refType, void* zero1, void* zero2, void* query12,
                    void* prepared, u32 flags, Instance* handler));
// Deletes the file that the reference names; -43 when it is missing; the reference stays the
// caller's.
HOST_ROUTINE(0x070006, HostDataRefDeleteStorage, Status(Handle dataRef, FourCC refType));
