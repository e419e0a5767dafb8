#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "settings/stdsound1/instance.h"
#include "support/exported.h"

// StdSound1: the older standard settings for the compression of sound. It keeps a choice and
// compresses nothing itself.
namespace stdsound1 {
namespace {

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Sound>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(Sound* sound, Instance) { return FreeInstanceRecord(sound); }

using Selectors =
    SelectorTable<Version<kVersion>, CanDo, On<-2, Close>, On<-1, Open>, On<10, RequestSettings>,
                  On<21, GetInformation>, On<22, SetInformation>, On<26, GetSummary>,
                  On<27, SettingsToAtoms>, On<28, SettingsFromAtoms>>;

}  // namespace
}  // namespace stdsound1

EXPORTED ComponentResult StdSound1ComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<stdsound1::Selectors>(block, storage);
}
