/*
 * These routines find and open a data handler for a client's reference. FindHandler validates the
 * reference and picks a component, OpenHandler makes an instance of it, and OpenHandlerOn also
 * hands that instance the reference. Clients reach them once ServeDataHandlers has entered them in
 * the table.
 */
#include "host/data_handler_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/data/data_handler.h"
#include "standin/data/data_reference.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

namespace {

Component FindHandler(Handle dataRef, FourCC type, u32) {
  DataReference reference;
  // The parsed reference is thrown away; only its validity counts. A malformed reference and an
  // unserved type both give 0.
  return ReadDataReference(dataRef, type, reference) == kSuccess ? FirstComponent('dhlr', type) : 0;
}

Status OpenHandler(Handle dataRef, FourCC type, u32 flags, Instance* handler) {
  *handler = 0;
  const Component component = FindHandler(dataRef, type, flags);
  return component ? registry.Open(component, handler) : kNoHandler;
}

Status OpenHandlerOn(Handle dataRef, FourCC type, void*, void*, void*, void*, u32 flags,
                     Instance* handler) {
  if (const Status status = OpenHandler(dataRef, type, flags, handler)) return status;
  const auto status = static_cast<Status>(CallDataHandlerSetDataRef(*handler, dataRef));
  // A handler that refused its reference is closed, and the client gets 0 instead of a dead
  // instance.
  if (status != kSuccess) registry.Close(std::exchange(*handler, 0));
  return status;
}

}  // namespace

void ServeDataHandlers(RoutineTable& host) {
  host.Serve(HostDataHandlerFind, FindHandler);
  host.Serve(HostDataHandlerOpen, OpenHandler);
  host.Serve(HostImportPrepare, [](Movie, u32) -> void* { return nullptr; });
  host.Serve(HostImportGetContext, [](Movie) -> void* { return nullptr; });
  host.Serve(HostDataHandlerOpenWithRef, OpenHandlerOn);
  host.Serve(HostDataRefDeleteStorage, [](Handle dataRef, FourCC type) {
    DataReference reference;
    const Status status = ReadDataReference(dataRef, type, reference);
    return status == kSuccess ? DeleteStorage(reference) : status;
  });

  host.Serve(StandInDataHandlersLack, [](i16 selector) {
    // Selectors add up over several calls, and 0 gives them all back.
    if (selector == 0)
      selectorsThatDataHandlersLack.clear();
    else
      selectorsThatDataHandlersLack.insert(selector);
  });
}
