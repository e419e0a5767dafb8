// The shared records lie in memory as the 32-bit host reads them. Other builds have wider pointers
// and no host of the maker's, so only this one is checked.

#include <cstddef>

#include "host/audio_converters.h"
#include "host/audio_mixer_calls.h"
#include "host/components.h"
#include "host/controls.h"
#include "host/dialogs.h"
#include "host/events.h"
#include "host/files.h"
#include "host/image_records.h"
#include "host/media.h"
#include "host/media_handler_calls.h"
#include "host/movie_exporter_calls.h"
#include "host/settings_calls.h"
#include "host/settings_panel_calls.h"
#include "host/sound.h"
#include "host/sound_component_calls.h"
#include "host/tracks.h"
#include "host/types.h"

#if INTPTR_MAX == INT32_MAX

static_assert(sizeof(TimeRecord) == 16);

static_assert(sizeof(Matrix) == 36);

static_assert(sizeof(ComponentSpec) == 20);

static_assert(offsetof(ComponentParamBlock, flags) == 0);
static_assert(offsetof(ComponentParamBlock, paramSize) == 1);
static_assert(offsetof(ComponentParamBlock, selector) == 2);
static_assert(offsetof(ComponentParamBlock, params) == 4);

static_assert(sizeof(TmpdRecord) == 600);
static_assert(offsetof(TmpdRecord, volume) == 0);
static_assert(offsetof(TmpdRecord, directory) == 4);
static_assert(offsetof(TmpdRecord, path) == 8);
static_assert(offsetof(TmpdRecord, pad) == 270);
static_assert(offsetof(TmpdRecord, folder) == 272);

static_assert(offsetof(ColourTableRecord, seed) == 0);
static_assert(offsetof(ColourTableRecord, flags) == 4);
static_assert(offsetof(ColourTableRecord, size) == 6);
static_assert(offsetof(ColourTableRecord, entries) == 8);

static_assert(sizeof(DitherIndexTable) == 65548);
static_assert(offsetof(DitherIndexTable, header) == 0);
static_assert(offsetof(DitherIndexTable, entries) == 12);

static_assert(sizeof(ImageFormatDesc) == 86);
static_assert(offsetof(ImageFormatDesc, size) == 0);
static_assert(offsetof(ImageFormatDesc, codecType) == 4);
static_assert(offsetof(ImageFormatDesc, reserved8) == 8);
static_assert(offsetof(ImageFormatDesc, reserved12) == 12);
static_assert(offsetof(ImageFormatDesc, dataReferenceIndex) == 14);
static_assert(offsetof(ImageFormatDesc, version) == 16);
static_assert(offsetof(ImageFormatDesc, revision) == 18);
static_assert(offsetof(ImageFormatDesc, vendor) == 20);
static_assert(offsetof(ImageFormatDesc, temporalQuality) == 24);
static_assert(offsetof(ImageFormatDesc, spatialQuality) == 28);
static_assert(offsetof(ImageFormatDesc, width) == 32);
static_assert(offsetof(ImageFormatDesc, height) == 34);
static_assert(offsetof(ImageFormatDesc, horizontalResolution) == 36);
static_assert(offsetof(ImageFormatDesc, verticalResolution) == 40);
static_assert(offsetof(ImageFormatDesc, dataSize) == 44);
static_assert(offsetof(ImageFormatDesc, frameCount) == 48);
static_assert(offsetof(ImageFormatDesc, name) == 50);
static_assert(offsetof(ImageFormatDesc, depth) == 82);
static_assert(offsetof(ImageFormatDesc, colourTableId) == 84);

static_assert(sizeof(CodecTraits) == 72);
static_assert(offsetof(CodecTraits, name) == 0);
static_assert(offsetof(CodecTraits, reserved32) == 32);
static_assert(offsetof(CodecTraits, compressFlags) == 44);
static_assert(offsetof(CodecTraits, depthFlags) == 48);
static_assert(offsetof(CodecTraits, reserved52) == 52);

