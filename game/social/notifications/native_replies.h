// The object of the scene to which the phone's own services send their answers and messages.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "base/data/event.h"
#include "base/data/value.h"
#include "engine/scene/component.h"

namespace game {

class QorvaneKilnCallbacks final : public engine::Component {
 public:
  static constexpr std::string_view ObjectName = "QorvaneKilnCallbacks";
  static QorvaneKilnCallbacks& Instance();  // stands in the first scene, and stays; else made at the first use

  // Exactly one of the two comes.
  using Callback = std::function<void(const base::Value& data, const base::OptText& error)>;
  std::string Keep(Callback callback);  // the key to hand over with the request; it serves once

  void HandleCallbacks(const std::string& reply);
  void PushNotificationReceivedCallback(const std::string& payload);
  base::Event<const base::Value&> PushReceived;  // while the game runs
  base::Event<const base::Value&> PushClicked;   // it has led the player here
  void OnDeepLinkingCalled(const std::string& link);
  void ReceiveLocalNotification(const std::string&) {}  // the game looks for the reason of its start itself
  void AttemptDelayedDeepLink() {}

  void onCreated() override;

 private:
  std::map<std::string, Callback> waiting_;
  int32_t next_ = 1;
};

}  // namespace game

template <>
struct base::Fields<game::QorvaneKilnCallbacks> {
  using T = game::QorvaneKilnCallbacks;
  static constexpr Entry list[] = {call<&T::HandleCallbacks>("HandleCallbacks"),
                                   call<&T::PushNotificationReceivedCallback>("PushNotificationReceivedCallback"),
                                   call<&T::OnDeepLinkingCalled>("OnDeepLinkingCalled"),
                                   call<&T::ReceiveLocalNotification>("ReceiveLocalNotification"),
                                   call<&T::AttemptDelayedDeepLink>("AttemptDelayedDeepLink")};
};
