/*
 * Answers from two saves: the current city's, which may be absent and then counts as 0, and the
 * local player's, which is read directly.
 */
#include "game/city/board/unlocked_features.h"

#include <algorithm>

#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"

namespace game {

int32_t UnlockedFeatures::flag(std::string_view name) const {
  return current_.Blob() ? current_.Blob()->GetFlag(name) : 0;
}

int32_t UnlockedFeatures::valueWithBuffs(BuffType type, BuffHelper::Zone zone) const {
  return current_.Blob() ? BuffHelper::Apply(db_, *current_.Blob(), type, 0, zone) : 0;
}

bool UnlockedFeatures::AreProjectBooksOpen() const { return localBlob_.GetFlag("jobs") > 0; }

bool UnlockedFeatures::AreComplaintsEnabled() const { return localBlob_.GetFlag("complaints") > 0; }

bool UnlockedFeatures::IsAutoCollectEnabled(std::string_view currencyId) const {
  const Currency* currency = FindCurrency(currencyId);
  // An unknown currency counts as collected automatically.
  return !currency || valueWithBuffs(currency->autoCollectBuff) > 0;
}

int32_t UnlockedFeatures::GetZoneLimit(ZoneType type) const {
  if (type == ZoneType::ROAD) return -1;
  const int32_t base = valueWithBuffs(BuffType::ZONE_CAP, type);
  const int64_t caps = localBlob_.GetFlag("MaxCaps");
  // With a flag of 2 and a base of 5, the limit is 3 × 5 = 15. The product is cut to 999 before it
  // is narrowed to 32 bits.
  return caps < 1 ? base : static_cast<int32_t>(std::min<int64_t>(999, (caps + 1) * std::max<int64_t>(caps, base)));
}

}  // namespace game
