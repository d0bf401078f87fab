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
  static QorvaneKilnCallbacks& Instance();  // in the first scene, and kept; else created at the first use

  // Either data or an error.
  using Callback = std::function<void(const base::Value& data, const base::OptText& error)>;
  std::string Keep(Callback callback);  // returns the key to send with the request; valid once

  void HandleCallbacks(const std::string& reply);
  void PushNotificationReceivedCallback(const std::string& payload);
  base::Event<const base::Value&> PushReceived;  // while the game runs
  base::Event<const base::Value&> PushClicked;   // the player opened the game with this message
  void OnDeepLinkingCalled(const std::string& link);
  void ReceiveLocalNotification(const std::string&) {}  // the game itself checks why it was started
  void AttemptDelayedDeepLink() {}

  void onCreated() override;

 private:
  std::map<std::string, Callback> pendingCallbacks_;
  int32_t nextKey_ = 1;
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
