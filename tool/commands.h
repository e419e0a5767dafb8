#pragma once

#include <string>

// Each gets the arguments behind its name and answers the program's exit code: 0, 1 for a failure
// that it has told, 2 for arguments that it does not understand.

int ListComponents(int count, char** arguments);
int ConvertPicture(int count, char** arguments);
int MakeMovie(int count, char** arguments);
int DescribeMovie(int count, char** arguments);
int PrintMovie(const char* name);  // the same for one file
int ExportFile(int count, char** arguments);
int ExportDemo(int count, char** arguments);
int ShowFrame(int count, char** arguments);
int ShowDialog(int count, char** arguments);
std::string DialogUsage();
