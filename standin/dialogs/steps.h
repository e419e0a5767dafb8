#pragma once

#include "standin/dialogs/input_queue.h"

// What a user does, turned into the gestures of the queue. Items are looked up in the dialog that
// is in front when a step's turn comes.

// The looker, if there is one, comes before each step. Throws StepFailure, and posts nothing, when
// the text has something that is no step.
void PostSteps(std::string_view text, std::optional<Looker> looker = std::nullopt);

// A click into the middle of the item, whether that is usable or not.
void PostHit(i16 item, Choice choice);
