#pragma once

#include "host/components.h"
#include "host/routine.h"
#include "standin/images/planned_pass.h"

// What this host offers beyond the framework's: controls for tests, called like every routine.

// Every allocation from now on moves the contents of all unlocked handles, so that an address kept
// too long shows.
HOST_ROUTINE(0x7F0001, StandInMoveHandles, void(Bool8 on));
// Memory from now on is aligned to 8 bytes, as the host promises, and never to 16.
HOST_ROUTINE(0x7F0010, StandInAlignToEightOnly, void(Bool8 on));
// The allocation that comes after count others fails, once; -1 takes the order back.
HOST_ROUTINE(0x7F0002, StandInFailAllocation, void(i32 count));
// Number of allocations tried since the start.
HOST_ROUTINE(0x7F0003, StandInAllocationCount, i32());
// Blocks and handles in use, each with the component call that made it, as lines in a text that
// stays the host's until the next call; the result is their number.
HOST_ROUTINE(0x7F0004, StandInListMemory, i32(const char** text));
// The disk is full after count more writes: every write behind them answers -34 and writes nothing,
// until -1 takes the order back. The result tells whether the order before this one refused any.
HOST_ROUTINE(0x7F0005, StandInFailWrite, Bool8(i32 count));
// No constant of the base types is found, as with a host older than 7.0.2.
HOST_ROUTINE(0x7F0011, StandInLackConstants, void(Bool8 on));
// Data handlers lack this selector too, also when they are asked for it; 0 gives them all back.
HOST_ROUTINE(0x7F0040, StandInDataHandlersLack, void(i16 selector));
// What no routine sets. The clip region is copied, and 0 removes it; balance is the media's.
HOST_ROUTINE(0x7F0041, StandInSetTrackMatrix,
             void(struct TrackRecord* track, const Matrix* matrix));
HOST_ROUTINE(0x7F0042, StandInSetTrackClip, void(TrackRecord* track, struct RegionRecord* clip));
HOST_ROUTINE(0x7F0043, StandInSetTrackLayer, void(TrackRecord* track, i16 layer));
HOST_ROUTINE(0x7F0044, StandInSetBalance, void(struct MediaRecord* media, i16 balance));
HOST_ROUTINE(0x7F0045, StandInAddTrackReference,
             void(TrackRecord* track, FourCC type, TrackRecord* other));
HOST_ROUTINE(0x7F0046, StandInAddUserDataItem,
             void(struct UserDataRecord* userData, FourCC type, u32 size, const void* bytes));
// Values for HostPreferenceReadNamed, HostGlobalSettingRead and HostCapabilityQuery.
HOST_ROUTINE(0x7F0006, StandInSetPreference, void(CString name, u8 value));
HOST_ROUTINE(0x7F0007, StandInSetGlobalSetting,
             void(FourCC settingClass, FourCC key, u32 size, const void* value));
HOST_ROUTINE(0x7F0008, StandInSetCapability, void(FourCC selector, u32 response));
// The process is that application, or with isTool a program without an identifier in a folder of
// it. An identifier of 0 leaves it without a bundle again.
HOST_ROUTINE(0x7F0200, StandInSetMainBundle,
             void(CString identifier, CString version, Bool8 isTool));
// Compression sessions want the last pass after that many others, as at first after 1; 0 = never.
HOST_ROUTINE(0x7F0201, StandInWantLastPassAfter, void(i32 passes));
// In place of that: the passes that they want, of which the last is wanted again and again.
HOST_ROUTINE(0x7F0203, StandInPlanPasses, void(const PlannedPass* passes, u32 count));
// Makes an effect of that type and name, which is unknown again with a function of 0. The function
// changes the source's picture, of 32 bits, in place.
using StandInEffectProc = Status (*)(const struct PixMap* picture,
                                     const struct FrameTimeRecord* time, const void* settings,
                                     u32 size, void* refCon);
HOST_ROUTINE(0x7F0202, StandInMakeEffect,
             void(FourCC type, StandInEffectProc change, void* refCon));
// Decompressors get their data through a data-loading procedure, each time exactly what they ask
// for, in memory that ends there; 0 gives them whole frames again.
HOST_ROUTINE(0x7F0009, StandInLoadDataInPieces, void(Bool8 on));
// A value of compression options, as it was set; those with a routine of their own are class
// 'flag', ids 'temp', 'reor', 'none' and 'drop', one byte each.
HOST_ROUTINE(0x7F000A, StandInReadCompressionOption,
             Status(struct CompressionOptionsRecord* options, FourCC propertyClass, FourCC id,
                    u32 size, void* value));
// The folder in which a compression session would store its passes.
HOST_ROUTINE(0x7F000B, StandInPassFolder, const char*(struct MultiPassStorageRecord* storage));
// Compressed frames whose client gave a completion procedure are completed by HostSequenceTask, the
// source first, then the destination; 0 completes them at once again.
HOST_ROUTINE(0x7F000C, StandInCompleteFramesLater, void(Bool8 on));
// The container that HostPreferenceContainerLock hands out, which stays the test's; 0 = none.
HOST_ROUTINE(0x7F000D, StandInSetPreferences, void(AtomContainer container));
// Takes a component out of the registry, unless it has instances.
HOST_ROUTINE(0x7F000F, StandInUnregisterComponent, void(Component component));
// What HostComponentFetchPublicResource gives of a component, in place of what it registered.
HOST_ROUTINE(0x7F000E, StandInPublishResource,
             void(Component component, FourCC type, i16 id, u32 size, const void* bytes));