static_assert(sizeof(PixelFormatRegistration) == 100);
static_assert(offsetof(PixelFormatRegistration, size) == 0);
static_assert(offsetof(PixelFormatRegistration, flags) == 4);
static_assert(offsetof(PixelFormatRegistration, bitsPerPixel) == 8);
static_assert(offsetof(PixelFormatRegistration, reserved10) == 10);
static_assert(offsetof(PixelFormatRegistration, gammaLevel) == 36);
static_assert(offsetof(PixelFormatRegistration, reserved40) == 40);

static_assert(sizeof(DataRateParams) == 24);
static_assert(offsetof(DataRateParams, dataRate) == 0);
static_assert(offsetof(DataRateParams, dataOverrun) == 4);
static_assert(offsetof(DataRateParams, frameDuration) == 8);
static_assert(offsetof(DataRateParams, keyFrameRate) == 12);
static_assert(offsetof(DataRateParams, minSpatialQuality) == 16);
static_assert(offsetof(DataRateParams, minTemporalQuality) == 20);

static_assert(sizeof(PixMapExtension) == 16);
static_assert(offsetof(PixMapExtension, size) == 0);
static_assert(offsetof(PixMapExtension, flags) == 4);
static_assert(offsetof(PixMapExtension, gamma) == 8);
static_assert(offsetof(PixMapExtension, rowBytes) == 12);

static_assert(sizeof(PixMap) == 50);
static_assert(offsetof(PixMap, base) == 0);
static_assert(offsetof(PixMap, rowBytes) == 4);
static_assert(offsetof(PixMap, bounds) == 6);
static_assert(offsetof(PixMap, version) == 14);
static_assert(offsetof(PixMap, reserved16) == 16);
static_assert(offsetof(PixMap, reserved18) == 18);
static_assert(offsetof(PixMap, flags) == 20);
static_assert(offsetof(PixMap, horizontalResolution) == 22);
static_assert(offsetof(PixMap, verticalResolution) == 26);
static_assert(offsetof(PixMap, reserved30) == 30);
static_assert(offsetof(PixMap, pixelSize) == 32);
static_assert(offsetof(PixMap, componentCount) == 34);
static_assert(offsetof(PixMap, reserved36) == 36);
static_assert(offsetof(PixMap, pixelFormat) == 38);
static_assert(offsetof(PixMap, colours) == 42);
static_assert(offsetof(PixMap, extension) == 46);

static_assert(sizeof(BitMap) == 14);
static_assert(offsetof(BitMap, base) == 0);
static_assert(offsetof(BitMap, rowBytes) == 4);
static_assert(offsetof(BitMap, bounds) == 6);

static_assert(sizeof(BandCapabilities) == 20);
static_assert(offsetof(BandCapabilities, flags) == 0);
static_assert(offsetof(BandCapabilities, wantedDepth) == 4);
static_assert(offsetof(BandCapabilities, extraWidth) == 6);
static_assert(offsetof(BandCapabilities, extraHeight) == 8);
static_assert(offsetof(BandCapabilities, bandHeight) == 10);
static_assert(offsetof(BandCapabilities, bandIncrement) == 12);
static_assert(offsetof(BandCapabilities, reserved14) == 14);
static_assert(offsetof(BandCapabilities, extra16) == 16);

static_assert(sizeof(FrameCompressRequest) == 206);
static_assert(offsetof(FrameCompressRequest, sequence) == 0);
static_assert(offsetof(FrameCompressRequest, description) == 4);
static_assert(offsetof(FrameCompressRequest, data) == 8);
static_assert(offsetof(FrameCompressRequest, bufferSize) == 12);
static_assert(offsetof(FrameCompressRequest, frameNumber) == 16);
static_assert(offsetof(FrameCompressRequest, startLine) == 20);
static_assert(offsetof(FrameCompressRequest, stopLine) == 24);
static_assert(offsetof(FrameCompressRequest, conditionFlags) == 28);
static_assert(offsetof(FrameCompressRequest, callerFlags) == 32);
static_assert(offsetof(FrameCompressRequest, capabilities) == 34);
static_assert(offsetof(FrameCompressRequest, progress) == 38);
static_assert(offsetof(FrameCompressRequest, completion) == 46);
static_assert(offsetof(FrameCompressRequest, flush) == 54);
static_assert(offsetof(FrameCompressRequest, source) == 62);
static_assert(offsetof(FrameCompressRequest, previous) == 112);
static_assert(offsetof(FrameCompressRequest, spatialQuality) == 162);
static_assert(offsetof(FrameCompressRequest, temporalQuality) == 166);
static_assert(offsetof(FrameCompressRequest, similarity) == 170);
static_assert(offsetof(FrameCompressRequest, dataRate) == 174);
static_assert(offsetof(FrameCompressRequest, packetSize) == 178);
static_assert(offsetof(FrameCompressRequest, reserved182) == 182);
static_assert(offsetof(FrameCompressRequest, extra190) == 190);
static_assert(offsetof(FrameCompressRequest, scaledWidth) == 194);
static_assert(offsetof(FrameCompressRequest, scaledHeight) == 198);
static_assert(offsetof(FrameCompressRequest, preferredFormat) == 202);

