#pragma once

#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "host/owned_movie.h"
#include "runtime/dispatch.h"
#include "standin/test_orders.h"

// A hint exporter, registered while this lives. It makes a file of the movie as it is; its dialog
// has no window, and its settings are the one atom 'mine'.
class HintExporter {
 public:
  HintExporter() {
    const ComponentSpec spec{'spit', 'MooV', 'hint', 0, 0};
    component_ = HostComponentRegister(&spec, Dispatch<Selectors>, 1, nullptr, nullptr, nullptr);
    userCancels = false;
    given_.clear();
  }
  ~HintExporter() { StandInUnregisterComponent(component_); }
  HintExporter(const HintExporter&) = delete;

  // Whether the settings that it got last had that atom.
  static bool WasGiven(FourCC type) {
    return HostAtomChildWithId(NewHandle(given_).Get(), 0, type, 1) != 0;
  }

  static inline bool userCancels = false;

 private:
  static ComponentResult AskUser(void*, Movie, Track, i32, i32, Bool8* cancelled) {
    *cancelled = userCancels;
    return kSuccess;
  }
  static ComponentResult Write(void*, Handle dataRef, FourCC refType, Movie movie, Track, i32,
                               i32) {
    const OwnedMovie flat(HostMovieFlattenToDataRef(movie, 0x41, dataRef, refType, 0, -1, 0));
    return HostMovieError();
  }
  static ComponentResult GetSettings(void*, AtomContainer* atoms) {
    HostAtomContainerCreate(atoms);
    return HostAtomAddChild(*atoms, 0, 'mine', 1, 0, 1, "x");
  }
  static ComponentResult SetSettings(void*, AtomContainer atoms) {
    given_.assign(HandleBytes(atoms).begin(), HandleBytes(atoms).end());
    return kSuccess;
  }
  using Selectors = SelectorTable<Accepted<-1>, Accepted<-2>, CanDo, Version<1>, On<134, AskUser>,
                                  On<136, Write>, On<140, GetSettings>, On<141, SetSettings>>;

  static inline std::vector<u8> given_;
  Component component_;
};
