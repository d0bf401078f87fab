/*
 * Shows one prize as a number that counts up when it appears and shrinks as its share flies away.
 * Initialize sets the item and amount and listens to the unflown share; CountUp then animates a
 * second share from 0 to 1. The getters combine both shares on each read, so a change only has to
 * notify the bound names.
 */
#include "game/play/hud/collect_score.h"

#include "engine/scene/safely.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/loot.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/motion/motions.h"
#include "game/ui/pickups/item_cap.h"

namespace game {

// Both pointers are kept, not copied, so their targets must outlive their use here. Either may be
// null.
void CollectScore::Initialize(std::string item, int32_t amount, const Observable<int32_t>* largest,
                              const Observable<float>* unflownShare) {
  id_ = std::move(item);
  amount_ = amount;
  largest_ = largest;
  unflownShare_ = unflownShare;
  if (unflownShare) {
    shareSubscription_ = unflownShare->Changed.on(engine::safely([this] {
      NotifyPropertiesChanged({"GetAmount", "GetFontScale"});
    }));
  }
  Initialize();
  NotifyAllPropertiesChanged();
}

void CollectScore::CountUp(float delaySeconds) {
  constexpr float kSeconds = 0.5f;
  counting_.Reset();
  // Set at once, so that 0 shows during the delay instead of the full amount.
  SetProperty(countedShare_, 0.0f, "GetAmount");
  counting_.Number(
      object(), 0, 1, kSeconds, Ease::EaseOutQuad,
      [this](float share) { SetProperty(countedShare_, share, "GetAmount"); }, delaySeconds);
}

std::string CollectScore::GetSprite() const {
  const ModelRoot* root = ModelRoot::Current();
  const auto* item = root && root->ProtoDB ? root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>(id_) : nullptr;
  return item ? item->FontSprite : std::string();
}

int32_t CollectScore::GetAmount() const {
  // The smaller share wins: of 80, half counted shows 40, and a quarter left to fly shows 20.
  const float shownShare = std::min(countedShare_, unflownShare_ ? std::clamp(unflownShare_->Value(), 0.0f, 1.0f) : 1);
  // Multiplies in double because float cannot hold every integer above 16,777,216. The cast drops
  // fractions, so half of 7 shows 3.
  return static_cast<int32_t>(amount_ * static_cast<double>(shownShare));
}

float CollectScore::GetFontScale() const {
  if (!unflownShare_ || !largest_) return 1;
  // At least 1, so that the division below never has a zero divisor.
  const auto largestAmount = static_cast<float>(std::max(largest_->Value(), 1));
  // With scales from 1 to 2, 25 of 100 gives 1.25; once half has flown, the return below gives
  // 1.125.
  const float fullScale = minFontScale + (maxFontScale - minFontScale) *
                                             std::clamp(static_cast<float>(amount_) / largestAmount, 0.0f, 1.0f);
  return minFontScale + (fullScale - minFontScale) * std::clamp(unflownShare_->Value(), 0.0f, 1.0f);
}

int32_t CollectScore::GetItemCap() const {
  const ModelRoot* root = ModelRoot::Current();
  return root && root->LocalPlayerInfo ? GetEnhancementItemCap(*root->ProtoDB, root->LocalPlayerInfo->Blob, id_) : 0;
}

}  // namespace game
