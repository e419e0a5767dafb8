/*
 * Keeps the state of one video output: its display mode, its exclusive use, the offscreen over its
 * pixels and the port that echoes it. A client chooses a mode, begins the use, asks for the
 * offscreen and ends the use. Questions about the hardware go to the target, so the component
 * standing on this base answers them, and so do some calls that this base itself serves. Begin
 * enters the output's id in a list of outputs in use, and End takes the same id out again.
 */
#include "host/handle_bytes.h"
#include "host/offscreens.h"
#include "host/owned_offscreen.h"
#include "host/video_output.h"
#include "host/video_output_calls.h"
#include "media/video_output/display_modes.h"
#include "media/video_output/outputs_in_use.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// The base that components for video outputs stand on. Such a component makes itself the target,
// and tells its display modes and where its pixels lie; the rest is done here.

namespace video_output {
namespace {

struct Output {
  Instance self;
  Instance target = 0;
  u32 id = 0;  // of the hardware, which several components may serve
  OutputsInUse inUse;
  ClientName client{};

  OwnedHandle modes;  // fetched once
  // Zero means that no mode has been chosen, and Begin refuses it.
  u32 mode = 0;

  // The target may change during exclusive use, and with it the id: what began or was attached is
  // ended as it was.
  std::optional<u32> begun;  // with this id
  Instance attached = 0;     // the target that the host knows
  // Made at the first request during a use and dropped by End; it lies over pixels that the target
  // provides.
  OwnedOffscreen world;
  Port echoPort = nullptr;
  // While true, a default echo port is ignored; ForgetEchoChoice clears it.
  bool echoPortWasChosen = false;
};

Status FetchModes(Output& output) {
  return output.modes ? kSuccess
                      : CallVideoOutputGetDisplayModes(output.target, output.modes.Out());
}

void Detach(Output& output) {
  // The field is cleared before the host is called, so a second Detach does nothing.
  if (const Instance target = std::exchange(output.attached, 0)) HostVideoOutputDetach(target);
}

// After a failure the host still shows what it showed before.
Status Attach(Output& output, Offscreen world) {
  if (const Status status = HostVideoOutputAttach(output.target, world, output.echoPort, 0, 0))
    return status;
  // The new target is attached before the old one is let go. If A was attached and the target is
  // now B, B is attached, A detached and B remembered; with the same target there is nothing to
  // detach.
  if (output.attached != output.target) Detach(output);
  output.attached = output.target;
  return kSuccess;
}

ComponentResult GiveName(const ClientName& name, u8* to) {
  if (!to) return kBadParameter;
  // The caller's buffer must have room for kTextFieldSize bytes.
  StoreText(TextOf(name.data()), {to, kTextFieldSize});
  return kSuccess;
}

// ---- Clients ----

ComponentResult GetHolderName(Output* output, u8* name) {
  // When nobody holds the output the caller gets an empty name and success.
  return GiveName(output->inUse.HolderOf(output->id).value_or(ClientName{}), name);
}

ComponentResult SetClientName(Output* output, PString name) {
  // Null asks for the host's default name; without one the client's name becomes empty.
  if (!name) name = HostDefaultNameString();
  StoreText(name ? TextOf(name) : "", output->client);
  return kSuccess;
}

ComponentResult GetClientName(Output* output, u8* name) { return GiveName(output->client, name); }

ComponentResult End(Output* output) {
  // Clearing the id first makes a repeated End harmless. The stored id is used because a change of
  // target may have altered the output's present one.
  const std::optional<u32> id = std::exchange(output->begun, std::nullopt);
  if (!id) return kSuccess;
  // The host lets go of the offscreen before it is destroyed.
  Detach(*output);
  output->world.Reset();
  output->inUse.Remove(*id);
  return kSuccess;
}

ComponentResult Begin(Output* output) {
  if (output->begun) return kOutputInUse;
  if (output->mode == 0) return kBadParameter;
  if (output->inUse.HolderOf(output->id)) return kOutputInUse;
  if (const Status status = output->inUse.Enter(output->id, output->client)) return status;
  // Set before attaching, so that End can undo the entry in the list if that fails. At this point
  // there is no offscreen yet, and only an echo port gives a reason to attach.
  output->begun = output->id;
  const Status status = output->echoPort ? Attach(*output, nullptr) : kSuccess;
  if (status != kSuccess) End(output);
  return status;
}

// ---- Display modes ----

ComponentResult SetMode(Output* output, u32 mode) {
  // The mode stays fixed during a use, because the offscreen takes its format, bounds and gamma
  // from it.
  if (output->begun) return kOutputInUse;
  if (const Status status = FetchModes(*output)) return status;
  if (!HasMode(output->modes.Get(), mode)) return kBadParameter;
  output->mode = mode;
  return kSuccess;
}

ComponentResult GetMode(Output* output, u32* mode) {
  if (!mode) return kBadParameter;
  *mode = output->mode;
  return kSuccess;
}

ComponentResult GetModeAtoms(Output* output, AtomContainer* atoms) {
  return atoms ? NewChoiceAtoms(output->mode, *atoms) : kBadParameter;
}

ComponentResult SetModeAtoms(Output* output, AtomContainer atoms) {
  if (!atoms) return kBadParameter;
  if (output->begun) return kOutputInUse;
  u32 mode = 0;
  if (const Status status = ReadChoiceAtoms(atoms, mode)) return status;
  // The choice goes through the target, which may handle it itself; otherwise it comes back to
  // SetMode, where the mode is checked against the list.
  return CallVideoOutputSetDisplayMode(output->target, mode);
}

ComponentResult GetIndexedCodec(Output* output, i16 index, u32* codec) {
  // Zero marks the end of the list for ListCodecs, and is also what the caller finds after a
  // failure.
  if (!codec) return kBadParameter;
  *codec = 0;
  if (const Status status = FetchModes(*output)) return status;
  *codec = CodecOfMode(output->modes.Get(), output->mode, index);
  return kSuccess;
}

ComponentResult ListCodecs(Output* output, void*, void*, Handle* list, void*, u32* zero) {
  constexpr i16 kMostCodecs = 99;
  if (!list) return kBadParameter;
  OwnedHandle codecs;
  // Indices start at 1 and the first zero codec ends the walk. Two codecs give a handle of eight
  // bytes; none leaves the list null, since the handle is made at the first one found.
  for (i16 index = 1; index <= kMostCodecs; ++index) {
    u32 codec = 0;
    if (const Status status = CallVideoOutputGetIndexedCodec(output->target, index, &codec))
      return status;
    if (codec == 0) break;
    if (!codecs) codecs = NewHandle({});
    if (const Status status = HostHandleAppend(&codec, codecs.Get(), sizeof codec)) return status;
  }
  *list = codecs.Take();
  if (zero) *zero = 0;
  return kSuccess;
}

// ---- Drawing ----

Status MakeWorld(Output& output) {
  constexpr u16 kOfVideoOutput = 0x2000;
  void* pixels = nullptr;
  i32 rowBytes = 0;
  Owned<ColourTable, HostColourTableRelease> colours;
  DisplayMode mode;
  if (const Status status = FetchModes(output)) return status;
  if (const Status status =
          CallVideoOutputGetDisplayValues(output.target, &pixels, &rowBytes, colours.Out()))
    return status;
  if (const Status status = ReadMode(output.modes.Get(), output.mode, mode)) return status;

  OwnedOffscreen world;
  if (const Status status = HostOffscreenNewFromPixels(world.Out(), mode.pixelFormat, &mode.bounds,
                                                       colours.Get(), nullptr, 0, pixels, rowBytes))
    return status;
  const PixMapHandle map = HostOffscreenPixmap(world.Get());
  (*map)->flags |= kOfVideoOutput;
  (*map)->horizontalResolution = mode.resolution[0];
  (*map)->verticalResolution = mode.resolution[1];
  HostPixmapSetGamma(map, mode.gamma);
  // The offscreen is kept only once the host has accepted it. After a failure the local one is
  // destroyed, and the next request tries again.
  if (const Status status = Attach(output, world.Get())) return status;
  output.world = std::move(world);
  return kSuccess;
}

ComponentResult GetOffscreen(Output* output, Offscreen* world) {
  if (!world) return kBadParameter;
  // A second request returns the same offscreen. The output keeps ownership, so the pointer is
  // good until End, and after any failure here the caller gets null.
  const Status status = !output->begun  ? kOutputNotBegun
                        : output->world ? kSuccess
                                        : MakeWorld(*output);
  *world = output->world.Get();
  return status;
}

ComponentResult SetEchoPort(Output* output, Port port) {
  // Stored first because Attach reads it. Before Begin a port is only remembered; during a use it
  // is attached at once. A null port keeps an existing offscreen attached without an echo, and
  // otherwise detaches.
  output->echoPort = port;
  output->echoPortWasChosen = true;
  if (output->world || (port && output->begun)) return Attach(*output, output->world.Get());
  Detach(*output);
  return kSuccess;
}

ComponentResult ForgetEchoChoice(Output* output) {
  output->echoPortWasChosen = false;
  return kSuccess;
}

ComponentResult SetDefaultEchoPort(Output* output, Port port, i32 ignore) {
  return ignore || output->echoPortWasChosen ? kSuccess : SetEchoPort(output, port);
}

// ---- The instance ----

ComponentResult Open(void*, Instance self) {
  Output* const output = NewInstanceRecord<Output>(self);
  if (!output) return kOutOfMemory;
  // The instance is its own target until a component standing on it takes over.
  output->target = self;
  if (const Status status = output->inUse.Find(self)) return status;
  return CallVideoOutputSetClientName(self, nullptr);
}

// The target ends the use, unless it is too far gone to pass that on.
ComponentResult Close(Output* output, Instance) {
  if (output) Detach(*output);
  // The target's End normally comes back here and clears the use, and the direct call after it
  // then finds nothing to do. If it did not come back, that call still frees the output.
  if (output && output->begun) CallVideoOutputEnd(output->target);
  if (output) End(output);
  return FreeInstanceRecord(output);
}

ComponentResult SetTarget(Output* output, Instance target) {
  output->target = target;
  ComponentSpec spec{};
  if (const Status status = HostComponentGetDescription(target, &spec)) return status;
  // The id is taken from the target's component description. A use already begun keeps the id it
  // was entered with.
  output->id = spec.flagsMask;
  return kSuccess;
}

ComponentResult Refuse(Output*, void*, void*) { return kSelectorUnsupported; }

// clang-format off
using Selectors = SelectorTable<
    On<-6, SetTarget>, Version<0x00010013>, CanDo, On<-2, Close>, On<-1, Open>,
    On<2, GetHolderName>, On<3, SetClientName>, On<4, GetClientName>, On<5, Begin>, On<6, End>,
    On<7, SetMode>, On<8, GetMode>, On<10, GetModeAtoms>, On<11, SetModeAtoms>, On<12, GetOffscreen>,
    On<17, GetIndexedCodec>, On<18, SetEchoPort>, On<19, ListCodecs>, On<20, ForgetEchoChoice>,
    On<21, SetDefaultEchoPort>, On<22, Refuse>>;
// clang-format on

}  // namespace

EXPORTED ComponentResult BaseVideoOutputComponentDispatch(ComponentParamBlock* block,
                                                          void* storage) {
  // Unlike a component that stands on another, this one names no base to pass calls on to.
  return Dispatch<Selectors>(block, storage);
}

}  // namespace video_output
