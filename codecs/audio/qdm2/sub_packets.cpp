/*
 * Turns rows of the envelope and selected tones into codes in a payload. A row becomes a first
 * value and straight pieces; tones become waits, distances in frequency and one or two voices.
 * Both writers clear the payload first, so each call yields a complete sub-packet content.
 * WriteTones handles one level at a time and relies on tones sorted by level, time and frequency.
 */
#include "codecs/audio/qdm2/sub_packets.h"

#include <algorithm>

#include "codecs/audio/qdm2/quantisers.h"

namespace audio::qdm2 {
namespace {

// ---- Envelope ----

bool IsStraight(const Envelope::Row& row, int from, int to) {
  // Division cuts off fractions, so 0, 0, 1 counts as straight: the middle is 0 + 1 * 1 / 2 = 0.
  for (int i = from + 1; i < to; ++i)
    if (row[i] != row[from] + (i - from) * (row[to] - row[from]) / (to - from)) return false;
  return true;
}

// Its first value, then straight pieces: the length of each, and how far it falls.
void WriteRow(const Envelope::Row& row, Payload& payload) {
  const CodeTables& codes = Codes();
  payload.Put(codes.envelopeStart.Of(row[0]));
  // Each piece starts where the last one ended, and is drawn out as far as it stays straight. The
  // row 0, 0, 0, 9 starts with a piece of two slots that falls by 0, then one slot that falls by
  // -9.
  for (int from = 0, to = 1; to < Envelope::kSlots; from = to++) {
    while (to + 1 < Envelope::kSlots && IsStraight(row, from, to + 1)) ++to;
    const int fall = row[from] - row[to];
    payload.Put(codes.envelopeRun.Of(to - from - 1));
    // Signs are folded into the lowest bit: 0, -1, 1, -2 become 0, 1, 2, 3.
    payload.Put(codes.envelopeStep.Of(fall >= 0 ? 2 * fall : -2 * fall - 1));
  }
}

// ---- Tones ----

// Positions 0 and 1 move on in time; all others tell a tone's distance from the one below.
void WriteWait(const CodeTable& positions, int places, Payload& payload) {
  constexpr int kOnePlace = 0, kEightPlaces = 1;
  for (; places >= 8; places -= 8) payload.PutByClass(positions, kEightPlaces);
  for (; places > 0; --places) payload.PutByClass(positions, kOnePlace);
}

// The louder voice goes first, the other as its difference from that.
void WriteVoices(const Tone& tone, bool sendsLeft, bool sendsRight, int channels,
                 Payload& payload) {
  const CodeTables& codes = Codes();
  const bool sendsBoth = sendsLeft && sendsRight;
  // On a tie the left leads. The leading voice is at least as loud, so the difference sent below
  // is not negative.
  const bool rightLeads =
      sendsBoth ? tone.voices[0].amplitude < tone.voices[1].amplitude : sendsRight;
  const Voice leading = tone.voices[rightLeads], other = tone.voices[!rightLeads];
  if (channels > 1) payload.Put({2u * sendsBoth + rightLeads, 2});
  payload.Put(codes.amplitude.Of(leading.amplitude));
  payload.Put({leading.phase, 3});
  if (!sendsBoth) return;
  payload.Put(codes.amplitudeDifference.Of(leading.amplitude - other.amplitude));
  // Wraps round the turn: phases 1 and 6 give -5, sent as 3.
  payload.Put(codes.phaseDifference.Of((leading.phase - other.phase) & (kPhases - 1)));
}

}  // namespace

void WriteEnvelope(std::span<const Envelope::Row> rows, Payload& payload) {
  payload.Clear();
  for (const Envelope::Row& row : rows) WriteRow(row, payload);
}

void WriteTones(SelectedTones selected, int level, int channels, Payload& payload) {
  const CodeTable& positions = Codes().position[level];
  const auto levelOf = [](const RankedTone& tone) { return tone.place.level; };
  payload.Clear();
  int start = 0, frequency = 0;
  for (const auto& [place, tone, ranks] :
       std::ranges::equal_range(selected.tones, level, {}, levelOf)) {
    const bool sendsLeft = ranks[0] < selected.voices, sendsRight = ranks[1] < selected.voices;
    if (!sendsLeft && !sendsRight) continue;
    if (std::max(tone.voices[0].amplitude, tone.voices[1].amplitude) < kAmplitudeOfOne) continue;
    // A new place starts counting frequencies from 0 again.
    if (place.start > start) {
      WriteWait(positions, (place.start - start) >> level, payload);
      start = place.start;
      frequency = 0;
    }
    // Frequencies start at 1 and rise within a place, so this is at least 2 and cannot be taken
    // for a wait.
    payload.PutByClass(positions, tone.frequency - frequency + 1);
    frequency = tone.frequency;
    WriteVoices(tone, sendsLeft, sendsRight, channels, payload);
  }
  // Waits out the frame, even if no tone was written: 16 steps at level 0 are two waits of eight.
  WriteWait(positions, (kFrameSteps - start) >> level, payload);
}

}  // namespace audio::qdm2
