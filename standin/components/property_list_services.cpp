#include "host/component_calls.h"
#include "host/components.h"
#include "standin/keelwork/values.h"
#include "standin/routine_table.h"

using namespace keelwork;

namespace {

// No selector enumerates a component's properties, so it is asked about those that this host knows.
struct PropertyClass {
  FourCC code;
  std::vector<FourCC> ids;
};
const PropertyClass kKnownProperties[] = {
    {'dvc!', {'lock', 'frmt'}},
    {'vide', {'frmt'}},
    {'soun', {'srat'}},
    {'intf', {'iall', 'iprp'}},
    {'spit',
     {'vcom', 'vgwr', 'vseq', 'smss', 'smsc', 'smec', 'regt', 'regm', 'derw', 'derh', 'dedw',
      'dedh', 'pfsm'}},
    {'dvco', {'prog', '16x9'}},
};

// None without memory.
Reference Describe(const Property& property) {
  Dictionary fields;
  for (const auto& [key, number] : {std::pair("Class", property.propertyClass),
                                    {"ID", property.id},
                                    {"Type", property.type},
                                    {"Size", property.size},
                                    {"Flags", property.flags}}) {
    Reference value = New(Number(number));
    if (!value) return {};
    fields.Store(Reference(Literal(key)), std::move(value));
  }
  return New(std::move(fields));
}

Status NewPropertyList(KWObject* list, Instance component, u32, u32) {
  *list = nullptr;
  Array described;
  for (const PropertyClass& known : kKnownProperties)
    for (const FourCC id : known.ids) {
      Property property{known.code, id, 0, 0, 0};
      if (CallComponentGetPropertyInfo(component, known.code, id, &property.type, &property.size,
                                       &property.flags) != kSuccess)
        continue;
      if (!described.emplace_back(Describe(property))) return kOutOfMemory;
    }
  *list = New(std::move(described)).Take();
  return *list ? kSuccess : kOutOfMemory;
}

}  // namespace

void ServePropertyLists(RoutineTable& host) {
  host.Serve(HostComponentPropertyListNew, NewPropertyList);
}
