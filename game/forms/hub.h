// The services' packages for callers without a hub, and the object that receives calls from the phone, under their
// promised names.
#pragma once

#include "game/account/client_packages.h"
#include "game/account/reconnection.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "game/shell/engine_notices.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/texts.h"
#include "game/shell/translate.h"
#include "game/social/notifications/native_replies.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/guilds/guild_records.h"
#include "sdk/services/log/remote_log.h"

namespace game::forms {

// Packages are null before the first start, and if switched off.
class ClientPackages {
  // Calls one accessor of the hub's `Sdk()`, given as a pointer to a member function, so that each
  // package below needs a single line. The hub is looked up anew on every call and nothing is
  // cached.
  template <auto Package>
  static auto of() {
    game::ClientPackages* hub = Instance();
    using Found = std::decay_t<decltype((hub->Sdk().*Package)())>;
    // `Found` is the accessor's result type without reference or const, so its default value can
    // stand in when there is no hub; for pointers that is null.
    return hub ? (hub->Sdk().*Package)() : Found();
  }

 public:
  static constexpr const char *kBundleExtension = ".bundle", *kLocaleExtension = ".bytes",
                              *kProtoDbExtension = ".protodb";
  // The qualified name is needed: inside this class the plain one means the class itself.
  static game::ClientPackages* Instance() { return game::ClientPackages::Current(); }
  static std::string AppVersion() { return JXPlugin::GetBundleVersion(); }
  static bool LocDataHasBeenLoaded() { return Localization() != nullptr; }
  // A missing hub gives null. An existing hub must have its client, because that is used without a
  // check.
  static sdk::ServiceSessionPtr Session() { return Instance() ? Instance()->Client()->Session() : nullptr; }
  static inline std::optional<sdk::GuildSessionStart> GuildInfo;  // never set
  static base::TimeSpan TesselReconnectionDelayFunction(const sdk::TesselSettings& line, int32_t attempts) {
    return ReconnectionDelay(line, attempts);
  }
  // Does nothing before the model root and its texts exist, so it may be called early.
  static void ReloadLocaleStrings() {
    const ModelRoot* root = ModelRoot::Current();
    if (root && root->Texts) root->Texts->Reload();
  }

  static auto ServicesCommon() { return of<&sdk::ZarediVireve::ServicesCommon>(); }
  static auto Net() { return of<&sdk::ZarediVireve::Net>(); }
  static auto Identity() { return of<&sdk::ZarediVireve::Identity>(); }
  static auto Storage() { return of<&sdk::ZarediVireve::Storage>(); }
  static auto Guilds() { return of<&sdk::ZarediVireve::Guilds>(); }
  static auto Messaging() { return of<&sdk::ZarediVireve::Messaging>(); }
  static auto Conversation() { return of<&sdk::ZarediVireve::Conversation>(); }
  static auto Leaderboard() { return of<&sdk::ZarediVireve::Leaderboard>(); }
  static auto ProfanityFilter() { return of<&sdk::ZarediVireve::ProfanityFilter>(); }
  static auto Track() { return of<&sdk::ZarediVireve::Track>(); }
  static auto Payments() { return of<&sdk::ZarediVireve::Payments>(); }
  static auto CSReport() { return of<&sdk::ZarediVireve::CsReport>(); }
  // Goes one step further than its neighbours and returns the service inside the package, so a
  // missing package has to be caught before it is used.
  static std::shared_ptr<sdk::BatchedLogService> SplunkLog() {
    const auto log = of<&sdk::ZarediVireve::Log>();
    return log ? log->Service() : nullptr;
  }
  // The result type is that of `nullptr` itself, so callers can compare it with null or assign it
  // to any pointer, and their branch for a missing package is the one that runs.
  static std::nullptr_t PaymentsValidation() { return nullptr; }
};

// Never updated; the package `Net` has the real status.
struct NetStatus {
  // Nothing is held here, so disposing has no effect and may be repeated.
  void Dispose() {}
};

struct LocalPlayerInfo {
  // Unlike the packages above, this has no fallback: the model root and its player info must exist
  // before the call, because the pointer is dereferenced at once.
  static game::LocalPlayerInfo& Instance() { return *ModelRoot::Instance().LocalPlayerInfo; }
};

struct QorvaneKilnCallbacks {
  // Taken from the constant of the receiving object, so the two names cannot drift apart. The
  // notification's name is a literal of its own.
  static constexpr std::string_view GAME_OBJECT = game::QorvaneKilnCallbacks::ObjectName,
                                    LOCAL_NOTIFICATION = "ReceiveLocalNotification";
};

}  // namespace game::forms
