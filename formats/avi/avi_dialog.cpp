/*
 * Lets the user switch video and sound on or off and set the compression of each before an export.
 * RunExportDialog shows the present settings as summaries, then runs the dialog on a copy of them;
 * the two settings buttons edit that copy and its summary. The copy replaces the caller's settings
 * only once the dialog has ended in success.
 */
#include "formats/avi/avi_dialog.h"

#include "dialogs/dialog_runner.h"
#include "dialogs/media_groups.h"
#include "dialogs/settings_summary.h"
#include "dialogs/test_picture.h"
#include "export/movie/settings_bridge.h"
#include "export/offers.h"
#include "export/track_search.h"

namespace avi {
namespace {

constexpr i16 kDialog = -19173;
// Item numbers in the dialog, counted on from 3, so kVideoButton is 5 and kSoundPane is 8. A name
// put in between shifts those after it.
enum Item : i16 {
  kVideoBox = 3,
  kSoundBox,
  kVideoButton,
  kSoundButton,
  kVideoPane,
  kSoundPane,
  kVideoFrame,
  kSoundFrame,
};

constexpr FourCC kVideoCodecs[] = {'raw ', 'cvid', 'msvc', 'WRLE', 'YVU9', 'IV31', 'IV32',
                                   'IV41', 'IV50', 'dvc ', 'dvcp', 'dvpp', 'dv5n', 'dv5p'};
constexpr FourCC kSoundFormats[] = {'raw ', 'ulaw', 'alaw', 0x6D730002, 0x6D730011};

// Each of these two leaves the settings as they are, unless the user confirms.
void AskForVideo(Movie movie, Track track, Settings& settings, std::string& summary) {
  OwnedInstance video;
  if (OpenVideoSettings(settings, video) != kSuccess) return;
  exporting::OfferOnly(kVideoCodecs, video.Get());
  // The summary changes only after the new settings were taken, so a cancelled choice does not
  // reach the pane.
  if (RequestSettingsForMovie(video.Get(), movie, track) == kSuccess &&
      exporting::TakeFlatSettings('imag', video.Get(), settings.video) == kSuccess)
    summary = SummaryOf(video.Get());
}

void AskForSound(Settings& settings, std::string& summary) {
  OwnedInstance sound;
  if (OpenSoundSettings(settings, sound) != kSuccess) return;
  exporting::OfferOnly(kSoundFormats, sound.Get());
  if (CallStdCompressionRequestImageSettings(sound.Get()) == kSuccess &&
      exporting::TakeFlatSettings('soun', sound.Get(), settings.sound) == kSuccess)
    summary = SummaryOf(sound.Get());
}

// Opens both instances before it writes a summary, so a failure leaves both groups as they were.
Status Summarise(const Settings& settings, MediaGroups& groups) {
  OwnedInstance video, sound;
  if (const Status status = OpenVideoSettings(settings, video)) return status;
  if (const Status status = OpenSoundSettings(settings, sound)) return status;
  groups.video.summary = SummaryOf(video.Get());
  groups.sound.summary = SummaryOf(sound.Get());
  return kSuccess;
}

}  // namespace

Status RunExportDialog(Instance exporter, Movie movie, Track track, Settings& settings) {
  // A lone track stands for its movie. Without this the checks below would take both kinds as
  // present, as they do when there is neither movie nor track.
  if (!movie && track) movie = HostTrackGetMovie(track);
  MediaGroups groups{{{kVideoBox, kVideoFrame, kVideoPane, {kVideoButton}},
                      !movie || exporting::IsSeen(movie, track),
                      settings.exportsVideo},
                     {{kSoundBox, kSoundFrame, kSoundPane, {kSoundButton}},
                      !movie || exporting::IsHeard(movie, track),
                      settings.exportsSound}};
  if (const Status status = Summarise(settings, groups)) return status;
  Settings chosen{.exportsVideo = settings.exportsVideo,
                  .exportsSound = settings.exportsSound,
                  .video = CopyOfHandle(settings.video.Get()),
                  .sound = CopyOfHandle(settings.sound.Get())};

  const auto apply = [&](const Hit& hit) {
    groups.Apply(hit);
    if (hit.item == kVideoButton) AskForVideo(movie, track, chosen, groups.video.summary);
    if (hit.item == kSoundButton) AskForSound(chosen, groups.sound.summary);
    return Reaction{};
  };
  ModalDialog dialog(exporter, kDialog);
  if (const Status status = RunDialogItems(
          dialog, [&] { return groups.Show(); }, apply, HooksFor(groups)))
    return status;
  // While the dialog runs, the switches change in groups alone, so they must be carried over
  // before chosen is moved out.
  groups.video.StoreSwitch(chosen.exportsVideo);
  groups.sound.StoreSwitch(chosen.exportsSound);
  settings = std::move(chosen);
  return kSuccess;
}

}  // namespace avi
