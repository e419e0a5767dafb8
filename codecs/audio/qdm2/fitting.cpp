#include "codecs/audio/qdm2/fitting.h"

#include <algorithm>
#include <numeric>

#include "codecs/audio/qdm2/sub_packets.h"

namespace audio::qdm2 {
namespace {

// These two answer the bytes that they took.
int WriteAllTones(SelectedTones tones, const Settings& settings, Payloads& payloads) {
  int bytes = 0;
  for (int level = 0; level < kLevels; ++level) {
    WriteTones(tones, level, settings.channels, payloads.tones[level]);
    bytes += payloads.tones[level].Size();
  }
  return bytes;
}

int WriteAllRows(Envelope& envelope, Payloads& payloads) {
  WriteEnvelope(envelope.Rows(), payloads.envelope);
  return payloads.envelope.Size();
}

void Flatten(Envelope::Row& row) {
  const int sum = std::accumulate(row.begin(), row.end(), 0);
  row.fill(static_cast<u8>((sum + Envelope::kSlots / 2) / Envelope::kSlots));
}

void Silence(Envelope::Row& row) { row = {}; }

// A flat row may still cost more than a silent one, and only silence is sure to fit.
void FitEnvelope(Envelope& envelope, int room, Payloads& payloads) {
  const std::span<Envelope::Row> rows = envelope.Rows();
  for (const auto simplify : {Flatten, Silence})
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
      simplify(*row);
      if (WriteAllRows(envelope, payloads) <= room) return;
    }
}

// Each attempt keeps the best voices, as many as the one before it would have had room for.
void FitTones(SelectedTones tones, int room, const Settings& settings, Payloads& payloads) {
  constexpr int kMostAttempts = 30;
  for (int attempt = 0; attempt < kMostAttempts && tones.voices > 0; ++attempt) {
    const int bytes = WriteAllTones(tones, settings, payloads);
    if (bytes < room) return;
    tones.voices = std::min(tones.voices * room / bytes, tones.voices - 1);
  }
  WriteAllTones({}, settings, payloads);
}

}  // namespace

bool SilenceFits(const Settings& settings) {
  Envelope silence(settings);
  Payloads payloads;
  return WriteAllRows(silence, payloads) + WriteAllTones({}, settings, payloads) <=
         PayloadRoom(settings);
}

void Fit(Envelope envelope, SelectedTones tones, const Settings& settings, Payloads& payloads) {
  const int room = PayloadRoom(settings), envelopeBytes = WriteAllRows(envelope, payloads);
  const int envelopeRoom = room - WriteAllTones({}, settings, payloads);
  if (envelopeBytes > envelopeRoom)
    FitEnvelope(envelope, envelopeRoom, payloads);
  else
    FitTones(tones, room - envelopeBytes, settings, payloads);
}

}  // namespace audio::qdm2
