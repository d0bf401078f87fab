/*
 * Registers the classes of actions and results for serialisation, so that each is known by its
 * number. RegisterActions passes them in three lists to RegisterBelow, which compares their
 * numbers with the next free one while compiling and hands the classes on when it runs. Actions
 * and results are numbered separately, each with a limit of its own.
 */
#include "game/transactions/actions/registry.h"

#include "game/transactions/actions/accept_terms_of_service.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/actions/add_milestone_stat_flag.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/app_rating.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/buy_inventory_item.h"
#include "game/transactions/actions/change_player_locale.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/cheat_citizens.h"
#include "game/transactions/actions/cheat_grants.h"
#include "game/transactions/actions/cheat_progress.h"
#include "game/transactions/actions/cheat_saves.h"
#include "game/transactions/actions/cheat_server.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/actions/chests.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_dynamic_quest.h"
#include "game/transactions/actions/complete_ftue.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/emit_population.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/set_last_seen_rank.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/shared_blob_list.h"
#include "game/transactions/actions/start_dynamic_quest.h"
#include "game/transactions/actions/train_citizen.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/actions/upgrade_building.h"
#include "game/transactions/actions/upgrade_caps.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/wander_citizen.h"
#include "game/transactions/processor/transaction_batch.h"

namespace game {

namespace {

// A new action or result takes this number, and raises it here by one.
constexpr int kNextAction = 505, kNextResult = 118;

// `next` is the first free number of the series that the classes belong to. The caller has to
// choose the right one: MergeTilesResult has 113, which is below the limit for actions as well, so
// the check would not notice a mix-up.
template <int next, class... T>
void RegisterBelow() {
  // The numbers come from CITY_FIELDS_DERIVED in the headers, for example 471 for ModifyCity. A
  // class that takes 505 does not compile until kNextAction is raised to 506. Only the limit is
  // compared here, so the numbers must be kept distinct by hand.
  static_assert((... && (base::Fields<T>::tag < next)), "A new class takes the next number and raises it above.");
  // One call takes the whole list. The position in it does not decide a class's number, so a new
  // class can be added in alphabetical order.
  wire::RegisterSubtypes<T...>();
}

}  // namespace

// Nothing is registered before this is called. A new action needs its header above, a raised limit
// and an entry in one of the lists.
void RegisterActions() {
  // The limit is exclusive: with 505 the highest number for an action is 504. It is the same
  // constant as in the checks below, so raising it for a new class keeps both in step.
  TransactionBatch::KnownKinds = kNextAction;
  // ModifyCity, MergeTiles, NewPlayer and PaintBuilding name Transaction as their base in
  // CITY_FIELDS_DERIVED. TimeBasedTransaction is listed among them because it is the base of
  // classes in the next list.
  RegisterBelow<kNextAction, TimeBasedTransaction, AcceptTermsOfService, AcknowledgeVisit, AddMilestoneStatFlag,
                AdvancePopulation, BuyInventoryItem, ChangePlayerLocale, ChangePlayerName, CheatAddCitizen,
                CheatAddPopulation, CheatClearVisitData, CheatDeleteSharedBlob, CheatGetSharedBlobList, CheatGrantChest,
                CheatGrantStorageItem, CheatImpersonate, CheatInventoryItem, CheatLevelUpCitizens, CheatLoadSharedBlob,
                CheatModifyGoldCap, CheatResetFTUEs, CheatSaveSharedBlob, CheatSetBlob, CheatSetProjectScheduleProgress,
                CheatSetTimestampCheckingMode, CheatSkipQuests, CheatUnlockAllLandSubdivisions,
                CheatUnrecoverableServerError, CheatWipeCitizens, CollectCritter, CompleteFTUE, EmitPopulation,
                EnsureFTUEFlagsSet, MergeTiles, ModifyCity, NewPlayer, PaintBuilding, SetBlobFlag, SetLastSeenRank,
                SetMinigameResult, StartDynamicQuest, TrainCitizen, UnlockLandSubdivision, UpgradeBuilding, UpgradeCaps,
                ViewProject, WanderCitizen>();
  // NewCity and RefreshDailyTasks name TimeBasedTransaction as their base, the counterpart of
  // TimedAction, which gives them a timestamp. An action that changes its base has to move to the
  // other list.
  RegisterBelow<kNextAction, AcknowledgeContest, AcknowledgeMinigameResult, AppRating, BankTapToCollectCurrency,
                ChestClaim, CollectBank, CollectCitizenAction, CollectCityCurrency, CollectTapToCollectCurrency,
                CompleteDailyTask, CompleteDynamicQuest, CompleteProject, ConsumeCityVisits, ExecuteCitizenAction,
                GrantPurchasedGoods, IncrementSessionCount, NewCity, RefreshDailyTasks, SetCityCurrencyPerHour,
                VisitCity>();
  // Results are checked against their own limit, so their highest number is 117. MergeTilesResult
  // names TransactionResult as its base for the fields, although it derives from CurrencyResult in
  // C++. An action without a result class of its own needs no entry here.
  RegisterBelow<kNextResult, NestedTransactionResult, AcknowledgeMinigameResultResult, ChestClaimTransactionResult,
                CollectBankResult, CollectCityCurrencyResult, CollectTapToCollectCurrencyResult,
                CompleteDailyTaskResult, CompleteProjectResult, GetSharedBlobListTransactionResult, MergeTilesResult>();
}

}  // namespace game
