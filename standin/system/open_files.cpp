#include "standin/system/open_files.h"

#include <map>

namespace {

std::map<i16, std::FILE*> files;

}  // namespace

i16 AddOpenFile(std::FILE* file) {
  const i16 fileRef = files.empty() ? i16{1} : static_cast<i16>(files.rbegin()->first + 1);
  files[fileRef] = file;
  return fileRef;
}

std::FILE* FindOpenFile(i16 fileRef) {
  const auto found = files.find(fileRef);
  return found == files.end() ? nullptr : found->second;
}

void RemoveOpenFile(i16 fileRef) { files.erase(fileRef); }
