/*
 * Steers the quantiser of each picture by comparing the time its bits take to send with an
 * allowance that grows with the lead. Begin opens a trial, and Adjust changes its quantiser after
 * each coding until it answers false. Accepts then tests the lead that would remain. Count books
 * what was really sent, and the next trial's lead rests on those sums.
 */
#include "codecs/h263/timing_model.h"

#include "codecs/macroblocks/quantiser.h"

namespace h263 {
namespace {

using macroblocks::kCoarsestQuantiser;
using macroblocks::kFinestQuantiser;

constexpr f64 kIdealLead = 2;
constexpr f64 kLeastLead = 0.5, kLeastLeadAfterIntra = 0.2;
constexpr f64 kIntraWorth = 20;  // in predicted pictures

// For how many times its duration a picture may be sent: 1 at the ideal lead.
f64 Allowance(f64 lead, bool intra) {
  const f64 off = lead - kIdealLead;
  // The cube is gentle near the ideal and steep away from it: a lead of 1 allows 0.25 durations, a
  // lead of 3 allows 1.75.
  return (intra ? kIntraWorth : 1) * (lead / kIdealLead + 0.25 * off * off * off);
}

// By how much of its allowance a picture may be too large: 5 to 15 in 100.
f64 Tolerance(const TimingModel::Trial& trial) {
  const f64 distance = trial.quantiser - (trial.intra ? kFinestQuantiser : kCoarsestQuantiser);
  return 0.1 * distance * distance / 900 + 0.05;
}

}  // namespace

// The last quantisers are kept, so the next trial still starts from them.
void TimingModel::Restart() {
  elapsed_ = busy_ = 0;
  credit_ = kCredit;
}

TimingModel::Trial TimingModel::Begin(bool intra, int baseQuantiser) const {
  return {intra, baseQuantiser, std::max(baseQuantiser, lastQuantisers_[intra])};
}

f64 TimingModel::LeadAfter(DataRate rate, f64 sending) const {
  // Credit counts only while it covers the whole sending. Just after a restart, a picture of one
  // second leaves 0 + 3 - 1 = 2.
  return elapsed_ + (credit_ > sending ? credit_ : rate.frameSeconds - busy_) - sending;
}

bool TimingModel::Adjust(Trial& trial, DataRate rate, f64 bits) const {
  const f64 sending = bits / rate.bitsPerSecond, tolerance = Tolerance(trial);
  const f64 allowed = Allowance(LeadAfter(rate, sending), trial.intra) * rate.frameSeconds;
  if (sending >= (1 + tolerance) * allowed && trial.quantiser < kCoarsestQuantiser) {
    ++trial.quantiser;
    trial.raised = true;
    return true;
  }
  const int lower = trial.quantiser - (trial.intra ? 1 : 2);
  if (trial.raised || sending >= (1 - tolerance / 2) * allowed) return false;
  // Intra pictures may become finer than the base, predicted ones may not: with base 8, a
  // quantiser of 9 stays, as 7 is too low.
  if (lower < (trial.intra ? kFinestQuantiser : trial.base)) return false;
  trial.quantiser = lower;
  return true;
}

bool TimingModel::Accepts(const Trial& trial, DataRate rate, f64 bits) const {
  return LeadAfter(rate, bits / rate.bitsPerSecond) >=
         (trial.intra ? kLeastLeadAfterIntra : kLeastLead);
}

void TimingModel::Count(DataRate rate, int bits) {
  constexpr int kWordBits = 32;  // a picture's last word goes free
  // 64 bits count as 32, and 65 as 64.
  const f64 sending = (bits - 1) / kWordBits * kWordBits / rate.bitsPerSecond;
  credit_ = std::max(credit_ - sending, 0.0);
  if (credit_ == 0) busy_ += sending;
  elapsed_ += rate.frameSeconds;
}

}  // namespace h263