static_assert(sizeof(BandDecompressRequest) == 176);
static_assert(offsetof(BandDecompressRequest, sequence) == 0);
static_assert(offsetof(BandDecompressRequest, description) == 4);
static_assert(offsetof(BandDecompressRequest, data) == 8);
static_assert(offsetof(BandDecompressRequest, bufferSize) == 12);
static_assert(offsetof(BandDecompressRequest, frameNumber) == 16);
static_assert(offsetof(BandDecompressRequest, startLine) == 20);
static_assert(offsetof(BandDecompressRequest, stopLine) == 24);
static_assert(offsetof(BandDecompressRequest, conditionFlags) == 28);
static_assert(offsetof(BandDecompressRequest, callerFlags) == 32);
static_assert(offsetof(BandDecompressRequest, capabilities) == 34);
static_assert(offsetof(BandDecompressRequest, progress) == 38);
static_assert(offsetof(BandDecompressRequest, completion) == 46);
static_assert(offsetof(BandDecompressRequest, dataLoad) == 54);
static_assert(offsetof(BandDecompressRequest, reserved62) == 62);
static_assert(offsetof(BandDecompressRequest, destination) == 66);
static_assert(offsetof(BandDecompressRequest, mask) == 116);
static_assert(offsetof(BandDecompressRequest, reserved120) == 120);
static_assert(offsetof(BandDecompressRequest, sourceRect) == 124);
static_assert(offsetof(BandDecompressRequest, transform) == 132);
static_assert(offsetof(BandDecompressRequest, accuracy) == 136);
static_assert(offsetof(BandDecompressRequest, transferMode) == 140);
static_assert(offsetof(BandDecompressRequest, reserved142) == 142);
static_assert(offsetof(BandDecompressRequest, matrixFlags) == 150);
static_assert(offsetof(BandDecompressRequest, matrixKind) == 151);
static_assert(offsetof(BandDecompressRequest, destinationRect) == 152);
static_assert(offsetof(BandDecompressRequest, requestedWidth) == 160);
static_assert(offsetof(BandDecompressRequest, requestedHeight) == 164);
static_assert(offsetof(BandDecompressRequest, singleField) == 168);
static_assert(offsetof(BandDecompressRequest, lineBlend) == 169);
static_assert(offsetof(BandDecompressRequest, lineBlendDone) == 170);
static_assert(offsetof(BandDecompressRequest, reserved171) == 171);
static_assert(offsetof(BandDecompressRequest, wantedFormats) == 172);

static_assert(sizeof(BandDrawRecord) == 36);
static_assert(offsetof(BandDrawRecord, base) == 0);
static_assert(offsetof(BandDrawRecord, rowBytes) == 4);
static_assert(offsetof(BandDrawRecord, data) == 8);
static_assert(offsetof(BandDrawRecord, progress) == 12);
static_assert(offsetof(BandDrawRecord, dataLoad) == 20);
static_assert(offsetof(BandDrawRecord, frameRecord) == 28);
static_assert(offsetof(BandDrawRecord, frameType) == 32);
static_assert(offsetof(BandDrawRecord, reserved33) == 33);

static_assert(sizeof(DecompressorSetupInfo) == 20);
static_assert(offsetof(DecompressorSetupInfo, reserved0) == 0);
static_assert(offsetof(DecompressorSetupInfo, frameRecordSize) == 4);
static_assert(offsetof(DecompressorSetupInfo, reserved8) == 8);
static_assert(offsetof(DecompressorSetupInfo, flag19) == 19);

