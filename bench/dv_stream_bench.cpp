/*
 * Synthetic pictures and sound are compressed once, put into movies and then driven through the
 * component calls that an application would use. Still makes the compressed picture, Tape writes
 * it with sound to a DV file in a temporary folder, and ImportTape and ExportTape are the two
 * directions between file and movie. The yardsticks leave out the movie layer and call the codecs
 * directly, 100 frames an iteration, so that an iteration handles as many pictures as an exported
 * movie has. A call that fails throws through Check, which ends the run instead of timing a
 * failure.
 */
#include <benchmark/benchmark.h>

#include "codecs/dv/decoder/decoder.h"
#include "codecs/jpeg/frame_compressor.h"
#include "formats/decoded_picture.h"
#include "formats/dv/stream_testing.h"
#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/movie_exporter_calls.h"
#include "host/movie_importer_calls.h"
#include "host/owned_instance.h"
#include "settings/records.h"
#include "standin/movies/movie_testing.h"
#include "support/temporary_folder.h"

// DV streams, each timing followed by its yardstick: a tape exported again, and its file copied; a
// JPEG movie exported, and its frames decoded and compressed alone; a DV movie exported as JPEG,
// and both engines alone; an hour of tape opened, and 100 frames decoded.

namespace {

namespace fs = std::filesystem;

constexpr i32 kFrames = 100;

void Check(ComponentResult result) {
  if (result != kSuccess) throw std::runtime_error("status " + std::to_string(result));
}

// Fills a new movie from the file. The importer instance is held only for this call, while the
// movie goes to the caller, who owns it.
OwnedMovie ImportTape(const fs::path& file) {
  OwnedMovie movie = NewTestMovie();
  const OwnedInstance importer(HostComponentOpenDefault('eat ', 'dvc!'));
  Check(CallMovieImporterFromDataRef(importer.Get(), AliasOf(file).Get(), 'alis', movie.get(),
                                     nullptr, nullptr, 0, nullptr, 0, nullptr));
  return movie;
}

void ExportTape(Movie movie, const fs::path& file) {
  const OwnedInstance exporter(HostComponentOpenDefault('spit', 'dvc!'));
  // The same rate as the sound track that Tape adds. The property is passed as raw bytes with
  // their size, so the variable has to be an f64.
  const f64 hertz = 48000;
  Check(CallComponentSetProperty(exporter.Get(), 'soun', 'srat', sizeof hertz, &hertz));
  Check(CallMovieExporterToDataRef(exporter.Get(), AliasOf(file).Get(), 'alis', movie, nullptr, 0,
                                   INT32_MAX));
}

// One picture in the size of a frame, compressed by a codec.
struct Still {
  // The member initializers have run before this body, so Compress already finds an empty
  // description to fill and a frame of 4 MiB to write into.
  explicit Still(FourCC codec) {
    const OwnedHandle plain = NewHandle(TestImageDescription('yuvs', 720, 480, 24));
    const std::vector<u8> pixels = dv::TestPicture(dv::System::k525x60, 6);
    formats::DecodedPicture picture;
    Check(picture.Begin(plain.Get(), pixels, kSize) | picture.Decode(pixels));
    Compress(picture, codec);
    // The buffer was made large because the compressed size is not known beforehand. The
    // description now holds it, and the frame shrinks to the bytes that count as one sample.
    frame.resize(DescriptionOf(description.Get()).dataSize);
  }
  void Compress(const formats::DecodedPicture& picture, FourCC codec) {
    Check(HostImageCompress(picture.Pixels(), nullptr, 24, 512, codec, 0, nullptr, 0, 0, nullptr,
                            nullptr, description.Get(), frame.data()));
  }
  OwnedMovie AsMovie() const {
    OwnedMovie movie = NewTestMovie(2997);
    // The track repeats the one frame 100 times. A duration of 100 at 2997 units a second makes
    // 29.97 frames a second, about 3.34 seconds in all.
    AddTrackOf(movie.get(), 'vide', 2997, HandleBytes(description.Get()),
               std::vector<TestSamples>(kFrames, {frame, 100}));
    return movie;
  }

