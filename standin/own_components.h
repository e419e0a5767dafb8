#pragma once

// The components that the host brings itself, registered before those of any library: each
// NAME_component.cpp here has one such function. Searches go through them in this order.
inline void RegisterOwnComponents() {
#define COMPONENT(enter) \
  void enter();          \
  enter()
  COMPONENT(RegisterBaseCodec);
  COMPONENT(RegisterMatrixMixer);
  COMPONENT(RegisterDataHandlers);
  COMPONENT(RegisterGraphicsExporters);
  COMPONENT(RegisterMediaHandler);
  COMPONENT(RegisterMixer);
  COMPONENT(RegisterPcmConverter);
  COMPONENT(RegisterPlayer);
  COMPONENT(RegisterQdm2Layout);
  COMPONENT(RegisterImageDecoders);
  COMPONENT(RegisterRawCompressor);
  COMPONENT(RegisterSoundFeed);
#undef COMPONENT
}
