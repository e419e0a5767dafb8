#pragma once

#include <iterator>

#include "host/components.h"

// Describes a handler's parameters to the dispatcher: bits 4 and 5 the result, then two bits a
// parameter, the instance record first; 3 = four bytes or a pointer, 2 = two bytes, 1 = one byte.
using HandlerSignature = u32;

namespace runtime_detail {

template <class T>
constexpr HandlerSignature SizeCode() {
  static_assert(sizeof(T) <= sizeof(void*), "wider values travel by pointer");
  return sizeof(T) == 1 ? 1 : sizeof(T) == 2 ? 2 : 3;
}

template <class Function>
struct HandlerTraits;

template <class Record, class... P>
struct HandlerTraits<ComponentResult (*)(Record*, P...)> {
  static_assert(sizeof...(P) <= std::size(ComponentParamBlock().params));
  static constexpr HandlerSignature signature = [] {
    HandlerSignature word = SizeCode<ComponentResult>() << 4 | SizeCode<Record*>() << 6;
    unsigned bit = 8;
    ((word |= SizeCode<P>() << bit, bit += 2), ...);
    return word;
  }();
};

}  // namespace runtime_detail

template <auto Handler>
constexpr HandlerSignature SignatureOf =
    runtime_detail::HandlerTraits<decltype(Handler)>::signature;
