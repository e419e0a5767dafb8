/*
 * Serves the host's calls on sound descriptions that live in handles. Each call copies the
 * handle's bytes into a SoundDescription and works on that copy. Edits go through
 * ChangeDescription, which writes the result back into the same handle, while conversions put
 * theirs into a new one. Property calls look up an answer first and then copy or describe it.
 * ServeSoundDescriptions ties these routines to the host's entry points.
 */
#include "host/sound.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"
#include "standin/sound/description_properties.h"

// Each routine reads its arguments whole before it allocates, since that may move the handles that
// they lie in.

namespace {

std::optional<SoundDescription> DescriptionIn(SoundDescHandle handle) {
  return heap.IsHandle(handle) ? SoundDescription::Read(heap.Contents(handle)) : std::nullopt;
}

Status NewHandleOf(std::span<const u8> bytes, Handle* handle) {
  *handle = heap.NewHandle(bytes.size(), false);
  if (*handle) std::ranges::copy(bytes, heap.Contents(*handle).begin());
  return *handle ? kSuccess : kOutOfMemory;
}

template <class Change>
Status ChangeDescription(SoundDescHandle handle, const Change& change) {
  std::optional<SoundDescription> description = DescriptionIn(handle);
  if (!description) return kBadParameter;
  change(*description);
  const std::vector<u8> bytes = description->Bytes();
  if (!heap.ResizeHandle(handle, static_cast<u32>(bytes.size()))) return kOutOfMemory;
  // The contents are asked for again here because resizing may have moved them. Nothing is written
  // to the handle until the resize has succeeded.
  std::ranges::copy(bytes, heap.Contents(handle).begin());
  return kSuccess;
}

// Takes the description by value, so the caller's copy keeps its record. The kind sets the range
// of versions: mono 'ima4' becomes version 1 under 'mvlo' and version 2 under 'sdv2', while 'sdv1'
// refuses 96000 Hz. Settings and layout travel along as extensions. An unlisted kind is a bad
// parameter.
Status NewDescription(SoundDescription description, const StreamFormatRecord& format, FourCC kind,
                      SoundDescHandle* handle) {
  constexpr struct {
    FourCC kind;
    i16 lowest, highest;
  } kVersions[] = {{'mvlo', 0, 2}, {'mvny', 0, 2}, {'sdlo', 0, 2},
                   {'sdv1', 1, 1}, {'mvv2', 2, 2}, {'sdv2', 2, 2}};
  *handle = nullptr;
  for (const auto& versions : kVersions) {
    if (versions.kind != kind) continue;
    const Status status = description.SetFormat(format, versions.lowest, versions.highest);
    return status != kSuccess ? status : NewHandleOf(description.Bytes(), handle);
  }
  return kBadParameter;
}

Status FromFormat(const StreamFormatRecord* format, const void* layout, u32 layoutSize,
                  const void* cookie, u32 cookieSize, FourCC kind, SoundDescHandle* handle) {
  if (!format || !handle) return kBadParameter;
  *handle = nullptr;
  SoundDescription description;
  // Set before the format, since SetFormat completes the format with these settings and replaces
  // them if they name another byte order.
  if (cookie && cookieSize > 0) description.SetExtension('wave', GivenBytes(cookie, cookieSize));
  if (layout && layoutSize > 0) {
    const std::optional<ChannelLayout> given = ChannelLayout::Read(GivenBytes(layout, layoutSize));
    if (!given) return kBadParameter;
    description.SetLayout(*given);
  }
  return NewDescription(description, *format, kind, handle);
}

Status ReadSource(const void* source, FourCC kind, SoundDescription& description,
                  StreamFormatRecord& format) {
  if (kind == 'asbd') {
    std::memcpy(&format, source, sizeof format);
    // Version 2 is the highest that a format can need, so the version is no reason to refuse here.
    // SetFormat gets a copy, so the format passed back is the client's own, not a completed one.
    return description.SetFormat(format, 2, 2);
  }
  // The source is the address of a handle, not the handle itself.
  const auto given =
      kind == 'sdny' ? DescriptionIn(*static_cast<const Handle*>(source)) : std::nullopt;
  if (!given) return kBadParameter;
  description = *given;
  return description.GetFormat(format);
}

Status Convert(const void* source, void* result, FourCC from, FourCC to, u32, u32* resultSize) {
  if (!source || !result) return kBadParameter;
  SoundDescription description;
  StreamFormatRecord format;
  Status status = ReadSource(source, from, description, format);
  if (to == 'asbd')
    return status ? status : PropertyAnswer::Of(format).CopyTo(sizeof format, result, resultSize);

  // Cleared after the source has been read, so both may be the same variable. When the conversion
  // fails, the client finds null here.
  Handle& handle = *static_cast<Handle*>(result) = nullptr;
  if (status == kSuccess)
    status = to == 'mgck' ? NewHandleOf(description.Cookie(), &handle)
                          : NewDescription(description, format, to, &handle);
  if (status == kSuccess && resultSize) *resultSize = sizeof handle;
  return status;
}

Status FindProperty(SoundDescHandle handle, FourCC propertyClass, FourCC id, MaybeAnswer& answer) {
  const std::optional<SoundDescription> description = DescriptionIn(handle);
  return description ? FindDescriptionProperty(*description, propertyClass, id, answer)
                     : kBadParameter;
}

Status GetProperty(SoundDescHandle handle, FourCC propertyClass, FourCC id, u32 size, void* value,
                   u32* sizeUsed) {
  MaybeAnswer answer;
  const Status status = FindProperty(handle, propertyClass, id, answer);
  // A bad handle has failed by now. A property that is merely absent shows as an empty answer, for
  // which ReadAnswer picks the status.
  return status != kSuccess ? status : ReadAnswer(answer, size, value, sizeUsed);
}

Status PropertyInfo(SoundDescHandle handle, FourCC propertyClass, FourCC id, FourCC* type,
                    u32* size, u32* flags) {
  MaybeAnswer answer;
  if (const Status status = FindProperty(handle, propertyClass, id, answer)) return status;
  // The comparison marks the layout as settable, the one property that SetProperty accepts.
  DescribeAnswer(answer, id == 'clay', type, size, flags);
  return kSuccess;
}

Status SetProperty(SoundDescHandle handle, FourCC propertyClass, FourCC id, u32 size,
                   const void* value) {
  if (propertyClass != 'sdes' || id != 'clay') return kPropertyNotSettable;
  // The layout is read before the handle is touched, so a damaged one changes nothing.
  const std::optional<ChannelLayout> layout = ChannelLayout::Read(GivenBytes(value, size));
  if (!layout) return kBadParameter;
  return ChangeDescription(handle, [&](SoundDescription& changed) { changed.SetLayout(*layout); });
}

Status AddExtension(SoundDescHandle handle, Handle data, FourCC type) {
  if (!heap.IsHandle(data)) return kBadParameter;
  return ChangeDescription(handle, [&](SoundDescription& changed) {
    // An extension turns version 0 into version 1, so the record grows from 36 to 52 bytes before
    // the new data is added.
    changed.Extend();
    // Copies the data while its handle cannot move; the resize comes later, in ChangeDescription.
    changed.SetExtension(type, heap.Contents(data));
  });
}

Status CopyExtension(SoundDescHandle handle, Handle* data, FourCC type) {
  if (!data) return kBadParameter;
  *data = nullptr;
  const std::optional<SoundDescription> description = DescriptionIn(handle);
  if (!description) return kBadParameter;
  const std::vector<u8>* const extension = description->Extension(type);
  // A missing extension is no error: the client gets success and a null handle.
  return extension ? NewHandleOf(*extension, data) : kSuccess;
}

}  // namespace

void ServeSoundDescriptions(RoutineTable& host) {
  host.Serve(HostSoundDescriptionFromFormat, FromFormat);
  host.Serve(HostSoundDescriptionConvert, Convert);
  host.Serve(HostSoundDescriptionGetProperty, GetProperty);
  host.Serve(HostSoundDescriptionPropertyInfo, PropertyInfo);
  host.Serve(HostSoundDescriptionSetProperty, SetProperty);
  host.Serve(HostSoundDescriptionAddExtension, AddExtension);
  host.Serve(HostSoundDescriptionExtension, CopyExtension);
  host.Serve(HostSoundDescriptionRemoveExtension, [](SoundDescHandle handle, FourCC type) {
    // Removing a type that is not there succeeds as well.
    return ChangeDescription(handle,
                             [&](SoundDescription& changed) { changed.RemoveExtension(type); });
  });
}
