#pragma once

#include <tuple>
#include <type_traits>
#include <utility>

#include "support/status.h"

// A host routine is declared once:
//
//   HOST_ROUTINE(0x1E0008, HostBlockNew, void*(u32 size));
//
// The library calls it as a function. The stand-in host serves it through the same declaration
// (standin/routine_table.h), so that a wrong parameter compiles on neither side. The numbers,
// table << 16 | routine, are this project's own: with another host they become that host's.
//
// Where the given name of a routine does not say what it does, HOST_ROUTINE_GIVEN keeps it as a
// text: a host that lacks the routine shows it, and the maker of another host finds it there.
//
//   HOST_ROUTINE_GIVEN(0x040004, HostTrackInsertGap, "HostMediaQuery87", Status(...));

using HostRoutineAddress = void (*)();

// The address behind a routine's number, or null while no host is bound. The library finds it
// through its binding, the host itself in its own table. A host that lacks the routine shows the
// name. So the host's dispatcher is asked for an address here; it is not entered with a call's own
// arguments, as a dispatcher could be, and another host that wants that needs a change in `Enter`.
HostRoutineAddress FindHostRoutine(u32 number, const char* name);

// Marks a parameter at the end of a list that callers may leave out; it then arrives as 0.
template <class T>
struct MayOmit;

namespace host_detail {

template <class T>
struct Parameter {
  using Type = T;
  static constexpr bool mayOmit = false;
};
template <class T>
struct Parameter<MayOmit<T>> {
  using Type = T;
  static constexpr bool mayOmit = true;
};

// What a caller gets from a routine that could not run: the reason where it answers a status, 0 or
// null elsewhere.
template <class R>
R Failure(Status reason) {
  if constexpr (std::is_same_v<R, Status> || std::is_same_v<R, i32>)
    return reason;
  else
    return R();
}

// One way to call a routine: with the parameters Given, the Omitted ones being 0.
template <class Routine, class R, class Given, class Omitted>
struct CallForm;
template <class Routine, class R, class... Given, class... Omitted>
struct CallForm<Routine, R, std::tuple<Given...>, std::tuple<Omitted...>> {
  R operator()(Given... given) const {
    return static_cast<const Routine*>(this)->Enter(given..., Omitted()...);
  }
};

template <class All, std::size_t First, class Indexes>
struct Slice;
template <class All, std::size_t First, std::size_t... I>
struct Slice<All, First, std::index_sequence<I...>> {
  using Type = std::tuple<std::tuple_element_t<First + I, All>...>;
};

template <class Routine, class R, class All, std::size_t Omitted>
using FormOmitting = CallForm<
    Routine, R,
    typename Slice<All, 0, std::make_index_sequence<std::tuple_size_v<All> - Omitted>>::Type,
    typename Slice<All, std::tuple_size_v<All> - Omitted, std::make_index_sequence<Omitted>>::Type>;

template <class Routine, class R, class All, class Omissions>
struct CallForms;
template <class Routine, class R, class All, std::size_t... Omitted>
struct CallForms<Routine, R, All, std::index_sequence<Omitted...>>
    : FormOmitting<Routine, R, All, Omitted>... {
  using FormOmitting<Routine, R, All, Omitted>::operator()...;
};

}  // namespace host_detail

template <u32 Number, class Signature>
struct HostRoutine;

template <u32 Number, class R, class... P>
struct HostRoutine<Number, R(P...)>
    : host_detail::CallForms<
          HostRoutine<Number, R(P...)>, R, std::tuple<typename host_detail::Parameter<P>::Type...>,
          std::make_index_sequence<1 + (0 + ... + host_detail::Parameter<P>::mayOmit)>> {
  using Function = R(typename host_detail::Parameter<P>::Type...);
  static constexpr u32 number = Number;
  const char* name;

  constexpr explicit HostRoutine(const char* routineName) : name(routineName) {}

  R Enter(typename host_detail::Parameter<P>::Type... parameters) const {
    const HostRoutineAddress address = FindHostRoutine(Number, name);
    if (!address) return host_detail::Failure<R>(kHostNotBound);
    return reinterpret_cast<Function*>(address)(parameters...);
  }
};

// A routine that takes a format text and what the text asks for.
template <u32 Number, class R, class... P>
struct HostRoutine<Number, R(P..., ...)> {
  using Function = R(P..., ...);
  static constexpr u32 number = Number;
  const char* name;

  constexpr explicit HostRoutine(const char* routineName) : name(routineName) {}

  template <class... Values>
  R operator()(P... parameters, Values... values) const {
    const HostRoutineAddress address = FindHostRoutine(Number, name);
    if (!address) return host_detail::Failure<R>(kHostNotBound);
    return reinterpret_cast<Function*>(address)(parameters..., values...);
  }
};

#define HOST_ROUTINE_GIVEN(number, name, given, ...) \
  inline constexpr HostRoutine<number, __VA_ARGS__> name { given }
#define HOST_ROUTINE(number, name, ...) HOST_ROUTINE_GIVEN(number, name, #name, __VA_ARGS__)
