/*
 * Keeps lists of property listeners as counted keelwork objects and registers the host routines
 * that create, fill, empty and notify them. NewList hands its reference to the caller, and the
 * other routines resolve the pointer on each call, so one that is no live list yields
 * kBadParameter, or counts as empty in the emptiness routine.
 */
#include <algorithm>

#include "host/runtime_services.h"
#include "standin/keelwork/values.h"
#include "standin/routine_table.h"

using namespace keelwork;

namespace {

Status NewList(i32, i32, PropertyListeners* list) {
  *list = New(Listeners()).Take<PropertyListeners>();
  return *list ? kSuccess : kOutOfMemory;
}

Status Add(PropertyListeners list, FourCC propertyClass, FourCC id, PropertyListenerProc procedure,
           void* refCon) {
  // As rather than Changeable: NewList makes the list with the default kFixed access, which
  // Changeable would refuse.
  Listeners* listeners = As<Listeners>(list);
  if (!listeners || !procedure) return kBadParameter;
  listeners->push_back({propertyClass, id, procedure, refCon});
  return kSuccess;
}

Status Remove(PropertyListeners list, FourCC propertyClass, FourCC id,
              PropertyListenerProc procedure, void* refCon) {
  Listeners* listeners = As<Listeners>(list);
  if (!listeners) return kBadParameter;
  // All four fields must match, and one entry goes per call, so a listener added twice must be
  // removed twice.
  const auto found = std::ranges::find(*listeners, Listener{propertyClass, id, procedure, refCon});
  if (found == listeners->end()) return kBadParameter;
  listeners->erase(found);
  return kSuccess;
}

Status Notify(PropertyListeners list, Instance instance, FourCC propertyClass, FourCC id, i32,
              i32) {
  const Listeners* listeners = As<Listeners>(list);
  if (!listeners) return kBadParameter;
  // Because the pass runs over a copy, a listener removed meanwhile is still called, and one added
  // waits for the next Notify.
  for (const Listener& listener : Listeners(*listeners))  // they may change the list
    if (listener.propertyClass == propertyClass && listener.id == id)
      listener.procedure(instance, propertyClass, id, listener.refCon);
  return kSuccess;
}

}  // namespace

void ServePropertyListeners(RoutineTable& host) {
  host.Serve(HostPropertyListenersNew, NewList);
  host.Serve(HostPropertyListenersAdd, Add);
  host.Serve(HostPropertyListenersRemove, Remove);
  host.Serve(HostPropertyListenersNotify, Notify);
  host.Serve(HostPropertyListenersIsEmpty,
             [](PropertyListeners list) -> Bool8 { return SizeOf<Listeners>(list) == 0; });
}
