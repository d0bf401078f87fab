/*
 * Follows one player's profile through its whole life on a real backend: a refused update,
 * creation, partial updates, search and deletion. The steps build on each other, so their order
 * matters. A second player without a profile shows what is left out and what is refused.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/profile/profile_client.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

TEST(Profiles, UpdateKeepsWhatIsNotGiven) {
  backend::Backend backend({}, backend::allServices());
  const kit::Player player(backend, 20000000001);
  const Pid anna = player.pid, other(int64_t{20000000002});
  ProfileService profiles(player.connection.client);
  ProfileParameters first;
  first.Attributes->FirstName = "Anna";
  // There is no profile yet and no name is given, so nothing can be created. With a name, the same
  // call succeeds below.
  EXPECT_EQ(player.wait(profiles.Update(anna, first)).ErrorInfo()->Error.Category,
            ProfileServiceErrorCategory::NotFound);
  first.Name = "anna";
  first.Attributes->Gender = Gender::Female;
  first.Attributes->AdsOptOut = true;
  first.Metadata = base::Value::map({{"pet", "cat"}});
  ASSERT_TRUE(player.wait(profiles.Update(anna, first)).IsSuccessful());
  ProfileParameters second;
  second.Attributes->Age = 30;
  const Profile updated = player.wait(profiles.Update(anna, second)).SuccessValue();
  EXPECT_EQ(updated.PlayerId, anna);
  EXPECT_EQ(updated.Name, "anna");
  // The second update gives just the age. First name and gender survive, while AdsOptOut, which
  // was set before, is the one that does not.
  EXPECT_EQ(updated.Attributes,
            (ProfileAttributes{.FirstName = "Anna", .Gender = Gender::Female, .Age = 30}));  // all but one
  EXPECT_EQ(updated.Metadata["pet"].asText(), "cat");
  EXPECT_EQ(player.wait(profiles.Search("anna", 0, 10)).SuccessValue().size(), 1u);
  second.Name = "bella";
  EXPECT_EQ(player.wait(profiles.Update(anna, second)).SuccessValue().Name, "bella");
  // The other player has no profile and is left out of the result, without an error.
  EXPECT_EQ(player.wait(profiles.Get({anna, other})).SuccessValue().size(), 1u);
  EXPECT_FALSE(player.wait(profiles.Set(other, second)).IsSuccessful());
  EXPECT_TRUE(player.wait(profiles.Delete(anna)).IsSuccessful());
  EXPECT_FALSE(player.wait(profiles.Get(anna)).IsSuccessful());
}

}  // namespace
}  // namespace sdk
