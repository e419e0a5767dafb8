/*
 * Plays the client of a movie exporter and checks what the exporter asks for, reports and writes.
 * Sources register callbacks with their own address, and each request finds its sample by adding
 * up durations or searching begin times. The fixture opens an exporter for each test, changes its
 * settings by fetching the atom container, editing it and setting it again, and exports to one
 * file in a folder of its own. The failure checks repeat an export and compare that file with the
 * one from an undisturbed run.
 */
#include "export/export_testing.h"

#include "export/data_source.h"
#include "host/atom_containers.h"
#include "host/settings_calls.h"
#include "settings/atom_group.h"
#include "support/byte_order.h"

namespace {

// Looks among the handles first, then among the plain answers, and refuses a code that is in
// neither. A plain answer is copied at its full length, so the value laid out for a code must have
// the size the exporter expects there.
Status AnswerFromScript(void* refCon, i32, FourCC code, void* value) {
  const auto& source = *static_cast<ScriptedSource*>(refCon);
  if (const auto handle = source.handles.find(code); handle != source.handles.end())
    return HostHandleFromBytes(handle->second.data(), static_cast<Handle*>(value),
                               static_cast<u32>(handle->second.size()));
  const auto answer = source.answers.find(code);
  if (answer == source.answers.end()) return kBadParameter;
  std::ranges::copy(answer->second, static_cast<u8*>(value));
  return kSuccess;
}

// Logs the requested time, even one past the end, then adds up durations until a sample ends after
// it. With three samples of 10 units, time 9 gets the first, time 10 the second, and time 30 gets
// kEndOfData.
Status FetchFromScript(void* refCon, ExportDataRequest* request) {
  auto& source = *static_cast<ScriptedSource*>(refCon);
  source.askedTimes.push_back(request->requestedTime);
  i64 end = 0;
  for (ScriptedSource::Sample& sample : source.samples) {
    end += i64{sample.duration} * sample.count;
    if (request->requestedTime >= end) continue;
    request->descriptionType = source.kind;
    request->sampleCount = sample.count;
    request->sampleDuration = sample.duration;
    // Stays -1 when only times are wanted, since no description is handed over then. Otherwise the
    // index of the description replaces it below.
    request->descriptionSeed = -1;
    if (exporting::HasFlag(*request, ExportDataRequest::kNoDataWanted)) {
      ++source.askedForTimesOnly;
      return sample.status;
    }
    request->data = sample.bytes.data();
    request->dataSize = static_cast<u32>(sample.bytes.size());
    request->description = source.descriptionHandles[sample.description].Get();
    request->descriptionSeed = sample.description;
    // Overwrites the answer before it, so an exporter that still reads an earlier sample through
    // its old pointer gets the wrong bytes. A sample larger than the place is refused instead of
    // written past its end.
    if (source.place) {
      if (sample.bytes.size() > source.place->bytes.size()) return kOutOfMemory;
      std::ranges::copy(sample.bytes, source.place->bytes.begin());
      source.place->description = NewHandle(source.descriptions[sample.description]);
      request->data = source.place->bytes.data();
      request->description = source.place->description.Get();
    }
    request->sampleFlags = sample.flags;
    // The flag is written only to a record of full size, as a shorter one need not have that
    // field.
    if (sample.forcesKeyFrame && request->recordSize == sizeof *request)
      request->flags |= ExportDataRequest::kForceKeyFrame;
    // A sample with a failing status has still filled in the request by now.
    return sample.status;
  }
  return kEndOfData;
}

}  // namespace

ScriptedSource ScriptedSource::Pictures(const TestPictures& pictures) {
  ScriptedSource source{'vide',
                        pictures.timeScale,
                        {TestImageDescription('raw ', pictures.width, pictures.height, 24)}};
  for (i32 number = 0; number < pictures.count; ++number)
    source.samples.push_back({TestPicture(pictures.width, pictures.height, number),
                              static_cast<u32>(pictures.duration)});
  return source;
}

ScriptedSource ScriptedSource::Differences() {
  ScriptedSource source{'vide', 600, {TestImageDescription('rpza', 4, 8, 16)}};
  source.samples = {{{0xE1, 0, 0, 7, 0xA1, 0x7C, 0}, 10},
                    {{0xE1, 0, 0, 8, 0xA0, 0x03, 0xE0, 0x80}, 10, 1, 0, kSampleNotKeyFrame},
                    {{0xE1, 0, 0, 8, 0x80, 0xA0, 0, 0x1F}, 10, 1, 0, kSampleNotKeyFrame}};
  return source;
}

