// Reminds players of the game while they are away. When they leave, all reminders are planned again from the state of
// the city and given to the phone: at most ten a day, never two at once. While they play, the phone has none.
#pragma once

#include <memory>
#include <span>

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/data/ordered.h"
#include "base/text/text.h"

namespace game {

class GameboardModel;
class MinigameSystem;
class PlayerBlob;

enum class NotificationType : int32_t {  // the phone identifies it by the number
  Other,
  Unused,
  CoinWalletFull,
  AttractionReady,
  ProjectReady,
  Retention1,
  Retention2,
  Retention3
};

struct NotificationItem {
  enum class State : int32_t { Available, Queued, Skipped, Expired };
  NotificationType type = NotificationType::Other;
  std::string uniqueId, trackData, statCategory;
  int64_t triggerTimeSeconds = 0;  // unix; perhaps a little later than planned
  std::string title, message;      // without a message it is never shown
  int64_t originalTriggerTimeSeconds = 0;
  State state = State::Available;
  std::string itemStringKey = {}, statSubcategory = {}, richImageKey = {};
  base::OptText creativeId = "";  // none: cannot be queued

  void ResetTo(NotificationItem plan);  // replaces its text and time
  void ResetNotification() {            // back to the original plan
    state = State::Available;
    triggerTimeSeconds = originalTriggerTimeSeconds;
  }
  std::string ToString() const;  // for the log
};

class NotificationManager {
 public:
  static constexpr std::string_view FullName = "NotificationManager";
  static constexpr int32_t DailyMax = 10;
  static constexpr int64_t CooldownSeconds = 5;

  // `plan` activates the current reminders.
  NotificationManager(std::function<void(NotificationManager&)> plan, std::function<int64_t()> player);

  // `forceShow`: even if the definitions disable such reminders.
  void ActivateLocalNotification(NotificationItem item, bool forceShow = true);
  void RemoveLocalNotification(const std::string& uniqueId, bool sendStats);
  void ProcessExpiredLocalNotifications();  // removes those that are due, as they were shown
  void OnApplicationPause(bool paused);
  static void ClearPhone();
  bool Queue(NotificationItem& item);  // gives it to the phone; false if that has already happened

  base::Event<const NotificationItem&> OnLocalNotificationScheduled;
  const NotificationItem* Find(const std::string& uniqueId) const;

 private:
  void scheduleReminders(int64_t now);
  void expirePastReminders(int64_t now);
  void trackStatus(const NotificationItem& item, const char* status) const;

  const std::function<void(NotificationManager&)> plan_;
  const std::function<int64_t()> playerId_;
  base::OrderedMap<std::string, std::shared_ptr<NotificationItem>> items_;
  int32_t shownToday_ = 0;
  int64_t dayOfPause_ = 0;
};

struct ComeBackReminder {
  NotificationType type;
  double days;        // since the player left
  const char* words;  // the beginning of two text keys, which end in _Title and _Body
};
std::span<const ComeBackReminder> ComeBackReminders();

enum class Reminders : uint8_t { All, Retention, Coins, Attractions, Projects };
struct ReminderOptions {
  Reminders selection = Reminders::All;
  std::optional<double> testDelaySeconds = {};       // replaces the real delays, for testing
  std::vector<NotificationItem>* planned = nullptr;  // gets a copy of each reminder
};
// Plans the reminders of this game. `blob` is the player's own, also while the board shows a neighbour's city.
void PlanReminders(NotificationManager& manager, GameboardModel& board, const PlayerBlob& blob,
                   const MinigameSystem& games, const ReminderOptions& options = {});
// Whether the definitions allow reminders of this name, by a setting of the same name.
bool IsNotifExperimentGated(const std::string& uniqueId);

}  // namespace game

template <>
struct base::Names<game::NotificationType> {
  using enum game::NotificationType;
  static constexpr EnumName list[] = {{"Other", Other},
                                      {"Unused", Unused},
                                      {"CoinWalletFull", CoinWalletFull},
                                      {"AttractionReady", AttractionReady},
                                      {"ProjectReady", ProjectReady},
                                      {"Retention1", Retention1},
                                      {"Retention2", Retention2},
                                      {"Retention3", Retention3}};
};
template <>
struct base::Names<game::NotificationItem::State> {
  using enum game::NotificationItem::State;
  static constexpr EnumName list[] = {
      {"Available", Available}, {"Queued", Queued}, {"Skipped", Skipped}, {"Expired", Expired}};
};
