/*
 * Hands a dialog request to the installed handler, dropping the parent window and the dialog
 * procedure.
 */
#include "win32/dialogs.h"

INT_PTR (*dialogBoxHandler)(HINSTANCE, const wchar_t*, LPARAM) = nullptr;

INT_PTR DialogBoxParamW(HINSTANCE module, const wchar_t* dialogTemplate, HWND, DLGPROC,
                        LPARAM parameter) {
  return dialogBoxHandler ? dialogBoxHandler(module, dialogTemplate, parameter) : -1;
}
