// Other servers for developers.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "game/entry/wardling.h"
#include "game/shell/build_info.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(Wardling, OnlyDevelopersReachAnotherServer) {
  kit::Stage stage;
  const base::TempFolder player;
  WardlingKeyChainHelper(player.file("shared"))
      .Wardling_SetOverride(true, "https://me:secret@test.example:8443/v2/city-next\n",
                            WardlingConstants::ServerOverrideKey);
  BuildInfo build;
  build.BuildConfiguration = "release";
  EXPECT_FALSE(WardlingOverrideHelper(player.path(), &build).IsServerOverrideActive());
  build.BuildConfiguration = "development";
  const WardlingOverrideHelper overrides(player.path(), &build);
  ASSERT_TRUE(overrides.IsServerOverrideActive());
  EXPECT_FALSE(overrides.IsDLCPathOverrideActive());
  std::string value = "before";
  EXPECT_TRUE(overrides.CheckAndGetServerOverrideValue(value));
  EXPECT_TRUE(value.ends_with("/v2/city-next")) << value;
  const auto other = ServerOverride::Parse(overrides.GetServerOverrideValue());
  ASSERT_TRUE(other);
  EXPECT_EQ(other->ServiceUrl, "https://me:secret@test.example:8443/");
  EXPECT_EQ(other->EndpointBase, "city-next");
  EXPECT_FALSE(ServerOverride::Parse("somewhere"));

  WardlingOverrideHelper::DebugIsWardlingServerActive = true;  // overrides the file, and works without one
  WardlingOverrideHelper::DebugWardlingTestServerTarget = "http://desk.example/city";
  WardlingKeyChainHelper(player.file("shared")).Wardling_SetOverride(false, "", WardlingConstants::ServerOverrideKey);
  EXPECT_TRUE(overrides.IsServerOverrideActive());
  EXPECT_EQ(overrides.GetServerOverrideValue(), WardlingOverrideHelper::GetDebugServerOverrideValue());
  EXPECT_FALSE(overrides.CheckAndGetServerOverrideValue(value));
  EXPECT_EQ(value, "");
  WardlingOverrideHelper::DebugIsWardlingServerActive = false;
  EXPECT_FALSE(overrides.IsServerOverrideActive());
}

}  // namespace
}  // namespace game
