/*
 * Sends push notifications and settles email consent for one player through an in-process backend.
 * What was sent is read from the backend's printed output and its record of contacts, while the
 * consent steps build on each other and have to stay in order.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/messaging/messaging_service.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

TEST(Messages, ReachPlayersOutsideOfTheGame) {
  backend::Backend backend({}, backend::allServices());
  const kit::Player ada(backend, 20000000001), ben(backend, 20000000002), cleo(backend, 20000000003);
  MessagingService messages(ada.connection.client);
  // The backend runs in this process, so the line it prints for a notification can be caught here.
  testing::internal::CaptureStdout();
  PushNotificationParameters push;
  push.TemplateId = 7;
  EXPECT_TRUE(ada.wait(messages.SendPushNotification(ben.pid, push)).IsSuccessful());
  const auto result = ada.wait(messages.SendBatchPushNotification({ben.pid, cleo.pid}, push));
  EXPECT_EQ(result.SuccessValue().size(), 2u);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr("for player \"20000000002\": template 7"));
  EXPECT_EQ(
      ada.wait(messages.SavePushNotificationContact(PushNotificationPlatform::Unknown, "city", "t", "en")).ErrorValue(),
      SavePushNotificationContactError::PreconditionFailure);
  for (const bool agrees : {true, false}) {
    // The service stores the refusal, not the consent, so agreeing is written as 0 and refusing as
    // 1.
    EXPECT_TRUE(ada.wait(messages.SaveEmailContact("a@b", "en", agrees, {})).IsSuccessful());
    EXPECT_EQ(backend.received("contacts").back()["opt_out"], base::Value(agrees ? 0 : 1));
  }
  // The address contains a slash, which would split a path if it were not escaped. Asking is put
  // off for exactly this address.
  EXPECT_TRUE(ada.wait(messages.ShouldShowConsentPrompt("a/b@c", {})).SuccessValue().ShowConsent);
  EXPECT_TRUE(ada.wait(messages.SetConsentBackoff("a/b@c")).IsSuccessful());
  EXPECT_FALSE(ada.wait(messages.ShouldShowConsentPrompt("a/b@c", {})).SuccessValue().ShowConsent);
  EXPECT_TRUE(ada.wait(messages.GetOptInStatus({})).SuccessValue().OptIn);
  EXPECT_TRUE(ada.wait(messages.SetOptInStatus(false, {})).IsSuccessful());
  EXPECT_FALSE(ada.wait(messages.GetOptInStatus({})).SuccessValue().OptIn);

  // The link in an email ends those of all games.
  EXPECT_TRUE(ada.wait(messages.SetOptInStatus(true, {})).IsSuccessful());
  // Does what the link does, for all games at once. The game's own setting is still on, so the
  // next answer shows that the global one wins.
  ada.wait(ServiceOperation<OptInStatusError>(ada.connection.client, WebMethod::Post,
                                              "messaging/v1/app/{app}/channel/email/id/{}/optouts", ada.pid)
               .With("global", base::Value::map({{"opt_out", 1}}))
               .SendAndCheckStatus());
  EXPECT_FALSE(ada.wait(messages.GetOptInStatus({})).SuccessValue().OptIn);
  // Opting in again in the game also has to overcome the global refusal.
  EXPECT_TRUE(ada.wait(messages.SetOptInStatus(true, {})).IsSuccessful());
  EXPECT_TRUE(ada.wait(messages.GetOptInStatus({})).SuccessValue().OptIn);
}

}  // namespace
}  // namespace sdk
