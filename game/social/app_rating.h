// Asks how many stars the player gives the game. Five lead to the store, fewer to what could be better. The save
// remembers for each platform which version was rated, and when: each version is asked about once, and not again for a
// while.
#pragma once

#include <string>

namespace game {

struct CityRoot;

struct AppRatingHelper {
  static bool TryPromptUserForAppRating(const CityRoot& root, bool forceSpawn = false);  // whether the player is asked
  static void ShowRatingDialog(const CityRoot& root, const std::string& buildVersion, const std::string& platform);
  static bool IsRatingPromptEnabled(const CityRoot& root);
  static bool IsPlayerEligibleToRateOnDevice(const CityRoot& root, const std::string& buildVersion,
                                             const std::string& platform);
};

}  // namespace game
