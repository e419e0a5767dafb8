#pragma once

#include "standin/routine_table.h"

// The areas of the host; each fills in its own routines.
void ServeMemory(RoutineTable& host);
void ServeComponents(RoutineTable& host);
void ServeResources(RoutineTable& host);
void ServeAtomContainers(RoutineTable& host);
void ServeArithmetic(RoutineTable& host);
void ServePreferences(RoutineTable& host);
void ServeLocale(RoutineTable& host);
void ServeLocks(RoutineTable& host);
void ServeRuntime(RoutineTable& host);
void ServeColourTables(RoutineTable& host);
void ServeImageDescriptions(RoutineTable& host);
void ServeCodecs(RoutineTable& host);
void ServeImages(RoutineTable& host);
void ServeTranscoding(RoutineTable& host);
void ServePorts(RoutineTable& host);
void ServePictures(RoutineTable& host);
void ServeTexts(RoutineTable& host);
void ServeFiles(RoutineTable& host);
void ServeCompressionOptions(RoutineTable& host);
void ServeKeelwork(RoutineTable& host);
void ServeMovies(RoutineTable& host);
void ServeMenus(RoutineTable& host);
void ServeSound(RoutineTable& host);
void ServeSoundConversions(RoutineTable& host);

constexpr void (*kAreas[])(RoutineTable&) = {
    ServeMemory,
    ServeComponents,
    ServeResources,
    ServeAtomContainers,
    ServeArithmetic,
    ServePreferences,
    ServeLocale,
    ServeLocks,
    ServeRuntime,
    ServeColourTables,
    ServeImageDescriptions,
    ServeCodecs,
    ServeImages,
    ServeTranscoding,
    ServePorts,
    ServePictures,
    ServeTexts,
    ServeFiles,
    ServeCompressionOptions,
    ServeKeelwork,
    ServeMovies,
    ServeMenus,
    ServeSound,
    ServeSoundConversions,
};
