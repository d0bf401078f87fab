// Stores when the player was asked for a rating, and for which version of the game.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct AppRating final : TimedAction<Loss::Trivial, true> {
  std::string Platform;
  base::OptText Version;

  AppRating() = default;
  AppRating(std::string platform, base::OptText version, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), Platform(std::move(platform)), Version(std::move(version)) {}

  std::string ToString() const override { return DescribeAction("AppRating", Platform, Version, Timestamp); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(AppRating, TimeBasedTransaction, 418);
