#pragma once

#include <optional>

#include "host/stream_formats.h"
#include "settings/stdaudio/model/bytes.h"

// A cookie holds a codec's settings: bytes of its own, or a chain of atoms as a sound description
// has it in its 'wave' extension.
namespace stdaudio {

// Whether a converter of that format may be given the cookie. Linear PCM takes none.
bool CookieFits(ByteView cookie, const StreamFormatRecord& format);

struct CookieReading {
  bool fits = true;
  bool saysLittleEndian = false;
};
// For a cookie that was stored with its format: that of linear PCM may tell the order of its bytes.
CookieReading ReadCookie(ByteView cookie, FourCC format);
// The same; corrects the format by it, and answers whether it fits.
bool ReconcileCookie(ByteView cookie, StreamFormatRecord& format);

struct CookieParts {
  ByteView payload;  // the descriptor in an 'esds' atom, else the whole cookie
  std::optional<u32> converterQuality;
};
CookieParts PartsOfCookie(ByteView cookie);

// One transcoder stored 120 kbit/s in the descriptor of AAC where it meant 128.
bool HasMisstatedBitRate(ByteView descriptor);
void RestateBitRate(Bytes& descriptor);  // only for one of those

}  // namespace stdaudio
