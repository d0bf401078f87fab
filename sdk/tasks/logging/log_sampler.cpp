#include "sdk/tasks/logging/log_sampler.h"

namespace sdk {

bool LogSampler::IsSampled(const base::OptText& userId) {
  if (!samplesByUser_) return rate_ >= base::random().unit();
  const std::lock_guard guard(lock_);
  if (userId && userId != userId_) {
    userId_ = userId;
    isUserSampled_ = rate_ >= base::Random(std::hash<std::string>()(*userId)).unit();
  }
  return isUserSampled_;
}

}  // namespace sdk
