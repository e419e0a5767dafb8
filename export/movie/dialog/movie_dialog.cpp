/*
 * Runs the export dialog on a working copy of the exporter's settings. RunExportDialog opens the
 * dialog and gives it to a DialogRun, which joins the choices, the settings components and the
 * filter to the items. A hit first updates the choices, then opens what its button stands for, and
 * then renews the summaries that this may have changed. The copy moves into the exporter when the
 * dialog ends with success.
 */
#include "export/movie/dialog/movie_dialog.h"

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_runner.h"
#include "dialogs/resource_texts.h"
#include "export/movie/dialog/codec_dialogs.h"
#include "export/movie/dialog/filter_dialog.h"
#include "export/movie/dialog/movie_choices.h"
#include "export/movie/dialog/texts.h"
#include "export/movie/hint_exporter.h"
#include "export/track_search.h"
#include "export/video/frame_filter.h"
#include "host/handle_bytes.h"
#include "settings/image_compressors.h"

namespace exporting {
namespace {

constexpr i16 kDialog = -19177;

// A zero field in a component search matches anything, so codec 0 would find any transcoder and is
// turned away first.
bool HasTranscoderTo(FourCC codec) {
  const ComponentSpec transcoders{'imtc', 0, codec, 0, 0};
  return codec != 0 && HostComponentNextMatch(0, &transcoders) != 0;
}

// The hint exporter starts from the present hints, which are replaced only when every step
// succeeds. Its Cancel comes as a flag beside kSuccess, so the status alone would not show it.
void AskForHints(Component hintExporter, OwnedHandle& hints) {
  OwnedInstance hinter;
  OwnedHandle chosen;
  Bool8 cancelled = false;
  if (OpenHintExporter(hintExporter, hints.Get(), hinter) == kSuccess &&
      CallMovieExporterDoUserDialog(hinter.Get(), nullptr, nullptr, 0, 0, &cancelled) == kSuccess &&
      !cancelled && CallMovieExporterGetSettings(hinter.Get(), chosen.Out()) == kSuccess)
    hints = std::move(chosen);
}

// Joins the choices to the host. Summaries are made when their settings change, never for drawing.
class DialogRun {
 public:
  // Without a movie both kinds count as present, so that settings can be made for movies to come.
  DialogRun(MovieExporter& exporter, Movie movie, Track track, ModalDialog& dialog)
      : exporter_(exporter),
        dialog_(dialog),
        choices_(CopyOf(exporter.settings), !movie || exporter.kind->isSeen(movie, track),
                 !movie || IsHeard(movie, track)),
        codecs_{exporter, movie, track, {sizeof(DialogExtras), 'carb', dialog.Get()}, settings_} {}

  Status Run();

 private:
  void DescribeVideo();
  void DescribeSound() { choices_.groups.sound.summary = codecs_.SoundSummary(); }
  Reaction HandleHit(const Hit& hit);
  void HandOver();

  MovieExporter& exporter_;
  ModalDialog& dialog_;
  MovieChoices choices_;
  // Refers into choices_, and codecs_ is handed it in turn, so these members must stay declared in
  // this order.
  ExportSettings& settings_ = choices_.settings;
  CodecDialogs codecs_;
};

Status DialogRun::Run() {
  // A stored kHinted would have no entry in the shortened popup, so the style starts from kPlain.
  if (!exporter_.hintExporter) {
    RemovePopupEntry(dialog_.Get(), kStylePopup, static_cast<i16>(SaveStyle::kHinted));
    settings_.saveStyle = SaveStyle::kPlain;
  }
  DescribeVideo();
  DescribeSound();
  const Status status = RunDialogItems(
      dialog_, [this] { return choices_.Show(); },
      [this](const Hit& hit) { return HandleHit(hit); }, HooksFor(choices_.groups, kFilterButton));
  if (status == kSuccess) HandOver();
  return status;
}

void DialogRun::DescribeVideo() {
  // The codec decides on the warning above the summary and on the transcoding box, so both are
  // renewed together.
  const FourCC codec = codecs_.VideoCodec();
  std::string summary = codecs_.VideoSummary() + DescribeFilter(exporter_, settings_);
  if (!FindImageCompressor(codec, 0))
    summary = ResourceText(kTexts, kNoCompressor) + '\r' + summary;
  choices_.groups.video.summary = summary;
  choices_.canTranscode = HasTranscoderTo(codec);
}

Reaction DialogRun::HandleHit(const Hit& hit) {
  choices_.Apply(hit);
  if (hit.item == kVideoButton) codecs_.AskForVideo();
  if (hit.item == kFilterButton) AskForFilter(exporter_, codecs_.movie, codecs_.track, settings_);
  if (hit.item == kSizeButton) codecs_.AskForSize();
  if (hit.item == kSoundButton) codecs_.AskForSound();
  if (hit.item == kHintsButton) AskForHints(exporter_.hintExporter, settings_.hints);

  // Compressor, filter and size all show in the video summary, so any of the three buttons renews
  // it.
  if (std::ranges::count(choices_.groups.video.items.buttons, hit.item)) DescribeVideo();
  if (hit.item == kSoundButton) DescribeSound();
  return {};
}

void DialogRun::HandOver() {
  choices_.groups.video.StoreSwitch(settings_.exportsVideo);
  choices_.groups.sound.StoreSwitch(settings_.exportsSound);
  // Secondary settings without their effect would be read back from the atoms as the effect.
  if (EffectTypeOf(settings_.effects[0].Get()) == 0)
    for (OwnedHandle& effect : settings_.effects) effect.Reset();
  // This empties the working copy, so it must stay the last step of a run.
  exporter_.settings = std::move(settings_);
}

}  // namespace

Status RunExportDialog(MovieExporter& exporter, Movie movie, Track track) {
  ModalDialog dialog(exporter.self, kDialog, nullptr, kVideoDialog);
  if (dialog.Failure()) return dialog.Failure();
  return DialogRun(exporter, movie, track, dialog).Run();
}

}  // namespace exporting
