#include "host/audio_converters.h"
#include "standin/routine_table.h"
#include "standin/sound/audio_converter.h"
#include "standin/sound/format_properties.h"
#include "standin/sound/known_formats.h"
#include "support/code_text.h"

namespace {

// ---- Converters ----

AudioStatus Open(const StreamFormatRecord* from, const StreamFormatRecord* to,
                 AudioConverter* converter) {
  if (!converter) return kBadParameter;
  *converter = nullptr;
  return from && to ? AudioConverterRecord::Open(*from, *to, converter) : kBadParameter;
}

// No format that can be pulled has packets that vary.
AudioStatus Pull(AudioConverter converter, AudioConverterInputProc input, void* refCon,
                 u32* packetCount, SoundBufferList* output, PacketDescription*) {
  if (!Alive(converter) || !input || !packetCount || !output) return kBadParameter;
  return converter->Pull(input, refCon, *packetCount, *output);
}

AudioStatus DescribeProperty(AudioConverter converter, FourCC id, u32* size, Bool8* writable) {
  if (!Alive(converter)) return kBadParameter;
  const MaybeAnswer answer = converter->Property(id);
  if (!answer) return kPropertyUnknown;
  if (size) *size = answer->Size();
  if (writable) *writable = converter->IsWritable(id);
  return kSuccess;
}

void ServeConverters(RoutineTable& host) {
  host.Serve(HostAudioConverterOpen, Open);
  host.Serve(HostAudioConverterClose, [](AudioConverter converter) -> AudioStatus {
    DeleteObject(converter);
    return kSuccess;
  });
  host.Serve(HostAudioConverterFlush, [](AudioConverter converter) -> AudioStatus {
    if (!Alive(converter)) return kBadParameter;
    converter->Flush();
    return kSuccess;
  });
  host.Serve(HostAudioConverterPull, Pull);
  host.Serve(HostAudioConverterDescribeProperty, DescribeProperty);
  host.Serve(HostAudioConverterReadProperty,
             [](AudioConverter converter, FourCC id, u32* size, void* value) -> AudioStatus {
               if (!Alive(converter) || !size) return kBadParameter;
               return ReadAnswer(converter->Property(id), *size, value, size);
             });
  host.Serve(HostAudioConverterWriteProperty,
             [](AudioConverter converter, FourCC id, u32 size, const void* value) -> AudioStatus {
               if (!Alive(converter)) return kBadParameter;
               return converter->SetProperty(id, GivenBytes(value, size));
             });
  host.Serve(HostAudioStatusToError, StatusOfResult);
}

// ---- Formats ----

AudioStatus FormatPropertySize(FourCC id, u32 specifierSize, const void* specifier, u32* size) {
  if (!size) return kBadParameter;
  const MaybeAnswer answer = id == 'fmti'
                                 ? PropertyAnswer::Of(StreamFormatRecord{})
                                 : FormatProperty(id, GivenBytes(specifier, specifierSize));
  if (answer) *size = answer->Size();
  return answer ? kSuccess : kPropertyUnknown;
}

AudioStatus ReadFormatProperty(FourCC id, u32 specifierSize, const void* specifier, u32* size,
                               void* value) {
  if (!size) return kBadParameter;
  if (id != 'fmti')
    return ReadAnswer(FormatProperty(id, GivenBytes(specifier, specifierSize)), *size, value, size);
  auto format = ValueIn<StreamFormatRecord>(GivenBytes(value, *size));
  if (!format) return kPropertySizeWrong;
  if (!CompleteKnownFormat(*format)) return kPropertyUnknown;
  return PropertyAnswer::Of(*format).CopyTo(*size, value, size);
}

void FillOut(StreamFormatRecord* format) {
  if (format) FillOutPcm(*format);
}

void SwapFormat(StreamFormatRecord* format) {
  if (!format) return;
  const std::span bytes(reinterpret_cast<u8*>(format), sizeof *format);
  std::ranges::reverse(bytes.first(sizeof(f64)));
  for (std::size_t at = sizeof(f64); at < bytes.size(); at += sizeof(u32))
    std::ranges::reverse(bytes.subspan(at, sizeof(u32)));
}

void ServeFormats(RoutineTable& host) {
  host.Serve(HostAudioFormatPropertySize, FormatPropertySize);
  host.Serve(HostAudioFormatReadProperty, ReadFormatProperty);
  host.Serve(HostFillCanonicalFormat, [](StreamFormatRecord* format, f64 rate, u32 channels) {
    if (format) *format = CanonicalFormat(rate, channels);
    return format ? kSuccess : kBadParameter;
  });
  host.Serve(HostFormatIsCanonical, [](const StreamFormatRecord* format) -> Bool8 {
    return format && IsCanonical(*format);
  });
  host.Serve(HostPcmFormatFillOut, FillOut);
  host.Serve(HostPcmFormatMakeInterleaved, [](StreamFormatRecord* format) {
    if (format && IsPcm(*format)) format->formatFlags &= ~StreamFormatRecord::kNonInterleaved;
    FillOut(format);
  });
  host.Serve(HostFormatSwapToBig, SwapFormat);
  host.ServeSame(HostFormatSwapFromBig, HostFormatSwapToBig);
}

// ---- Layouts ----

template <std::endian from>
Status Swap(void* layout, u32 size) {
  return layout ? SwapLayout({static_cast<u8*>(layout), size}, from) : kBadParameter;
}

Status NewLayoutBlock(const ChannelLayout& layout, ChannelLayoutRecord** block) {
  const std::vector<u8> bytes = layout.Bytes();
  *block = static_cast<ChannelLayoutRecord*>(heap.NewBlock(bytes.size(), false));
  if (*block) std::memcpy(*block, bytes.data(), bytes.size());
  return *block ? kSuccess : kOutOfMemory;
}

Status Expand(const ChannelLayoutRecord* layout, ChannelLayoutRecord** expanded) {
  if (!expanded) return kBadParameter;
  *expanded = nullptr;
  if (!layout || layout->tag == ChannelLayoutRecord::kByDescriptions) return kSuccess;
  return NewLayoutBlock(ChannelLayout::At(*layout).Expanded(), expanded);
}

Status NewUsualLayout(const StreamFormatRecord* format, u32* size, ChannelLayoutRecord** layout) {
  if (!format || !size || !layout) return kBadParameter;
  *layout = nullptr;
  const u32 channels = format->channelsPerFrame;
  const Status status =
      channels > 0 ? NewLayoutBlock(ChannelLayout::Usual(channels), layout) : kSuccess;
  *size = *layout ? sizeof **layout : 0;
  return status;
}

void ServeLayouts(RoutineTable& host) {
  host.Serve(HostLayoutSwapToBig, Swap<std::endian::native>);
  host.Serve(HostLayoutSwapFromBig, Swap<std::endian::big>);
  host.Serve(HostLayoutsEqual, [](const void* a, u32 sizeA, const void* b, u32 sizeB) -> Bool8 {
    return ChannelLayout::Read(GivenBytes(a, sizeA)) == ChannelLayout::Read(GivenBytes(b, sizeB));
  });
  host.Serve(HostChannelLayoutChannelCount, [](const ChannelLayoutRecord* layout) {
    return layout ? ChannelLayout::At(*layout).Channels() : 0;
  });
  host.Serve(HostChannelLayoutIsDiscrete, [](const ChannelLayoutRecord* layout) -> Bool8 {
    return layout && ChannelLayout{layout->tag}.IsDiscrete();
  });
  host.Serve(HostChannelLayoutExpand, Expand);
  host.Serve(HostChannelLayoutForFormat, NewUsualLayout);
}

// ---- Debug texts ----

void PrintBytes(const void* bytes, FILE* stream, u32 count, CString leading, CString label) {
  std::fprintf(stream, "%s%s", leading, label);
  for (const u8 byte : GivenBytes(bytes, count)) std::fprintf(stream, " %02X", byte);
  std::fputc('\n', stream);
}

void PrintFormat(const StreamFormatRecord* format, FILE* stream, CString leading, CString label) {
  const StreamFormatRecord f = format ? *format : StreamFormatRecord{};
  std::fprintf(
      stream,
      "%s%s %s, %g Hz, %u channels, %u bits, flags 0x%X, packets of %u frames in %u bytes\n",
      leading, label, CodeText(f.format).c_str(), f.sampleRate, f.channelsPerFrame,
      f.bitsPerChannel, f.formatFlags, f.framesPerPacket, f.bytesPerPacket);
}

void PrintLayout(const void* layout, FILE* stream, CString leading, CString label) {
  const auto* const record = static_cast<const ChannelLayoutRecord*>(layout);
  std::fprintf(stream, "%s%s %s\n", leading, label,
               record ? ChannelLayout::At(*record).Name().c_str() : "(NULL)");
}

}  // namespace

void ServeAudio(RoutineTable& host) {
  ServeConverters(host);
  ServeFormats(host);
  ServeLayouts(host);
  host.Serve(HostDebugPrintBytes, PrintBytes);
  host.Serve(HostDebugPrintFormat, PrintFormat);
  host.Serve(HostDebugPrintLayout, PrintLayout);
}
