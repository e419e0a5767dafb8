#include "tool/export_run.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <random>

#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"
#include "os/files.h"
#include "support/code_text.h"
#include "tool/files.h"
#include "tool/movie_files.h"

namespace {

volatile std::sig_atomic_t interrupted = 0;

Status ShowProgress(Movie, i16 message, i16, Fixed done, void*) {
  if (isatty(STDERR_FILENO)) {
    if (message == kProgressClose)
      std::fputs("\r     \r", stderr);
    else
      std::fprintf(stderr, "\r%3d %%", static_cast<int>(done * 100 >> 16));
  }
  return interrupted ? kCancelled : kSuccess;
}

FourCC ExtensionOf(const std::filesystem::path& file) {
  std::string text = PathText(file.extension());
  std::ranges::transform(text, text.begin(), [](u8 letter) { return std::tolower(letter); });
  return text.empty() ? 0 : ReadCode(text.substr(1));
}

// Without one, `known` lists the extensions that there are exporters for.
OwnedInstance OpenExporterFor(FourCC extension, std::string& known) {
  const ComponentSpec exporters{'spit', 0, 0, 0, 0};
  for (Component found = 0; (found = HostComponentNextMatch(found, &exporters)) != 0;) {
    OwnedInstance exporter(HostComponentOpenInstance(found));
    FourCC own = 0;
    if (CallMovieExporterGetExtension(exporter.Get(), &own) != kSuccess) continue;
    if (own == extension) return exporter;
    std::string text = " .";
    for (int shift = 24; shift >= 0; shift -= 8)
      if (const char letter = static_cast<char>(own >> shift); letter != ' ') text += letter;
    if (known.find(text) == std::string::npos) known += text;
  }
  return {};
}

bool IsCodecMissing(FourCC componentType, FourCC code) {
  const ComponentSpec codecs{componentType, code, 0, 0, 0};
  return code != 0 && HostComponentNextMatch(0, &codecs) == 0;
}

}  // namespace

int RunExport(const char* name, const CodecChoice& choice, const ExportWork& work) {
  const std::filesystem::path file = PathOf(name);
  std::string known = "its extension is none of";
  const OwnedInstance exporter = OpenExporterFor(ExtensionOf(file), known);
  if (!exporter) return Fail(name, known);
  if (IsCodecMissing('imco', choice.video))
    return Fail(CodeText(choice.video),
                "there is no such compressor; `lumetra components` lists them as 'imco'");
  const Status applied = ApplyChoice(choice, exporter.Get());
  if (applied != kSuccess && IsCodecMissing('scom', choice.sound))
    return Fail(CodeText(choice.sound),
                "there is no such compressor; `lumetra components` lists them as 'scom'");
  if (applied != kSuccess) return Fail(name, "cannot have these settings: " + ReasonOf(applied));

  std::filesystem::path partial = file;
  partial += PathOf("." + std::to_string(std::random_device()()).append(".part"));
  std::signal(SIGINT, [](int) { interrupted = 1; });
  CallMovieExporterSetProgressProc(exporter.Get(), ShowProgress, nullptr);
  const auto start = std::chrono::steady_clock::now();
  Status status =
      static_cast<Status>(work(exporter.Get(), AliasOfFile(PathText(partial).c_str()).Get()));
  const std::chrono::duration<f64> taken = std::chrono::steady_clock::now() - start;

  std::error_code error;
  if (status == kSuccess) std::filesystem::rename(partial, file, error);
  if (error) status = kCannotOpenFile;
  if (status != kSuccess) {
    std::filesystem::remove(partial, error);
    return Fail(name, "was not written: " + ReasonOf(status));
  }
  std::printf("%s: %.2f MB, written in %.2f s\n", name,
              static_cast<f64>(std::filesystem::file_size(file, error)) / 1e6, taken.count());
  return 0;
}
