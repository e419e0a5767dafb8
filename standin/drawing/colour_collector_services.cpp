/*
 * Serves collector objects, each a census together with the table last made from it. Pictures go
 * into the census, and GetTable fills its palette up with black to the wanted length. The census
 * is not emptied by that, so more pictures can follow.
 */
#include "host/images.h"
#include "standin/drawing/colour_census.h"
#include "standin/drawing/colour_tables.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"

struct ColourCollectorRecord {
  ColourCensus census;
  HeapHandle table;
};

namespace {

Status GetTable(ColourCollector collector, i16 colours, ColourTable* table) {
  if (!Alive(collector) || !table || colours < 1 || colours > 256) return kBadParameter;
  Palette palette = collector->census.Best(colours);
  palette.resize(colours, {255, 0, 0, 0});
  // The collector keeps the table, and the caller gets a handle that the next call replaces.
  collector->table.reset(NewColourTable(palette, NewColourSeed()));
  *table = collector->table.get();
  return *table ? kSuccess : kOutOfMemory;
}

}  // namespace

void ServeColourCollectors(RoutineTable& host) {
  host.Serve(HostColourCollectorNew, [](u32, u32, u32, u32, ColourCollector* collector) {
    *collector = NewObject<ColourCollectorRecord>();
    return *collector ? kSuccess : kOutOfMemory;
  });
  host.Serve(HostColourCollectorAdd, [](ColourCollector collector, PixMapHandle map) {
    return Alive(collector) && map ? collector->census.Add(**map) : kBadParameter;
  });
  host.Serve(HostColourCollectorGetTable, GetTable);
  host.Serve(HostColourCollectorRelease,
             [](ColourCollector collector) { DeleteObject(collector); });
}
