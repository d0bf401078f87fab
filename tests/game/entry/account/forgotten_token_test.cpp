// The services restart while somebody plays: they still know the account, but no token.
#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/shell/model_root.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/realtime/package.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

struct ForgottenToken : kit::ServedGame {};

TEST_F(ForgottenToken, IsReplacedBeforeThePlayerNeedsIt) {
  const ModelRoot& root = logIn();
  sdk::TesselClientBase& line = *root.ClientPackages->Sdk().Tessel()->Client();
  const base::TimeSpan quiet = base::steadyNow() + base::TimeSpan::exactSeconds(15);  // the start sends many requests
  game.run([&] { return line.IsAuthenticated() && base::steadyNow() > quiet; });
  backend.loop().call([&] { backend.tokens() = backend::Tokens(); });
  backend.fault("realtime", "drop");
  game.run([&] { return !line.IsAuthenticated(); });
  const base::TimeSpan before = base::steadyNow();
  game.run([&] { return line.IsAuthenticated(); });
  EXPECT_LT((base::steadyNow() - before).totalSeconds(), 10) << "the expired token was only noticed at the next save";
}

TEST_F(ForgottenToken, AConnectionThatTheServerHasEndedBeginsAgain) {
  sdk::TesselClientBase& line = *logIn().ClientPackages->Sdk().Tessel()->Client();
  game.run([&] { return line.IsAuthenticated(); });
  line.Disconnect();  // as at the server's request
  game.run([&] { return line.IsDisconnected(); });
  game.stage.frames(100, 1);
  game.run([&] { return line.IsAuthenticated(); });
}

// A token lasts for a day. Each step leaves the services all the time that they need.
TEST_F(ForgottenToken, IsRenewedBeforeItEnds) {
  const ModelRoot& root = logIn();
  ClientPackages& packages = *root.ClientPackages;
  const auto& flow = packages.Sdk().Authentication()->Flow();
  int losses = 0;
  const base::Subscription loginSubscription =
      packages.LoggedIn.Changed.on([&] { losses += !packages.LoggedIn.Value(); });
  for (int minutes = 0; minutes < 30 * 60 && losses == 0; minutes += 10) {
    game.stage.clock->advance(600);
    game.stage.frame();
    game.run([&] { return packages.IsOnline() && !flow->IsBusy(); });
  }
  EXPECT_EQ(losses, 0) << "the player was logged out for a moment";
}

}  // namespace
}  // namespace game
