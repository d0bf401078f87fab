// Calls the player back while he is away. When he leaves, all reminders are planned anew from the state of his city,
// and the phone gets them: at most ten for a day, never two at once. While he plays the phone has none.
#pragma once

#include <memory>

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/data/ordered.h"
#include "base/text/text.h"

namespace game {

struct ModelRoot;

enum class NotificationType : int32_t {  // its number is what the phone calls it by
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
  base::OptText creativeId = "";  // without one it cannot be queued

  void ResetTo(NotificationItem plan);  // says something else now
  void ResetNotification() {            // as it was planned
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

  // `plan` activates what the game has to say now.
  NotificationManager(std::function<void(NotificationManager&)> plan, std::function<int64_t()> player);

  // `forceShow`: whatever the definitions say of such reminders.
  void ActivateLocalNotification(NotificationItem item, bool forceShow = true);
  void RemoveLocalNotification(const std::string& uniqueId, bool sendStats);
  void ProcessExpiredLocalNotifications();  // those that are due were shown
  void OnApplicationPause(bool paused);
  static void ClearPhone();

  base::Event<const NotificationItem&> OnLocalNotificationScheduled;
  const NotificationItem* Find(const std::string& uniqueId) const;

 private:
  void leave(int64_t now);
  void comeBack(int64_t now);
  bool queue(NotificationItem& item);
  void tell(const NotificationItem& item, const char* status) const;

  const std::function<void(NotificationManager&)> plan_;
  const std::function<int64_t()> player_;
  base::OrderedMap<std::string, std::shared_ptr<NotificationItem>> items_;
  int32_t shownToday_ = 0;
  int64_t dayOfPause_ = 0;
};

// What this game has to say. `soon`: in so many seconds instead, for whoever wants to see it; `planned` gets a copy.
enum class Reminders : uint8_t { All, Retention, Coins, Attractions, Projects };
void PlanReminders(const ModelRoot& root, NotificationManager& manager, std::optional<double> soon = {},
                   std::vector<NotificationItem>* planned = nullptr, Reminders which = Reminders::All);
// Whether the definitions let reminders of this name through: a setting of the same name.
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
