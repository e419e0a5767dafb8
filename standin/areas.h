/*
 * Fills the host's routine table by calling the serving function of each area in turn. All of them
 * get the same table and add to it, so a routine can be called through it only after its area has
 * had its turn. An area that is not listed here is never served, even if its source is part of the
 * build.
 */
#pragma once

#include "standin/routine_table.h"

// The areas of the host: each NAME_services.cpp has one such function, which fills in its routines.
// One line for each, in the order of the alphabet.
inline void ServeAreas(RoutineTable& host) {
// Declares the function on the spot and calls it, so an area needs one line here and no header.
// The declaration names a function of the global namespace: one defined in another namespace, or
// with internal linkage, fails to link. It expands to two statements and so cannot be the body of
// an if without braces.
#define AREA(serve)          \
  void serve(RoutineTable&); \
  serve(host)
  AREA(ServeAliases);
  AREA(ServeArithmetic);
  AREA(ServeAtomContainers);
  AREA(ServeAudio);
  AREA(ServeAudioReaders);
  AREA(ServeColourCollectors);
  AREA(ServeComponents);
  AREA(ServeCompressionOptions);
  AREA(ServeCompressionSessions);
  AREA(ServeControls);
  AREA(ServeDataHandlers);
  AREA(ServeDecompressionSessions);
  AREA(ServeDialogOrders);
  AREA(ServeDialogs);
  AREA(ServeDrawing);
  AREA(ServeEffects);
  AREA(ServeEffectsDialog);
  AREA(ServeEvents);
  AREA(ServeFiles);
  AREA(ServeFonts);
  AREA(ServeImageCodecs);
  AREA(ServeImageDescriptions);
  AREA(ServeImages);
  AREA(ServeKeelwork);
  AREA(ServeKeelworkBundles);
  AREA(ServeKeelworkStrings);
  AREA(ServeLocks);
  AREA(ServeMedia);
  AREA(ServeMemory);
  AREA(ServeMenus);
  AREA(ServeMovieDrawing);
  AREA(ServeMovieFiles);
  AREA(ServeMovieProperties);
  AREA(ServeMovies);
  AREA(ServeOffscreens);
  AREA(ServePictureImages);
  AREA(ServePixelBuffers);
  AREA(ServePlayers);
  AREA(ServePreferences);
  AREA(ServePropertyListeners);
  AREA(ServePropertyLists);
  AREA(ServeResources);
  AREA(ServeRuntime);
  AREA(ServeSampleTables);
  AREA(ServeSamples);
  AREA(ServeSequences);
  AREA(ServeSignals);
  AREA(ServeSound);
  AREA(ServeSoundDescriptions);
  AREA(ServeTexts);
  AREA(ServeTimeBases);
  AREA(ServeTracks);
  AREA(ServeTranscoding);
  AREA(ServeUserData);
  AREA(ServeVideoOutputs);
  AREA(ServeWindows);
#undef AREA
}
