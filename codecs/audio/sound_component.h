#pragma once

#include <new>
#include <span>

#include "host/component_calls.h"
#include "host/sound_component_calls.h"
#include "runtime/dispatch.h"

// The frame of the sound components. They stand in a chain: each has one source, pulls buffers from
// it, converts them and hands on a buffer of its own. What a component does not answer goes to its
// source. A component is a class and its dispatch function:
//
//   class Decoder : public SoundComponent { ... };
//   EXPORTED ComponentResult NAMEComponentDispatch(ComponentParamBlock* block, void* storage) {
//     return DispatchSoundComponent<Decoder>(block, storage);
//   }
//
// sound_encoder.h and sound_decoder.h hold what coders of whole packets have in common.
namespace audio {

class SoundComponent {
 public:
  virtual ~SoundComponent() = default;

  // Runs once the instance is known to the host. After a failure the host closes it.
  virtual ComponentResult Open() { return 0; }

  virtual ComponentResult GetSourceData(SoundBufferRecord** record) = 0;
  // A refusal is kBadParameter with *actual = the component's own record.
  virtual ComponentResult SetOutput(const SoundBufferRecord& requested,
                                    SoundBufferRecord** actual) = 0;
  virtual ComponentResult SetSource(Instance source);

  // Information types of its own; kSoundInfoUnknown sends the call on to the source.
  virtual ComponentResult GetInfo(FourCC, void*) { return kSoundInfoUnknown; }
  virtual ComponentResult SetInfo(FourCC, const void*) { return kSoundInfoUnknown; }

  // Callers name the settings of an encoder 'evaw'; GetInfo and SetInfo get them as 'wave'.
  virtual bool IsEncoder() const { return false; }

  // The source was stopped: what comes next has nothing to do with the sound before.
  virtual void Reset() {}
  // Forgets all that came from the source and was not used up.
  virtual void DropHeld() { held = nullptr; }

  Instance self = 0;
  Instance source = 0;
  Handle storage = nullptr;           // holds this object
  SoundBufferRecord* held = nullptr;  // the source's record, consumed in place
  SoundBufferRecord output{};

 protected:
  // Sets the source and asks it for the format that the component itself delivers.
  ComponentResult SourceSetRequestOutput(Instance source);
  // Pulls the source's next record into held, which stays null when there is none.
  ComponentResult PullSource();
  // Lowers the held record's count to what its buffer holds.
  void LimitHeldFrames(u32 packetFrames, u32 packetBytes);
  // The held record's next frames, which take up so many bytes. It then no longer has them.
  std::span<const u8> TakeHeldFrames(u32 frames, u32 bytes);
  // Hands out the held record itself: a sound that needs no conversion, or its end.
  ComponentResult PassOn(SoundBufferRecord** record);
  ComponentResult HandOut(u8* buffer, u32 frames, SoundBufferRecord** record);
  // What SetOutput answers.
  ComponentResult Accept(const SoundBufferRecord& requested);
  ComponentResult Refuse(SoundBufferRecord** actual);
  // Takes over the held record's flags, channels and rate.
  void DescribeOutput();
};

// The bytes behind the pointer of a 'wave' setting, which has no length: those of its handle, or as
// many as any chain may have.
std::span<const u8> WaveChainBytes(const void* chain);

// Answers 'wave': stores a new handle with the chain, which the caller owns, at value.
Status NewWaveSettings(std::span<const u8> chain, void* value);

// Makes room for a component's object in a locked handle, in the shared zone while that has space
// to spare.
Status NewConverterStorage(u32 size, Handle* storage);

// ---- Handlers ----

template <class Type>
ComponentResult OpenSoundComponent(void*, Instance self) {
  Handle storage;
  if (const Status status = NewConverterStorage(sizeof(Type), &storage)) return status;
  SoundComponent* component = new (*storage) Type;
  component->self = self;
  component->storage = storage;
  HostComponentSetStorage(self, component);
  return component->Open();
}

// Closes the source too, and with it all that stands behind.
ComponentResult ConverterClose(SoundComponent* component, Instance self);
ComponentResult ConverterSetSource(SoundComponent* component, u32 sourceId, Instance source);
ComponentResult ConverterGetSource(SoundComponent* component, u32 sourceId, Instance* source);
ComponentResult ConverterGetSourceData(SoundComponent* component, SoundBufferRecord** record);
ComponentResult ConverterSetOutput(SoundComponent* component, const SoundBufferRecord* requested,
                                   SoundBufferRecord** actual);
ComponentResult ConverterGetInfo(SoundComponent* component, u32 sourceId, FourCC type, void* value);
ComponentResult ConverterSetInfo(SoundComponent* component, u32 sourceId, FourCC type,
                                 const void* value);
// The same for the components with a table, whose answers are 16 bits wide.
ComponentResult ConverterGetInfo16(SoundComponent* component, u32 sourceId, FourCC type,
                                   void* value);
ComponentResult ConverterSetInfo16(SoundComponent* component, u32 sourceId, FourCC type,
                                   const void* value);
ComponentResult ConverterStopSource(SoundComponent* component, i16 value, u32 value2);
ComponentResult ConverterStartSource(SoundComponent* component, u32 sourceId,
                                     SoundParameterRecord* parameters, u32 flags);

// ---- Dispatch ----

constexpr ComponentResult kConverterVersion = 0x00010115;

// Row: selector -3 of converters. They speak for themselves alone, and answer a question about the
// version with the version.
struct ConverterCanDo {
  static constexpr i16 selector = -3;
  template <class Table>
  static ComponentResult Answer(void*, i16 asked) {
    return asked == -4 ? kConverterVersion : Table::Answers(asked);
  }
  template <class Table>
  static SelectorTableEntry Entry() {
    return {reinterpret_cast<ComponentHandler>(&Answer<Table>), SignatureOf<&Answer<Table>>};
  }
};

// The dispatch function of a converter: only selectors from 256 up go to the source.
template <class Type>
ComponentResult DispatchSoundConverter(ComponentParamBlock* block, void* storage) {
  using Selectors =
      SelectorTable<On<-1, OpenSoundComponent<Type>>, On<-2, ConverterClose>, ConverterCanDo,
                    Version<kConverterVersion>, On<2, ConverterSetSource>,
                    On<3, ConverterGetSource>, On<4, ConverterGetSourceData>,
                    On<5, ConverterSetOutput>, On<259, ConverterGetInfo>, On<260, ConverterSetInfo>,
                    On<262, ConverterStopSource>, On<264, ConverterStartSource>>;
  return DispatchConverter<Selectors, &SoundComponent::source>(block, storage);
}

// The dispatch function of the other sound components: nearly all goes to the source.
template <class Type>
ComponentResult DispatchSoundComponent(ComponentParamBlock* block, void* storage) {
  using Selectors =
      SelectorTable<Unsupported<-6>, Unsupported<-5>, On<-1, OpenSoundComponent<Type>>,
                    On<-2, ConverterClose>, CanDoOrAsk<&SoundComponent::source>,
                    Version<0x00010013>, Unsupported<0>, Unsupported<1>, On<2, ConverterSetSource>,
                    Unsupported<3>, On<4, ConverterGetSourceData>, On<5, ConverterSetOutput>,
                    Unsupported<256>, On<259, ConverterGetInfo16>, On<260, ConverterSetInfo16>,
                    On<262, ConverterStopSource>, On<264, ConverterStartSource>>;
  return DispatchDelegating<Selectors, &SoundComponent::source>(block, storage);
}

}  // namespace audio
