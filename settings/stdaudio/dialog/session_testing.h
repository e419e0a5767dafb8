#pragma once

#include "settings/stdaudio/dialog/session.h"
#include "settings/stdaudio/stdaudio_testing.h"

namespace stdaudio {

inline Audio& RecordOfClient(const AudioClient& client) {
  return *static_cast<Audio*>(HostComponentGetStorage(client));
}

// Runs a session without a window; it ends with OK.
inline void InSession(const AudioClient& client, const std::function<void(Session&)>& use) {
  const auto show = [&](Session& session) {
    use(session);
    return kSuccess;
  };
  EXPECT_EQ(Session::Run(RecordOfClient(client), show), kSuccess);
}

}  // namespace stdaudio