static_assert(sizeof(FrameTimeRecord) == 56);
static_assert(offsetof(FrameTimeRecord, value) == 0);
static_assert(offsetof(FrameTimeRecord, scale) == 8);
static_assert(offsetof(FrameTimeRecord, base) == 12);
static_assert(offsetof(FrameTimeRecord, duration) == 16);
static_assert(offsetof(FrameTimeRecord, rate) == 20);
static_assert(offsetof(FrameTimeRecord, recordSize) == 24);
static_assert(offsetof(FrameTimeRecord, frameNumber) == 28);
static_assert(offsetof(FrameTimeRecord, flags) == 32);
static_assert(offsetof(FrameTimeRecord, virtualStart) == 36);
static_assert(offsetof(FrameTimeRecord, virtualDuration) == 44);
static_assert(offsetof(FrameTimeRecord, reserved48) == 48);

static_assert(sizeof(SampleReference) == 22);

static_assert(sizeof(SampleReference32) == 18);

static_assert(sizeof(MediaHandlerInit) == 88);
static_assert(offsetof(MediaHandlerInit, reserved) == 0);
static_assert(offsetof(MediaHandlerInit, movie) == 2);
static_assert(offsetof(MediaHandlerInit, track) == 6);
static_assert(offsetof(MediaHandlerInit, media) == 10);
static_assert(offsetof(MediaHandlerInit, reserved2) == 14);
static_assert(offsetof(MediaHandlerInit, width) == 44);
static_assert(offsetof(MediaHandlerInit, height) == 48);
static_assert(offsetof(MediaHandlerInit, matrix) == 52);

static_assert(sizeof(PointerDataRef) == 8);

static_assert(sizeof(HandleDataRef) == 4);

static_assert(sizeof(SoundBufferRecord) == 28);

static_assert(sizeof(ExtendedSoundBufferRecord) == 68);

static_assert(sizeof(SoundParameterRecord) == 100);
static_assert(offsetof(SoundParameterRecord, recordSize) == 0);
static_assert(offsetof(SoundParameterRecord, data) == 4);
static_assert(offsetof(SoundParameterRecord, rateMultiplier) == 32);
static_assert(offsetof(SoundParameterRecord, leftVolume) == 36);
static_assert(offsetof(SoundParameterRecord, rightVolume) == 38);
static_assert(offsetof(SoundParameterRecord, quality) == 40);
static_assert(offsetof(SoundParameterRecord, filter) == 44);
static_assert(offsetof(SoundParameterRecord, moreData) == 48);
static_assert(offsetof(SoundParameterRecord, completion) == 52);
static_assert(offsetof(SoundParameterRecord, refCon) == 56);
static_assert(offsetof(SoundParameterRecord, status) == 60);
static_assert(offsetof(SoundParameterRecord, pad) == 62);
static_assert(offsetof(SoundParameterRecord, extendedFlags) == 64);
static_assert(offsetof(SoundParameterRecord, bufferSize) == 68);
static_assert(offsetof(SoundParameterRecord, packetCount) == 72);
static_assert(offsetof(SoundParameterRecord, packetSizes) == 76);
static_assert(offsetof(SoundParameterRecord, reserved) == 80);

static_assert(sizeof(PacketFormatInfo) == 20);

static_assert(sizeof(SoundRateList) == 6);

static_assert(sizeof(StreamFormatRecord) == 40);

static_assert(sizeof(SoundFormatDesc) == 36);

static_assert(sizeof(SoundFormatDesc1) == 52);

static_assert(sizeof(SoundFormatDesc2) == 64);

static_assert(sizeof(AiffCommonChunk) == 26);

static_assert(sizeof(AiffCommonChunkExt) == 30);

static_assert(sizeof(AiffSoundDataHeader) == 16);

static_assert(sizeof(ChannelDescription) == 20);

static_assert(sizeof(ChannelLayoutRecord) == 32);

static_assert(sizeof(SoundBuffer) == 12);

static_assert(sizeof(SoundBufferList) == 16);

static_assert(sizeof(PacketDescription) == 16);

static_assert(sizeof(AudioRateRange) == 16);

static_assert(sizeof(FormatListSpecifier) == 48);

