// A building in the storage tray. Pulled up out of the tray, it is picked up; a tap puts it on a free place; a sideways
// drag scrolls.
#pragma once

#include "engine/ui/pointer/pointer_handlers.h"
#include "game/play/tools/merge_mode.h"

namespace game {

// A short pull barely lifts, as it may become a scroll. A higher power starts more softly.
float DampedPull(float pixels, int power);
constexpr float kFreePullPixels = 75, kLeavesPanelPixels = 150;  // pixels of a screen 1920 high

class StorageCellViewModel final : public ViewModelBase,
                                   public engine::IClickHandler,
                                   public engine::IDragStartHandler,
                                   public engine::IDragMoveHandler,
                                   public engine::IDragStopHandler {
 public:
  engine::Ref<engine::SceneObject> building;  // the part that is lifted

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
  void takeOut(engine::PointerEvent& event);
  template <class Role>
  void scroll(void (Role::*call)(engine::PointerEvent&), engine::PointerEvent& event);
  StorageModel stored_;
  std::optional<glm::vec3> place_;  // its place in the tray, while it is away
  bool isDragging_ = false;
};

}  // namespace game

BINDABLE(StorageCellViewModel, ViewModelBase, building, GetName, GetModel, GetCount, GetMax, HasMany);
