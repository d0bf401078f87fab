/*
 * Checks that RenderMeshOnCanvas replaces both materials of a mesh with its single one and turns
 * the mesh's shadow off, within one frame. The asset is made by hand, so onLoaded is called before
 * its material is used.
 */
#include <gtest/gtest.h>

#include "game/view/animation/draw_order.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(DrawOrder, AModelInTheInterfaceHasOneMaterialAndNoShadow) {
  kit::Stage stage;
  engine::MaterialAsset gold;
  gold.onLoaded();
  auto& coin = engine::makeObject("Coin").add<engine::MeshRenderer>();
  coin.setMaterials({std::make_shared<engine::Material>(), std::make_shared<engine::Material>()});
  coin.object().add<RenderMeshOnCanvas>().material = engine::Ref<engine::MaterialAsset>(&gold);
  stage.frame();
  EXPECT_EQ(coin.materials(), std::vector{gold.material()});
  EXPECT_FALSE(coin.throwsShadow);
}

}  // namespace
}  // namespace game
