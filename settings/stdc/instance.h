#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "host/dialogs.h"
#include "host/files.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/settings_calls.h"
#include "settings/dialog_client.h"
#include "settings/stdc/data_rate_window.h"
#include "settings/stdc/short_names.h"

namespace stdc {

enum TestImageFlags : u16 { kNoDefaultsFromIt = 4 };

// A compressor that a client wants to see in the dialog's list beside the registered ones.
struct ClientCompressor {
  Component codec;
  FourCC codecType;
  u8 name[32];  // length-prefixed
  u32 depthFlags, capabilityFlags;
};

class DialogRun;
struct Settings;

// One frame on its way through the host's compression.
struct FrameRequest {
  Settings* owner = nullptr;
  PixMapHandle source = nullptr;
  Rect area{};
  Handle* dataOut = nullptr;
  u32* sizeOut = nullptr;
  i16* differenceOut = nullptr;
  CodecCompletionRecord client{};      // no procedure: the client waits for the frame
  CodecCompletionRecord completion{};  // what the host calls when the client does not wait

  u32 keyThreshold = 0;  // difference frames less similar than this become key frames
  u32 milliseconds = 0;  // that it lasts; 0 without a data rate

  u8 similarity = 0;  // to the frame before: 0 key frame, 255 the same
  u32 size = 0;
  bool forcedKey = false;
  bool dropped = false;
  i16 done = 0;  // bits of a CodecCompletionProc
  Status result = kSuccess;
};

// A running compression sequence. Each begins with a new record, so that none inherits anything.
struct Sequence {
  ImageSequence id = nullptr;  // null while none runs
  OwnedHandle data;            // one compressed frame, of the size that the largest can have
  OwnedHandle description;
  Instance codec = 0;  // opened for settings of its own, else 0
  std::optional<DataRateWindow> rateWindow;
  bool firstFramePending = true;
  bool singleFrameOnly = false;
  u32 framesAsked = 0;

  FrameRequest frame;
  bool frameBusy = false;        // while a client does not wait for it
  bool keyFramePending = false;  // the busy frame is to be compressed again
};

// The record of one open instance.
struct Settings {
  Instance self = 0;
  FourCC targetSubtype = 0;  // 'vide' opens the settings for video only
  Instance panelClient = 0;  // in whose dialog the settings are shown; it is told of changes
  bool panelSettingsLoaded = false;

  SettingsChain chain;
  bool settingsChanged = false;  // since the dialog last looked
  // The folder for the passes of a compression ('tmpd') that the client chose. Another one in the
  // chain may have come with stored settings, and nothing is written there.
  std::optional<TmpdRecord> passFolder;

  u32 prefFlags = 0x30;
  bool sequenceRequest = false;  // settings are asked for a sequence, not an image
  u16 compressionFlags = 0x44;   // for the host's compression calls
  u32 compressFlags = 0;
  OwnedHandle colourTable;
  CodecProgressRecord progress{};  // the procedure may be -1, the host's own display

  Point savedWindowPosition{-2, -2};
  settings::DialogClient dialogClient{};
  bool hookTakesRecords = false;  // it came with one; else it takes the instance
  DialogExtras sheet{};
  OwnedHandle allowedTypes;  // codec types, as 'ctyl'
  std::vector<ClientCompressor> clientCompressors;
  TestImage testImage;
  std::shared_ptr<DialogRun> panel;  // while its items are installed

  Sequence sequence;
  bool sequenceEnding = false;  // the last frame is awaited, and no further one is taken
};

}  // namespace stdc
