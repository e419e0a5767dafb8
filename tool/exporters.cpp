/*
 * Finds the exporter for a file by asking the registered components which extension they write. A
 * movie exporter is taken directly; for an image format a movie exporter that writes series is
 * opened and told to use the graphics exporter. The same lists supply the extensions that messages
 * name. They are built anew at each call, and the instances opened for asking are closed again.
 */
#include "tool/exporters.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <set>

#include "host/atom_values.h"
#include "host/component_calls.h"
#include "host/movie_exporter_calls.h"
#include "os/files.h"
#include "tool/registered.h"

namespace {

// Takes letters as u8 because std::tolower is undefined for negative values, which a plain char
// may have.
std::string LowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](u8 letter) { return std::tolower(letter); });
  return text;
}

// Goes from the highest byte to the lowest and drops spaces and zeros, so 'PNG ' becomes ".png".
std::string ExtensionText(FourCC code) {
  std::string text = ".";
  for (int shift = 24; shift >= 0; shift -= 8)
    if (const char letter = static_cast<char>(code >> shift); letter > ' ') text += letter;
  return LowerCase(text);
}

// The atom 'ftyp' names the graphics exporter, whose own settings lie beside it.
Status ChooseImages(Instance exporter, Instance images) {
  // The settings are read whole, changed in two places and set again, so whatever else they hold
  // is kept. An exporter without 'ftyp' is no writer of series and is turned down with
  // kAtomMissing.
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
      // HostAtomReplace needs an atom to fill, so an empty one is added first and then takes over
      // the group from the other container.
      HostAtomAddChild(atoms.Get(), 0, 'vide', 1, 0, 0, nullptr, &copy);
      if (const Status status = HostAtomReplace(atoms.Get(), copy, ofImages.Get(), group))
        return status;
    }
  return CallMovieExporterSetSettings(exporter, atoms.Get());
}

// The exporters of a type that have files with an extension of their own.
struct FileExporter {
  Component component;
  std::string extension;
};
// Keeps components and not instances: each is opened just long enough to be asked. Those that fail
// to answer or have no extension are left out.
std::vector<FileExporter> ExportersAs(FourCC type, const auto& askForExtension) {
  std::vector<FileExporter> exporters;
  for (const Component component : RegisteredAs(type)) {
    const OwnedInstance exporter(HostComponentOpenInstance(component));
    FourCC extension = 0;
    if (askForExtension(exporter.Get(), &extension) == kSuccess && extension != 0)
      exporters.push_back({component, ExtensionText(extension)});
  }
  return exporters;
}
std::vector<FileExporter> MovieExporters() {
  return ExportersAs('spit', CallMovieExporterGetExtension);
}
std::vector<FileExporter> ImageExporters() {
  return ExportersAs('grex', CallGraphicsExporterGetExtension);
}

OwnedInstance OpenFor(const std::string& extension, const std::vector<FileExporter>& exporters) {
  // If two exporters share an extension, the one registered first is used.
  const auto found = std::ranges::find(exporters, extension, &FileExporter::extension);
  return OwnedInstance(found == exporters.end() ? 0 : HostComponentOpenInstance(found->component));
}

// Importers serve the same type of file.
bool CanBeOpened(const FileExporter& exporter) {
  ComponentSpec spec{};
  HostComponentGetDescription(exporter.component, &spec);
  // Movies need no importer of their own, unlike the other types.
  return spec.subtype == 'MooV' || IsRegistered('eat ', spec.subtype);
}

std::string InOrder(const std::vector<FileExporter>& exporters) {
  // The set sorts the extensions and drops repeats. Each gets a space in front, as in " .avi
  // .mov", so a message can end in "none of" without one.
  std::set<std::string> extensions;
  for (const FileExporter& exporter : exporters) extensions.insert(exporter.extension);
  std::string text;
  for (const std::string& extension : extensions) text.append(" ").append(extension);
  return text;
}

OwnedInstance OpenSequenceExporter(Instance images) {
  // The first movie exporter that accepts the image format wins; the others fail in ChooseImages
  // and are closed.
  for (const Component component : RegisteredAs('spit'))
    if (OwnedInstance exporter(HostComponentOpenInstance(component));
        exporter && ChooseImages(exporter.Get(), images) == kSuccess)
      return exporter;
  return {};
}

}  // namespace

std::string ExtensionOf(const std::filesystem::path& file) {
  return LowerCase(PathText(file.extension()));
}

std::string WrittenExtensions() {
  std::vector<FileExporter> all = MovieExporters();
  std::ranges::copy(ImageExporters(), std::back_inserter(all));
  return InOrder(all);
}

std::string OpenedExtensions() {
  std::vector<FileExporter> all = MovieExporters();
  std::erase_if(all, std::not_fn(CanBeOpened));
  return InOrder(all);
}

OwnedInstance OpenExporterFor(const std::filesystem::path& file) {
  const std::string extension = ExtensionOf(file);
  // Movie exporters come first, so an extension that both kinds have never leads to a series.
  if (OwnedInstance exporter = OpenFor(extension, MovieExporters())) return exporter;
  // Is open just to be asked for its type and settings, and closes on return.
  const OwnedInstance images = OpenFor(extension, ImageExporters());
  return images ? OpenSequenceExporter(images.Get()) : OwnedInstance();
}
