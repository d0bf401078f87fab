#pragma once

#include <mutex>

#include "base/data/random.h"
#include "base/text/text.h"

namespace sdk {

// Decides which share of the lines goes to the remote log: separately for each line, or once for each user.
class LogSampler {
 public:
  explicit LogSampler(double sampleRate, bool sampleByUser = false) : rate_(sampleRate), samplesByUser_(sampleByUser) {}
  bool IsSampled(const base::OptText& userId);

 private:
  const double rate_;
  const bool samplesByUser_;
  std::mutex lock_;
  base::OptText userId_;
  bool isUserSampled_ = false;  // until a user is known
};

}  // namespace sdk
