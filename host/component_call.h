#pragma once

#include <bit>

#include "host/components.h"

// A call from one component to another is declared once, with the selector under which its kind of
// callee answers it:
//
//   COMPONENT_CALL(-6, CallComponentSetTarget, ComponentResult(Instance callee, Instance target));
//
// It travels through the host as a ComponentParamBlock, and the callee's result comes back
// unchanged. The same selector means something else to another kind of callee, so the names say
// which kind is meant.

template <class T>
ParamSlot ToParamSlot(T value) {
  if constexpr (std::is_pointer_v<T>)
    return reinterpret_cast<ParamSlot>(value);
  else if constexpr (std::is_integral_v<T> && std::is_signed_v<T>)
    return static_cast<ParamSlot>(static_cast<std::intptr_t>(value));
  else if constexpr (std::is_integral_v<T>)
    return value;
  else
    return std::bit_cast<u32>(value);  // a Point or a float as its four bytes
}

template <i16 Selector, class Signature>
struct ComponentCall;

template <i16 Selector, class... P>
struct ComponentCall<Selector, ComponentResult(Instance, P...)> {
  static constexpr i16 selector = Selector;

  ComponentResult operator()(Instance callee, P... parameters) const {
    ComponentParamBlock block{0, 4 * sizeof...(P), Selector, {ToParamSlot(parameters)...}};
    return HostComponentInvoke(callee, &block);
  }
};

#define COMPONENT_CALL(selector, name, ...) \
  inline constexpr ComponentCall<selector, __VA_ARGS__> name {}