  static constexpr formats::OutputSize kSize{720, 480};
  OwnedHandle description = NewHandle({});
  std::vector<u8> frame = std::vector<u8>(4 << 20);
};

struct Tape {
  Tape() {
    const OwnedMovie movie = Still('dvc ').AsMovie();
    // At 29.97 pictures a second, 48000 Hz gives 1601.6 samples a picture. Rounding up to 1602
    // makes 160200 for 100 pictures, where 160160 are needed, so the sound does not end before the
    // video.
    AddSoundTrack(movie.get(), dv::Noise(kFrames * 1602), 2, 48000);
    ExportTape(movie.get(), file);
  }

  // Must stay the first member: the paths below are built from it, and being destroyed last it
  // outlasts them.
  const TemporaryFolder folder;
  const fs::path file = folder / "tape.dv", copy = folder / "copy.dv";
};

void DvStreamExportedAgain(benchmark::State& state) {
  const Tape tape;
  const OwnedMovie movie = ImportTape(tape.file);
  // The movie was imported from tape.file, so the export goes to the second path and leaves its
  // source alone.
  for (auto _ : state) ExportTape(movie.get(), tape.copy);
}
BENCHMARK(DvStreamExportedAgain)->Unit(benchmark::kMillisecond);

void DvStreamFileCopied(benchmark::State& state) {
  const Tape tape;
  // Without overwrite_existing the second pass would throw, since the first has already made the
  // copy.
  for (auto _ : state) fs::copy_file(tape.file, tape.copy, fs::copy_options::overwrite_existing);
}
BENCHMARK(DvStreamFileCopied)->Unit(benchmark::kMillisecond);

void DvStreamOfJpeg(benchmark::State& state) {
  const TemporaryFolder folder;
  const OwnedMovie movie = Still('jpeg').AsMovie();
  for (auto _ : state) ExportTape(movie.get(), folder / "tape.dv");
}
BENCHMARK(DvStreamOfJpeg)->Unit(benchmark::kMillisecond);

void DvStreamCodecsAlone(benchmark::State& state) {
  const Still source('jpeg');
  formats::DecodedPicture picture;
  Check(picture.Begin(source.description.Get(), source.frame, Still::kSize));
  const OwnedHandle description = NewHandle({});
  Owned<ImageSequence, HostSequenceEnd> encoder;
  // Both the decoder and the encoder are set up once, outside the timing. They share one pixel
  // map: Decode fills it, and the sequence was begun on the same pixels that it then compresses.
  Check(HostSequenceCompressBegin(encoder.Out(), picture.Pixels(), nullptr, nullptr, nullptr, 24,
                                  'dvc ', 0, 512, 0, 0, nullptr, 0, description.Get()));
  std::vector<u8> frame(dv::k525.FrameSize());
  for (auto _ : state)
    for (i32 n = 0; n < kFrames; ++n) {
      Check(picture.Decode(source.frame));
      Check(HostSequenceCompressFrame(encoder.Get(), picture.Pixels(), nullptr, 0, frame.data(),
                                      nullptr, nullptr, nullptr));
    }
}
BENCHMARK(DvStreamCodecsAlone)->Unit(benchmark::kMillisecond);

void DvMovieToJpeg(benchmark::State& state) {
  const OwnedMovie movie = Still('dvc ').AsMovie();
  const OwnedInstance reader(HostComponentOpenDefault('spit', 'MooV')),
      writer(HostComponentOpenDefault('spit', 'MooV'));
  i32 scale = 0, trackId = 0;
  DataPropertyProc property = nullptr;
  DataFetchProc fetch = nullptr;
  void* source = nullptr;
  // The reader hands out the means to pull frames from the movie: a property callback, a fetch
  // callback, their source pointer and the time scale. The writer below gets the fetch, the source
  // and the scale, but a property callback of its own.
  Check(CallMovieExporterNewGetDataProc(reader.Get(), 'vide', &scale, movie.get(), nullptr, 0,
                                        INT32_MAX, &property, &fetch, &source));
  // Stands in for the reader's property callback to ask for JPEG at depth 24 and quality 512, as
  // in the other timings. Every other property is refused with kBadParameter. It captures nothing,
  // which lets it convert to a plain function pointer.
  const auto wantsJpeg = [](void*, i32, FourCC code, void* value) -> Status {
    if (code != 'sptl') return kBadParameter;
    *static_cast<settings::SptlRecord*>(value) = {'jpeg', 0, 24, 512};
    return kSuccess;
  };
  Check(CallMovieExporterAddDataSource(writer.Get(), 'vide', scale, &trackId, wantsJpeg, fetch,
                                       source));
  const TemporaryFolder folder;
  for (auto _ : state)
    Check(CallMovieExporterFromDataSources(writer.Get(), AliasOf(folder / "out").Get(), 'alis'));
  // Comes after the loop because every export pulls its frames through fetch and source. The
  // reader's own property callback, otherwise unused, is needed here to give back the full set.
  CallMovieExporterDisposeGetDataProc(reader.Get(), property, fetch, source);
}
BENCHMARK(DvMovieToJpeg)->Unit(benchmark::kMillisecond);

void DvMovieToJpegEnginesAlone(benchmark::State& state) {
  const Still source('dvc ');
  const dv::Decoder decoder({dv::System::k525x60, dv::Sampling::k411}, dv::PixelFormat::k2vuy,
                            dv::PictureSize::kFull);
  std::vector<u8> picture(decoder.LineBytes() * decoder.Height());
  // The encoder takes RGB, of the same picture.
  formats::DecodedPicture rgb;
  // Decoded once, before the timing. The loop decodes into `picture` but compresses these pixels,
  // so no conversion from 2vuy to RGB enters the measurement.
  Check(rgb.Begin(source.description.Get(), source.frame, Still::kSize) | rgb.Decode(source.frame));
  std::vector<u8> frame(4 << 20);
  jpeg::JpegEncoderContext context;
  jpeg::BandRequest request{};
  request.source = {jpeg::SourceFormat::kArgb,
                    static_cast<u8*>(HostPixmapBaseAddress(rgb.Pixels())),
                    HostPixmapRowBytes(*rgb.Pixels()), Still::kSize.width, Still::kSize.height};
  // One band covers the whole picture, so it is the first and the last at once, and frameHeight
  // equals the height of the source.
  request.firstBand = request.lastBand = true;
  request.frameHeight = Still::kSize.height;
  request.quality = 512;
  request.destination = frame;
  for (auto _ : state)
    for (i32 n = 0; n < kFrames; ++n) {
      u32 size = 0;
      decoder.Decode(source.frame, {picture, decoder.LineBytes()});
      Check(jpeg::JpegBandCompress(context, request, size));
    }
}
BENCHMARK(DvMovieToJpegEnginesAlone)->Unit(benchmark::kMillisecond);

// Behind the first frames the file is a hole of 13 GB, which the importer has no reason to read.
void DvStreamHourOpened(benchmark::State& state) {
  const Tape tape;
  // An hour at 29.97 frames a second: 3600 * 29.97 = 107892 frames. The 64-bit factor keeps the
  // product from overflowing an int.
  fs::resize_file(tape.file, std::uintmax_t{107892} * dv::k525.FrameSize());
  // The returned movie is dropped at once, so a pass covers opening and disposing.
  for (auto _ : state) ImportTape(tape.file);
}
BENCHMARK(DvStreamHourOpened)->Unit(benchmark::kMillisecond);

void DvStreamFramesDecoded(benchmark::State& state) {
  const Still source('dvc ');
  formats::DecodedPicture picture;
  // Begin is called once for the sequence, so the loop times Decode alone, on the same compressed
  // frame.
  Check(picture.Begin(source.description.Get(), source.frame, Still::kSize));
  for (auto _ : state)
    for (i32 n = 0; n < kFrames; ++n) Check(picture.Decode(source.frame));
}
BENCHMARK(DvStreamFramesDecoded)->Unit(benchmark::kMillisecond);

}  // namespace
