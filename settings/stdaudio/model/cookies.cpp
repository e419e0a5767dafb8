/*
 * Decides whether a cookie belongs to a format, and picks out the parts that a converter needs.
 * ReadCookie holds the rules, on which CookieFits and ReconcileCookie build, while PartsOfCookie
 * makes a walk of its own. Both walks end at an atom of type 0 or when the walker has no more.
 */
#include "settings/stdaudio/model/cookies.h"

#include "settings/sound_formats.h"
#include "support/atoms.h"

namespace stdaudio {
namespace {

constexpr std::size_t kShortestChain = 12;
constexpr FourCC kNamedInTheirCookie[] = {'QDM2', 'samr', 'Qclp'};

// Of an elementary stream descriptor (ISO/IEC 14496-1) with lengths of four bytes.
constexpr std::size_t kDescriptorBytes = 39, kHighestBitRateAt = 18, kAverageBitRateAt = 22;

}  // namespace

bool CookieFits(ByteView cookie, const StreamFormatRecord& format) {
  return !IsPcm(format) && ReadCookie(cookie, format.format).fits;
}

CookieReading ReadCookie(ByteView cookie, FourCC format) {
  // Comes before the test of length, so such a format refuses even an empty cookie.
  if (!settings::TakesCodecSettings(format)) return {.fits = false};
  // Too short for a chain, so taken as the codec's own bytes: three bytes fit 'QDM2'.
  if (cookie.size() < kShortestChain) return {};
  const bool isPcm = format == 'lpcm';
  AtomWalker walker(cookie);
  for (auto atom = walker.Next(); atom && atom->type != 0; atom = walker.Next()) {
    ByteReader data(atom->data);
    // Ends the walk with no fit for any format. For linear PCM the data 00 01 says little-endian,
    // 00 00 does not.
    if (atom->type == 'enda')
      return {.fits = false, .saysLittleEndian = isPcm && (data.Big<u16>() & 0xFF) != 0};
    if (atom->type != 'frma') continue;
    const FourCC named = data.Big<FourCC>();
    const bool namesAac = format == 'aac ' && named == 'mp4a';  // as files call it
    // A wide PCM name such as 'in24' does not settle it, as an 'enda' atom may follow with the
    // byte order. Other names decide at once.
    if (!isPcm || !settings::IsWidePcm(named)) return {.fits = named == format || namesAac};
  }
  // No atom settled it. Formats that are expected to be named in their cookie fail here.
  return {.fits = !Holds(kNamedInTheirCookie, format)};
}

bool ReconcileCookie(ByteView cookie, StreamFormatRecord& format) {
  const CookieReading reading = ReadCookie(cookie, format.format);
  // The flag is only ever cleared, and this can happen in the same call that answers false.
  if (reading.saysLittleEndian) format.formatFlags &= ~StreamFormatRecord::kBigEndian;
  return reading.fits;
}

// The payload is a view, so the cookie must outlive the parts.
CookieParts PartsOfCookie(ByteView cookie) {
  constexpr std::size_t kVersionAndFlags = 4;
  CookieParts parts{cookie, std::nullopt};
  AtomWalker walker(cookie);
  for (auto atom = walker.Next(); atom && atom->type != 0; atom = walker.Next()) {
    const ByteView data = atom->data;
    const auto number = data.size() == 4 ? std::optional(LoadBig<u32>(data.data())) : std::nullopt;
    // A 'frma' whose data is not four bytes has no number and stops the walk as well.
    if (atom->type == 'frma' && number != FourCC{'mp4a'}) break;
    if (atom->type == 'srcq' && number) parts.converterQuality = number;
    if (atom->type == 'esds' && data.size() >= kVersionAndFlags)
      parts.payload = data.subspan(kVersionAndFlags);
  }
  return parts;
}

bool HasMisstatedBitRate(ByteView descriptor) {
  // The size is tested first, so that bytes 22 to 25 exist.
  return descriptor.size() == kDescriptorBytes &&
         LoadBig<u32>(&descriptor[kAverageBitRateAt]) == 120'000;
}

void RestateBitRate(Bytes& descriptor) {
  for (const std::size_t at : {kHighestBitRateAt, kAverageBitRateAt})
    StoreBig<u32>(&descriptor[at], 128'000);
}

}  // namespace stdaudio
