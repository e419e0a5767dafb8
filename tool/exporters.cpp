#include "tool/exporters.h"

#include <algorithm>
#include <set>

#include "host/atom_values.h"
#include "host/component_calls.h"
#include "host/movie_exporter_calls.h"
#include "os/files.h"
#include "tool/registered.h"

namespace {

std::string LowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](u8 letter) { return std::tolower(letter); });
  return text;
}

std::string ExtensionText(FourCC code) {
  std::string text = ".";
  for (int shift = 24; shift >= 0; shift -= 8)
    if (const char letter = static_cast<char>(code >> shift); letter > ' ') text += letter;
  return LowerCase(text);
}

// The atom 'ftyp' names the graphics exporter, whose own settings lie beside it.
Status ChooseImages(Instance exporter, Instance images) {
  OwnedHandle atoms, ofImages;
  if (const Status status = CallMovieExporterGetSettings(exporter, atoms.Out())) return status;
  const Atom old = HostAtomNthChildOfType(atoms.Get(), 0, 'ftyp', 1);
  if (!old) return kAtomMissing;

  ComponentSpec spec{};
  HostComponentGetDescription(images, &spec);
  HostAtomRemove(atoms.Get(), old);
  if (const Status status = AddNumberAtom(atoms.Get(), 0, 'ftyp', spec.subtype)) return status;
  // One without a dialog has nothing to choose.
  if (CallComponentCanDo(images, kGraphicsSettingsSelector) == 1 &&
      CallGraphicsExporterGetSettings(images, ofImages.Out()) == kSuccess)
    if (const Atom group = HostAtomNthChildOfType(ofImages.Get(), 0, 'vide', 1)) {
      Atom copy = 0;
      HostAtomAddChild(atoms.Get(), 0, 'vide', 1, 0, 0, nullptr, &copy);
      if (const Status status = HostAtomQuery21c(atoms.Get(), copy, ofImages.Get(), group))
        return status;
    }
  return CallMovieExporterSetSettings(exporter, atoms.Get());
}

OwnedInstance OpenSequenceExporter(Instance images) {
  for (const Component component : RegisteredAs('spit'))
    if (OwnedInstance exporter(HostComponentOpenInstance(component));
        exporter && ChooseImages(exporter.Get(), images) == kSuccess)
      return exporter;
  return {};
}

}  // namespace

OwnedInstance OpenExporterFor(const std::filesystem::path& file, std::string& known) {
  const std::string wanted = LowerCase(PathText(file.extension()));
  std::set<std::string> others;
  const auto find = [&](FourCC type, const auto& askForExtension) -> OwnedInstance {
    for (const Component component : RegisteredAs(type)) {
      OwnedInstance instance(HostComponentOpenInstance(component));
      FourCC own = 0;
      if (askForExtension(instance.Get(), &own) != kSuccess || own == 0) continue;
      if (ExtensionText(own) == wanted) return instance;
      others.insert(ExtensionText(own));
    }
    return {};
  };

  if (OwnedInstance exporter = find('spit', CallMovieExporterGetExtension)) return exporter;
  if (const OwnedInstance images = find('grex', CallGraphicsExporterGetExtension))
    if (OwnedInstance exporter = OpenSequenceExporter(images.Get())) return exporter;
  for (const std::string& extension : others) known.append(" ").append(extension);
  return {};
}
