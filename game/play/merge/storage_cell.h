// A building in the tray of the store. Pulled up out of it, it is in the player's hand; a tap looks for a free place by
// itself; along the tray the finger scrolls.
#pragma once

#include "engine/ui/pointer/roles.h"
#include "game/play/merge/merge_mode.h"

namespace game {

// A short pull hardly lifts: the finger may still mean to scroll. The higher the power, the softer it begins.
float DampedPull(float pixels, int power);
constexpr float kFreePull = 75, kLeavesPanel = 150;  // pixels of a screen 1920 high

class StorageCellViewModel final : public ViewModelBase,
                                   public engine::IClickHandler,
                                   public engine::IDragStartHandler,
                                   public engine::IDragMoveHandler,
                                   public engine::IDragStopHandler {
 public:
  engine::Ref<engine::SceneObject> building;  // what the finger lifts

  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;
  std::string GetName() const;
  std::string GetModel() const { return stored_.Data ? stored_.Data->Id.value_or("") : ""; }
  int32_t GetCount() const { return std::max(1, stored_.Owned - stored_.Placed); }
  int32_t GetMax() const { return stored_.Owned; }
  bool HasMany() const { return GetCount() > 1; }

  void OnPointerClicked(engine::PointerEvent&) override;
  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent& event) override;
  void onUpdate() override;

 private:
  MergeController* screen() const;
  template <class Role>
  void scroll(void (Role::*call)(engine::PointerEvent&), engine::PointerEvent& event);
  StorageModel stored_;
  std::optional<glm::vec3> place_;  // of the building, while it is away from there
  bool dragging_ = false;
};

}  // namespace game

BINDABLE(StorageCellViewModel, ViewModelBase, building, GetName, GetModel, GetCount, GetMax, HasMany);
