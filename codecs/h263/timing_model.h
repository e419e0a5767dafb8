#pragma once

#include <array>

#include "codecs/macroblocks/rate_buffer.h"

namespace h263 {

using macroblocks::DataRate;

// The rate model of thorough mode. It knows how far sending is ahead of showing, and has a picture
// coded again and again until the time that it takes to send suits that lead.
class TimingModel {
 public:
  // The search for one picture's quantiser.
  struct Trial {
    bool intra;
    int base;  // what the quality asks for
    int quantiser;
    bool raised = false;
  };

  // With three seconds of credit.
  void Restart();

  Trial Begin(bool intra, int baseQuantiser) const;
  // True when the picture, which came to these bits, is to be coded with a new quantiser. Once that
  // has gone up it does not come down, so the search ends.
  bool Adjust(Trial& trial, DataRate rate, f64 bits) const;
  bool Accepts(const Trial& trial, DataRate rate, f64 bits) const;

  // The next picture of the kind begins where this one ended.
  void Remember(const Trial& trial) { lastQuantisers_[trial.intra] = trial.quantiser; }
  // Every picture that is sent, an empty one too.
  void Count(DataRate rate, int bits);

 private:
  static constexpr f64 kCredit = 3;

  f64 LeadAfter(DataRate rate, f64 sending) const;

  // All in seconds.
  f64 elapsed_ = 0;
  f64 credit_ = kCredit, busy_ = 0;  // sending uses up the first, and then adds to the second
  std::array<int, 2> lastQuantisers_{};
};

}  // namespace h263
