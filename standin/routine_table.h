#pragma once

#include <exception>

#include "host/routine.h"

// The host's routines by number. Each area of the stand-in fills in its own:
//
//   void ServeMemory(RoutineTable& host) {
//     host.Serve(HostBlockRelease, [](void* block) { heap.ReleaseBlock(block); });
//   }
//
// The declaration in host/ gives the number and the exact parameters. A routine that is declared
// but not served stops the program with its name when it is called.
class RoutineTable {
 public:
  template <class Routine, class Server>
  void Serve(const Routine& routine, Server server) {
    using Function = typename Routine::Function;
    static_assert(std::is_convertible_v<Server, Function*>, "not what the declaration says");
    Enter(Routine::number, routine.name, Guard<Routine>(server, static_cast<Function*>(nullptr)));
  }

  // A second name for a routine that is served already.
  template <class Alias, class Routine>
  void ServeSame(const Alias& alias, const Routine& routine) {
    static_assert(std::is_same_v<typename Alias::Function, typename Routine::Function>);
    Enter(Alias::number, alias.name, Find(Routine::number, routine.name));
  }

  HostRoutineAddress Find(u32 number, const char* name) const;

 private:
  // Nothing is thrown at a routine's caller; one that runs out of memory answers so.
  template <class Routine, class Server, class R, class... P>
  static HostRoutineAddress Guard(Server server, R (*)(P...)) {
    static const Server served = server;
    const auto guarded = +[](P... parameters) -> R {
      try {
        return served(parameters...);
      } catch (const std::exception&) {
        return host_detail::Failure<R>(kOutOfMemory);
      }
    };
    return reinterpret_cast<HostRoutineAddress>(guarded);
  }
  template <class Routine, class Server, class R, class... P>
  static HostRoutineAddress Guard(Server server, R (*)(P..., ...)) {
    return reinterpret_cast<HostRoutineAddress>(static_cast<R (*)(P..., ...)>(server));
  }

  void Enter(u32 number, const char* name, HostRoutineAddress address);

  static constexpr u32 kTables = 0x80, kRoutines = 0x400;
  HostRoutineAddress addresses_[kTables][kRoutines] = {};
};

// The one table. Its first use fills it and registers the host's own components.
const RoutineTable& HostRoutines();
