// Asks whether the player wants messages before the phone does, as the phone asks only once. There may be a chest as a
// reward. It is asked after a success, each time in other words, and not again for a week.
#include "base/tasks/clock.h"
#include "game/account/incentive_chest.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/new_player.h"
#include "game/ui/screens/screen.h"
#include "sdk/tasks/logging/log.h"

namespace game {

// 604800 seconds: after a prompt at 1000000, the next may come from 1604800 on.
static constexpr int64_t kBetweenPromptsSeconds = 7 * 86400;

// The screen that TryAskForPushMessages opens. Only OnTap_Submit records a wish; if the screen is
// closed otherwise, IsWanted stays false and the prompt can return after the pause.
class PushNotifEnablePromptViewModel final : public ScreenModel {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.PushNotifEnablePromptViewModel";
  // The order matters: TryAskForPushMessages turns the number of earlier views into one of these
  // values by a cast.
  enum class PNSoftPromptType : int32_t { Recurring, LevelPrompt1, LevelPrompt2, LevelPrompt3 };
  PNSoftPromptType ImageOption = PNSoftPromptType::Recurring;
  enum class IncentiveChestState : int32_t { Available, Claimed };
  int32_t GoldIncentiveAmount = 0;
  IncentiveChestState CurrentChestState = IncentiveChestState::Available;

  // LevelPrompt1 and Recurring have no message of their own and share the default one.
  std::string PushNotifSoftPromptMessageText() const {
    return ImageOption == PNSoftPromptType::LevelPrompt2   ? PushNotifSoftPromptLevelPrompt2MessageText()
           : ImageOption == PNSoftPromptType::LevelPrompt3 ? PushNotifSoftPromptLevelPrompt3MessageText()
                                                           : PushNotifSoftPromptDefaultMessageText();
  }
  // One property for each text, for layouts that show several.
#define PROMPT_TEXT(Property, word) \
  std::string Property() const { return "Push_Notif_Soft_Prompt_" word; }
  // Each property returns a text key and not the words themselves; this one gives
  // "Push_Notif_Soft_Prompt_Title".
  PROMPT_TEXT(PushNotifSoftPromptTitleText, "Title")
  PROMPT_TEXT(PushNotifSoftPromptDefaultMessageText, "Default_Message")
  PROMPT_TEXT(PushNotifSoftPromptLevelPrompt2MessageText, "LevelPrompt2_Message")
  PROMPT_TEXT(PushNotifSoftPromptLevelPrompt3MessageText, "LevelPrompt3_Message")
  PROMPT_TEXT(PushNotifSoftPromptIncentiveMessageText, "Incentive_Message")
  PROMPT_TEXT(PushNotifSoftPromptSubmitLocText, "Submit")
  PROMPT_TEXT(PushNotifSoftPromptCancelLocText, "Cancel")
#undef PROMPT_TEXT
  std::string PushNotifSoftPromptIncentiveAmount() const { return std::to_string(GoldIncentiveAmount); }
  // The layout gets the state as a number: 0 while available, 1 once claimed.
  int32_t IncentiveChest() const { return static_cast<int32_t>(CurrentChestState); }
  sdk::localization::TokenPtr IncentiveGold() const { return TK("Items", "gold", GoldIncentiveAmount); }
  // Asks the chest itself, while IncentiveChest reports the state kept by this screen, which
  // starts as Available even if no chest waits.
  bool IsIncentiveChestAvailable() const { return rewardChest().IsWaiting(); }
  // The amount is read once, before the base class sets up the screen. Without a waiting chest it
  // stays 0, and the error about an empty chest isn't logged.
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    if (IsIncentiveChestAvailable()) GoldIncentiveAmount = GetGoldAmountFromIncentiveChest();
    ScreenModel::Initialize(parent, models);
  }
  int32_t GetGoldAmountFromIncentiveChest() const {
    const int32_t gold = rewardChest().Gold();
    if (gold == 0)
      sdk::Log<PushNotifEnablePromptViewModel>::Error("No gold found inside of push notif incentivize chest!");
    return gold;
  }

  // Storing the wish also starts the registration if consent and login are there. The chest is
  // claimed in the same tap, whether or not that registration succeeds later.
  void OnTap_Submit() {
    PushMessages::SetWanted();
    rewardChest().Claim();
    CurrentChestState = IncentiveChestState::Claimed;
    Close();
  }

 private:
  // Built anew for each use from the current session, so the screen holds no chest that could
  // become outdated.
  static game::IncentiveChest rewardChest() {
    return {*ModelRoot::Instance().TransactionProcessor, NewPlayer::Setting_PN_Soft_Prompt_Incentive_Chest_ID};
  }
};

// Returns true only if the screen was requested; QuietQuestions then starts its own pause between
// questions.
bool TryAskForPushMessages() {
  const int32_t views = PlayerPrefsManager::SoftPromptViews.Value();
  const auto now = static_cast<int64_t>(base::utcNow().unixSeconds());
  // Both refusals come before the counters are written, so an attempt that shows nothing uses up
  // no view and doesn't restart the week.
  if (!PushMessages::Current() || PushMessages::IsWanted()) return false;
  // The first prompt has no earlier one to keep a distance from, so the time is compared only
  // after a view.
  if (views > 0 && now - PlayerPrefsManager::SoftPromptTimeLastViewed.Value() < kBetweenPromptsSeconds) return false;
  PlayerPrefsManager::SoftPromptViews.Set(views + 1);
  PlayerPrefsManager::SoftPromptTimeLastViewed.Set(now);
  using Type = PushNotifEnablePromptViewModel::PNSoftPromptType;
  ShowScreen<PushNotifEnablePromptViewModel>({"push_prompt"}, [=](auto& model) {
    // Uses the count from before this view: 0, 1 and 2 give LevelPrompt1, 2 and 3, and from 3 on
    // it is Recurring.
    model.ImageOption = views < 3 ? static_cast<Type>(views + 1) : Type::Recurring;
  });
  return true;
}

}  // namespace game

// Layouts find these members by name, so a renamed property must be changed here and in the
// layouts.
BINDABLE(PushNotifEnablePromptViewModel, ScreenModel, PushNotifSoftPromptTitleText,
         PushNotifSoftPromptDefaultMessageText, PushNotifSoftPromptLevelPrompt2MessageText,
         PushNotifSoftPromptLevelPrompt3MessageText, PushNotifSoftPromptIncentiveMessageText,
         PushNotifSoftPromptSubmitLocText, PushNotifSoftPromptCancelLocText, PushNotifSoftPromptMessageText,
         PushNotifSoftPromptIncentiveAmount, IncentiveChest, IncentiveGold, IsIncentiveChestAvailable, OnTap_Submit);

namespace game {

void RegisterPushPrompt() { engine::registerComponent<PushNotifEnablePromptViewModel>(); }

}  // namespace game
