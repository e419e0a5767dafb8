/*
 * Lays out the audio settings' properties as one constant table and works out what a row's size
 * and flags are at a given moment. Each row finds its value in one of two ways: a stored function
 * gives a view of bytes inside Settings, or a get function makes the value on request. Templates
 * turn member paths and typed functions into the plain function pointers that a row holds, so the
 * table can be constexpr. Writes go through a Change rather than the Audio itself. CurrentState
 * starts from the row's fixed description and corrects it against the live settings, the codec
 * chain and a running dialog.
 */
#include "settings/stdaudio/property_table.h"

#include "host/handle_bytes.h"
#include "settings/stdaudio/flat_settings.h"
#include "settings/stdaudio/getters.h"
#include "settings/stdaudio/setters.h"

namespace stdaudio {
namespace {

using enum Property::Flag;
using MaybeBytes = std::optional<ByteView>;
using S = Settings;
using Ids = Choices<u32>;
using Rates = Choices<AudioRateRange>;

// kHeard is for values that a client reads and is told about but cannot set; kSetting adds the
// right to set them.
constexpr u32 kHeard = kReadable | kAnnounced, kSetting = kHeard | kSettable;
constexpr u32 kObject = kReadable | kKeelworkObject | kCallerReleases;
constexpr u32 kHandle = kReadWrite | kCallerReleases;
constexpr u32 kFormatSize = sizeof(StreamFormatRecord), kPointer = sizeof(void*);

// ---- Where the settings hold a value: a path of members leads to it ----

template <auto... path>
MaybeBytes Value(const Settings& settings) {
  // The fold applies the members from left to right: Value<&S::output, &Side::format> reads
  // (settings.*&S::output).*&Side::format, which is settings.output.format.
  return BytesOfValue((settings.*....*path));
}
template <auto... path>
MaybeBytes List(const Settings& settings) {
  // An empty list still counts as a value here, one of no bytes, so its row stays readable.
  return BytesOfList((settings.*....*path));
}
// Tells an empty list apart from a value: the row then has none, and CurrentState marks it as
// readable later. Use List instead where clients should be able to read an empty list.
template <auto... path>
MaybeBytes IfAny(const Settings& settings) {
  return (settings.*....*path).empty() ? std::nullopt : List<path...>(settings);
}

// ---- Typed getters and setters as those of a row ----

template <class T>
AudioStatus CallGetter(AudioStatus (*get)(Audio&, T&), Audio& audio, void* to) {
  // The getter fills a local of its own type, and the caller's memory is written only on success,
  // so a failed call leaves it as it was.
  T value{};
  const AudioStatus status = get(audio, value);
  if (status == kSuccess) StorePropertyValue(to, value);
  return status;
}
// Passing the getter as a template argument gives every typed getter its own function with the one
// signature that PropertyRow::get has. CallGetter then deduces T from it.
template <auto get>
AudioStatus Get(Audio& audio, void* value) {
  return CallGetter(get, audio, value);
}

template <class T>
AudioStatus CallSetter(AudioStatus (*set)(Change&, T), Change& change, ByteView value) {
  // T comes from the setter's second parameter, so changing that parameter's type also changes how
  // the client's bytes are read.
  return set(change, ValueOf<T>(value));
}
template <auto set>
AudioStatus Set(Change& change, ByteView value) {
  return CallSetter(set, change, value);
}

// For members that nothing else depends on: it stores the value and neither renews lists nor
// configures the chain. A member that affects the output needs a setter of its own.
template <auto member>
AudioStatus Keep(Change& change, ByteView value) {
  auto& kept = change.settings.*member;
  // decltype(kept) is a reference type, which has to be stripped before it can name the value to
  // read.
  kept = ValueOf<std::remove_reference_t<decltype(kept)>>(value);
  return kSuccess;
}

// Keep would store the client's record as it came; this one has to pass through Given first.
AudioStatus SetDialogClient(Change& change, settings::DialogClient client) {
  change.settings.dialogClient = settings::DialogClient::Given(&client);
  return kSuccess;
}

// Takes the same way in as an atom container, Restore, but with Origin::kFlat. Restore gets a copy
// of the bytes, not the handle's own memory.
AudioStatus SetFlatSettings(Change& change, Handle flat) {
  return Restore(change, CopyOf(HandleBytes(flat)), Origin::kFlat);
}

// These rows have the class 'audi' instead of kOwnClass, so the id alone does not identify a
// property. The id also picks the GetText instance that makes the string.
template <FourCC id>
constexpr PropertyRow kText{{'audi', id, 'cfst', kPointer, kObject}, nullptr, Get<GetText<id>>};

// For a row whose bytes lie in the settings. get stays null, and a null set means that there is no
// setter to call.
constexpr PropertyRow Stored(FourCC id, FourCC type, u32 size, u32 flags,
                             decltype(PropertyRow::stored) stored,
                             decltype(PropertyRow::set) set = nullptr) {
  return {{kOwnClass, id, type, size, flags}, stored, nullptr, set};
}

// For a row whose value is put together at each read. stored stays null, which is how LacksValue
// and CurrentState recognise it.
constexpr PropertyRow Made(FourCC id, FourCC type, u32 size, u32 flags,
                           decltype(PropertyRow::get) get,
                           decltype(PropertyRow::set) set = nullptr) {
  return {{kOwnClass, id, type, size, flags}, nullptr, get, set};
}

// clang-format off
constexpr PropertyRow kTable[] = {
  {{'pnfo', 'list', 'cfdt', kPointer, kObject}, nullptr, Get<GetPropertyList>},
  Stored('osbd', 'asbd', kFormatSize, kSetting, Value<&S::output, &Side::format>,
         Set<SetOutputFormat>),
  Stored('isbd', 'asbd', kFormatSize, kSetting, Value<&S::input, &Side::format>,
         Set<SetInputFormat>),
  Stored('crb#', 'u32#', 0, kSetting, IfAny<&S::depths, &Ids::allowed>, RestrictDepths),
  Stored('avb#', 'u32#', 0, kHeard, IfAny<&S::depths, &Ids::available>),
  Stored('apb#', 'u32#', 0, kHeard, IfAny<&S::depths, &Ids::applicable>),
  Stored('pref', 'long', 4, kSetting, Value<&S::prefFlags>, Keep<&S::prefFlags>),
  Stored('xprc', 'opaq', sizeof(settings::DialogClient), kSetting, Value<&S::dialogClient>,
         Set<SetDialogClient>),
  Stored('icly', 'aclo', 0, kSetting, IfAny<&S::input, &Side::layout>, SetInputLayout),
  Stored('clay', 'aclo', 0, kSetting, IfAny<&S::output, &Side::layout>, SetOutputLayout),
  Made('icln', 'cfst', kPointer, kObject | kAnnounced, Get<GetInputLayoutName>),
  Made('clyn', 'cfst', kPointer, kObject | kAnnounced, Get<GetOutputLayoutName>),
  Stored('crl#', 'alt#', 0, kSetting, IfAny<&S::layouts, &Ids::allowed>, RestrictLayouts),
  Stored('avl#', 'alt#', 0, kSetting, List<&S::layouts, &Ids::available>),
  Made('vln#', 'cfar', kPointer, kObject, Get<GetAvailableLayoutNames>),
  Stored('apl#', 'alt#', 0, kSetting, List<&S::layouts, &Ids::applicable>),
  Made('pln#', 'cfar', kPointer, kObject, Get<GetApplicableLayoutNames>),
  Made('ssta', 'hndl', kPointer, kHandle, Get<GetFlatSettings>, Set<SetFlatSettings>),
  Stored('acf#', 'cod#', 0, kHeard, List<&S::formats, &Ids::available>),
  Made('cnm#', 'cfar', kPointer, kObject, Get<GetFormatNames>),
  Stored('crf#', 'cod#', 0, kSetting, IfAny<&S::formats, &Ids::allowed>, RestrictFormats),
  Stored('ikki', 'opaq', 0, kSetting, IfAny<&S::input, &Side::cookie>, SetInputCookie),
  Stored('kuki', 'opaq', 0, kSetting, IfAny<&S::output, &Side::cookie>, SetOutputCookie),
  Stored('shee', 'opaq', sizeof(DialogExtras), kSetting, Value<&S::sheet>, Keep<&S::sheet>),
  Made('osdh', 'snds', kPointer, kHandle, Get<GetOutputDescription>, Set<SetOutputDescription>),
  Made('isdh', 'snds', kPointer, kHandle, Get<GetInputDescription>, Set<SetInputDescription>),
  Made('opn?', 'bool', 1, kHeard, Get<GetHasOptionsDialog>),
  Stored('!vbr', 'bool', 1, kSetting, Value<&S::excludesVariableRate>, Set<ExcludeVariableRate>),
  Stored('crr#', 'avr#', 0, kSetting, IfAny<&S::rates, &Rates::allowed>, RestrictRates),
  Stored('avr#', 'avr#', 0, kHeard, List<&S::rates, &Rates::available>),
  Stored('apr#', 'avr#', 0, kHeard, List<&S::rates, &Rates::applicable>),
  Made('cdst', 'cfma', kPointer, kObject | kSetting, Get<GetCodecSettings>, Set<SetCodecSettings>),
  Stored('crlp', 'ui64', 8, kSetting, Value<&S::pcmFlags>, Set<PrescribePcmFlags>),
  Stored('qlty', 'ui32', 4, kSetting, Value<&S::quality>, Set<SetQuality>),
  Made('brat', 'ui32', 4, kReadable, Get<GetBitRate>),
  Stored('reco', 'bool', 1, kHeard, Value<&S::followsInputRate>),
  Made('xops', 'ui32', 4, kReadable, Get<GetLargestPacket>),
  Made('fexf', 'bool', 1, kReadable, Get<GetNeedsPacketDescriptions>),
  Stored('prmv', 'moov', kPointer, kSetting, Value<&S::previewMovie>, Keep<&S::previewMovie>),
  Stored('prtk', 'trak', kPointer, kSetting, Value<&S::previewTrack>, Keep<&S::previewTrack>),
  Stored('chlp', 'ui32', 4, kSetting, Value<&S::chlp>, Keep<&S::chlp>),
  kText<'lstr'>, kText<'fstr'>, kText<'rstr'>, kText<'asum'>, kText<'sstr'>, kText<'bstr'>,
};
// clang-format on
static_assert(std::size(kTable) <= 8 * sizeof(Audio::unannounced));

// A stored row answers for itself. Of the made rows only the two layout names are looked at, as
// they have nothing to name while their layout is empty; the others count as present.
bool LacksValue(const Settings& settings, const PropertyRow& row) {
  if (row.stored) return !row.stored(settings);
  return (row.id == 'icln' && settings.input.layout.empty()) ||
         (row.id == 'clyn' && settings.output.layout.empty());
}

}  // namespace

// The 47 rows need at least 6 bytes in Audio::unannounced, which the assertion on the table
// checks. Adding rows may mean widening that member.
std::span<const PropertyRow> PropertyTable() { return kTable; }

Property CurrentState(const Audio& audio, const PropertyRow& row) {
  Property state = row;
  // This test has to come first, because the last branch dereferences what stored returns.
  if (LacksValue(audio.settings, row)) {
    state.size = 0;
    // Only readability is put off. An empty 'crf#' keeps kSettable, so a client can still set its
    // first restriction.
    state.flags = (row.flags & ~kReadable) | kReadableLater;
  } else if (row.id == 'cdst') {
    // The size and the right to write come from the codec at the chain's output, so audio.chain
    // must exist by now.
    const auto [size, isWritable] = audio.chain->Output().Describe('acps');
    state.size = size;
    if (!isWritable) state.flags &= ~kSettable;
    // A codec without such settings leaves nothing to read or to set.
    if (size == 0) state.flags &= ~kReadWrite;
  } else if (row.id == 'sstr' && !IsPcm(audio.settings.output.format)) {
    // This text exists only for linear PCM output.
    state.flags &= ~kReadable;
  } else if ((row.id == 'prmv' || row.id == 'prtk') && audio.dialogRuns) {
    // The flags are replaced as a whole: while the dialog runs, the preview movie and track can be
    // read but not set until later.
    state.flags = kHeard | kSettableLater;
  } else if (row.stored) {
    // Replaces the row's 0 for values of varying size: three available formats of four bytes each
    // make 'acf#' 12 bytes long.
    state.size = SizeOf(*row.stored(audio.settings));
  }
  return state;
}

}  // namespace stdaudio
