// Reports how many events the app sends: once a minute, for one player in a thousand.
#pragma once

#include "sdk/services/track/service.h"
#include "sdk/tasks/periodic_job_scheduler.h"

namespace sdk::track {

class Heartbeat {
 public:
  static constexpr int64_t CLIENT_SAMPLE_RATE = 1000, SERVER_SAMPLE_RATE = 1;
  static constexpr int32_t BATCH_FLUSH_FAILURE_HEARTBEAT_PAUSE_COUNT = 10;

  Heartbeat(Service& service, Hooks& hooks, ServiceClientPtr client, std::shared_ptr<IHeartBeat> ticks,
            std::shared_ptr<const Settings> settings);

  int64_t SampleRate() const;  // one player in this many
  const PeriodicJobScheduler& JobScheduler() const { return scheduler_; }

 private:
  void beat();
  bool isSampled() const;
  void onFlushed(bool hasSucceeded);

  Service& service_;
  const ServiceClientPtr client_;
  const std::shared_ptr<const Settings> settings_;
  PeriodicJobScheduler scheduler_;
  std::array<int32_t, 33> counts_{};  // indexed by the type of call
  std::optional<int64_t> coldAppLoadId_;
  int64_t sequence_ = 0;
  int32_t failures_ = 0;  // consecutive
  base::Subscriptions subscriptions_;
};

}  // namespace sdk::track
