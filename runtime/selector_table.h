#pragma once

#include <algorithm>
#include <array>

#include "runtime/handler_signature.h"
#include "support/no_throw.h"

// A component's selector table is a type. Its rows name plain functions; the handler signatures and
// the places in the table are worked out from them, so that a wrong row does not compile:
//
//   using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010002>,
//                                   On<0, GetCodecInfo>, On<3, PreCompress>>;
//
// A handler is ComponentResult Handler(Record* record, p1, .. pn), with the parameters as the
// caller declares them (host/*_calls.h).

struct SelectorTableEntry {
  ComponentHandler handler;  // an address or one of the three marks
  HandlerSignature signature;
};

inline const ComponentHandler kNotHandled = nullptr;  // for the delegate, where there is one
inline const ComponentHandler kUnsupported = reinterpret_cast<ComponentHandler>(-1);
inline const ComponentHandler kAccepted = reinterpret_cast<ComponentHandler>(-2);

namespace runtime_detail {

template <auto Handler, class = decltype(Handler)>
struct Guarded;
template <auto Handler, class Record, class... P>
struct Guarded<Handler, ComponentResult (*)(Record*, P...)> {
  static ComponentResult Call(Record* record, P... parameters) {
    return WithoutThrowing<ComponentResult>([&] { return Handler(record, parameters...); });
  }
};

}  // namespace runtime_detail

// Row: the handler answers the selector.
template <i16 Selector, auto Handler>
struct On {
  static constexpr i16 selector = Selector;
  template <class Table>
  static SelectorTableEntry Entry() {
    return {reinterpret_cast<ComponentHandler>(&runtime_detail::Guarded<Handler>::Call),
            SignatureOf<Handler>};
  }
};

// Row: refused, also where the component has a delegate.
template <i16 Selector>
struct Unsupported {
  static constexpr i16 selector = Selector;
  template <class Table>
  static SelectorTableEntry Entry() {
    return {kUnsupported, 0};
  }
};

// Row: nothing needs to be done, and the answer is 0.
template <i16 Selector>
struct Accepted {
  static constexpr i16 selector = Selector;
  template <class Table>
  static SelectorTableEntry Entry() {
    return {kAccepted, 0};
  }
};

// Row: selector -4 answers the component's version.
template <ComponentResult Number>
struct Version {
  static constexpr i16 selector = -4;
  static ComponentResult Answer(void*) { return Number; }
  template <class Table>
  static SelectorTableEntry Entry() {
    return {reinterpret_cast<ComponentHandler>(&Answer), SignatureOf<&Answer>};
  }
};

// Row: selector -3 answers 1 for the selectors that the component has a handler for, else 0. A
// component that also speaks for its delegate has CanDoOrAsk (dispatch.h) instead.
struct CanDo {
  static constexpr i16 selector = -3;
  template <class Table>
  static ComponentResult Answer(void*, i16 asked) {
    return Table::Answers(asked);
  }
  template <class Table>
  static SelectorTableEntry Entry() {
    return {reinterpret_cast<ComponentHandler>(&Answer<Table>), SignatureOf<&Answer<Table>>};
  }
};

template <class... Rows>
class SelectorTable {
 public:
  // Constant time: a range test and an index. Selectors without a row are kNotHandled.
  static SelectorTableEntry LookUp(i16 selector) {
    return selector < kFirst || selector > kLast ? SelectorTableEntry{}
                                                 : entries_[selector - kFirst];
  }

  static bool Answers(i16 selector) {
    const ComponentHandler handler = LookUp(selector).handler;
    return handler != kNotHandled && handler != kUnsupported;
  }

 private:
  static constexpr int kFirst = std::min({int{Rows::selector}...});
  static constexpr int kLast = std::max({int{Rows::selector}...});

  static constexpr int RowsOf(i16 selector) { return (0 + ... + (Rows::selector == selector)); }
  static_assert(((RowsOf(Rows::selector) == 1) && ...), "two rows for one selector");

  static inline const auto entries_ = [] {
    std::array<SelectorTableEntry, kLast - kFirst + 1> entries{};
    ((entries[Rows::selector - kFirst] = Rows::template Entry<SelectorTable>()), ...);
    return entries;
  }();
};
