// Each reminder replaces the one planned under its name before; if there is nothing to say, the old one is removed.
#include "base/tasks/server_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/social/notifications/notification_manager.h"
#include "game/transactions/actions/collect_bank.h"
#include "sdk/core/qorvane_util.h"
#include "sdk/tasks/logging/log.h"

namespace game {
namespace {

constexpr double kSecondsPerDay = 86400;

// `id` begins the unique name and is also the tracking text, so reminders that differ only by
// suffix are tracked alike. `words` "CoinWalletFull" gives the text key
// LocalNotif_CoinWalletFull_Title.
struct Kind {
  NotificationType type;
  const char *id, *category, *words;  // the words are two texts, _Title and _Body
};
constexpr Kind kCoinsReminder{NotificationType::CoinWalletFull, "local_notif_coin_wallet_full", "coin_wallet_full",
                              "CoinWalletFull"};
constexpr Kind kAttractionReminder{NotificationType::AttractionReady, "local_notif_attraction_ready",
                                   "attraction_ready", "Attraction"};
constexpr Kind kProjectReminder{NotificationType::ProjectReady, "local_notif_project_ready", "project_ready",
                                "ProjectReady"};

// Lives for one call of PlanReminders and only borrows what it refers to. `db` is initialised from
// `blob`, so it must stay declared after it, and the blob must already have its definitions, which
// are dereferenced unchecked.
struct Planner {
  NotificationManager& manager;
  GameboardModel& board;
  const PlayerBlob& blob;
  const MinigameSystem& games;
  const ReminderOptions& options;
  const IProtoDatabase& db = *blob.ProtoDB();

  // `delay` in seconds; 0 or less: no reminder.
  void plan(const Kind& kind, const std::string& suffix, double delay,
            const sdk::localization::NamedReplacements& words = {}) {
    const std::string id = kind.id + suffix;
    // Removal marks the old reminder as expired, which lets the activation below reuse it; an item
    // still queued would make ActivateLocalNotification return without taking the new time. It
    // comes before the check of the delay so that an outdated reminder goes even when no new one
    // follows.
    manager.RemoveLocalNotification(id, true);
    if (delay <= 0) return;
    const std::string key = std::string("LocalNotif_") + kind.words;
    const NotificationItem item{.type = kind.type,
                                .uniqueId = id,
                                .trackData = kind.id,
                                .statCategory = kind.category,
                                .triggerTimeSeconds = static_cast<int64_t>(
                                    base::deviceUtc().unixSeconds() + sdk::QorvaneUtil::CurrentTimeOffset() + delay),
                                .title = T("Notifs", key + "_Title", words),
                                .message = T("Notifs", key + "_Body", words)};
    if (options.planned) options.planned->push_back(item);
    manager.ActivateLocalNotification(item);
  }

  // During a visit the board shows the neighbour's amounts and income.
  int32_t amountOf(const std::string& item) const {
    return board.IsVisiting() ? blob.Inventory.Items().valueOr(item, 0) : board.GetInventoryObservable(item).Value();
  }
  int32_t earnedPerHour(const std::string& item) const {
    if (!board.IsVisiting()) return board.GetAverageCurrencyPerHourObservable(item).Value();
    const auto* home = blob.Cities.TryGetValue("0");
    return home ? (*home)->AverageCurrencyPerHour.Items().valueOr(item, 0) : 0;
  }

  // Seconds until the player has `wanted` of an item; 0 if never.
  double timeFor(const std::string& item, int32_t wanted) const {
    const int32_t missing = wanted - amountOf(item), perHour = earnedPerHour(item);
    // In these cases waiting would not bring the amount. The check of `perHour` also prevents a
    // division by zero below. It all comes before the test delay, so tests leave out the same
    // reminders.
    if (missing < 1 || perHour < 1 || !CollectBank::IsAutoCollectEnabled(db, blob, item)) return 0;
    if (options.testDelaySeconds) return *options.testDelaySeconds;
    // With 300 missing and 120 per hour this is 300 / 120 * 3600 = 9000 seconds. The cap limits
    // huge waits at a low income, and the lower bound keeps the reminder from coming before the
    // minimum duration of offline collection.
    const double seconds = std::min<double>(missing / static_cast<double>(perHour) * 3600, INT32_MAX);
    return std::max(seconds, GameboardModel::OfflineCollectMinimumDuration.totalSeconds());
  }

