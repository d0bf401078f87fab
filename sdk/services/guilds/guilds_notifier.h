// Events in the player's team, received through the realtime channel.
#pragma once

#include "sdk/core/json_patch.h"
#include "sdk/services/guilds/guild_records.h"
#include "sdk/services/realtime/client.h"

namespace sdk {

struct GuildEventArgs {
  base::Date Timestamp;
  int64_t AppId = 0;
  sdk::GuildId GuildId;
  Pid PlayerId;  // the player concerned
};
struct GuildEventArgsWithMemberView : GuildEventArgs {
  std::optional<GuildMemberView> MemberView;
};
struct GuildRoleEventArgs : GuildEventArgsWithMemberView {
  GuildRole Role = GuildRole::None;
};
struct PresenceChangedEventArgs : GuildEventArgs {
  GuildPresenceStatus Status = GuildPresenceStatus::Online;
};
struct AttributesChangedEventArgs : GuildEventArgs {
  GuildAttributesUpdateParameters AttributesChanged;
};
struct MetaAttributesChangedEventArgs : GuildEventArgs {
  guilds::Meta MetaAttributesChanged;
};
struct MetaPatchRequestReceivedEventArgs : GuildEventArgs {
  JsonPatchOperationUtil::List MetaPatchRequests;
};
struct CurrencyTransactionReceivedEventArgs : GuildEventArgs {
  base::Value UpdatedCurrencies;
};

// Without a realtime channel, use this class itself: it never raises an event.
class GuildsNotifierBase {
 public:
  virtual ~GuildsNotifierBase() = default;
  base::Event<const GuildEventArgs&> InvitationRecieved, RequestRecieved, PlayerLeft, PlayerEjected;
  base::Event<const GuildEventArgsWithMemberView&> PlayerJoined;
  base::Event<const GuildRoleEventArgs&> RoleAdded, RoleRemoved;
  base::Event<const PresenceChangedEventArgs&> PresenceChanged;
  base::Event<const AttributesChangedEventArgs&> AttributesChanged;
  base::Event<const MetaAttributesChangedEventArgs&> MetaAttributesChanged;
  base::Event<const MetaPatchRequestReceivedEventArgs&> MetaPatchRequestReceived;
  base::Event<const CurrencyTransactionReceivedEventArgs&> CurrencyTransactionReceived;
  virtual void Dispose() {}
};

class TesselGuildsNotifier final : public GuildsNotifierBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Guilds.Tessel.TesselGuildsNotifier";
  static constexpr const char* GuildsTesselServiceName = "guilds";
  explicit TesselGuildsNotifier(std::shared_ptr<TesselClientBase> tesselClient);
  ~TesselGuildsNotifier() override { Dispose(); }
  void Dispose() override;

 private:
  void ProcessGuildsCommand(const base::Value& json);
  std::shared_ptr<TesselClientBase> client_;
};

}  // namespace sdk