static_assert(sizeof(FormatListItem) == 44);

static_assert(sizeof(LayoutPairSpecifier) == 8);

static_assert(sizeof(DialogExtras) == 12);

static_assert(sizeof(EffectsPicture) == 8);

static_assert(sizeof(ControlFontRecord) == 24);

static_assert(offsetof(Event, kind) == 0);

static_assert(sizeof(StdCParamRecord) == 38);
static_assert(offsetof(StdCParamRecord, flags) == 0);
static_assert(offsetof(StdCParamRecord, codecType) == 4);
static_assert(offsetof(StdCParamRecord, codec) == 8);
static_assert(offsetof(StdCParamRecord, spatialQuality) == 12);
static_assert(offsetof(StdCParamRecord, temporalQuality) == 16);
static_assert(offsetof(StdCParamRecord, depth) == 20);
static_assert(offsetof(StdCParamRecord, frameRate) == 22);
static_assert(offsetof(StdCParamRecord, keyFrameRate) == 26);
static_assert(offsetof(StdCParamRecord, frameReordering) == 30);
static_assert(offsetof(StdCParamRecord, option) == 34);

static_assert(sizeof(SizeSettingsRecord) == 86);
static_assert(offsetof(SizeSettingsRecord, units) == 0);
static_assert(offsetof(SizeSettingsRecord, values) == 40);
static_assert(offsetof(SizeSettingsRecord, values[SizeSettingsRecord::kWidth]) == 56);
static_assert(offsetof(SizeSettingsRecord, colour) == 80);

static_assert(sizeof(AudioTimeStamp) == 64);

static_assert(sizeof(AudioMixerInputRecord) == 8);

static_assert(sizeof(ExportDataRequest) == 60);
static_assert(offsetof(ExportDataRequest, recordSize) == 0);
static_assert(offsetof(ExportDataRequest, trackId) == 4);
static_assert(offsetof(ExportDataRequest, timeScale) == 8);
static_assert(offsetof(ExportDataRequest, requestedTime) == 12);
static_assert(offsetof(ExportDataRequest, actualTime) == 16);
static_assert(offsetof(ExportDataRequest, data) == 20);
static_assert(offsetof(ExportDataRequest, dataSize) == 24);
static_assert(offsetof(ExportDataRequest, description) == 28);
static_assert(offsetof(ExportDataRequest, descriptionType) == 32);
static_assert(offsetof(ExportDataRequest, descriptionSeed) == 36);
static_assert(offsetof(ExportDataRequest, requestedSampleCount) == 40);
static_assert(offsetof(ExportDataRequest, sampleCount) == 44);
static_assert(offsetof(ExportDataRequest, sampleDuration) == 48);
static_assert(offsetof(ExportDataRequest, sampleFlags) == 52);
static_assert(offsetof(ExportDataRequest, zero) == 54);
static_assert(offsetof(ExportDataRequest, flags) == 56);

static_assert(sizeof(MovieExportRecord) == 32);
static_assert(offsetof(MovieExportRecord, value) == 0);
static_assert(offsetof(MovieExportRecord, blocks) == 4);
static_assert(offsetof(MovieExportRecord, present) == 20);
static_assert(offsetof(MovieExportRecord, secondValue) == 24);
static_assert(offsetof(MovieExportRecord, dispose) == 28);

static_assert(sizeof(TrackExportRecord) == 36);
static_assert(offsetof(TrackExportRecord, track) == 0);
static_assert(offsetof(TrackExportRecord, contents) == 4);

static_assert(sizeof(TimecodeDefinition) == 14);

static_assert(sizeof(TimecodeSampleDesc) == 34);
static_assert(offsetof(TimecodeSampleDesc, size) == 0);
static_assert(offsetof(TimecodeSampleDesc, format) == 4);
static_assert(offsetof(TimecodeSampleDesc, reserved) == 8);
static_assert(offsetof(TimecodeSampleDesc, definition) == 20);

static_assert(sizeof(TimecodeRecord) == 4);

static_assert(sizeof(TimecodeTime64) == 24);

static_assert(sizeof(TimecodeDisplaySettings) == 20);

static_assert(sizeof(PanelOwnerCompressor) == 148);

#endif
