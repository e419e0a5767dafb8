/*
 * Puts Windows names on services of the dynamic loader, the file system, the environment and
 * standard mutexes. Text results go into the caller's buffer, and the functions differ in how they
 * say that it was too small. What LoadLibraryExA, RegOpenKeyExA and CreateMutexA hand out is the
 * caller's to give back, through FreeLibrary, RegCloseKey and CloseHandle.
 */
#pragma once

// The few calls of Windows that the library makes, for builds elsewhere. They mean what they mean
// on Windows; each file beside this one says what stands behind its area here. Paths are Windows
// paths on this side: "Z:\folder\file" is "/folder/file".

#include "support/types.h"

#define WINAPI

using BOOL = int;
using BYTE = u8;
using WORD = u16;
using DWORD = u32;
using UINT = u32;
using LONG = i32;
using LCID = u32;
using LCTYPE = u32;
using REGSAM = u32;
using INT_PTR = std::intptr_t;
using LPARAM = std::intptr_t;
using HANDLE = void*;
using HMODULE = void*;
using HINSTANCE = HMODULE;
using HWND = void*;
using HKEY = struct RegistryKey*;
using FARPROC = void (*)();
using DLGPROC = INT_PTR (*)(HWND, UINT, std::uintptr_t, LPARAM);

constexpr BOOL TRUE = 1, FALSE = 0;
constexpr std::size_t MAX_PATH = 260;

// modules.cpp
constexpr DWORD DLL_PROCESS_DETACH = 0, DLL_PROCESS_ATTACH = 1;
// Both flags are accepted but change nothing here, so loading as a data file runs a library's
// constructors too.
constexpr DWORD LOAD_LIBRARY_AS_DATAFILE = 2, LOAD_WITH_ALTERED_SEARCH_PATH = 8;
// The library defines it; library_attach.cpp calls it from a constructor and a destructor.
extern "C" BOOL WINAPI DllMain(HINSTANCE instance, DWORD reason, void* reserved);
HMODULE LoadLibraryExA(const char* path, HANDLE file, DWORD flags);
BOOL FreeLibrary(HMODULE module);
HMODULE GetModuleHandleA(const char* name);
DWORD GetModuleFileNameA(HMODULE module, char* path, DWORD size);
FARPROC GetProcAddress(HMODULE module, const char* name);

// files.cpp
constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF, FILE_ATTRIBUTE_DIRECTORY = 0x10;
DWORD GetFileAttributesA(const char* path);
// Gives 0, not the needed size, when the folder does not fit.
UINT GetSystemDirectoryA(char* path, UINT size);

// environment.cpp
DWORD GetEnvironmentVariableA(const char* name, char* value, DWORD size);
BOOL SetEnvironmentVariableA(const char* name, const char* value);

// registry.cpp
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(0x80000001);
// The roots are tags to compare, never to dereference.
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(0x80000002);
constexpr REGSAM KEY_QUERY_VALUE = 1, KEY_READ = 0x20019;
constexpr LONG ERROR_SUCCESS = 0, ERROR_FILE_NOT_FOUND = 2, ERROR_MORE_DATA = 234;
LONG RegOpenKeyExA(HKEY root, const char* subKey, DWORD options, REGSAM access, HKEY* key);
LONG RegQueryValueExA(HKEY key, const char* name, DWORD* reserved, DWORD* type, BYTE* data,
                      DWORD* size);
LONG RegCloseKey(HKEY key);

// versions.cpp
constexpr DWORD VER_PLATFORM_WIN32_NT = 2;
struct VS_FIXEDFILEINFO {
  DWORD dwSignature, dwStrucVersion, dwFileVersionMS, dwFileVersionLS;
};
struct OSVERSIONINFOA {
  DWORD dwOSVersionInfoSize, dwMajorVersion, dwMinorVersion, dwBuildNumber, dwPlatformId;
  char szCSDVersion[128];
};
// GetVersionExA fills only fields of the base, so these keep what the caller put there.
struct OSVERSIONINFOEXA : OSVERSIONINFOA {
  WORD wServicePackMajor, wServicePackMinor, wSuiteMask;
  BYTE wProductType, wReserved;
};
DWORD GetFileVersionInfoSizeA(const char* path, DWORD* handle);
BOOL GetFileVersionInfoA(const char* path, DWORD handle, DWORD size, void* information);
BOOL VerQueryValueA(const void* information, const char* block, void** value, UINT* size);
BOOL GetVersionExA(OSVERSIONINFOA* version);

// locale.cpp
constexpr LCID LOCALE_USER_DEFAULT = 0x400;
constexpr LCTYPE LOCALE_SISO639LANGNAME = 0x59;
// The result counts the terminator, unlike that of GetEnvironmentVariableA: "pt" gives 3. Too
// little room gives 0.
int GetLocaleInfoA(LCID locale, LCTYPE type, char* value, int size);
LCID GetUserDefaultLCID();

// mutexes.cpp
constexpr DWORD INFINITE = 0xFFFFFFFF, WAIT_OBJECT_0 = 0;
HANDLE CreateMutexA(void* security, BOOL owned, const char* name);
// A thread that holds the mutex may wait again, and must then release it as many times.
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
BOOL ReleaseMutex(HANDLE mutex);
// Only for handles from CreateMutexA, once each, and after the last ReleaseMutex.
BOOL CloseHandle(HANDLE object);

// dialogs.cpp
INT_PTR DialogBoxParamW(HINSTANCE module, const wchar_t* dialogTemplate, HWND parent,
                        DLGPROC procedure, LPARAM parameter);
