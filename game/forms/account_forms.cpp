#include "game/forms/account_forms.h"

#include "game/account/client_packages.h"
#include "game/account/incentive_chest.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/network/social_manager.h"
#include "game/social/support.h"
#include "sdk/tasks/task.h"

namespace game::forms {

static PrefKey<int32_t> keyOf(ComplianceCategoryKeys category) {
  return PrefKey<int32_t>(category == ComplianceCategoryKeys::GDPR ? "GDPR" : "COPPA");
}
int32_t ComplianceHelper::GetComplianceState(ComplianceCategoryKeys category) { return keyOf(category).Value(); }
void ComplianceHelper::UpdateComplianceState(ComplianceCategoryKeys category, int32_t value) {
  if (GetComplianceState(category) != value) keyOf(category).Set(value);
}

bool SocialLoginViewModel::HasFacebookChestToClaim() { return IncentiveChest("fb_connect_chest_id").Waits(); }
bool SocialLoginViewModel::IsConnectedToEmailOrFacebook() {
  const ModelRoot* root = ModelRoot::Current();
  return root && root->SocialManager && root->SocialManager->IsLoggedIn();
}

void HelpshiftManager::ShowFAQ() { throw base::BadOperation("helpshift not configured"); }
void HelpshiftManager::ShowConversation() { ShowSupport(); }
base::Value HelpshiftManager::getFAQConfig(const std::vector<std::string>& tags, const std::string& tagOperator,
                                           bool isFeedback) {
  const ModelRoot& root = ModelRoot::Instance();
  return SupportConfiguration(root.ClientPackages->Pid.Value().Value(), tags, tagOperator, isFeedback);
}

using Log = sdk::Log<QorvaneLocalNotifications>;
void QorvaneLocalNotifications::ScheduleNotifications() {
  Log::Trace(" Notif : _ScheduleNotifications not available for Android");
}
void QorvaneLocalNotifications::DonotDisturb(const std::string&, const std::string&) {
  Log::Trace(" Notif : _DonotDisturb not available for Android");
}

static base::Task<> registerAndTell(QorvaneKilnCallbacks::Callback callback, bool isKindle) {
  if (!PushMessages::Current()) co_return;
  const auto registering = PushMessages::Current()->RegisterDevice(isKindle);
  const bool good = co_await registering;
  if (!callback) co_return;
  good ? callback(base::Value::map({{"result", "success"}}), std::nullopt)
       : callback({}, "This phone takes no messages, or the services do not know it.");
}
void QorvanePushNotification::RegisterForRemoteNotifications(QorvaneKilnCallbacks::Callback callback, bool isKindle) {
  sdk::LogExceptions(registerAndTell(std::move(callback), isKindle));
}

}  // namespace game::forms
