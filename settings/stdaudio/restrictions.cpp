/*
 * Applies a client's limits on formats, layouts, rates and depths, and its demands on variable
 * rate and PCM flags. The four list setters first store the client's list through Allow, then
 * renew what follows from it, and only then compare the output with the result. An output that
 * still fits is left alone where possible; otherwise it is moved and the chain is brought up to
 * date. A nonzero status ends a setter at once.
 */
#include "settings/stdaudio/choice_lists.h"
#include "settings/stdaudio/setters.h"

// A client narrows what may be chosen, and an output that then lies outside moves in.
namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;

template <class T>
AudioStatus Allow(Choices<T>& choices, ByteView list) {
  // Empty input lifts the restriction. Bytes that are there but yield no element have the wrong
  // size.
  choices.allowed = ListOf<T>(list);
  return choices.allowed.empty() && !list.empty() ? kBadValueSize : kSuccess;
}

}  // namespace

AudioStatus RestrictFormats(Change& change, ByteView ids) {
  Settings& settings = change.settings;
  if (const AudioStatus status = Allow(settings.formats, ids)) return status;
  if (const AudioStatus status = UpdateFormatList(settings)) return status;
  // A reference to the list that UpdateFormatList has just renewed, so it must not be read before
  // that call.
  const std::vector<FourCC>& formats = settings.formats.available;
  if (formats.empty()) return kBadSoundFormat;
  // With 'aac ' and 'alac' available, an output of 'alac' stays, while 'lpcm' becomes 'aac ', the
  // first in the list.
  return Holds(formats, settings.output.format.format) ? kSuccess
                                                       : SwitchFormat(change, formats.front());
}

AudioStatus RestrictLayouts(Change& change, ByteView tags) {
  Settings& settings = change.settings;
  LayoutChoice choice;
  AudioStatus status = Allow(settings.layouts, tags);
  // Only tests whether a layout comes out for the present format. If none does, the lists are
  // renewed and the output stays.
  if (!status) status = ChooseLayout(settings, settings.output.format, choice);
  if (status) return status;
  if (choice.layout.empty()) return UpdateLayoutLists(settings);
  // FitOutput picks the layout and rate but builds no chain, hence the Renew after it.
  status = FitOutput(settings, settings.WantedOutput());
  return status ? status : change.Renew();
}

AudioStatus RestrictRates(Change& change, ByteView ranges) {
  Settings& settings = change.settings;
  if (const AudioStatus status = Allow(settings.rates, ranges)) return status;
  // The output rate is not the client's own choice here, so no nearest rate is sought.
  if (settings.followsInputRate) return change.Renew();
  if (const AudioStatus status = UpdateRateLists(settings, change.CurrentChain().Output()))
    return status;
  StreamFormatRecord format = settings.output.format;
  if (Covers(settings.rates.applicable, format.sampleRate)) return kSuccess;
  format.sampleRate = NearestRate(settings.rates.applicable, format.sampleRate);
  // Retuning the present chain is tried first; only if that fails is the format taken and the
  // chain configured anew.
  if (change.RetuneTo(format.sampleRate)) return kSuccess;
  settings.TakeOutputFormat(format);
  return change.Configure();
}

AudioStatus RestrictDepths(Change& change, ByteView depths) {
  Settings& settings = change.settings;
  if (const AudioStatus status = Allow(settings.depths, depths)) return status;
  if (const AudioStatus status = UpdateDepthLists(settings)) return status;
  StreamFormatRecord format = settings.WantedOutput();
  if (!FitDepth(settings.depths.allowed, format)) return kSuccess;
  // FitDepth has changed the depth, so the fields that depend on it must be filled out before the
  // format is taken.
  HostPcmFormatFillOut(&format);
  settings.TakeOutputFormat(format);
  return change.Configure();
}

AudioStatus ExcludeVariableRate(Change& change, u8 exclude) {
  // Any nonzero byte counts as true. Only the format list is renewed after this; SwitchFormat is
  // not called.
  change.settings.excludesVariableRate = exclude != 0;
  return UpdateFormatList(change.settings);
}

AudioStatus PrescribePcmFlags(Change& change, PcmFlags flags) {
  PcmFlags& own = change.settings.pcmFlags;
  // Repeating the same flags costs no new configuration of the chain.
  if (flags.mask == own.mask && flags.values == own.values) return kSuccess;
  // Checked before storing, so a refused mask leaves the earlier flags in force.
  if (flags.mask & ~(kFloat | kBigEndian | kSigned | kNonInterleaved)) return kBadParameter;
  own = flags;
  return change.Configure();
}

}  // namespace stdaudio
