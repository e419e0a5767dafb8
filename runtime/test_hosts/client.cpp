#include <cstdio>
#include <cstdlib>
#include <string>

#include "host/components.h"
#include "host/keelwork.h"
#include "host/memory.h"
#include "os/files.h"
#include "os/libraries.h"
#include "runtime/system.h"
#include "runtime/test_hosts/registry.h"

// A client in a process of its own, whose registry and PATH are empty at first. Its arguments are
// pairs of an order and its operand. Orders that ask something print a line.

namespace {

std::string Path() {
  std::string path(GetEnvironmentVariableA("PATH", nullptr, 0), 0);
  path.resize(GetEnvironmentVariableA("PATH", path.data(), static_cast<DWORD>(path.size())));
  return path;
}

std::string Constant() {
  void* const* constant = static_cast<void**>(HostGatedSymbolLookup("kKWBooleanTrue"));
  return !constant ? "none" : *constant ? "value" : "null";
}

std::string Load(const char* path) {
  std::string problem;
  return OpenLibrary(PathOf(path), problem) ? "loaded" : problem;
}

// The library itself, asked for the version of one of its components.
std::string Dispatch(const char* path) {
  std::string problem;
  void* library = OpenLibrary(PathOf(path), problem);
  if (!library) return problem;
  const auto dispatch =
      reinterpret_cast<ComponentDispatch>(FindExport(library, "JPEG_CComponentDispatch"));
  ComponentParamBlock version{0, 0, -4, {}};
  return std::to_string(dispatch(&version, nullptr));
}

void Say(const std::string& answer) { std::puts(answer.c_str()); }

void Do(const std::string& order, const char* operand) {
  if (order == "registry") UseRegistry(operand);
  if (order == "set-path") SetEnvironmentVariableA("PATH", operand);
  if (order == "fill-path")
    SetEnvironmentVariableA("PATH", std::string(std::atoi(operand), 'p').c_str());
  if (order == "set-kit") SetEnvironmentVariableA("FrostmoorSDKDir", operand);

  if (order == "call") Say(std::to_string(HostMemoryErrorA()));
  if (order == "constant") Say(Constant());
  if (order == "path") Say(Path());
  if (order == "load") Say(Load(operand));
  if (order == "dispatch") Say(Dispatch(operand));
}

}  // namespace

int main(int count, char** arguments) {
  Do("registry", "");
  Do("set-path", "");
  Do("set-kit", "");
  for (int i = 1; i + 1 < count; i += 2) Do(arguments[i], arguments[i + 1]);
}
