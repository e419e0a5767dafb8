#pragma once

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

struct FileSpec {
  char path[1024];
};  // zero-terminated native path, filled by hosts and tests for selectors 2, 11, 14 and 129
struct FileTypeInfo {
  FourCC type, creator;
};
struct FolderRef {
  char path[328];
};                   // zero-terminated native path
struct TmpdRecord {  // 600 bytes on every build; setting 'tmpd'
  i32 volume;        // 0
  u32 directory;     // 4
  char path[262];    // 8
  u8 pad[2];         // 270
  FolderRef folder;  // 272
};

// An alias is an 'alis' data reference (its contents: calls.md, data handlers). making, resolving
// and naming aliases works for files that do not exist yet; a missing folder shows only when the
// file is opened (-43).

// New 'alis' data reference, released by the caller; flags 1.
HOST_ROUTINE(0x210001, HostAliasFromFileSpec,
             Status(const FileSpec* file, Handle* alias, u32 flags));
// Same as HostAliasFromFileSpec.
HOST_ROUTINE(0x210002, HostMovieQuery201, Status(const FileSpec* file, Handle* alias, u32 flags));
// The same without flags; the argument order.
HOST_ROUTINE(0x210003, HostAliasFromSpec, Status(const FileSpec* file, Handle* alias));
HOST_ROUTINE(0x210004, HostAliasFromSpecRelative, Status(const FileSpec* file, Handle* alias));
// File specification of an alias; the argument order.
HOST_ROUTINE(0x210005, HostAliasResolve, Status(Handle alias, FileSpec* file));
// Index 0 = the target's file name into a 256-byte length-prefixed buffer; on an error the caller
// uses "?".
HOST_ROUTINE(0x210006, HostAliasGetInfo, Status(Handle alias, i16 index, u8* name));
// Type and creator; zeros for a file without an entry or not made yet, -43 only when its folder is
// missing.
HOST_ROUTINE(0x210007, HostFileGetTypeInfo, Status(const FileSpec* file, FileTypeInfo* info));
// Stores them ('lmlk', 'VWER').
HOST_ROUTINE(0x210008, HostFileSetTypeInfo, Status(const FileSpec* file, const FileTypeInfo* info));
// Position 0; access 1 read, -43 when missing; access 3 write; 3 makes a missing file and empties
// an existing one, so that no old bytes follow the XML text.
HOST_ROUTINE(0x210009, HostFileOpen, Status(const FileSpec* file, i8 access, i16* fileRef));
// Reads at the current position; the argument order; fewer bytes than asked give -39 with count =
// bytes read.
HOST_ROUTINE(0x21000A, HostFileRead, Status(i16 fileRef, u32* count, void* buffer));
// Writes at the current position, count = bytes written; the argument order.
HOST_ROUTINE(0x21000B, HostFileWrite, Status(i16 fileRef, u32* count, const void* buffer));
// Flushes and closes; its error counts only when everything before succeeded.
HOST_ROUTINE(0x21000C, HostFileClose, Status(i16 fileRef));
// 0 when the folder exists and can be written, else an error (-43), which refuses it for multi-pass
// storage.
HOST_ROUTINE(0x21000D, HostFileValidatePath, Status(CString path, u32 zero));
// Kind 'temp' with volume -32763, then -32765; the out pointers are offsets 0, 4 and 272 of a
// TmpdRecord; both volumes answer the system's temporary folder, volume 0 and directory 0.
HOST_ROUTINE(0x21000E, HostRuntimeFindFolder,
             Status(i16 volume, FourCC kind, Bool8 create, i32* foundVolume, u32* directory,
                    FolderRef* folder));
// Zero-terminated native path into 262 zeroed bytes, flags 0x80000000; -2110 when it does not fit;
// no separator at the end.
HOST_ROUTINE(0x21000F, HostRuntimeFolderPath,
             Status(const FolderRef* folder, char* path, u32 flags));
// Data reference of a file, released by the caller; refType must come out as 'alis'.
HOST_ROUTINE(0x210010, HostImageExportQuery3e8,
             Status(const FileSpec* file, u32 zero, Handle* dataRef, FourCC* refType));
// File name without its folder, released by the caller.
HOST_ROUTINE(0x210011, HostImageExportQuery3ee,
             Status(Handle dataRef, FourCC refType, KWString* name));
// Data reference of the folder that holds the file, released by the caller.
HOST_ROUTINE(0x210012, HostImageExportDo3ed,
             Status(Handle dataRef, FourCC refType, u32 zero, Handle* folderRef,
                    FourCC* folderType));
// Data reference of a named file in that folder, which need not exist; released by the caller.
HOST_ROUTINE(0x210013, HostImageExportDo3e9,
             Status(Handle folderRef, FourCC folderType, KWString name, u32 zero, Handle* dataRef,
                    FourCC* refType));
