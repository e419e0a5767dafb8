/*
 * Keeps the attached outputs with their world and echo port, and the set of objects that want
 * time. The host routines change these records, and the StandIn routines read them back or make
 * one attachment fail.
 */
#include <map>
#include <set>
#include <utility>

#include "host/runtime_services.h"
#include "host/video_output.h"
#include "standin/output_orders.h"
#include "standin/routine_table.h"

// This host shows nothing and plays nothing by itself. It only notes which outputs are attached and
// which media handlers want time, for tests to read.

namespace {
struct Attachment {
  Offscreen world;
  Port echoPort;
};
std::map<Instance, Attachment> attachments;
// The answer to the next attach call; anything but kSuccess is used up by that call.
Status nextAttachment = kSuccess;
std::set<SchedulingObject> wantingTime;
}  // namespace

void ServeVideoOutputs(RoutineTable& host) {
  // The leading byte 7 is the length of the text.
  host.Serve(HostDefaultNameString, [] { return reinterpret_cast<PString>("\7Lumetra"); });
  host.Serve(HostVideoOutputAttach, [](Instance output, Offscreen world, Port echoPort, i32, i32) {
    if (nextAttachment == kSuccess) attachments[output] = {world, echoPort};
    // Returns the ordered status and resets it in one step, so a refusal hits one call, which
    // records nothing.
    return std::exchange(nextAttachment, kSuccess);
  });
  host.Serve(HostVideoOutputDetach, [](Instance output) {
    attachments.erase(output);
    return kSuccess;
  });
  host.Serve(HostSchedulingSuspend, [](SchedulingObject object) { wantingTime.erase(object); });
  host.Serve(HostSchedulingResume, [](SchedulingObject object) { wantingTime.insert(object); });

  host.Serve(StandInRefuseNextAttachment, [](Status status) { nextAttachment = status; });
  host.Serve(StandInEchoPortOf, [](Instance output) {
    // Asking contains first matters, because the index operator alone would insert an entry for an
    // unattached output.
    return attachments.contains(output) ? attachments[output].echoPort : nullptr;
  });
  host.Serve(StandInOffscreenOf, [](Instance output) {
    return attachments.contains(output) ? attachments[output].world : nullptr;
  });
  host.Serve(StandInNeedsTime,
             [](SchedulingObject object) -> Bool8 { return wantingTime.contains(object); });
}
