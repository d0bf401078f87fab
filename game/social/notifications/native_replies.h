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
  static QorvaneKilnCallbacks& Instance();  // made at the first use

  // Exactly one of the two comes.
  using Callback = std::function<void(const base::Value& data, const base::OptText& error)>;
  std::string Keep(Callback callback);  // the key to hand over with the request; it serves once

  void HandleCallbacks(const std::string& reply);
  void PushNotificationReceivedCallback(const std::string& payload);
  base::Event<const base::Value&> PushReceived;  // while the game runs

 private:
  std::map<std::string, Callback> waiting_;
  int32_t next_ = 1;
};

}  // namespace game

template <>
struct base::Fields<game::QorvaneKilnCallbacks> {
  using T = game::QorvaneKilnCallbacks;
  static constexpr Entry list[] = {call<&T::HandleCallbacks>("HandleCallbacks"),
                                   call<&T::PushNotificationReceivedCallback>("PushNotificationReceivedCallback")};
};