ScriptedSource ScriptedSource::Sound(std::span<const i16> sound, i16 channels, i32 rate) {
  ScriptedSource source{'soun', rate, {TestSoundDescription('sowt', channels, 16, rate)}};
  while (!sound.empty()) {
    // Dividing before multiplying keeps the portion to whole frames: 44100 Hz in stereo gives 4410
    // * 2 = 8820 values, stored as 4410 samples of duration 1. The last portion may be shorter.
    // The rate must be at least 10, or the portion would be empty and the loop would not end.
    const auto portion = sound.first(std::min<std::size_t>(sound.size(), rate / 10 * channels));
    const auto* bytes = reinterpret_cast<const u8*>(portion.data());
    source.samples.push_back(
        {{bytes, bytes + portion.size_bytes()}, 1, static_cast<u32>(portion.size() / channels)});
    sound = sound.subspan(portion.size());
  }
  return source;
}

// Counts the samples present at this moment, so it belongs after the last one is added. The three
// frames of Differences give 30 at a time scale of 600.
ScriptedSource& ScriptedSource::TellDuration() {
  TimeRecord duration{0, timeScale, nullptr};
  for (const Sample& sample : samples) duration.value += i64{sample.duration} * sample.count;
  return Answer('dura', duration);
}

// Makes the handles anew from the descriptions, so a source can be added again after a change to
// them. The exporter gets `this` as its reference, which is why the source may not move.
ComponentResult ScriptedSource::AddTo(Instance exporter) {
  descriptionHandles.clear();
  for (const std::vector<u8>& description : descriptions)
    descriptionHandles.push_back(NewHandle(description));
  i32 trackId = 0;
  return CallMovieExporterAddDataSource(exporter, kind, timeScale, &trackId, AnswerFromScript,
                                        FetchFromScript, this);
}

// Names the source by the same two procedures and reference that AddTo registered.
ComponentResult ScriptedSource::TakeOutOf(Instance exporter) {
  return CallMovieExporterDisposeGetDataProc(exporter, AnswerFromScript, FetchFromScript, this);
}

// Finds the first begin later than the requested time; the picture is the one before it. With
// begins of 0, 0.5 and 1, time 750 of 1000 finds the 1, so the picture began at 0.5 and count is
// 2. A time before the first begin is not allowed, as there is no entry in front of it. All
// answers share one buffer, which the next request overwrites.
Status TimedPictures::Fetch(void* refCon, ExportDataRequest* request) {
  auto& film = *static_cast<TimedPictures*>(refCon);
  const f64 time = f64(request->requestedTime) / request->timeScale;
  const auto end = std::ranges::upper_bound(film.begins, time);
  if (end == film.begins.end()) return kEndOfData;
  const f64 begin = end[-1];
  const std::size_t count = end - film.begins.begin();
  // The number is count - 1, or one less for a repeated picture. With equalEach 3, the third
  // picture is filled with 1, as the second is.
  std::ranges::fill(film.bytes,
                    static_cast<u8>(count % film.equalEach == 0 ? count - 2 : count - 1));
  request->descriptionType = 'vide';
  request->description = film.description.Get();
  request->data = film.bytes.data();
  request->dataSize = static_cast<u32>(film.bytes.size());
  request->sampleFlags = film.hasDifferences && count > 1 ? kSampleNotKeyFrame : 0;
  if (film.tells == kBeginAndDuration) request->actualTime = static_cast<i32>(begin * 1000);
  // In the example above this is 0.5 s, told as 500, or under kWhatIsLeft 0.25 s, told as 250. The
  // limit of longestTold can make it shorter than the picture really lasts.
  const f64 duration = *end - (film.tells == kWhatIsLeft ? time : begin);
  request->sampleDuration = std::min(static_cast<i32>(duration * 1000), film.longestTold);
  return kSuccess;
}

ComponentResult TimedPictures::AddTo(Instance exporter) {
  const DataPropertyProc knowsNothing = [](void*, i32, FourCC, void*) { return kBadParameter; };
  i32 trackId = 0;
  return CallMovieExporterAddDataSource(exporter, 'vide', 1000, &trackId, knowsNothing, Fetch,
                                        this);
}

