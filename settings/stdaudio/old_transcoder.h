#pragma once

namespace stdaudio {

// Whether this process is a program of version 2.1 of the transcoder that misstated a bit rate.
bool RunsInOldTranscoder();

}  // namespace stdaudio
