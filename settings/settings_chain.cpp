/*
 * Converts between stored bytes and a list of records held in native order. The constructor finds
 * out the byte order, splits the bytes and swaps the records of known types; Flat does the
 * reverse. Types that FindRecordType does not know keep their data untouched, so they come back as
 * they were.
 */
#include "settings/settings_chain.h"

#include <algorithm>

#include "settings/record_chain.h"
#include "settings/record_types.h"
#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace settings {

namespace {

// Whether the chain lies in memory order. A first size such as 0x00010000 fits the bytes in either
// order; a type that is known then tells that it is the flat form.
bool LooksNative(std::span<const u8> bytes) {
  ByteReader native(bytes), flat(bytes);
  if (native.Little<u32>() > bytes.size()) return false;
  const bool fitsFlat = flat.Big<u32>() <= bytes.size();
  const RecordType* type = FindRecordType(flat.Big<u32>());
  return !(fitsFlat && type && type->bigEndianType);
}

}  // namespace

SettingsChain::SettingsChain(std::span<const u8> flat) {
  const bool native = LooksNative(flat);
  const RecordChain chain = ReadRecords(flat, native ? std::endian::native : std::endian::big);
  for (auto [type, bytes] : chain.records) {
    if (!native) {
      // Types arrive read in native order, so a stored 'sptl' shows up as 'ltps' and has to be
      // looked up swapped.
      const RecordType* stored = FindRecordType(SwapBytes(type));
      if (stored && stored->bigEndianType) type = stored->type;
    }
    std::vector<u8> data(bytes.begin(), bytes.end());
    if (const RecordType* known = FindRecordType(type)) {
      if (!native) SwapFields(*known, data);
      // Comes after the swap, since IsSound expects native order.
      if (!IsSound(*known, data)) continue;
    }
    records_.push_back({type, std::move(data)});
  }
}

std::vector<u8> SettingsChain::Flat() const {
  // The 4 zero bytes that end a chain; an empty chain is just these.
  std::size_t size = 4;
  for (const Record& record : records_) size += kRecordHeaderSize + record.data.size();

  std::vector<u8> flat(size);
  ByteWriter writer(flat);
  for (const auto& [type, data] : records_) {
    const RecordType* known = FindRecordType(type);
    writer.Big(static_cast<u32>(kRecordHeaderSize + data.size()));
    writer.Little(known && known->bigEndianType ? SwapBytes(type) : type);
    const std::span<u8> stored = writer.Reserve(data.size());
    std::ranges::copy(data, stored.begin());
    if (known) SwapFields(*known, stored);
  }
  return flat;
}

std::optional<std::span<const u8>> SettingsChain::Find(FourCC type) const {
  const auto found = std::ranges::find(records_, type, &Record::type);
  if (found == records_.end()) return std::nullopt;
  // Points into the record, so it holds only until that record is set or removed.
  return found->data;
}

void SettingsChain::Set(FourCC type, std::span<const u8> data) {
  // Copied before anything changes, so data may be a span that Find gave from this very chain.
  std::vector<u8> copy(data.begin(), data.end());
  const auto record = std::ranges::find(records_, type, &Record::type);
  if (record == records_.end())
    records_.push_back({type, std::move(copy)});
  else
    record->data = std::move(copy);
}

void SettingsChain::Remove(FourCC type) {
  // Takes duplicates too, or a later one would become the first and count.
  std::erase_if(records_, [type](const Record& record) { return record.type == type; });
}

}  // namespace settings