// The number to refuse is an index into all reports, so with the opening report at 0 the first
// update is 1. If another kind of message has that index, nothing is refused.
Status ProgressLog::Proc(Movie, i16 message, i16 operation, Fixed done, void* refCon) {
  auto& log = *static_cast<ProgressLog*>(refCon);
  log.reports.push_back({message, operation, done});
  return message == kProgressUpdate && log.reports.size() - 1 == log.refusedUpdate ? log.refusal
                                                                                   : kSuccess;
}

// Needs at least an opening, one update and a closing. The first update is compared with the
// opening report, and 0x10000 is 1.0 as a Fixed, the whole of the work.
void ProgressLog::ExpectOneRun() const {
  ASSERT_GE(reports.size(), 3u);
  EXPECT_EQ(reports.front().message, kProgressOpen);
  EXPECT_EQ(reports.back().message, kProgressClose);
  for (std::size_t i = 1; i + 1 < reports.size(); ++i) {
    EXPECT_EQ(reports[i].message, kProgressUpdate) << i;
    EXPECT_GE(reports[i].done, reports[i - 1].done) << i;
    EXPECT_LE(reports[i].done, 0x10000) << i;
  }
}

void ExportTest::SetUp() {
  HostTest::SetUp();
  ASSERT_EQ(HostComponentOpenDefaultOut('spit', subtype_, exporter_.Out()), kSuccess);
  alias_ = AliasOf(file_);
}

// Releases the exporter and the alias before the base class tears down, because as members they
// would otherwise last until the test object is destroyed.
void ExportTest::TearDown() {
  exporter_.Reset();
  alias_.Reset();
  HostTest::TearDown();
}

OwnedHandle ExportTest::SettingsAtoms() const {
  OwnedHandle atoms;
  EXPECT_EQ(CallMovieExporterGetSettings(Exporter(), atoms.Out()), kSuccess);
  return atoms;
}

// An atom that exists but is empty gives an empty vector, which differs from none.
std::optional<std::vector<u8>> ExportTest::StoredAtom(std::initializer_list<FourCC> path) const {
  const OwnedHandle atoms = SettingsAtoms();
  const Atom atom = AtomAt(atoms.Get(), path);
  return atom ? std::optional(AtomBytes(atoms.Get(), atom)) : std::nullopt;
}

// The component starts from the exporter's present settings, so whatever `change` leaves alone
// keeps its value. Only root atoms of the types it returns are replaced; the rest, such as those
// for the other kind of media, stay in the container.
void ExportTest::ChangeSettings(FourCC kind, const std::function<void(Instance)>& change) {
  const OwnedHandle atoms = SettingsAtoms();
  const OwnedInstance component(HostComponentOpenDefault('scdi', kind));
  ASSERT_EQ(CallStdCompressionSetSettingsAtoms(component.Get(), atoms.Get()), kSuccess);
  change(component.Get());

  OwnedHandle changed;
  ASSERT_EQ(CallStdCompressionGetSettingsAtoms(component.Get(), changed.Out()), kSuccess);
  // Old atoms have to go before the insertion, or the container would hold two of a type and a
  // lookup of the first could find the outdated one.
  for (Atom group = 0; HostAtomNextChild(changed.Get(), 0, group, &group) == kSuccess && group;) {
    FourCC type = 0;
    i32 id = 0;
    HostAtomGetTypeAndId(changed.Get(), group, &type, &id);
    if (const Atom old = HostAtomNthChildOfType(atoms.Get(), 0, type, 1))
      HostAtomRemove(atoms.Get(), old);
  }
  HostAtomInsertContainer(atoms.Get(), 0, changed.Get());
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
}

void ExportTest::ChooseVideo(FourCC codec, u32 quality) {
  ChangeSettings('vide', [&](Instance video) {
    const settings::SptlRecord spatial{codec, 0, 24, quality};
    EXPECT_EQ(CallStdCompressionSetInfo(video, 'sptl', &spatial), kSuccess);
  });
}

// The rate is 16.16 fixed point, so 30 frames a second is 30 << 16.
void ExportTest::ChooseFrameRate(Fixed rate) {
  ChangeSettings('vide', [&](Instance video) {
    const settings::TprlRecord temporal{0, rate, 0};
    EXPECT_EQ(CallStdCompressionSetInfo(video, 'tprl', &temporal), kSuccess);
  });
}