  void planRetentionReminders() {
    int count = 0;
    for (const auto& [type, days, words] : ComeBackReminders()) {
      // The suffix takes the count before the increase, the test delay the count after it: with a
      // test delay of 30, the reminders _0, _1 and _2 come after 30, 60 and 90 seconds.
      const std::string suffix = "_" + std::to_string(count++);
      plan({type, "local_notif_retention", "retention", words}, suffix,
           options.testDelaySeconds ? *options.testDelaySeconds * count : days * kSecondsPerDay);
    }
  }
  void planCoinsReminder() { plan(kCoinsReminder, "", timeFor(kCoin, BuffHelper::GetMaxGold(db, blob))); }
  void planAttractionReminders() {
    int count = 0;
    for (const auto& [attraction, played] : blob.LastMinigameTimes) {
      if (std::ranges::count(MinigameDay::MinigameIds(), attraction) > 0) continue;  // at a neighbour's
      plan(kAttractionReminder, "_" + attraction,
           options.testDelaySeconds ? *options.testDelaySeconds * ++count : games.GetCooldownSeconds(attraction));
    }
  }
  void planProjectReminder() {
    double soonest = 0;
    const ProtoAdvisor* caller = nullptr;
    for (const ProtoProjectSchedule& schedule : db.GetDataByType<ProtoProjectSchedule>()) {
      const int32_t step = blob.ProjectScheduleProgress.Items().valueOr(schedule.id, 0);
      const auto* advisor = db.GetDataByTypeAndId<ProtoAdvisor>(schedule.Advisor);
      // With three choices the valid steps are 0 to 2; a step of 3 leaves nothing to wait for.
      if (!advisor || step < 0 || static_cast<size_t>(step) >= schedule.ProjectChoices.size()) continue;
      if (!blob.DiscoveredIds.Contains(schedule.ItemId)) continue;  // not discovered yet
      const double delay = timeFor(schedule.ItemId, schedule.ProjectChoices[static_cast<size_t>(step)].Points);
      // A delay of 0 means that the points are there already or will not come. Of equal delays the
      // first schedule wins, as under a test delay, where all are equal.
      if (delay <= 0 || (caller && delay >= soonest)) continue;
      soonest = delay;
      caller = advisor;
    }
    // Without a caller `soonest` is still 0, so this only removes the old reminder and the empty
    // name is not shown.
    plan(kProjectReminder, "", soonest, {{"name", base::Any(caller ? T("Dialogs", caller->Name) : std::string())}});
  }
};

}  // namespace

// The array is static, so the span stays valid after the return. A reminder's place in it becomes
// the suffix of its unique name.
std::span<const ComeBackReminder> ComeBackReminders() {
  static constexpr ComeBackReminder reminders[] = {{NotificationType::Retention1, 1, "Retention1"},
                                                   {NotificationType::Retention2, 2, "Retention2"},
                                                   {NotificationType::Retention3, 5, "Retention3"}};
  return reminders;
}

// Despite the name, true means that the reminder may be shown. Without a model root or its
// definitions the answer is false.
bool IsNotifExperimentGated(const std::string& uniqueId) {
  const ModelRoot* root = ModelRoot::Current();
  const bool isShown = root && root->ProtoDB && root->ProtoDB->SettingAsBool(uniqueId);
  if (!isShown) sdk::Log<NotificationManager>::Info("Notifications : {0} variant is off", uniqueId);
  return isShown;
}

void PlanReminders(NotificationManager& manager, GameboardModel& board, const PlayerBlob& blob,
                   const MinigameSystem& games, const ReminderOptions& options) {
  Planner planner{manager, board, blob, games, options};
  // Kinds that are not selected are left alone: their earlier reminders are neither replaced nor
  // removed.
  const auto isWanted = [&](Reminders kind) {
    return options.selection == Reminders::All || options.selection == kind;
  };
  if (isWanted(Reminders::Retention)) planner.planRetentionReminders();
  if (isWanted(Reminders::Coins)) planner.planCoinsReminder();
  if (isWanted(Reminders::Attractions)) planner.planAttractionReminders();
  if (isWanted(Reminders::Projects)) planner.planProjectReminder();
}

}  // namespace game
