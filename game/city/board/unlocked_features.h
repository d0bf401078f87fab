// Which features the current city has unlocked, and how many buildings it may have. During a visit, most of these are
// the host's.
#pragma once

#include "game/city/board/current_city.h"
#include "game/data/progress/buff_helper.h"

namespace game {

class UnlockedFeatures {
 public:
  UnlockedFeatures(const IProtoDatabase& db, const PlayerBlob& localBlob, const CurrentCity& current)
      : db_(db), localBlob_(localBlob), current_(current) {}

  std::string WithheldItem;  // no building gives this item while a quest withholds it; empty: none
  bool AreCarsEnabled() const { return flag("cars") > 0; }
  bool AreJobsEnabled() const { return flag("work") > 0; }  // only for external callers
  bool AreProjectBooksOpen() const;
  bool AreComplaintsEnabled() const;
  bool AreCarTapsEnabled() const { return valueWithBuffs(BuffType::CAR_TAPS) > 0; }
  bool AreCarEPTapsEnabled() const { return valueWithBuffs(BuffType::CAR_EP) > 0; }
  bool AreCarTaxisEnabled() const { return valueWithBuffs(BuffType::CAR_POPULATION) > 0; }
  bool IsAutoCollectEnabled(std::string_view currencyId) const;
  bool IsSocialEnabled() const { return SocialEnabled; }
  bool SocialEnabled = false;                 // social features; off in this game
  int32_t GetZoneLimit(ZoneType type) const;  // -1: no limit
  int32_t MergeCap() const { return valueWithBuffs(BuffType::MERGE_CAP); }

 private:
  int32_t flag(std::string_view name) const;
  int32_t valueWithBuffs(BuffType type, BuffHelper::Zone zone = {}) const;

  const IProtoDatabase& db_;
  const PlayerBlob& localBlob_;
  const CurrentCity& current_;
};

}  // namespace game
