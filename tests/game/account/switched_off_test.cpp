// The login with services that are switched off.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "base/io/idle.h"
#include "game/account/client_packages.h"
#include "sdk/bootstrap/feature_switches.h"
#include "sdk/core/preferences.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"

namespace game {
namespace {

using Switch = sdk::FeaturesEnabledSwitch;

struct SwitchedOffServices : testing::Test {
  // The switches belong to the whole process, so they are put back for the tests that follow.
  ~SwitchedOffServices() override { Switch::Current() = {}; }
  backend::Backend backend{{.seedCitizens = false}, backend::allServices()};
};

TEST_F(SwitchedOffServices, PreventTheLoginOnlyIfItNeedsThem) {
  // Pairs a name for the failure message with a pointer to the switch, so that one loop can turn
  // off each service in its turn.
  constexpr std::pair<const char*, bool Switch::*> features[] = {{"common", &Switch::CommonEnabled},
                                                                 {"realtime", &Switch::TesselEnabled},
                                                                 {"log", &Switch::LogEnabled},
                                                                 {"track", &Switch::TrackEnabled},
                                                                 {"analytics", &Switch::AnalyticsEnabled},
                                                                 {"attribution", &Switch::UserAcquisitionEnabled},
                                                                 {"identity", &Switch::IdentityEnabled},
                                                                 {"messaging", &Switch::MessagingEnabled},
                                                                 {"authentication", &Switch::AuthenticationEnabled},
                                                                 {"storage", &Switch::StorageEnabled},
                                                                 {"conversation", &Switch::ConversationEnabled},
                                                                 {"teams", &Switch::GuildsEnabled},
                                                                 {"words", &Switch::ProfanityFilterEnabled}};
  kit::Stage stage;
  sdk::InMemoryPreferences preferences;
  for (const auto& [name, feature] : features) {
    SCOPED_TRACE(name);
    // Everything is set back first, so that the switch of the round before does not stay off.
    Switch::Current() = {};
    Switch::Current().*feature = false;
    // Created anew after the switch is set, so that its whole start runs without the service.
    ClientPackages packages(backend.address(), preferences);
    packages.Start();
    packages.OnPaused(true), packages.OnPaused(false);
    const auto step = [&] {
      base::waitUntilIdle();  // or the game's time would run out before a busy machine answers
      stage.frame(0.01);
      packages.Update(0.01f);
    };
    // Waits for the attempt and not for success, since three of the rounds are meant to end
    // without a login.
    kit::waitUntil([&] { return packages.LoginAttempted.Value(); }, step);
    // False only for common, identity and authentication, without which no player can be known.
    // With "storage" off, for example, the login must still succeed.
    const bool isKnown = feature != &Switch::CommonEnabled && feature != &Switch::IdentityEnabled &&
                         feature != &Switch::AuthenticationEnabled;
    EXPECT_EQ(packages.LoggedIn.Value(), isKnown);
    // The results are not looked at: these calls only have to get through when their service is
    // off or nobody is logged in.
    packages.Storage().GetBlob({packages.Pid.Value(), "user"}, sdk::BlobType::Regular, {});
    packages.ContainsProfanity("rain", "en");
    for (int i = 0; i < 3; ++i) step();  // the answers arrive while somebody waits for them
  }
}

}  // namespace
}  // namespace game
