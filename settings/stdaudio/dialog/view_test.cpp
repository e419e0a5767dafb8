/*
 * Tests what the dialog shows and how its choices act, without a window. Views are made within a
 * session and written out as short strings by Listed and Labels, so that a whole list is compared
 * at once. Further tests give hand-made dictionaries, lists and metrics straight to the parameter,
 * choice and layout code, to reach cases that a codec does not readily offer.
 */
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/dialog/panel_layout.h"
#include "settings/stdaudio/dialog/session_testing.h"
#include "settings/stdaudio/dialog/view_making.h"

namespace stdaudio {
namespace {

using AudioView = HostTest;

// Narrows each unit to a char, which is enough for the ASCII texts compared here.
std::string Plain(const Text& text) { return {text.begin(), text.end()}; }

// The chosen entry stands in brackets, disabled ones in parentheses.
std::string Listed(const ChoiceList& list) {
  std::string words;
  for (int i = 0; i < list.Count(); ++i) {
    const Entry& entry = list.entries[i];
    const std::string text = Plain(entry.text);
    words += i == 0 ? "" : "|";
    // The brackets are tried first, so a chosen entry shows them even when it is disabled.
    words += i == list.chosen                       ? '[' + text + ']'
             : entry.isEnabled || entry.isSeparator ? text
                                                    : '(' + text + ')';
  }
  return words;
}

// Writes each group's title in angle brackets and its rows' labels after it, with nothing between
// them.
std::string Labels(const Panel& panel) {
  std::string words;
  for (const Group& group : panel.groups) {
    words += '<' + Plain(group.title) + '>';
    for (const Row& row : group.rows) words += Plain(row.label);
  }
  return words;
}

View ViewOf(Session& session, ParameterFilter filter = {}) {
  View view;
  EXPECT_EQ(MakeView(session.audio, session.firstFormat, filter, session.texts, view), kSuccess);
  return view;
}

TEST_F(AudioView, ListsFormatsLayoutsAndRatesAndChangesNothing) {
  const AudioClient client;
  client.Convert(Pcm(16, kSignedLittle, 2), Coded('alaw', 2, 11127.27));
  client.Set('crl#', AudioClient::Ids{0x640001, 0x650002, 0x710003, 0x930002});
  // The two numbers are the ends of one range: 11.025, 12 and 16 kHz lie within it and are listed.
  client.Set('crr#', std::vector<f64>{11000, 16000});
  InSession(client, [&](Session& session) {
    const auto before = client.State();
    // A-Law is a legacy format and is here because it is chosen. After the change to linear PCM
    // below it stays as the format with which the session began.
    EXPECT_EQ(Listed(ViewOf(session).formats), "Linear PCM|-|[A-Law 2:1]|AAC|IMA 4:1|Lossless");
    // 11127.27 is no standard rate, so it stands by itself between two lines. Once rate 0 is
    // taken, that entry and its line are gone.
    EXPECT_EQ(Listed(ViewOf(session).rates), "Recommended|-|[11.127]|-|11.025|12.000|16.000");
    // Making views must leave the instance as it was.
    EXPECT_EQ(client.State(), before);

    EXPECT_EQ(TakeFormat(session.audio, 'lpcm'), kSuccess);
    EXPECT_EQ(TakeRate(session.audio, 0), kSuccess);
    const View view = ViewOf(session);
    EXPECT_EQ(Listed(view.formats), "[Linear PCM]|-|A-Law 2:1|AAC|IMA 4:1|Lossless");
    EXPECT_EQ(Listed(view.rates), "[Recommended]|-|11.025|12.000|16.000");
    // Four tags and one line. The line at index 1 shows that the entry before it is a special
    // layout and the one after it an ordinary one.
    ASSERT_EQ(view.layouts.Count(), 5) << Listed(view.layouts);
    EXPECT_TRUE(view.layouts.entries[1].isSeparator);
    EXPECT_EQ(view.layouts.chosen, 3);
    EXPECT_FALSE(view.layouts.entries[4].isEnabled);  // more channels than the input has
  });
}

TEST_F(AudioView, OffersDiscreteChannelsWhereNoLayoutHasAsMany) {
  const AudioClient client;
  client.Set('isbd', Pcm(16, kSignedLittle, 12));
  // Twelve channels without a layout, for which the list has no layout of its own.
  InSession(client, [&](Session& session) {
    const Entry discrete = ViewOf(session).layouts.entries.at(0);
    EXPECT_EQ(ViewOf(session).layouts.chosen, 0);
    EXPECT_EQ(TakeLayout(session.audio, ChannelLayoutRecord::kStereo), kSuccess);
    // The entry depends on the input, not on the output, so it is still there, and equal, after
    // stereo was taken. Its value is a full tag, and taking it brings the twelve channels back.
    EXPECT_EQ(ViewOf(session).layouts.entries.at(0), discrete);
    EXPECT_EQ(TakeLayout(session.audio, static_cast<u32>(discrete.value)), kSuccess);
    EXPECT_EQ(client.Output(), Pcm(16, kSignedLittle, 12));
  });
}

TEST_F(AudioView, OffersWhatLinearPcmCanBe) {
  const struct {
    StreamFormatRecord output;
    const char* depths;
    // One character for each PcmOption in its order: little-endian, float, unsigned, planar. An x
    // means that the box is checked, or enabled.
    std::string_view checked, enabled;
  } cases[] = {
      {Pcm(24, kSignedBig, 2), "8|16|[24]|32|(64)", "....", "x..x"},
      {Pcm(8, kUnsignedSamples, 1), "[8]|16|24|32|(64)", "x.x.", "x.x."},
      {Pcm(32, kCanonical, 2), "(8)|(16)|(24)|[32]|64", "xx.x", "xx.x"},
      {Pcm(64, kFloatBig, 2), "(8)|(16)|(24)|32|[64]", ".x..", "x..x"},
  };
  for (const auto& c : cases) {
    const AudioClient client;
    // With an empty mask the format alone decides which boxes are enabled.
    client.Set('crlp', PcmFlags{0, 0});
    // Hides the unsigned box, which is made from this flag. Its checked and enabled states are
    // still worked out and compared.
    client.Set('chlp', u32{StreamFormatRecord::kSigned});
    client.Convert(Pcm(16, kSignedLittle, 2), c.output);
    InSession(client, [&](Session& session) {
      const PcmSection pcm = ViewOf(session).panel.pcm.value();
      EXPECT_EQ(Listed(pcm.depth.list), c.depths);
      for (int i = 0; i < kPcmOptions; ++i)
        EXPECT_EQ(pcm.options[i],
                  CheckBox(c.checked[i] == 'x', c.enabled[i] == 'x', i == kUnsignedOption))
            << c.depths << " box " << i;
    });
  }
}

TEST_F(AudioView, ShowsTheParametersThatTheFilterAndTheCodecAllow) {
  const AudioClient client;
  client.Set('osbd', Coded('aac ', 2));
  InSession(client, [&](Session& session) {
    const std::string titles = "<Render Settings>Quality:<AAC Encoder Settings>";
    const std::string usual = titles + "Target Bit Rate:Rate Control:";
    const Panel panel = ViewOf(session).panel;
    EXPECT_EQ(Labels(panel), usual);
    // True although the filter leaves the advanced parameter out, so the dialog can tell that
    // there is more to show.
    EXPECT_TRUE(panel.hasAdvancedParameters);
    EXPECT_EQ(Labels(ViewOf(session, {.showsAdvanced = true}).panel), usual + "Noise Shaping:");
    // Hidden and advanced parameters have separate switches: neither brings up the other's.
    EXPECT_EQ(Labels(ViewOf(session, {.showsHidden = true}).panel), usual + "Window Shape:");

    // Group 0 is the render quality, so this is the codec's second row, the rate control. Its
    // value 1 makes the target bit rate disappear from the next view.
    EXPECT_EQ(TakeParameter(session.audio, panel.groups[1].rows[1].parameter, 1), kSuccess);
    EXPECT_EQ(TakeParameter(session.audio, RenderQuality(), 96), kSuccess);
    const Panel after = ViewOf(session).panel;
    EXPECT_EQ(Labels(after), titles + "Rate Control:");
    // 96 is the fourth of the five quality steps.
    EXPECT_EQ(Listed(after.groups[0].rows[0].list), "Faster|Fast|Normal|[Better]|Best");
  });
}

TEST_F(AudioView, ReadsNumbersLimitsAndSlidersAndLeavesOutDuplicates) {
  const auto text = KWStringFromLiteral;
  const auto arrayOf = [](std::initializer_list<KWObject> values) {
    OwnedKW<KWArray> array = NewKWArray();
    for (const KWObject value : values) KWArrayAppend(array.get(), value);
    return array;
  };
  const auto dictionaryOf = [&](std::initializer_list<std::pair<CString, KWObject>> members) {
    OwnedKW<KWDictionary> dictionary = NewKWDictionary();
    for (const auto& [key, value] : members) KWDictionaryStore(dictionary.get(), text(key), value);
    return dictionary;
  };
  const auto one = NewKWNumber(1), seven = NewKWNumber(7);
  // Value and position disagree here on purpose: 1 as a value is the first entry, 1 as a slider's
  // position the second. The list below has to choose 7, so the slider's value counts, as an index
  // from 0. The 1 is missing among the limited values and is therefore disabled.
  const auto level =
      dictionaryOf({{"key", text("Level")},
                    {"available values", arrayOf({one.get(), seven.get(), text("Most")}).get()},
                    {"limited values", arrayOf({seven.get(), text("Most")}).get()},
                    {"current value", one.get()},
                    {"slider value", one.get()}});
  // Has a string among the parameters, which must be passed over. Both converters below share this
  // array.
  const auto parameters =
      arrayOf({level.get(), text("no parameter"), dictionaryOf({{"key", text("Quality")}}).get()});
  const auto converter = [&](CString name) {
    return dictionaryOf(
        {{"converter", text(name)}, {"name", text(name)}, {"parameters", parameters.get()}});
  };
  const auto settings = arrayOf({converter("SampleRateConverter").get(), converter("C").get()});
  DialogTexts texts;
  texts.titlePattern = texts.labelPattern = u"^0:";

  Panel filtered, all;
  AddCodecGroups(settings.get(), {}, texts, filtered);
  AddCodecGroups(settings.get(), {.showsDuplicates = true}, texts, all);
  // By default the whole group of the sample rate converter is left out, and so is the codec's
  // "Quality".
  ASSERT_EQ(Labels(filtered), "<C:>Level:");
  EXPECT_EQ(Labels(all), "<SampleRateConverter:>Level:Quality:<C:>Level:Quality:");
  EXPECT_EQ(Listed(filtered.groups[0].rows[0].list), "(1)|[7]|Most");
  EXPECT_EQ(SetParameter(settings.get(), {u"C", u"Level"}, 7), kSuccess);
  // A key that no parameter has is not an error.
  EXPECT_EQ(SetParameter(settings.get(), {u"C", u"Other"}, 3), kSuccess);
  // The new value went to the slider's key alone; the current value is still 1.
  EXPECT_TRUE(KWObjectsEqual(KWDictionaryValue(level.get(), text("slider value")), seven.get()));
  EXPECT_TRUE(KWObjectsEqual(KWDictionaryValue(level.get(), text("current value")), one.get()));
}

TEST_F(AudioView, AMoveMeansTheNextEnabledEntryInItsDirection) {
  const Entry on{}, off{{}, 0, false};
  const ChoiceList list{{off, on, off, on, off, off, on, off}, 3};
  // From entry 3, index 2 is disabled and leads on to 1, while 4 and 5 lead to 6. At 0 and 7 the
  // search runs off the list, and the answer is the chosen entry.
  const int meant[] = {3, 1, 1, 3, 6, 6, 6, 3};
  for (int index = 0; index < list.Count(); ++index) EXPECT_EQ(list.Meant(index), meant[index]);
}

TEST_F(AudioView, ATypedRateIsAnApplicableNumberAndNothingElse) {
  // A 0 stands for a text that must be refused. Spaces around a number and a comma as its decimal
  // mark are accepted; "96" is a proper number, but no applicable rate for this output.
  // "Recommended" leads to the input's 32000.
  const std::pair<Text, f64> cases[] = {{u"22.05", 22050},
                                        {u" 22,05 ", 22050},
                                        {u"8", 8000},
                                        {u"22.05x", 0},
                                        {u"22 05", 0},
                                        {u"", 0},
                                        {u"0", 0},
                                        {u"-8", 0},
                                        {u"96", 0},
                                        {u"1e1", 0},
                                        {u"Recommended", 32000}};
  const AudioClient client;
  client.Convert(Pcm(16, kSignedLittle, 2, 32000), Coded('aac ', 2, 44100));
  InSession(client, [&](Session& session) {
    for (const auto& [text, rate] : cases) {
      // Starts each case from 44100, so a refused text can be told from one that kept the rate of
      // the case before.
      TakeRate(session.audio, 44100);
      EXPECT_EQ(TakeTypedRate(session.audio, text, session.texts), rate ? 0 : kBadSoundFormat);
      EXPECT_EQ(client.Output().sampleRate, rate ? rate : 44100) << Plain(text);
    }
  });
}

TEST_F(AudioView, FloatsGetNoSignedFlagFromTheirDepth) {
  const AudioClient client;
  client.Set('osbd', Pcm(32, kFloatLittle, 2));
  // A change of depth must leave the format a float one: the flags have to equal those of a 64-bit
  // float format as such.
  EXPECT_EQ(TakeDepth(RecordOfClient(client), 64), kSuccess);
  EXPECT_EQ(client.Output(), Pcm(64, kFloatLittle, 2));
}

TEST_F(AudioView, ThePanelsPiecesLieInColumnsAndMakeTheFrameGrow) {
  // Each character is 5 wide, so "Label:" takes 30 and "unit" 20. Both labels get the width of the
  // longer one, and the lists start together at 58. The first list ends at 278, 6 before the unit
  // at 284. The second is as narrow, though its row has no unit.
  Panel panel{{{u"Title", {{u"Label:", {}, u"unit"}, {u"L:", {}}}}}, false, {}, {}};
  PanelMetrics metrics{{10, 100, 300, 113}, {80, 0, 60, 20}, {}, [](const Text& text) {
                         return Extent{5 * static_cast<int>(text.size()), 13};
                       }};
  metrics.checkBoxes.fill({80, 0, 100, 15});
  std::vector<Box> boxes;
  for (const Piece& piece : LayOut(panel, metrics).pieces) boxes.push_back(piece.box);
  EXPECT_EQ(boxes, (std::vector<Box>{{16, 116, 25, 13},
                                     {22, 148, 30, 13},
                                     {58, 143, 220, 16},
                                     {284, 148, 20, 13},
                                     {22, 178, 30, 13},
                                     {58, 173, 220, 16}}));
  EXPECT_EQ(LayOut(panel, metrics).growth, 4);  // it ends 10 pixels above the frame's end
  metrics.frame.height += 10;
  // Ten more pixels are more than the 4 that were needed; the growth is then 0, not negative.
  EXPECT_EQ(LayOut(panel, metrics).growth, 0);

  panel.groups[0].rows[0].unit.clear();
  panel.pcm.emplace().options[kFloatOption].isHidden = true;
  const std::vector<Piece> pieces = LayOut(panel, metrics).pieces;
  ASSERT_EQ(pieces.size(), 11u);
  // Without any unit in the group the lists reach to 304, where the unit ended before.
  EXPECT_EQ(pieces[2].box.Right(), 304);
  // Pieces 8 and 9 are the boxes before and after the hidden float box. They lie two steps of 20
  // apart, so a hidden box keeps its place and only its piece is left out.
  EXPECT_EQ(pieces[9].box.top - pieces[8].box.top, 2 * (15 + 5));
}

}  // namespace
}  // namespace stdaudio
