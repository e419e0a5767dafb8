#pragma once

#include <optional>
#include <string_view>

#include "host/media.h"
#include "host/media_handler_calls.h"
#include "tool/new_movie_file.h"

struct FirstLabel {
  TimecodeRecord record;
  bool dropsFrames;
};

// From "10:00:00:00", or with ';' before the frames.
std::optional<FirstLabel> ReadLabel(std::string_view text);

// A track that counts the frames of that duration from a label on, and shows its labels in the top
// left corner. False when the rate has no such label.
bool AddTimecodeTrack(NewMovieFile& file, const FirstLabel& first, i32 timeScale, i32 frameDuration,
                      i32 frames);

// Prints the first label, the rate and the source's name, each behind a comma.
void PrintTimecode(Media media);
