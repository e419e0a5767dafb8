#pragma once

#include "host/component_calls.h"
#include "runtime/host_binding.h"
#include "runtime/selector_table.h"

// What a component's exported dispatch function does with a call. There are four kinds:
//
//   Dispatch            the component answers what is in its table and refuses the rest
//   DispatchDelegating  what is not in the table goes to another instance, unchanged
//   DispatchOverridable while an override is set, all but open and close goes there
//   DispatchConverter   sound converters: selectors from 256 up go to the sound source
//
// The last three are told which member of the record holds the other instance.

template <class Table>
ComponentResult Dispatch(ComponentParamBlock* block, void* storage) {
  const SelectorTableEntry entry = Table::LookUp(block->selector);
  if (entry.handler == kAccepted) return 0;
  if (entry.handler == kNotHandled || entry.handler == kUnsupported || entry.signature == 0)
    return kSelectorUnsupported;
  return CallWithStorage(storage, block, entry.handler);
}

namespace runtime_detail {

template <auto Member, class Record>
Instance OtherInstance(void* storage, Instance Record::*) {
  return storage ? static_cast<Record*>(storage)->*Member : 0;
}

}  // namespace runtime_detail

template <class Table, auto Delegate>
ComponentResult DispatchDelegating(ComponentParamBlock* block, void* storage) {
  if (Table::LookUp(block->selector).handler == kNotHandled)
    return HostComponentDelegate(block, runtime_detail::OtherInstance<Delegate>(storage, Delegate));
  return Dispatch<Table>(block, storage);
}

template <class Table, auto Override>
ComponentResult DispatchOverridable(ComponentParamBlock* block, void* storage) {
  const Instance other = runtime_detail::OtherInstance<Override>(storage, Override);
  if (other != 0 && block->selector != -1 && block->selector != -2)
    return HostComponentDelegate(block, other);
  return Dispatch<Table>(block, storage);
}

template <class Table, auto Source>
ComponentResult DispatchConverter(ComponentParamBlock* block, void* storage) {
  if (block->selector >= 256) return DispatchDelegating<Table, Source>(block, storage);
  return Dispatch<Table>(block, storage);
}

// Row: selector -3 of a component that also speaks for the instance it delegates to. It answers 1
// for what it has a handler for, and for the rest what the other one answers.
template <auto Delegate>
struct CanDoOrAsk {
  static constexpr i16 selector = -3;
  template <class Table>
  static ComponentResult Answer(void* storage, i16 asked) {
    if (Table::Answers(asked)) return 1;
    const Instance other = runtime_detail::OtherInstance<Delegate>(storage, Delegate);
    return other != 0 ? CallComponentCanDo(other, asked) : 0;
  }
  template <class Table>
  static SelectorTableEntry Entry() {
    return {reinterpret_cast<ComponentHandler>(&Answer<Table>), SignatureOf<&Answer<Table>>};
  }
};
