/*
 * Turns sample descriptions from the native byte order of memory to the big-endian order of a file
 * and back. Both directions use one walk that reverses each number by its width. The order given
 * matters only where the walk must look at a value before it is turned: the version of a sound, or
 * the size and type of an image extension. Afterwards the size in front is set anew from the bytes
 * that were taken over.
 */
#include "standin/movies/file/sample_entries.h"

#include "host/image_records.h"
#include "host/sound.h"
#include "standin/movies/sample_descriptions.h"
#include "support/byte_reader.h"

namespace movie_file {
namespace {

// The widths of a record's numbers, one after the other.
using Fields = std::initializer_list<u8>;
constexpr Fields kHeaderFields = {4, 4, 4, 2, 2};
constexpr Fields kImageFields = {2, 2, 4, 4, 4, 2, 2, 4, 4, 4, 2}, kFieldsBehindName = {2, 2};
constexpr Fields kSoundFields = {2, 2, 4, 2, 2, 2, 2, 4};
constexpr Fields kSound1Fields = {4, 4, 4, 4}, kSound2Fields = {8, 4, 4, 4, 4, 4};

enum class Order { kNative, kBig };

// Copies bytes, turning the numbers among them.
class Swapper {
 public:
  Swapper(std::span<const u8> from, Order order) : reader_(from), order_(order) {}

  // A reader that has failed counts as empty, so that loops over the rest end.
  std::size_t Remaining() const { return reader_.Ok() ? reader_.Remaining() : 0; }
  template <class T>
  T Peek(std::size_t ahead = 0) const {
    // Looks through a copy of the reader, so that peeking moves nothing.
    ByteReader reader = reader_;
    reader.Skip(ahead);
    return order_ == Order::kBig ? reader.Big<T>() : reader.Little<T>();
  }

  void Copy(std::size_t count) {
    const std::span<const u8> bytes = reader_.Take(count);
    result_.insert(result_.end(), bytes.begin(), bytes.end());
  }
  void Turn(Fields fields) {
    for (const u8 width : fields) {
      const std::span<const u8> number = reader_.Take(width);
      // Reversal is its own inverse, hence one walk for both ways: 00 00 00 56 becomes 56 00 00
      // 00, and back.
      result_.insert(result_.end(), number.rbegin(), number.rend());
    }
  }

  std::vector<u8> Finish() { return std::move(result_); }

 private:
  ByteReader reader_;
  Order order_;
  std::vector<u8> result_;
};

// In memory the headers of image extensions are native, and of their contents the colour table's.
// What is no whole extension is left out.
void TurnImageExtensions(Swapper& swapper) {
  // A size below 8 cannot even hold its own header, and one of 0 would never move on; both end the
  // walk.
  for (u32 size; (size = swapper.Peek<u32>()) >= 8 && size <= swapper.Remaining();) {
    // Marks the end of this extension by what follows it: with 100 bytes left and a size of 20,
    // its contents last until 80 are left.
    const std::size_t behind = swapper.Remaining() - size;
    const bool isColourTable = swapper.Peek<FourCC>(4) == 'ctab' && size >= 12;
    swapper.Turn({4, 4});
    if (isColourTable) {
      swapper.Turn({4});
      while (swapper.Remaining() - behind >= 2) swapper.Turn({2});
    }
    swapper.Copy(swapper.Remaining() - behind);
  }
}

std::vector<u8> Turned(FourCC mediaType, std::span<const u8> bytes, Order order) {
  Swapper swapper(bytes, order);
  swapper.Turn(kHeaderFields);
  if (mediaType == 'vide') {
    swapper.Turn(kImageFields);
    swapper.Copy(sizeof ImageFormatDesc::name);
    swapper.Turn(kFieldsBehindName);
    TurnImageExtensions(swapper);
    return swapper.Finish();
  }
  if (mediaType == 'soun') {
    // Must be read before the turn below, which moves past it.
    const i16 version = swapper.Peek<i16>();
    swapper.Turn(kSoundFields);
    if (version == 1) swapper.Turn(kSound1Fields);
    if (version == 2) swapper.Turn(kSound2Fields);
  }
  swapper.Copy(swapper.Remaining());
  return swapper.Finish();
}

// All media types share the header in front, so the offset in the sound record serves for each.
constexpr std::size_t kDataReferenceOffset = offsetof(SoundFormatDesc, dataRefIndex);

}  // namespace

std::vector<u8> EntryOfDescription(FourCC mediaType, std::span<const u8> description,
                                   u16 dataReference) {
  std::vector<u8> entry = Turned(mediaType, description, Order::kNative);
  // Extensions that were left out can make the entry shorter than the size it brought along.
  StoreBig(&entry[0], static_cast<u32>(entry.size()));
  StoreBig(&entry[kDataReferenceOffset], dataReference);
  return entry;
}

std::optional<DecodedEntry> DescriptionOfEntry(FourCC mediaType, std::span<const u8> entry) {
  std::vector<u8> description = Turned(mediaType, entry, Order::kBig);
  // The check needs native order, and must precede the accesses below, which rely on a whole
  // header.
  if (!IsWholeDescription(mediaType, description)) return std::nullopt;
  const u16 dataReference = LoadLittle<u16>(&description[kDataReferenceOffset]);
  StoreLittle(&description[0], static_cast<u32>(description.size()));
  StoreLittle(&description[kDataReferenceOffset], u16{0});
  return DecodedEntry{std::move(description), dataReference};
}

}  // namespace movie_file
