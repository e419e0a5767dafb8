#pragma once

#include <cstdio>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "tool/ppm.h"

// The files that commands name. Whatever fails here has been told to the user.

// Tells "lumetra: SUBJECT: REASON", and answers the exit code of a failure.
int Fail(std::string_view subject, std::string_view reason);
// The same for a file that could not be read, which is no fault of its own after an interrupt.
int FailToRead(std::string_view name, std::string_view reason);

// Whether a new file may have this name. A picture may not have the extension of another kind of
// file: the first of `own` is that of its format, and others may follow.
bool NamesMovie(const char* name);
bool NamesPicture(const char* name, std::initializer_list<std::string_view> own);

// Input is read by std::fread, which stops waiting for it when an interrupt comes; <fstream> goes
// on.
struct CloseStream {
  void operator()(std::FILE* stream) const { std::fclose(stream); }
};
using InputFile = std::unique_ptr<std::FILE, CloseStream>;
InputFile OpenInput(const char* name);

std::optional<std::string> ReadWholeFile(const char* name);
std::optional<Picture> ReadPpmFile(const char* name);
// An older file is replaced only by a whole one.
bool WriteWholeFile(const char* name, std::span<const u8> bytes);

// Where a command tells what it wrote: beside a file that goes to the standard output itself.
std::FILE* AnswerBeside(const char* name);

// Whether both names are of one file, which would be lost.
bool Overwrites(const char* out, const char* in);
