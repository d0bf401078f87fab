// Names around the definitions that no rule of the game needs any more.
#pragma once

#include <set>
#include <string_view>

#include "game/data/expressions/expression.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/quest.h"
#include "sdk/services/track/data.h"

namespace game::forms {

namespace ProtoExpressionExtensions = game;  // `EvaluateOrDefault` and `IsNullOrEmpty`

struct DailyTaskHelper : game::DailyTaskHelper {
  // An absent id is an empty one.
  static bool CompareIds(const base::OptText& a, const base::OptText& b) { return a.value_or("") == b.value_or(""); }
};

// Which buildings were asked for, each with those that it refers to. Nothing is copied from these.
class FilledBuildings {
 public:
  const ProtoBuilding& Find(const IProtoDatabase& db, std::string_view id) {
    const ProtoBuilding& building = ProtoBuilding::Find(db, id);
    if (building.id == id) FillDefaults(db, building);
    return building;
  }
  void FillDefaults(const IProtoDatabase& db, const ProtoBuilding& data) {
    if (filled_.insert(&data).second && !data.Reference.empty()) Find(db, data.Reference);
  }
  bool filled(const ProtoBuilding& data) const { return filled_.contains(&data); }

 private:
  std::set<const ProtoBuilding*> filled_;
};

struct ProtoTrackStatTaxonomy : game::ProtoTrackStatTaxonomy {
  sdk::track::Taxonomy ToTaxonomy() const { return {Kingdom, Phylum, Class, Family, Genus}; }
};

}  // namespace game::forms
