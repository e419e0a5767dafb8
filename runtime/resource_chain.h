#pragma once

#include "runtime/system.h"
#include "support/types.h"

// For each module, the libraries that hold its dialogs and texts, in search order: the localized
// resource library, the plain one, the module itself, and a null entry at the end. The host makes
// the chain when it takes the module in and releases it when it lets it go, one call at a time.

enum ResourceChainFlags : u16 { kLoadPlainLibrary = 0x04, kLoadLocalizedLibrary = 0x10 };

// False when the module has its chain already.
bool InitResourceChain(HMODULE module, u16 flags);
void ReleaseResourceChain(HMODULE module);

// Only tests use these three.
bool ResourceChainIsReady(HMODULE module);
int ResourceChainCount(HMODULE module);  // the null entry included; 0 without a chain
HMODULE ResourceChainModule(HMODULE module, int index);  // null outside the chain

// Runs a dialog from the first module of the chain that has its template.
INT_PTR ResourceChainDialogBox(HMODULE module, const wchar_t* dialogTemplate, HWND parent,
                               DLGPROC procedure, LPARAM parameter);
