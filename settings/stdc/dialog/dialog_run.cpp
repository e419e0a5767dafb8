/*
 * Runs the settings items in a dialog, either the component's own or a client's: it links the
 * Choices, the items on screen, the panel of the chosen compressor and the preview. Install fills
 * the offer, lays out the items and loads the values. After that Show brings the items in line
 * with choices_, while ReadFields takes typed text the other way. TakeCompressor has to follow a
 * new compressor, and RemoveCodecPanel to come before the change, since the panel's settings
 * belong to the one chosen until then. Validate checks and keeps the numbers at the end.
 */
#include "settings/stdc/dialog/dialog_run.h"

#include "dialogs/dialog_items.h"
#include "dialogs/drawing_in.h"
#include "dialogs/number_fields.h"
#include "host/image_codec_calls.h"
#include "host/settings_panel_calls.h"
#include "host/text.h"
#include "settings/stdc/dialog/fields.h"
#include "settings/stdc/dialog/layout.h"
#include "settings/stdc/dialog/offer.h"
#include "settings/stdc/handlers.h"
#include "support/no_throw.h"

namespace stdc {

namespace {

using settings::CodecOptions;

constexpr i16 kLabelSize = 12;

// The record of a panel's dialog is its client's, so runs are found here.
std::vector<DialogRun*> installed;

constexpr std::pair<Item, i16> kMenus[] = {{kCompressorPopup, -19071},
                                           {kDepthPopup, -19070},
                                           {kLimitKindPopup, -19069},
                                           {kFrameRatePopup, -19068}};

// The compressors of one manufacturer have a dialog if they have settings, whatever they say.
CodecOptions OptionsOf(const CompressorEntry& entry) {
  if (entry.manufacturer != 'rops' && entry.manufacturer != 'ROPS')
    return settings::CodecOptionsOf(entry.component);
  const bool hasSettings = CallImageCodecGetSettings(entry.component, NewHandle({}).Get()) == 0;
  return hasSettings ? CodecOptions::kDialog : CodecOptions::kNone;
}

}  // namespace

// ---- Beginning and end ----

DialogRun::DialogRun(Settings* settings, Dialog dialog, i16 firstItem)
    : settings_(*settings),
      client_(settings->panelClient),
      dialog_(dialog),
      firstItem_(firstItem),
      shown_(dialog, DrawItem, firstItem) {
  installed.push_back(this);
}

DialogRun::~DialogRun() {
  // Taken out first, so that a drawing call during the clean-up no longer reaches this run.
  std::erase(installed, this);
  // The controls have to let go of the menus before menus_ itself is destroyed, which happens
  // after this body.
  for (const auto& [popup, id] : kMenus)
    HostControlSetMenu(GetDialogControl(dialog_, Number(popup)), nullptr, 0);
  // The same items may be installed again.
  for (i16 item = 1; item <= kLastItem; ++item)
    if (const ItemState* state = shown_.Find(item))
      MoveDialogItem(dialog_, Number(item), 0, -state->down);
  settings_.clientCompressors.clear();
}

// Menus that are found by their number would be shared with every other run.
Status DialogRun::GiveMenus() {
  for (const auto& [popup, id] : kMenus) {
    const Control control = GetDialogControl(dialog_, Number(popup));
    if (!control || !menus_.emplace_back(HostMenuGet(id))) return kNoDialog;
    HostControlSetMenu(control, menus_.back().Get(), id);
  }
  return kSuccess;
}

ComponentResult DialogRun::Install(u32 flags, const Values& values, bool forRecord) {
  Offer& offer = choices_.offer;
  // Whether rates are in kilobits is a matter of the stored preference, and the caller's bit for
  // it is ignored.
  offer.flags = (flags & ~kPrefKilobits) | (settings_.prefFlags & kPrefKilobits);
  offer.withDataRate = withCodecOptions_ = !forRecord;
  if (const ComponentResult result = FillOffer(settings_, &offer)) return result;
  if (const Status status = GiveMenus()) return status;
  appearance_ = ReadTexts(offer.flags, client_);
  if (!client_ && settings_.dialogClient.hook)
    appearance_.clientButton = TextOf(settings_.dialogClient.buttonName);

  const DrawingIn drawing(dialog_);
  client_ ? LayOutPanel(dialog_, firstItem_, offer) : LayOutDialog(dialog_, offer);
  for (const i16 item : {kCompressorFrame, kMotionFrame, kPassesFrame, kPreview})
    SetDialogItemProc(dialog_, Number(item), DrawItem);
  // The remainder takes out the offset of items that are hidden, so the row heights come out the
  // same for them.
  const auto top = [this](Item item) {
    return GetDialogItemRect(dialog_, Number(item)).top % kHiddenItemOffset;
  };
  appearance_.depthRowHeight = top(kQualityTitle) - top(kDepthPopup);
  appearance_.qualityRowHeight = top(kCodecArea) - top(kQualityTitle);

  // One slot for each offered compressor, looked up by the chosen index; the slots must exist
  // before options are taken.
  codecSettings_.resize(offer.compressors.size());
  choices_.Load(values);
  if (!forRecord) TakeStoredOptions(values.sptl.codecType);
  TakeCompressor();

  // In a client's dialog a field that has the focus already keeps it. Otherwise typing starts in
  // the frame rate, or in the key frames if that is fixed and they are in use.
  if (offer.Has(kPrefSequence) && !(client_ && HostDialogFocusItem(dialog_)))
    Select(offer.Has(kPrefFixedFrameRate) && choices_.UsesKeyFrames() ? kKeyFramesField
                                                                      : kFrameRateField);
  if (!client_)
    preview_.emplace(dialog_, kPreview, &settings_.testImage, [this] {
      PreviewSettings chosen{choices_.values.sptl, CodecSettings()};
      // The values may hold 0 as the codec when the loaded component was not found; the preview
      // gets the very one that is chosen.
      chosen.sptl.codec = choices_.Chosen().component;
      return chosen;
    });
  return 0;
}

void DialogRun::Load(const Values& values, bool withStoredOptions) {
  const DrawingIn drawing(dialog_);
  ReadFields();
  // Must precede the load, which may choose another compressor: CodecSettings would then be the
  // wrong slot for this panel.
  RemoveCodecPanel();
  choices_.Load(values);
  if (withStoredOptions) TakeStoredOptions(values.sptl.codecType);
  TakeCompressor();
}

// ---- Between the choices and the items ----

void DialogRun::DrawItem(Dialog dialog, i16 item) {
  // The host passes no run, so it is found by its dialog and range of items. With firstItem_ 10,
  // item 13 is the run's item 3.
  for (DialogRun* run : installed)
    if (run->dialog_ == dialog && item > run->firstItem_ && item <= run->Number(kLastItem)) {
      // An exception must not pass through the host that called; failedToDraw_ remembers it
      // instead.
      const Status status = WithoutThrowing([&] {
        run->Draw(item - run->firstItem_);
        return kSuccess;
      });
      run->failedToDraw_ |= status != kSuccess;
      return;
    }
}

void DialogRun::Draw(i16 item) {
  if (item == kPreview) {
    if (preview_) preview_->Draw();
  } else if (const ItemState* label = shown_.Find(item); label && label->text) {
    // A label reads on from a control, and so has its font; the dialog's own is for titles.
    const DrawingIn drawing(dialog_);
    HostTextSetFont(kSystemFont);
    HostTextSetSize(kLabelSize);
    DrawItemLabel(dialog_, Number(item), *label->text);
  } else if (item != kCodecArea) {
    // The item right after a frame holds its title.
    DrawGroupFrame(dialog_, GetDialogItemRect(dialog_, Number(item)), Number(item + 1));
  }
}

void DialogRun::Show() {
  shown_.Refresh(StatesOf(choices_, appearance_));
  // The frame is drawn around this title, so a change of its width calls for drawing the frame
  // again.
  const Rect before = GetDialogItemRect(dialog_, Number(kQualityTitle));
  WidenItemToText(dialog_, Number(kQualityTitle), 2);
  if (!SameRect(before, GetDialogItemRect(dialog_, Number(kQualityTitle))))
    InvalidateDialogItem(dialog_, Number(kQualityFrame));
}

// The host edits the fields, and a client need not tell of it. Typing switches a field on.
void DialogRun::ReadFields() {
  const auto read = [this](Item field, std::string& text) {
    const ItemState* state = shown_.Find(field);
    const std::string typed = GetDialogItemText(dialog_, Number(field));
    if (!state || typed == state->text) return false;
    text = typed;
    return true;
  };
  const bool frameRate = read(kFrameRateField, choices_.frameRateText);
  const bool keyFrames = read(kKeyFramesField, choices_.keyFramesText);
  const bool dataRate = read(kDataRateField, choices_.dataRateText);
  choices_.otherFrameRate |= frameRate;
  choices_.keyFrames |= keyFrames;
  choices_.limitsDataRate |= dataRate;
  if (frameRate || keyFrames || dataRate) Show();
}

void DialogRun::Select(Item field) { SelectWholeField(dialog_, Number(field)); }

// ---- The compressor ----

Handle DialogRun::EnsureCodecSettings() {
  if (!CodecSettings()) codecSettings_[choices_.compressor] = NewHandle({});
  return CodecSettings();
}

void DialogRun::TakeStoredOptions(FourCC storedCodecType) {
  const auto stored = settings_.chain.Find('cdec');
  // The load may have fallen back to a compressor of another type, for which the stored options
  // mean nothing; its slot is then emptied.
  const bool suits = stored && choices_.Chosen().codecType == storedCodecType;
  codecSettings_[choices_.compressor] = suits ? NewHandle(*stored) : OwnedHandle();
}

void DialogRun::RemoveCodecPanel() { codecPanel_.Remove(CodecSettings()); }

// A compressor whose panel fails can still be chosen.
void DialogRun::TakeCompressor() {
  const CodecOptions options =
      withCodecOptions_ ? OptionsOf(choices_.Chosen()) : CodecOptions::kNone;
  appearance_.codecHasDialog = options == CodecOptions::kDialog;
  // The order counts: the corrected qualities go into the items, and the items into place, before
  // a panel is installed in the area that Show may have moved.
  AdjustQualities();
  Show();
  if (options == CodecOptions::kPanel)
    codecPanel_.Install(dialog_, Number(kCodecArea), choices_.Chosen().component,
                        EnsureCodecSettings());
  RefreshPreview();
}

// The compressor makes of the qualities what it can do; one that the host does not know leaves
// that to the owner of the client.
void DialogRun::AdjustQualities() {
  SptlRecord& sptl = choices_.values.sptl;
  TprlRecord& tprl = choices_.values.tprl;
  u32 spatial = sptl.spatialQuality, temporal = tprl.temporalQuality;
  Instance owner = 0;
  const PixMapHandle image = preview_ ? preview_->Image() : nullptr;
  const Rect whole = image ? (*image)->bounds : Rect{};
  // A result other than 0 passes the question on to the panel's owner, with the qualities as they
  // are by then.
  if (HostCodecChooseSettings(image, image ? &whole : nullptr, sptl.depth, sptl.codecType,
                              choices_.Chosen().component, &spatial, &temporal, nullptr) &&
      client_ && CallPanelClientGetOwner(client_, &owner) == 0) {
    constexpr Rect noPreview{};
    u16 unused = 0;
    CallPanelOwnerUpdateDepth(owner, sptl.codecType, sptl.depth, &noPreview, &spatial, &temporal,
                              &unused);
  }
  // The wishes are left alone, so another compressor starts from what the user asked for and not
  // from this correction.
  sptl.spatialQuality = spatial;
  tprl.temporalQuality = temporal;
  if (!client_) return;
  const TprlRecord inUse = Collect(choices_).values.tprl;
  CallPanelClientSetCompressor(client_, sptl.depth, sptl.codec, spatial, inUse.temporalQuality,
                               inUse.keyFrameRate);
}

void DialogRun::RefreshPreview() {
  if (preview_) preview_->Refresh();
}

void DialogRun::FollowTestImage() {
  if (preview_) preview_->FollowImage();
}

Bool8 DialogRun::FilterCodecDialog(Dialog dialog, Event* event, i16*) {
  WithoutThrowing([&] {
    // The callback is not told its run either, so the one that has a compressor's dialog open is
    // looked up.
    const auto found = std::ranges::find_if(installed, &DialogRun::inCodecDialog_);
    if (found == installed.end()) return kSuccess;
    DialogRun& run = **found;
    const settings::DialogClient& client = run.settings_.dialogClient;
    i16 ignored = 0;
    // Windows behind the compressor's dialog still need their updates: a run in a client's dialog
    // handles them itself, the other one offers them to the client's filter.
    if (run.client_ && (event->kind == Event::kUpdate || event->kind == Event::kActivate))
      run.HandleEvent(event, &ignored);
    else if (!run.client_ && event->kind == Event::kUpdate && client.filter)
      client.filter(dialog, event, &ignored, client.refCon);
    return kSuccess;
  });
  // False leaves the event to the compressor's dialog, which goes on to handle it itself.
  return false;
}

// ---- Back to values ----

Values DialogRun::CurrentValues() {
  const DrawingIn drawing(dialog_);
  ReadFields();
  return Collect(choices_).values;
}

void DialogRun::PointAt(Item field) {
  const NumberForm form = field == kFrameRateField ? NumberForm::kFixed : NumberForm::kWhole;
  if (field != kDataRateField && CheckFieldCharacters(dialog_, Number(field), form)) return;
  if (GetDialogItemText(dialog_, Number(field)).empty())
    SetDialogItemText(dialog_, Number(field), "0");
  Select(field);
}

bool DialogRun::Validate() {
  const DrawingIn drawing(dialog_);
  ReadFields();
  const Collected collected = Collect(choices_);
  // Checks come before changes: a refused field or an invalid panel returns before the panel is
  // saved and the numbers are kept.
  if (collected.refusedField) {
    PointAt(static_cast<Item>(collected.refusedField));
    return false;
  }
  if (!codecPanel_.IsValid()) return false;
  codecPanel_.Save(CodecSettings());
  KeepNumbers(choices_, collected.values);
  choices_.values.mpes.option = 0;  // of no use once the dialog is accepted
  // A last correction, which in a client's dialog also tells the client the final settings.
  AdjustQualities();
  return true;
}

}  // namespace stdc
