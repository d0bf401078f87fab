#include "game/social/compliance/compliance_helper.h"

#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "engine/scene/safely.h"
#include "game/account/erased_player.h"
#include "game/data/records/i_proto_database.h"
#include "game/shell/build_info.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/shell/web_pages.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

using Log = sdk::Log<ComplianceHelper>;
using Util = sdk::CollectionsUtil;

static constexpr PrefKey<int32_t> kStoredState{"GDPR"};

ComplianceHelper::ComplianceHelper(Needs needs) : needs_(std::move(needs)) {
  flagSubscription_ = needs_.LocalPlayer.Blob.GDPRFlag.Changed.on(engine::safely([this] {
    if (needs_.IsOnline()) {
      CheckGDPRFlag();
    } else {
      sdk::LogExceptions(checkWhenOnline());
    }
  }));
}

// The flag may arrive while the network still counts as offline, so this waits for it.
base::Task<> ComplianceHelper::checkWhenOnline() {
  constexpr double kPauseSeconds = 1;
  if (std::exchange(waitsForNetwork_, true)) co_return;
  while (!needs_.IsOnline()) {
    const auto pause = base::delay(kPauseSeconds);
    co_await base::within(life_, pause);
  }
  waitsForNetwork_ = false;
  CheckGDPRFlag();
}

bool ComplianceHelper::CheckGDPRFlag() {
  const int32_t flag = needs_.LocalPlayer.Blob.GDPRFlag.Value();
  if (needs_.IsOnline() && flag != kStoredState.Value()) kStoredState.Set(flag);
  return applyGdprFlag();
}

// The flag stored on the device decides.
bool ComplianceHelper::applyGdprFlag() {
  const auto state = static_cast<GdprState>(kStoredState.Value());
  ShowDataProtection(state);
  if (state <= GdprState::Clear) return false;
  if (state == GdprState::Delete || state == GdprState::DeleteNow) deleteAllUserData();
  if (ClearNotifications) ClearNotifications();
  return true;
}

// After an erasure only the save in memory still has the flag.
bool ComplianceHelper::HasGdprFlag() const {
  return kStoredState.Value() > 0 || needs_.LocalPlayer.Blob.GDPRFlag.Value() > 0;
}

// A running pull may still write the save, so this erases again when it has ended.
void ComplianceHelper::deleteAllUserData() {
  needs_.StopTracking();  // unsent reports are deleted with the rest
  const sdk::Pid player = needs_.LocalPlayer.Pid.Value();
  const auto suspending = needs_.Processor.SuspendAsync();
  ErasePlayer(needs_.Folder, player);
  suspending.onEnd([folder = needs_.Folder, player, suspending] { ErasePlayer(folder, player); });
}

base::Task<> ComplianceHelper::OpenPortalUrl() {
  if (std::exchange(isFetchingPin_, true)) co_return;
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) isFetchingPin_ = false;
  });
  base::OptText pin;
  try {
    const auto fetchTask = getUserPin();
    pin = co_await base::within(life_, fetchTask);
  } catch (const base::Error& error) {
    Log::Error(error, "The PIN cannot be read.");
  }
  if (!pin) {
    if (kStoredState.Value() == static_cast<int32_t>(GdprState::DeleteNow))
      applyGdprFlag();
    else
      ShowDataProtectionError();
    co_return;
  }
  WebPages::Open(base::format(needs_.ProtoDB.SettingAsText("CompliancePortalURL").value_or(""), needs_.AppId,
                              needs_.LocalPlayer.Pid.Value().ToString(), *pin,
                              std::string(PlayersCulture().language())));
  watchPage();  // even without a browser here: players may open the page on another device
}

// Players may have their account deleted there, and must not play on in a deleted city.
base::Task<> ComplianceHelper::watchPage() {
  constexpr double kPauseSeconds = 5;
  constexpr int kMaxRounds = 120;  // after that the regular pull notices it
  const int watch = ++watchCount_;
  for (int round = 0; round < kMaxRounds && !HasGdprFlag(); ++round) {
    const auto pause = base::delay(kPauseSeconds);
    co_await base::within(life_, pause);
    if (watch != watchCount_) co_return;  // the page was opened again
    if (!needs_.IsOnline()) continue;
    const auto pullTask = needs_.Processor.PullAsync();
    co_await base::within(life_, pullTask);
  }
}

// Whether the account was deleted already, from another device or in the browser.
static bool isGone(const base::OptText& answer) {
  constexpr int32_t kDeletedStatus = -12;
  if (!answer || answer->empty()) return false;
  const base::Value read = sdk::Json::Deserialize(*answer);
  return read.isMap() && Util::GetInt(read, "status_code") == kDeletedStatus;
}

base::Task<base::OptText> ComplianceHelper::getUserPin() {
  const auto session = needs_.Client->Session();
  if (!session || !needs_.Client->HasUserAuth()) {
    Log::Error("Missing auth token");
    co_return std::nullopt;
  }
  const sdk::Pid player = needs_.LocalPlayer.Pid.Value();
  const std::string address =
      std::string(QorvaneConstants::ComplianceUrl) + "/" + needs_.AppId + "/players/" + player.ToString() + "/pin";
  const auto request = needs_.Client->RequestJson(address, sdk::WebMethod::Post, base::Value::map({}));
  const sdk::JsonResult result = co_await base::within(life_, request);
  const base::OptText answer = result.Response ? result.Response->Text : std::nullopt;
  if (!result.IsSuccessful()) {
    Log::Error("Pin Request Failure &url={0} &error={1}", address, answer.value_or(""));
    co_return std::nullopt;
  }
  if (isGone(answer)) {  // the save will have the flag, too, but has not arrived yet
    Log::Error("Account deleted");
    kStoredState.Set(static_cast<int32_t>(GdprState::DeleteNow));
    co_return std::nullopt;
  }
  co_return DecodePin(answer, needs_.AppId, player.Value());
}

base::OptText ComplianceHelper::DecodePin(const base::OptText& answer, const std::string& appId, int64_t player) {
  const auto fail = [](const char* message, const auto&... about) {
    Log::Error(message, about...);
    return base::OptText();
  };
  if (!answer || answer->empty()) return fail("No Response text");
  const base::Value read = sdk::Json::Deserialize(*answer);
  if (!read.isMap()) return fail("No Response Json &test={0}", *answer);
  const int32_t status = Util::GetInt(read, "status_code");
  if (const base::Value* error = read.find<base::Kind::Map>("error_data"))
    return fail("Error Response Data &statusCode={0} &error={1}", status, sdk::Json::Serialize(*error));
  const base::Value* data = read.find<base::Kind::Map>("data");
  if (!data) return fail("No Response Data &statusCode={0}", status);
  const std::string app = Util::GetString(*data, "app_id", "0");
  if (app != appId) return fail("Bad AppID &gdprAppId={0}", app);
  const int64_t owner = Util::GetLong(*data, "player_id");
  if (owner != player) return fail("Bad PlayerId &gdprPlayerId={0}", owner);
  const std::string pin = Util::GetString(*data, "pin");
  if (pin.empty()) return fail("Bad Pin &gdprData={0}", sdk::Json::Serialize(*data));
  return pin;
}

}  // namespace game
