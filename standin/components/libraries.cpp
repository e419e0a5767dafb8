#include "standin/components/libraries.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <utility>

#include "os/files.h"
#include "os/libraries.h"
#include "standin/components/registry.h"
#include "standin/resources/resource_files.h"

namespace {

using LibraryProc = Status (*)();

std::vector<void*> libraries;
void* libraryTakenIn = nullptr;

void Complain(const std::string& what) { std::fprintf(stderr, "Lumetra.lms: %s\n", what.c_str()); }

void CallProc(void* library, const char* name) {
  if (const auto proc = reinterpret_cast<LibraryProc>(FindExport(library, name))) proc();
}

void LetLibrariesGo() {
  for (void* library : libraries) CallProc(library, "TINI_Proc");
}

std::shared_ptr<const ResourceSet> ReadResources(const std::filesystem::path& library) {
  std::filesystem::path path = library;
  path.replace_extension(".Resources");
  path /= library.filename().replace_extension(".lmr");
  std::ifstream file(path, std::ios::binary);
  if (!file) Complain("no resource file " + PathText(path));
  const std::string text{std::istreambuf_iterator<char>(file), {}};
  std::vector<std::string> problems;
  auto resources =
      std::make_shared<const ResourceSet>(ReadResourceText(text, PathText(path), &problems));
  for (const std::string& problem : problems) Complain(problem);
  return resources;
}

void TakeIn(const std::filesystem::path& path) {
  std::string problem;
  void* library = OpenLibrary(path, problem);
  if (!library) return Complain(problem);
  libraries.push_back(library);
  if (libraries.size() == 1) CallBeforeLibrariesEnd(LetLibrariesGo);

  libraryTakenIn = library;
  const ResFile file = OpenResourceFile(ReadResources(path));
  CallProc(library, "NINI_Proc");
  CloseResourceFile(file);
  libraryTakenIn = nullptr;
}

void TakeInLibraries() {
  static bool done = false;
  if (std::exchange(done, true)) return;
  std::error_code error;
  std::vector<std::filesystem::path> paths;
  const std::filesystem::path folder = OwnFolder();
  for (const auto& file : std::filesystem::directory_iterator(folder, error))
    if (file.path().extension() == ".lmx") paths.push_back(file.path());
  if (paths.empty()) Complain("no component library (.lmx) in " + PathText(folder));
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
        reinterpret_cast<ComponentDispatch>(FindExport(libraryTakenIn, component.dispatch.c_str()));
    if (!dispatch) {
      Complain("the library exports no " + component.dispatch);
      continue;
    }
    const Component number =
        registry.Register(component.spec, component.name, component.info, dispatch, resources);
    if (const std::optional<Resource>& published = component.published)
      registry.FindComponent(number)->published[{published->type, published->id}] =
          published->bytes;
    ComponentParamBlock registered{0, 0, -5, {}};
    dispatch(&registered, nullptr);
  }
  return kSuccess;
}
