#include "sdk/services/track/heartbeat.h"

namespace sdk::track {
namespace {

std::shared_ptr<PeriodicJobSchedulerSettings> intervalSettings(int32_t seconds) {
  return std::make_shared<PeriodicJobSchedulerSettings>(
      PeriodicJobSchedulerSettings{base::TimeSpan{std::max(seconds, 1) * base::TimeSpan::kSecond}});
}

}  // namespace

Heartbeat::Heartbeat(Service& service, Hooks& hooks, ServiceClientPtr client, std::shared_ptr<IHeartBeat> ticks,
                     std::shared_ptr<const Settings> settings)
    : service_(service),
      client_(std::move(client)),
      settings_(std::move(settings)),
      scheduler_(std::move(ticks), intervalSettings(settings_->HeartbeatIntervalSecs)) {
  subscriptions_ += scheduler_.OnUpdate.on([this](PeriodicJobScheduler&) { beat(); });
  subscriptions_ += hooks.AppLoadIdInitialized.on([this](int64_t id) { coldAppLoadId_ = id; });
  subscriptions_ +=
      hooks.CallsGenerated.on([this](std::string_view type, int32_t count) { counts_[NumberOfCall(type)] += count; });
  subscriptions_ += service_.BatchFlush.on([this](bool success, bool highPriority) {
    if (!highPriority) onFlushed(success);
  });
  scheduler_.Start(scheduler_.Interval());
}

int64_t Heartbeat::SampleRate() const {
  return settings_->InitializeForServer ? SERVER_SAMPLE_RATE : CLIENT_SAMPLE_RATE;
}

bool Heartbeat::isSampled() const {
  const ServiceSessionPtr session = client_->Session();
  return SampleRate() == 1 || (session && session->HasPlayerId() && session->PlayerId().Value() % SampleRate() == 0);
}

void Heartbeat::beat() {
  const auto counts = std::exchange(counts_, {});
  if (!isSampled()) return;
  std::string countList;
  int64_t total = 0;
  for (size_t i = 0; i < counts.size(); ++i) {
    countList += (i > 0 ? ";" : "") + std::to_string(i) + ":" + std::to_string(counts[i]);
    total += counts[i];
  }
  const EventPtr event = MakeEvent(
      Count{.Counter = "csharp",
            .Value = total,
            .Levels = {.Kingdom = settings_->InitializeForServer ? "ServerQDKHeartbeatV1.0" : "MobileQDKHeartbeatV1.0",
                       .Class = client_->Settings()->QorvaneAppId,
                       .Family = std::to_string(sequence_++),
                       .Genus = countList},
            .Attribute = ToOptText(coldAppLoadId_),
            .OverrideAppId = settings_->HeartbeatAppId});
  event->IsHeartbeat = true;
  service_.Add(event);
}

// Stops the heartbeat while sending fails, as it would only fill the queue.
void Heartbeat::onFlushed(bool hasSucceeded) {
  const bool runs = scheduler_.State() == PeriodicJobSchedulerState::Running;
  failures_ = hasSucceeded ? 0 : failures_ + 1;
  if (failures_ >= BATCH_FLUSH_FAILURE_HEARTBEAT_PAUSE_COUNT && runs) scheduler_.Stop();
  if (hasSucceeded && !runs) scheduler_.Start();
}

}  // namespace sdk::track
