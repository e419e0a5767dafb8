#pragma once

#include "formats/importing.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"

// A PICS animation is a file with a 'PICT' resource for each frame, drawn over the one before.
namespace pics {

// What a client has chosen for its imports.
struct Choices {
  // Adds defaults for a first picture, or for none, unless the compression was chosen as a whole.
  Status Complete(PictureHandle first) const;
  // These two go into the compression settings.
  Status ApplyFrameRate() const;
  Status ApplyDescription() const;

  OwnedInstance compression;
  bool compressionChosen = false;  // else each import begins with defaults for its first picture
  Fixed frameRate = 0;
  OwnedHandle description;
  Fixed width = 0, height = 0;  // of a new track; 0 = as the first picture
  OwnedHandle mediaFile;        // an alias for the samples of a new track
};

// Lets the user choose the compression, with the first picture of the current resource file in the
// preview if that is wanted. Answers as the settings' dialog does.
ComponentResult AskForCompression(Choices& choices, bool showsPicture);

// Compresses the pictures of the current resource file into a video track.
Status Import(const Choices& choices, const formats::ImportRequest& request,
              exporting::ProgressClient client, formats::ImportOutcome& outcome);

}  // namespace pics
