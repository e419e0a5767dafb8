#include "standin/components/libraries.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <utility>

#include "standin/components/registry.h"
#include "standin/resources/resource_files.h"

namespace {

using LibraryProc = Status (*)();

std::vector<void*> libraries;
void* libraryTakenIn = nullptr;

void Complain(const std::string& what) { std::fprintf(stderr, "Lumetra.lms: %s\n", what.c_str()); }

void CallProc(void* library, const char* name) {
  if (const auto proc = reinterpret_cast<LibraryProc>(dlsym(library, name))) proc();
}

void LetLibrariesGo() {
  for (void* library : libraries) CallProc(library, "TINI_Proc");
}

std::shared_ptr<const ResourceSet> ReadResources(const std::filesystem::path& library) {
  std::filesystem::path path = library;
  path.replace_extension(".Resources");
  path /= library.stem().string() + ".lmr";
  std::ifstream file(path);
  if (!file) Complain("no resource file " + path.string());
  const std::string text{std::istreambuf_iterator<char>(file), {}};
  std::vector<std::string> problems;
  auto resources =
      std::make_shared<const ResourceSet>(ReadResourceText(text, path.string(), &problems));
  for (const std::string& problem : problems) Complain(problem);
  return resources;
}

void TakeIn(const std::filesystem::path& path) {
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) return Complain(dlerror());
  libraries.push_back(library);
  if (libraries.size() == 1) std::atexit(LetLibrariesGo);

  libraryTakenIn = library;
  const ResFile file = OpenResourceFile(ReadResources(path));
  CallProc(library, "NINI_Proc");
  CloseResourceFile(file);
  libraryTakenIn = nullptr;
}

void TakeInLibraries() {
  static bool done = false;
  if (std::exchange(done, true)) return;
  Dl_info self;
  if (!dladdr(reinterpret_cast<void*>(&TakeInLibraries), &self)) return;
  std::error_code error;
  std::vector<std::filesystem::path> paths;
  const auto folder = std::filesystem::absolute(self.dli_fname).parent_path();
  for (const auto& file : std::filesystem::directory_iterator(folder, error))
    if (file.path().extension() == ".lmx") paths.push_back(file.path());
  if (paths.empty()) Complain("no component library (.lmx) in " + folder.string());
  std::ranges::sort(paths);
  for (const auto& path : paths) TakeIn(path);
}

}  // namespace

Component NextComponent(Component previous, const ComponentSpec& search) {
  TakeInLibraries();
  return registry.NextMatch(previous, search);
}

Component FirstComponent(FourCC type, FourCC subtype, FourCC manufacturer) {
  return NextComponent(0, {type, subtype, manufacturer, 0, 0});
}

Status RegisterResourceFile(ResFile file) {
  const auto resources = ResourcesOf(file);
  if (!resources || !libraryTakenIn) return kBadParameter;
  for (const ComponentRegistration& component : resources->components) {
    const auto dispatch =
        reinterpret_cast<ComponentDispatch>(dlsym(libraryTakenIn, component.dispatch.c_str()));
    if (dispatch)
      registry.Register(component.spec, component.name, component.info, dispatch, resources);
    else
      Complain("the library exports no " + component.dispatch);
  }
  return kSuccess;
}
