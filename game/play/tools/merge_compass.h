// Labels at the edges of the screen that point to matching buildings outside it.
#pragma once

#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"

namespace game {

struct CityRoot;

class MergeCompassViewModel final : public ViewModelBase {
 public:
  enum class Direction : int32_t { TOP, BOTTOM, LEFT, RIGHT };
  float distanceFromEdge = 90;
  engine::Ref<engine::SceneObject> arrow, content;

  // The edge beyond which a place is; empty if it is visible.
  static std::optional<Direction> DirectionOf(glm::vec2 viewport);

  using ViewModelBase::Initialize;
  void Initialize(const CityRoot& root, Direction direction, std::shared_ptr<const std::vector<glm::vec3>> targets,
                  std::string buildingId);
  int32_t GetCompassNum() const { return count_; }
  bool ShouldShowCompass() const { return count_ > 0; }
  std::string GetBuilding() const { return buildingId_; }
  void OnClick();  // leads there
  void onLateUpdate() override;

 private:
  const CityRoot* root_ = nullptr;
  Direction direction_ = Direction::TOP;
  std::shared_ptr<const std::vector<glm::vec3>> targets_;
  std::string buildingId_;
  int32_t count_ = 0;
  glm::vec3 nearest_{0};  // the nearest of the counted targets
  OverlayPlace overlayPlace_;
};

// They are removed with `owner`.
void ShowMergeCompasses(const CityRoot& root, engine::SceneObject& owner, std::vector<glm::vec3> targets,
                        const std::string& buildingId);

}  // namespace game

BINDABLE(MergeCompassViewModel, ViewModelBase, distanceFromEdge, arrow, content, GetCompassNum, ShouldShowCompass,
         GetBuilding, OnClick);
