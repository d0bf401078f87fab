// Goods that are granted after a delay; until then they can be taken out again.
//
//   const auto coming = GrantPayload::Schedule(timeline, sim.Earnings, shop, shop, nullptr, {{"Coin", 5}}, 2.5f);
//   coming->RobItem("Coin");   // a tap takes it before
#pragma once

#include "game/city/agents/earnings.h"
#include "game/data/schedule/timeline.h"

namespace game {

class GrantPayload {
 public:
  using Payload = std::vector<std::pair<std::string, int32_t>>;  // items that are named twice are added up
  // Credits the building at `referenceCoord`. Shown at `coord`, or without one at `blips`.
  GrantPayload(CityEarnings& system, int32_t referenceCoord, std::optional<int32_t> coord, const Agent* blips,
               const Payload& payload)
      : system_(system), earner_{referenceCoord, coord, coord ? nullptr : blips} {
    for (const auto& [item, amount] : payload) payload_.set(item, payload_.valueOr(item, 0) + amount);
  }
  // Null if the payload is empty.
  static std::shared_ptr<GrantPayload> Schedule(Timeline& timeline, CityEarnings& system, int32_t referenceCoord,
                                                std::optional<int32_t> coord, const Agent* blips,
                                                const Payload& payload, float seconds) {
    if (payload.empty()) return nullptr;
    auto action = std::make_shared<GrantPayload>(system, referenceCoord, coord, blips, payload);
    timeline.Insert(
        seconds, [action] { action->TimelineAction(); }, [action] { return action->DebugString(); });
    return action;
  }

  void SilentGrant() { earner_ = {earner_.index}; }
  int32_t RobItem(const std::string& itemId) {
    const int32_t amount = payload_.valueOr(itemId, 0);
    payload_.remove(itemId);
    return amount;
  }
  void RobItems() { payload_ = {}; }

  void TimelineAction() {
    for (const auto& [item, amount] : payload_) system_.Earn(earner_, item, static_cast<float>(amount));
    RobItems();
  }
  static std::string DebugString() { return "GrantPayload"; }

 private:
  CityEarnings& system_;
  Earner earner_;
  CityEarnings::Payload payload_;
};

}  // namespace game
