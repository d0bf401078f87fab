// Before the phone's own question, which it asks only once: does the player want its messages? A chest may thank him.
// He is asked after a joy, in other words each time, and not again for a week.
#include "base/tasks/clock.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/show.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/screens/screen.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

static constexpr int64_t kSecondsBetween = 7 * 86400;

class PushNotifEnablePromptViewModel final : public ScreenModel {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.PushNotifEnablePromptViewModel";
  enum class PNSoftPromptType : int32_t { Recurring, LevelPrompt1, LevelPrompt2, LevelPrompt3 };
  PNSoftPromptType ImageOption = PNSoftPromptType::Recurring;
  int32_t GoldIncentiveAmount = 0;

  std::string PushNotifSoftPromptMessageText() const {
    const std::string key = "Push_Notif_Soft_Prompt_";
    if (ImageOption == PNSoftPromptType::LevelPrompt2) return key + "LevelPrompt2_Message";
    if (ImageOption == PNSoftPromptType::LevelPrompt3) return key + "LevelPrompt3_Message";
    return key + "Default_Message";
  }
  std::string PushNotifSoftPromptIncentiveAmount() const { return std::to_string(GoldIncentiveAmount); }
  bool IsIncentiveChestAvailable() const {
    const base::OptText chest = incentive();
    return chest && ModelRoot::Instance().LocalPlayerInfo->Blob.GrantedChests.Contains(*chest);
  }
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    if (IsIncentiveChestAvailable()) GoldIncentiveAmount = GetGoldAmountFromIncentiveChest();
    ScreenModel::Initialize(parent, models);
  }

  // What the chest will hold; looking changes nothing.
  int32_t GetGoldAmountFromIncentiveChest() const {
    const ModelRoot& root = ModelRoot::Instance();
    const PlayerBlob& blob = root.LocalPlayerInfo->Blob;
    const base::OptText gold = PlayerBlob::GetHardCostCurrencyName(*root.ProtoDB);
    const auto* chest = root.ProtoDB->GetDataByTypeAndId<ProtoChestLootTable>(incentive().value_or(""));
    if (chest) {
      for (const auto& [item, amount] : ChestLootTableHelper::PeekChestLootTable(
               chest, blob.ChestSeed.Value(), blob.ChestTypeOpenCounts.Items().valueOr(chest->id, 0),
               *root.ExpressionEvalContext)) {
        if (item && item->id == gold) return amount;
      }
    }
    sdk::Log<PushNotifEnablePromptViewModel>::Error("No gold found inside of push notif incentivize chest!");
    return 0;
  }

  void OnTap_Submit() {
    PushMessages::SetWanted();
    if (const base::OptText chest = incentive(); IsIncentiveChestAvailable())
      CommitDetached(ModelRoot::Instance().TransactionProcessor,
                     std::make_shared<ChestClaim>(*chest, base::OffsetDate::utc(base::utcNow())));
    Close();
  }

 private:
  static base::OptText incentive() {
    const ProtoSetting* chest = ModelRoot::Instance().ProtoDB->GetSetting("pn_soft_prompt_incentive_chest_id");
    return chest ? base::OptText(chest->stringValue) : std::nullopt;
  }
};

bool TryPromptForMessages() {
  const int32_t views = PlayerPrefsManager::SoftPromptViews.Value();
  const auto now = static_cast<int64_t>(base::utcNow().unixSeconds());
  if (!PushMessages::Current() || PushMessages::IsWanted()) return false;
  if (views > 0 && now - PlayerPrefsManager::SoftPromptTimeLastViewed.Value() < kSecondsBetween) return false;
  PlayerPrefsManager::SoftPromptViews.Set(views + 1);
  PlayerPrefsManager::SoftPromptTimeLastViewed.Set(now);
  using Type = PushNotifEnablePromptViewModel::PNSoftPromptType;
  ShowScreen<PushNotifEnablePromptViewModel>({"push_prompt"}, [=](auto& model) {
    model.ImageOption = views < 3 ? static_cast<Type>(views + 1) : Type::Recurring;
  });
  return true;
}

}  // namespace game

BINDABLE(PushNotifEnablePromptViewModel, ScreenModel, PushNotifSoftPromptMessageText,
         PushNotifSoftPromptIncentiveAmount, IsIncentiveChestAvailable, OnTap_Submit);

namespace game {

void registerPushPrompt() { engine::registerComponent<PushNotifEnablePromptViewModel>(); }

}  // namespace game