void ExportTest::ChooseSound(FourCC format, i16 channels, u32 rate, i16 sampleSize) {
  ChangeSettings('soun', [&](Instance sound) {
    // Unsigned, because 44100 << 16 is 2890137600, too much for an i32. Rates up to 65535 fit.
    const u32 fixedRate = rate << 16;
    CallStdCompressionSetInfo(sound, 'ssct', &format);
    CallStdCompressionSetInfo(sound, 'sscc', &channels);
    CallStdCompressionSetInfo(sound, 'ssrt', &fixedRate);
    CallStdCompressionSetInfo(sound, 'ssss', &sampleSize);
  });
}

void ExportTest::SetAtom(FourCC parent, FourCC type, const std::vector<u8>& bytes) {
  const OwnedHandle atoms = SettingsAtoms();
  const Atom group = parent ? HostAtomNthChildOfType(atoms.Get(), 0, parent, 1) : 0;
  if (const Atom old = HostAtomNthChildOfType(atoms.Get(), group, type, 1))
    HostAtomRemove(atoms.Get(), old);
  HostAtomAddChild(atoms.Get(), group, type, 1, 0, static_cast<u32>(bytes.size()), bytes.data());
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
}

ComponentResult ExportTest::ExportSources() {
  return CallMovieExporterFromDataSources(Exporter(), alias_.Get(), 'alis');
}

ComponentResult ExportTest::Export(Movie movie, Track track, i32 start, i32 duration) {
  return CallMovieExporterToDataRef(Exporter(), alias_.Get(), 'alis', movie, track, start,
                                    duration);
}

// A missing file gives no bytes, so a run that claims success without writing one fails the
// comparison in ExpectFailuresAreTold.
std::vector<u8> ExportTest::FileBytes() const {
  std::ifstream file(file_, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::size_t ExportTest::FilesInFolder() const {
  return static_cast<std::size_t>(
      std::distance(std::filesystem::directory_iterator(folder_.Path()), {}));
}

// Counts the folder's entries after each run, the undisturbed one included, so a leftover
// temporary file is noticed as well as an unfinished export. Nothing else may be put in the
// folder.
void ExportTest::ExpectFailuresLeaveNoTrace(const std::function<ComponentResult()>& run) {
  ExpectFailuresAreTold([&] {
    const ComponentResult result = run();
    EXPECT_EQ(FilesInFolder(), result == kSuccess ? 1u : 0u) << result;
    return result;
  });
}

// The first run supplies the bytes to compare with, so `run` must be repeatable and make the same
// file each time.
void ExportTest::ExpectFailuresAreTold(const std::function<ComponentResult()>& run) {
  ASSERT_EQ(run(), kSuccess);
  const std::vector<u8> whole = FileBytes();
  i32 attempt = 0;
  const auto check = [&] {
    // Without this, the file of an earlier run could pass for the result of this one.
    std::filesystem::remove(file_);
    const Status status = static_cast<Status>(run());
    EXPECT_TRUE(status != kSuccess || FileBytes() == whole) << "attempt " << attempt;
    ++attempt;
    return status;
  };
  FailEachAllocation(check);
  FailEachWrite(check);
}

// Rows that are empty or differ in length count as 255, the greatest difference possible, so they
// fail any sensible limit. For 10, 20 against 12, 16 it is (2 + 4) / 2 = 3.
f64 MeanDifference(std::span<const u8> a, std::span<const u8> b) {
  if (a.size() != b.size() || a.empty()) return 255;
  f64 sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += std::abs(a[i] - b[i]);
  return sum / static_cast<f64>(a.size());
}

std::vector<u8> NewestDescription(const StreamFormatRecord& format) {
  OwnedHandle description;
  EXPECT_EQ(
      HostSoundDescriptionFromFormat(&format, nullptr, 0, nullptr, 0, 'mvv2', description.Out()),
      kSuccess);
  // The span looks into the handle, which is released on return, so the bytes are copied out.
  const std::span<const u8> bytes = HandleBytes(description.Get());
  return {bytes.begin(), bytes.end()};
}

std::vector<u8> BigEndianBytes(std::span<const i16> sound) {
  std::vector<u8> bytes(sound.size_bytes());
  // Sample i takes bytes 2 * i and 2 * i + 1, high byte first: 0x1234 becomes 0x12, 0x34.
  for (std::size_t i = 0; i < sound.size(); ++i) StoreBig(&bytes[2 * i], sound[i]);
  return bytes;
}
