/*
 * Runs the video settings dialog and stores what the user chooses. RequestSequenceSettings sets up
 * a rollback, and DialogRun loads the stored values into the choices, shows them through Show and
 * sends hits through Apply. Compressor, depth, quality and panel options are stored while the
 * dialog is open, because the preview compresses from the stored settings; typed rates and limits
 * follow on OK. Whatever was stored meanwhile is undone unless the run ends in success.
 */
#include "dialogs/dialog_items.h"
#include "dialogs/dialog_runner.h"
#include "dialogs/resource_texts.h"
#include "host/handle_bytes.h"
#include "host/rectangles.h"
#include "host/windows.h"
#include "settings/codec_options.h"
#include "settings/compressor_list.h"
#include "settings/image_compressors.h"
#include "settings/player_button.h"
#include "settings/stdvideo/dialog/choices.h"
#include "settings/stdvideo/dialog/preview_frame.h"
#include "settings/stdvideo/rollback.h"

namespace stdvideo {
namespace {

using settings::CodecOptions;

// Callers get a positive 1 for a cancelled dialog, apart from the host's error codes.
constexpr ComponentResult kUserCancelled = 1;
constexpr i16 kTexts = -19070, kTemporalQualityText = 8, kQualityText = 9;

// Joins the choices to the host. The preview compresses with what is stored, so what bears on the
// picture is stored as soon as it is chosen.
class DialogRun {
 public:
  DialogRun(Video& video, ModalDialog& modal) : video_(video), modal_(modal) {}

  Status Run();

 private:
  template <class T>
  void Write(FourCC type, const T& value) {
    // Other results are passed over; running out of memory ends the run by exception, before the
    // rollback is told to keep anything.
    if (video_.Write(type, value) == kOutOfMemory) throw std::bad_alloc();
  }
  Values StoredValues() const;
  OwnedHandle StoredCodecSettings() const;
  void StorePicture();
  void StoreTiming(const Values& values);

  void TakeCompressor(const Values& values);
  void ChooseCompressor(int entry);
  void RunCodecDialog();
  void ShowPicture();
  void BeginPreview();

  Reaction HandleHit(const Hit& hit);
  bool HandleEvent(Event* event, i16* item);
  void Draw(i16 item);

