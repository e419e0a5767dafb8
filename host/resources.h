#pragma once

#include "host/routine.h"
#include "host/types.h"

// A ResFile is 1 and up; -1 = not opened, 0 = no file. Every open routine makes its file current
// and gives a reference of its own, also for a file that is open already. Closing the current file
// makes the one opened before it current; callers that use a file for a while restore the one
// before.

// A resource belongs to its file and vanishes with it, until it is detached. The memory routines
// may release it before. Every routine here sets the status that HostResourceError reads; -192 = no
// such resource.

// ---- Files ----

// The current file.
HOST_ROUTINE(0x200005, HostCurrentResourceFile, ResFile());
// Makes an open file current.
HOST_ROUTINE(0x200002, HostUseResourceFile, void(ResFile file));
// Opens the component's resource file; -1 on failure, with -193 in HostResourceError.
HOST_ROUTINE(0x200003, HostComponentResourceFileOpen, ResFile(Instance component));
// The same with its status; on failure the variable becomes -1.
HOST_ROUTINE(0x200004, HostComponentResourceFileOpenOut, Status(Instance component, ResFile* file));
// Closes the file; -1 does nothing.
HOST_ROUTINE(0x200006, HostComponentResourceFileClose, void(ResFile file));
// Same as HostComponentResourceFileClose.
HOST_ROUTINE(0x200007, HostResourceFileClose, void(ResFile file));
// Opens the host's shared file of common dialogs, menus and string lists.
HOST_ROUTINE(0x200008, HostSharedResourceFileOpen, Status(ResFile* file));
// Same as HostComponentResourceFileClose.
HOST_ROUTINE(0x200009, HostSharedResourceFileClose, void(ResFile file));
// Opens the resource part of the file that the alias names; 1 = read, 3 = read and write, which
// makes a missing file.
HOST_ROUTINE_GIVEN(0x20000A, HostAliasResourceFileOpen, "HostMovieFileOpen",
                   Status(Handle alias, i8 permission, ResFile* file, i32 zero));
// Same as HostComponentResourceFileClose.
HOST_ROUTINE_GIVEN(0x20000B, HostAliasResourceFileClose, "HostMovieFileClose", void(ResFile file));
// Status of the last resource call.
HOST_ROUTINE(0x20000C, HostResourceError, Status());

// ---- Reading ----

// Looks for a resource in the current file, then in those opened before it; 0 when it is missing.
HOST_ROUTINE(0x20000D, HostResourceGet, Handle(FourCC type, i16 id));
// Looks in the current file only.
HOST_ROUTINE(0x20000E, HostResourceGetFromCurrentFile, Handle(FourCC type, i16 id));
// Number of resources of the type in the current file.
HOST_ROUTINE(0x20000F, HostResourceCount, i16(FourCC type));
// The index-th resource of the type, from 1, in the current file; 0 when there is none.
HOST_ROUTINE(0x200010, HostResourceGetIndexed, Handle(FourCC type, i16 index));
// While off, the get routines answer handles without contents (*handle is 0).
HOST_ROUTINE(0x200011, HostResourceSetLoading, void(Bool8 on));
// Reads the contents of a handle that was answered without them.
HOST_ROUTINE(0x200012, HostResourceLoad, void(Handle resource));
// Makes the resource an ordinary handle of the caller, which survives the file.
HOST_ROUTINE(0x200013, HostResourceDetach, void(Handle resource));
// Frees a resource that is still attached; a later get reads it again.
HOST_ROUTINE(0x200014, HostResourceRelease, void(Handle resource));

// ---- Strings ----

// Copies an entry (from 1) of a 'STR#' list, searched as HostResourceGet does, into a 256-byte
// length-prefixed buffer; an empty text when it is missing.
HOST_ROUTINE(0x200015, HostGetIndexedString, void(u8* text, i16 listId, i16 index));
// Same as HostGetIndexedString, but the text comes last, and a missing one is -192.
HOST_ROUTINE(0x200016, HostStringListCopyEntry, Status(i16 listId, i16 index, u8* text));

// ---- Writing ----

// Adds the handle to the current file, which then owns it; on failure it stays the caller's.
HOST_ROUTINE(0x200017, HostResourceAdd, void(Handle data, FourCC type, i16 id, PString name));
// Writes one resource to its file.
HOST_ROUTINE(0x200018, HostResourceWrite, void(Handle resource));
// Writes all changes of a file.
HOST_ROUTINE(0x200019, HostResourceFileUpdate, void(ResFile file));
