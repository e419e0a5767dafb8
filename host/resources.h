#pragma once

#include "host/routine.h"
#include "host/types.h"

// A ResFile is 1 and up; -1 = not opened; 0 = no file. Callers save the current file first and
// restore it on every way out.

// Every open routine makes its file current and gives a reference of its own, also for a file
// already open (StdC and StdVideo share one). Closing the current file makes the one opened before
// it current.

// Every routine here sets the status that HostResourceError reads; -192 = no such resource. a
// memory routine that releases an attached resource takes it out of its file first, so that nothing
// is freed twice.

// ---- Files ----

// The current file.
HOST_ROUTINE(0x200005, HostCurrentResourceFile, ResFile());
// Makes an open file current.
HOST_ROUTINE(0x200002, HostUseResourceFile, void(ResFile file));
// Opens the component's resource file; -1 on failure, and HostResourceError is then non-zero
// (-193).
HOST_ROUTINE(0x200003, HostComponentResourceFileOpen, ResFile(Instance component));
// Same as HostComponentResourceFileOpen, with its status; on failure the variable becomes -1.
HOST_ROUTINE(0x200004, HostComponentResourceFileOpenOut, Status(Instance component, ResFile* file));
// Closes it; -1 does nothing. Detached handles stay valid.
HOST_ROUTINE(0x200006, HostComponentResourceFileClose, void(ResFile file));
// Same as HostComponentResourceFileClose.
HOST_ROUTINE(0x200007, HostResourceFileClose, void(ResFile file));
// Opens the host's shared file of common dialogs, menus and string lists.
HOST_ROUTINE(0x200008, HostSharedResourceFileOpen, Status(ResFile* file));
// Same as HostComponentResourceFileClose.
HOST_ROUTINE(0x200009, HostSharedResourceFileClose, void(ResFile file));
// Opens the resource part of the file that the alias names; 1 = read, 3 = read and write (makes it
// when missing).
HOST_ROUTINE(0x20000A, HostMovieFileOpen,
             Status(Handle alias, i8 permission, ResFile* file, i32 zero));
// Same as HostComponentResourceFileClose.
HOST_ROUTINE(0x20000B, HostMovieFileClose, void(ResFile file));
// Status of the last resource call.
HOST_ROUTINE(0x20000C, HostResourceError, Status());

// ---- Reading ----

// Looks in the current file, then in those opened before it; 0 when missing.
HOST_ROUTINE(0x20000D, HostResourceGet, Handle(FourCC type, i16 id));
// Looks in the current file only; 0 when missing.
HOST_ROUTINE(0x20000E, HostResourceGetFromCurrentFile, Handle(FourCC type, i16 id));
// Number of resources of the type. Current file only.
HOST_ROUTINE(0x20000F, HostResourceCount, i16(FourCC type));
// The index-th of the type, from 1; 0 when there is none. Current file only, in the order of the
// file.
HOST_ROUTINE(0x200010, HostResourceGetIndexed, Handle(FourCC type, i16 index));
// While off, the get routines answer handles without contents (*handle is 0).
HOST_ROUTINE(0x200011, HostResourceSetLoading, void(Bool8 on));
// Reads the contents when they are not there.
HOST_ROUTINE(0x200012, HostResourceLoad, void(Handle resource));
// Makes it an ordinary handle of the caller, which survives the file.
HOST_ROUTINE(0x200013, HostResourceDetach, void(Handle resource));
// Frees a resource still attached (pictures, menus); a later get reads it again.
HOST_ROUTINE(0x200014, HostResourceRelease, void(Handle resource));

// ---- Strings ----

// Entry (from 1) of a 'STR#' list, searched as HostResourceGet does, into a 256-byte length-
// prefixed buffer; empty when missing.
HOST_ROUTINE(0x200015, HostGetIndexedString, void(u8* text, i16 listId, i16 index));
HOST_ROUTINE(0x200016, HostStringListCopyEntry, Status(i16 listId, i16 index, u8* text));

// ---- Writing ----

// Adds the handle to the current file. On success it belongs to the file and the caller no longer
// releases it; on failure it stays the caller's.
HOST_ROUTINE(0x200017, HostResourceAdd, void(Handle data, FourCC type, i16 id, PString name));
// Writes one resource to its file.
HOST_ROUTINE(0x200018, HostResourceWrite, void(Handle resource));
// Writes all changes of a file.
HOST_ROUTINE(0x200019, HostResourceFileUpdate, void(ResFile file));
