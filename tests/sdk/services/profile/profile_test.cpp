#include <gtest/gtest.h>

#include "sdk/services/profile/profile_client.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"

namespace sdk {
namespace {

TEST(Profiles, UpdateKeepsWhatIsNotGiven) {
  kit::WebServer server;
  kit::Connection line(server.url());
  ProfileService profiles(line.client);
  const std::string path = "playerprofile/v1/app/7/player/5";
  std::string stored = R"({"http_code":404,"error_data":{"code":4,"category":"profile.not_found"}})";
  server.on(path, [&](const backend::Request& request) {
    if (request.method == "PUT")
      stored = R"({"http_code":200,"data":)" + (R"({"id":"5",)" + request.body.substr(1)) + "}";
    return backend::Reply{200, stored};
  });
  const Pid anna(int64_t{5});
  ProfileParameters first;
  first.Attributes->FirstName = "Anna";
  EXPECT_EQ(line.wait(profiles.Update(anna, first)).ErrorInfo()->Error.Category, ProfileServiceErrorCategory::NotFound);
  first.Name = "anna";
  first.Attributes->Gender = Gender::Female;
  first.Attributes->AdsOptOut = true;
  ASSERT_TRUE(line.wait(profiles.Update(anna, first)).IsSuccessful());
  ProfileParameters second;
  second.Attributes->Age = 30;
  const Profile updated = line.wait(profiles.Update(anna, second)).SuccessValue();
  EXPECT_EQ(updated.PlayerId, anna);
  EXPECT_EQ(updated.Name, "anna");
  EXPECT_EQ(updated.Attributes,
            (ProfileAttributes{.FirstName = "Anna", .Gender = Gender::Female, .Age = 30}));  // all but one
}

}  // namespace
}  // namespace sdk
