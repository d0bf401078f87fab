// Whether the player likes the game, in stars. Five of them lead to the store, fewer to what could be better. His save
// remembers for each platform which version he has rated, and when: he is asked once for each, and not again for a
// while.
#pragma once

#include <string>

namespace game {

struct ModelRoot;

struct AppRatingHelper {
  static bool TryPromptUserForAppRating(const ModelRoot& root, bool forceSpawn = false);  // whether he is asked
  static void ShowRatingDialog(const ModelRoot& root, const std::string& buildVersion, const std::string& platform);
  static bool IsRatingPromptEnabled(const ModelRoot& root);
  static bool IsPlayerEligibleToRateOnDevice(const ModelRoot& root, const std::string& buildVersion,
                                             const std::string& platform);
};

}  // namespace game
