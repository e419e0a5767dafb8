#include "runtime/resource_chain.h"

#include <algorithm>
#include <list>
#include <vector>

#include "runtime/paths.h"
#include "runtime/resource_files.h"

namespace {

struct ResourceChain {
  HMODULE module;
  std::vector<HMODULE> handles;  // empty while the module's own path could not be read
};
std::list<ResourceChain> chains;

const ResourceChain* ReadyChain(HMODULE module) {
  const auto chain = std::find_if(chains.begin(), chains.end(), [&](const ResourceChain& each) {
    return each.module == module && !each.handles.empty();
  });
  return chain == chains.end() ? nullptr : &*chain;
}

// Windows XP with its second service pack, and everything after it, loads a library for its
// resources alone.
bool CanLoadAsDataFile() {
  static const bool can = [] {
    OSVERSIONINFOEXA version = {};
    version.dwOSVersionInfoSize = sizeof version;
    if (!GetVersionExA(reinterpret_cast<OSVERSIONINFOA*>(&version)) ||
        version.dwPlatformId != VER_PLATFORM_WIN32_NT)
      return false;
    return version.dwMajorVersion >= 6 ||
           (version.dwMajorVersion == 5 && version.dwMinorVersion >= 1 &&
            version.wServicePackMajor >= 2);
  }();
  return can;
}

HMODULE LoadResourceLibrary(const std::string& modulePath, ResourceKind kind) {
  std::string path;
  if (FindResourceFile(modulePath, 255, ResourceExtension::Library, kind, false, &path) != kSuccess)
    return nullptr;
  return LoadLibraryExA(path.c_str(), nullptr, CanLoadAsDataFile() ? LOAD_LIBRARY_AS_DATAFILE : 0);
}

}  // namespace

bool InitResourceChain(HMODULE module, u16 flags) {
  if (ReadyChain(module)) return false;
  const std::string path = ModulePath(module);
  if (path.empty()) return true;

  ResourceChain chain{module, {}};
  if (flags & kLoadLocalizedLibrary)
    chain.handles.push_back(LoadResourceLibrary(path, ResourceKind::Localized));
  if (flags & kLoadPlainLibrary)
    chain.handles.push_back(LoadResourceLibrary(path, ResourceKind::Plain));
  std::erase(chain.handles, nullptr);
  chain.handles.insert(chain.handles.end(), {module, nullptr});
  chains.push_front(chain);
  return true;
}

void ReleaseResourceChain(HMODULE module) {
  const ResourceChain* chain = ReadyChain(module);
  if (!chain) return;
  std::for_each(chain->handles.begin(), chain->handles.end() - 2, FreeLibrary);
  chains.remove_if([&](const ResourceChain& each) { return each.module == module; });
}

bool ResourceChainIsReady(HMODULE module) { return ReadyChain(module) != nullptr; }

int ResourceChainCount(HMODULE module) {
  const ResourceChain* chain = ReadyChain(module);
  return chain ? static_cast<int>(chain->handles.size()) : 0;
}

HMODULE ResourceChainModule(HMODULE module, int index) {
  const ResourceChain* chain = ReadyChain(module);
  return chain && index >= 0 && index < ResourceChainCount(module) ? chain->handles[index]
                                                                   : nullptr;
}

INT_PTR ResourceChainDialogBox(HMODULE module, const wchar_t* dialogTemplate, HWND parent,
                               DLGPROC procedure, LPARAM parameter) {
  if (const ResourceChain* chain = ReadyChain(module))
    for (const HMODULE handle : chain->handles) {
      const INT_PTR result = DialogBoxParamW(handle, dialogTemplate, parent, procedure, parameter);
      if (result != -1) return result;
    }
  return DialogBoxParamW(module, dialogTemplate, parent, procedure, parameter);
}
