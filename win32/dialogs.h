#pragma once

#include "win32/windows.h"

// There is no screen for Windows dialogs here. Whoever wants to answer them sets this; until then
// no module has any template, which is the result -1.
extern INT_PTR (*dialogBoxHandler)(HINSTANCE module, const wchar_t* dialogTemplate,
                                   LPARAM parameter);
