#include "sdk/net/transfer.h"

namespace sdk {

TransferPump::TransferPump(const std::shared_ptr<ThreadDispatcherBase>& threadDispatcher)
    : heartBeat_(threadDispatcher ? threadDispatcher->GenerateHeartBeat() : nullptr) {
  if (heartBeat_) frameSubscription_ = heartBeat_->HeartBeat.on([this] { pump(); });
}

void TransferPump::Run(std::function<bool()> step) {
  if (!step()) runningSteps_.push_back(std::make_shared<std::function<bool()>>(std::move(step)));
}

// A step that ends a request also runs the code that waits for it, which may send other requests or destroy the client
// and this object.
void TransferPump::pump() {
  const auto self = shared_from_this();
  const auto round = runningSteps_;
  std::vector<const void*> endedSteps;
  for (const auto& step : round) {
    if ((*step)()) endedSteps.push_back(step.get());
  }
  if (endedSteps.empty()) return;
  std::sort(endedSteps.begin(), endedSteps.end());
  std::erase_if(runningSteps_, [&](const auto& step) {
    return std::binary_search(endedSteps.begin(), endedSteps.end(), static_cast<const void*>(step.get()));
  });
}

}  // namespace sdk