  Video& video_;
  ModalDialog& modal_;
  // Initialised in the order of declaration: modal_ gives the dialog, and the dialog gives the
  // area below.
  const Dialog dialog_ = modal_.Get();
  const Rect codecArea_ = GetDialogItemRect(dialog_, kCodecArea);  // with all shown above it
  Choices choices_;
  settings::CodecPanel panel_;
  // Stays empty without a test image, so it is checked before each use.
  std::optional<settings::preview::Preview> preview_;
};

Status DialogRun::Run() {
  if (const Status status = ListCompressors(video_.self, nullptr, &choices_.compressors))
    return status;
  // Chosen() indexes the list unchecked, so an empty one must not get further.
  if (choices_.compressors.empty()) return kNoHandler;
  // Sorted before the search below, as the chosen compressor is kept as an index into this list.
  SortByName(choices_.compressors);
  choices_.prefFlags = video_.Read<u32>('pref');
  choices_.qualityTitle = ResourceText(kTexts, kQualityText);
  choices_.temporalQualityTitle = ResourceText(kTexts, kTemporalQualityText);

  // Read before StorePicture writes over part of it.
  const Values stored = StoredValues();
  const FourCC codecType = stored.sptl.codecType;
  const Component meant =
      ChosenImageCompressor(stored.sptl.codec, codecType, video_.Read<FourCC>('cmfr'));
  const auto compressor = FindCompressor(choices_, meant, codecType);
  // Has to precede TakeCompressor, which hands the stored options to the panel of the compressor
  // taken instead.
  if (!compressor) Write('cdec', NewHandle({}).Get());  // these were a missing one's options
  choices_.compressor = compressor.value_or(0);
  TakeCompressor(stored);
  // The compressor taken may differ from the stored one, and the preview reads what is stored.
  StorePicture();
  BeginPreview();

  const Status status = RunDialogItems(
      modal_, [this] { return Show(choices_); }, [this](const Hit& hit) { return HandleHit(hit); },
      {.filter = [this](Dialog, Event* event, i16* item) { return HandleEvent(event, item); },
       .draw = [this](Dialog, const ItemState& state) { Draw(state.item); }});
  // A cancelled run leaves here with the picture settings already written; the rollback in
  // RequestSequenceSettings takes them back.
  if (status != kSuccess) return status;
  StoreTiming(Collect(choices_));
  StorePicture();
  return kSuccess;
}

// ---- The stored settings ----

Values DialogRun::StoredValues() const {
  using namespace settings;
  return {video_.Read<SptlRecord>('sptl'), video_.Read<TprlRecord>('tprl'),
          video_.Read<DratRecord>('drat'), video_.Read<HardRecord>('hard'),
          video_.Read<MpesRecord>('mpes'), video_.Read<u8>('bfra')};
}

OwnedHandle DialogRun::StoredCodecSettings() const {
  OwnedHandle stored;
  if (CallStdCompressionGetInfo(video_.stdc, 'cdec', stored.Out()) == kOutOfMemory)
    throw std::bad_alloc();
  // Gives an empty handle where nothing is stored, so callers always have one to pass on.
  return stored ? std::move(stored) : NewHandle({});
}

void DialogRun::StorePicture() {
  Write('sptl', choices_.values.sptl);
  Write('cmfr', choices_.Chosen().manufacturer);
  Write('mpes', choices_.values.mpes);
  const OwnedHandle own = NewHandle({});
  // Written only when the panel reports something saved; otherwise the stored options stay, such
  // as those from a compressor's dialog.
  if (panel_.Save(own.Get())) Write('cdec', own.Get());
}

// Takes the values as an argument because they are either a new compressor's defaults or what
// Collect read from the fields.
void DialogRun::StoreTiming(const Values& values) {
  Write('tprl', values.tprl);
  Write('drat', values.drat);
  Write('bfra', values.reorders);
  Write('hard', values.hard);
}

// ---- The compressor and its picture ----

// A compressor whose panel fails can still be chosen.
void DialogRun::TakeCompressor(const Values& values) {
  const settings::CompressorEntry& chosen = choices_.Chosen();
  const CodecOptions options = settings::CodecOptionsOf(chosen.component);
  choices_.codecHasDialog = options == CodecOptions::kDialog;
  choices_.depths =
      settings::DepthMenu(chosen.depthFlags, choices_.Prefers(settings::kPrefBestDepth));
  Load(choices_, values);

  // The move below is relative, so the area first returns to its original place. Without that, two
  // compressors in a row without a depth row would shift it by -56 instead of -28.
  SetDialogItemRect(dialog_, kCodecArea, codecArea_);
  MoveDialogItem(dialog_, kCodecArea, 0, CodecAreaShift(choices_));
  // Comes after the move, so that the panel is installed where the area now lies.
  if (options == CodecOptions::kPanel)
    panel_.Install(dialog_, kCodecArea, chosen.component, StoredCodecSettings().Get());
}

void DialogRun::ChooseCompressor(int entry) {
  if (entry < 1 || entry > std::ssize(choices_.compressors)) return;
  // The order matters: the old panel goes while its compressor is still the chosen one, the
  // defaults are those of the new one, and the old options are emptied before a new panel could
  // receive them.
  panel_.Remove();
  choices_.compressor = entry - 1;
  const Values defaults = DefaultValues(choices_);
  StoreTiming(defaults);
  Write('cdec', NewHandle({}).Get());
  TakeCompressor(defaults);
  ShowPicture();
}

void DialogRun::RunCodecDialog() {
  const OwnedHandle own = StoredCodecSettings();
  // Answers false to leave events to the usual handling.
  const DialogFilterProc leaveAll = [](Dialog, Event*, i16*) -> Bool8 { return false; };
  // With any other result the options are not written and the stored ones remain.
  if (settings::RunCodecDialog(choices_.Chosen().component, own.Get(), leaveAll) != 0) return;
  Write('cdec', own.Get());
  ShowPicture();
}

void DialogRun::ShowPicture() {
  // Stored first, since refreshing compresses from the stored settings.
  StorePicture();
  if (preview_) preview_->Refresh();
}

void DialogRun::BeginPreview() {
  if (video_.testImage.source.kind == settings::Source::kNone) return;
  const Rect item = GetDialogItemRect(dialog_, kPreview);
  // Leaves one pixel free on each side: an item 100 wide gives a picture 98 wide.
  preview_.emplace(dialog_,
                   RectAt(item.left + 1, item.top + 1, WidthOf(item) - 2, HeightOf(item) - 2),
                   settings::preview::KeepHalving::kIfImageFills,
                   [this](PixMapHandle pixels, settings::preview::CompressedImage* image) {
                     return CompressPreviewFrame(video_, pixels, image);
                   });
  preview_->Take(&video_.testImage);
}

// ---- What the user does and sees ----

Reaction DialogRun::HandleHit(const Hit& hit) {
  const Reaction reaction = Apply(choices_, hit);
  // OK needs both the fields and the compressor's panel to be in order; the panel is asked once
  // the fields pass.
  if (hit.item == kOk && !reaction.refused) return {.refused = !panel_.IsValid()};
  if (hit.item == kPlayerButton) settings::PlayerButtonHit(1);
  if (hit.item == kCompressorPopup) ChooseCompressor(hit.value);
  if (hit.item == kOptionsButton) RunCodecDialog();
  // The panel is asked only about hits that are not the depth or the quality. A change of passes
  // brings no new picture, as the preview uses one pass anyway.
  if (hit.item == kDepthPopup || hit.item == kQualitySlider || panel_.HandleHit(hit.item))
    ShowPicture();
  return reaction;
}

bool DialogRun::HandleEvent(Event* event, i16* item) {
  // The panel comes first; an event it takes goes no further.
  if (panel_.HandleEvent(event, item)) return true;
  Point mouse = event->where;
  HostPointToLocal(&mouse);
  const auto isOver = [&](Item over) { return IsInside(mouse, GetDialogItemRect(dialog_, over)); };
  const bool isClick = event->kind == Event::kMouseDown;

  // Worked out again at each event, so the slider changes the temporal quality just while Option
  // is held over its frame.
  const bool temporal =
      (event->modifiers & Event::kOption) && choices_.HasTemporalQuality() && isOver(kQualityFrame);
  choices_.showsTemporalQuality = temporal;
  const std::string& title = temporal ? choices_.temporalQualityTitle : choices_.qualityTitle;
  // The title on screen shows which quality was last drawn. Once it has been redrawn the texts
  // agree and idle events pass again.
  if (event->kind == Event::kNone && GetDialogItemText(dialog_, kQualityTitle) != title) {
    *item = kQualityTitle;  // a hit that only has the items shown again
    return true;
  }
  // A click into a field also switches its button on.
  for (const auto& [field, button] :
       {std::pair{kKeyFramesField, kKeysEveryButton}, {kDataRateField, kRestrictedRateButton}})
    if (isClick && isOver(field) && GetDialogItemValue(dialog_, button) == 0) {
      *item = button;
      // The click becomes a hit on the button, and Apply answers that by selecting the field. With
      // the button already on, the click goes to the field as usual.
      return true;
    }
  if (!preview_) return false;
  preview_->ShowCursor(mouse, event->modifiers);
  if (isClick && isOver(kPreview)) preview_->Click(mouse, event->modifiers);
  return false;
}

void DialogRun::Draw(i16 item) {
  if (item == kPreview) {
    if (preview_) preview_->Draw();
    return;
  }
  // A frame's title is the next item, as with 40 and 41 for the quality. The compressor's frame is
  // 47 and its title 49, because the corner lies between them.
  const i16 title = item == kCompressorFrame ? i16{kCompressorTitle} : static_cast<i16>(item + 1);
  Rect frame = GetDialogItemRect(dialog_, item);
  // The corner item marks how far down this frame reaches.
  if (item == kCompressorFrame) frame.bottom = GetDialogItemRect(dialog_, kCompressorCorner).bottom;
  WidenItemToText(dialog_, title, 2);
  DrawGroupFrame(dialog_, frame, title);
}

}  // namespace

ComponentResult RequestSequenceSettings(Video* video) {
  if (const ComponentResult result = EnsureSettings(video)) return result;
  // Made before the dialog and so destroyed after it, when nothing can write to the settings any
  // more.
  Rollback rollback(*video);
  if (rollback.Failure()) return rollback.Failure();

  ModalDialog modal(video->self, kDialog, nullptr, kVideoDialog);
  if (modal.Failure()) return modal.Failure();
  const Status status = DialogRun(*video, modal).Run();
  if (status == kSuccess) rollback.Keep();
  return status == kCancelled ? kUserCancelled : status;
}

}  // namespace stdvideo
