#include <utility>

#include "runtime/host_binding.h"
#include "standin/components/registry.h"
#include "standin/routine_table.h"
#include "support/exported.h"

// What the host exports: the three names that a library binds to.

EXPORTED HostRoutineAddress theLumetraDispatcher(u32 number, const char* name) {
  return FindHostRoutine(number, name);
}

EXPORTED ComponentResult _CallComponent(Instance callee, ComponentParamBlock* block) {
  return registry.Call(callee, block);
}

namespace {

template <std::size_t... I>
ComponentResult CallHandler(ComponentHandler handler, void* storage, const ParamSlot* slots,
                            std::index_sequence<I...>) {
  using Function = ComponentResult(void*, std::remove_cvref_t<decltype(slots[I])>...);
  return reinterpret_cast<Function*>(handler)(storage, slots[I]...);
}

}  // namespace

// Parameters lie in slots as wide as the processor passes them, so a handler may be called with the
// slots themselves.
EXPORTED ComponentResult _CallComponentFunctionWithStorage(void* storage,
                                                           ComponentParamBlock* block,
                                                           ComponentHandler handler) {
  const ParamSlot* slots = block->params;
  switch (block->paramSize / 4) {
    case 0:
      return CallHandler(handler, storage, slots, std::make_index_sequence<0>());
    case 1:
      return CallHandler(handler, storage, slots, std::make_index_sequence<1>());
    case 2:
      return CallHandler(handler, storage, slots, std::make_index_sequence<2>());
    case 3:
      return CallHandler(handler, storage, slots, std::make_index_sequence<3>());
    case 4:
      return CallHandler(handler, storage, slots, std::make_index_sequence<4>());
    case 5:
      return CallHandler(handler, storage, slots, std::make_index_sequence<5>());
    case 6:
      return CallHandler(handler, storage, slots, std::make_index_sequence<6>());
    case 7:
      return CallHandler(handler, storage, slots, std::make_index_sequence<7>());
    case 8:
      return CallHandler(handler, storage, slots, std::make_index_sequence<8>());
    case 9:
      return CallHandler(handler, storage, slots, std::make_index_sequence<9>());
    case 10:
      return CallHandler(handler, storage, slots, std::make_index_sequence<10>());
    default:
      return kBadParameter;
  }
}

// The components that the host brings itself use the library's dispatch frame.
ComponentResult CallWithStorage(void* storage, ComponentParamBlock* block,
                                ComponentHandler handler) {
  return _CallComponentFunctionWithStorage(storage, block, handler);
}
