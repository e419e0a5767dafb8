#pragma once

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

// Paths are native and end in a zero.
struct FileSpec {
  char path[1024];
};
struct FileTypeInfo {
  FourCC type, creator;
};
struct FolderRef {
  char path[328];
};
// A folder for temporary files; the setting 'tmpd'.
struct TmpdRecord {  // 600 bytes on every build
  i32 volume;        // 0
  u32 directory;     // 4
  char path[262];    // 8
  u8 pad[2];         // 270
  FolderRef folder;  // 272
};

// An alias is an 'alis' data reference. The file that it names need not exist; a missing folder
// shows only when the file is opened (-43).

// New 'alis' data reference, released by the caller; flags are 1.
HOST_ROUTINE(0x210001, HostAliasFromFileSpec,
             Status(const FileSpec* file, Handle* alias, u32 flags));
// The same without flags.
HOST_ROUTINE(0x210003, HostAliasFromSpec, Status(const FileSpec* file, Handle* alias));
// The file that an alias names.
HOST_ROUTINE(0x210005, HostAliasResolve, Status(Handle alias, FileSpec* file));
// Index 0: the target's file name, into a 256-byte length-prefixed buffer.
HOST_ROUTINE(0x210006, HostAliasGetInfo, Status(Handle alias, i16 index, u8* name));
// Type and creator; zeros for a file that has none or is not made yet, -43 when its folder is
// missing.
HOST_ROUTINE(0x210007, HostFileGetTypeInfo, Status(const FileSpec* file, FileTypeInfo* info));
// Stores type and creator.
HOST_ROUTINE(0x210008, HostFileSetTypeInfo, Status(const FileSpec* file, const FileTypeInfo* info));
// Opens a file at its beginning. Access 1 reads, -43 when there is none; access 3 writes, and makes
// or empties the file.
HOST_ROUTINE(0x210009, HostFileOpen, Status(const FileSpec* file, i8 access, i16* fileRef));
// Reads at the current position. Fewer bytes than asked for give -39, with their number in count.
HOST_ROUTINE(0x21000A, HostFileRead, Status(i16 fileRef, u32* count, void* buffer));
// Writes at the current position; count becomes the number of bytes written.
HOST_ROUTINE(0x21000B, HostFileWrite, Status(i16 fileRef, u32* count, const void* buffer));
// Writes what is left and closes the file.
HOST_ROUTINE(0x21000C, HostFileClose, Status(i16 fileRef));
// 0 when the folder exists and can be written, else -43.
HOST_ROUTINE(0x21000D, HostFileValidatePath, Status(CString path, u32 zero));
// Finds a folder; kind 'temp' is the system's for temporary files, on volumes -32763 and -32765.
// The three answers belong into a TmpdRecord.
HOST_ROUTINE(0x21000E, HostRuntimeFindFolder,
             Status(i16 volume, FourCC kind, Bool8 create, i32* foundVolume, u32* directory,
                    FolderRef* folder));
// The path of a folder, without a separator at its end, into 262 bytes; -2110 when it does not fit.
// Flags are 0x80000000.
HOST_ROUTINE(0x21000F, HostRuntimeFolderPath,
             Status(const FolderRef* folder, char* path, u32 flags));
// Data reference of a file, released by the caller; its type is 'alis'.
HOST_ROUTINE_GIVEN(0x210010, HostDataRefFromFileSpec, "HostImageExportQuery3e8",
                   Status(const FileSpec* file, u32 zero, Handle* dataRef, FourCC* refType));
// The name of the file without its folder, released by the caller.
HOST_ROUTINE_GIVEN(0x210011, HostDataRefGetFileName, "HostImageExportQuery3ee",
                   Status(Handle dataRef, FourCC refType, KWString* name));
// Data reference of the folder that holds the file, released by the caller.
HOST_ROUTINE_GIVEN(0x210012, HostDataRefGetFolder, "HostImageExportDo3ed",
                   Status(Handle dataRef, FourCC refType, u32 zero, Handle* folderRef,
                          FourCC* folderType));
// Data reference of a named file in that folder, which need not exist; released by the caller.
HOST_ROUTINE_GIVEN(0x210013, HostDataRefInFolder, "HostImageExportDo3e9",
                   Status(Handle folderRef, FourCC folderType, KWString name, u32 zero,
                          Handle* dataRef, FourCC* refType));
