/*
 * Fills the list of compressors that a settings dialog offers. The host gathers the traits of the
 * matching components, published as 'cdci', into one atom container and is given AskForTraits for
 * those that publish none. ListCompressors walks its 'comp' atoms and drops what the client does
 * not allow, then what wants to stay hidden, then what has no readable traits or name. SortByName
 * is a separate step on the finished entries.
 */
#include "settings/compressor_list.h"

#include <algorithm>
#include <optional>

#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "host/image_codec_calls.h"
#include "host/length_prefixed.h"
#include "host/text.h"
#include "settings/image_compressors.h"
#include "support/byte_reader.h"

namespace settings {

namespace {

constexpr u32 kNotForLists = 0x20000000;  // a flag of the component

constexpr ComponentSpec ListedCompressors(FourCC codecType) {
  // Flags of 0 under this mask match the components that have the bit clear. A codec type of 0
  // stands for any.
  return {'imco', codecType, 0, 0, kNotForLists};
}

// For a compressor that publishes no traits.
Status AskForTraits(Component codec, FourCC, i16, void*, Handle* resource) {
  CodecTraits traits{};
  const ComponentResult result = CallImageCodecGetInfo(codec, &traits);
  // Only a lack of memory is passed on. Other failures count as success and leave the resource as
  // it was.
  if (result != 0) return result == kOutOfMemory ? kOutOfMemory : kSuccess;
  return HostHandleFromBytes(&traits, resource, sizeof traits);
}

bool IsAllowed(FourCC codecType, Handle allowedTypes) {
  if (!allowedTypes) return true;
  for (ByteReader types(HandleBytes(allowedTypes));;) {
    // A read past the end makes the reader not Ok, so one return serves both ways out: true at a
    // match, false when the types run out. An empty handle therefore allows nothing, unlike null.
    const FourCC allowed = types.Little<FourCC>();
    if (!types.Ok() || allowed == codecType) return types.Ok();
  }
}

bool SharesItsType(Component codec, FourCC codecType) {
  const ComponentSpec search = ListedCompressors(codecType);
  // The codec has its type to itself if it is the first match and none follows. With two of a
  // type, the first fails the second test and the second fails the first.
  return HostComponentNextMatch(0, &search) != codec || HostComponentNextMatch(codec, &search);
}

std::string NameIn(std::span<const u8> field) {
  // One byte of the field holds the length. Component names, which may be longer, are cut to the
  // same limit.
  constexpr std::size_t kLongest = sizeof CodecTraits::name - 1;
  return std::string(TextInField(field).substr(0, kLongest));
}

u32 OptionsOf(Component codec) {
  OwnedHandle resource;
  HostComponentFetchPublicResource(codec, 'ccop', 1, resource.Out());
  // Without the resource the reader has no bytes and gives 0, which means no options.
  return ByteReader(HandleBytes(resource.Get())).Big<u32>();
}

// Compressors of one codec type are told apart by the names of their components.
std::optional<std::string> NameOf(Component codec, FourCC codecType, const CodecTraits& traits) {
  if (!SharesItsType(codec, codecType)) return NameIn(traits.name);
  const OwnedHandle name = NewHandle({});
  ComponentSpec spec{};
  if (HostComponentGetDescription(codec, &spec, name.Get()) != kSuccess) return std::nullopt;
  return NameIn(HandleBytes(name.Get()));
}

}  // namespace

// Entries are appended to what the list holds. An error returns before the first of them.
Status ListCompressors(Instance settings, Handle allowedTypes, std::vector<CompressorEntry>* list) {
  constexpr ComponentSpec search = ListedCompressors(0);
  OwnedHandle container;
  if (const Status status = HostComponentListPublicResources('cdci', 1, 0, &search, AskForTraits,
                                                             nullptr, container.Out()))
    return status;

  const AtomContainer all = container.Get();
  const bool showsHidden = ReadLegacyPreference();
  for (i32 index = 1, count = HostAtomChildCount(all, 0, 'comp'); index <= count; ++index) {
    i32 id = 0;
    const Atom atom = HostAtomNthChildOfType(all, 0, 'comp', index, &id);
    // The id of a 'comp' atom is the component itself.
    const Component codec = id;
    ComponentSpec spec{};
    HostComponentGetDescription(codec, &spec);
    if (!IsAllowed(spec.subtype, allowedTypes)) continue;
    if (!showsHidden && CodecChoiceDiffers(settings, codec, 'imco')) continue;

    CodecTraits traits;
    const Atom data = HostAtomNthChildOfType(all, atom, 'cdci', 1);
    if (!data || HostAtomReadDataInto(all, data, 0, sizeof traits, &traits) != kSuccess) continue;
    if (const auto name = NameOf(codec, spec.subtype, traits))
      list->push_back({codec, spec.subtype, spec.manufacturer, *name, traits.depthFlags,
                       traits.compressFlags, OptionsOf(codec)});
  }
  return kSuccess;
}

void SortByName(std::span<CompressorEntry> list) {
  std::ranges::stable_sort(list, [](const CompressorEntry& a, const CompressorEntry& b) {
    // The host compares length-prefixed texts, so both names are converted for each comparison.
    u8 first[kTextFieldSize], second[kTextFieldSize];
    StoreText(a.name, first);
    StoreText(b.name, second);
    return HostTextOrder(first, second, 0, 1) < 0;
  });
}

}  // namespace settings
