// Components for external templates of the tools and the store.
#pragma once

#include "engine/ui/label.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/data/records/tile_coordinates.h"
#include "game/ui/binding/binder.h"

namespace game {

// A plate over a tile that passes its touches on to the tile.
class BuildToken final : public engine::Component,
                         public engine::IPressHandler,
                         public engine::IHoldHandler,
                         public engine::IReleaseHandler,
                         public engine::IClickHandler {
 public:
  void OnPointerPressed(engine::PointerEvent& event) override;
  void OnPointerHeld(engine::PointerEvent& event) override;
  void OnPointerReleased(engine::PointerEvent& event) override;
  void OnPointerClicked(engine::PointerEvent& event) override;

 private:
  TileCoordinates tile() const;
};

// One of the marks below a held building.
class StorageFootprintViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t { GOOD, BAD };
  void SetState(State state);
  State GetState() const { return state_; }
  void onStarted() override { Initialize(); }

 private:
  State state_ = State::GOOD;
};

// Centres its children in a row and takes the row's width.
class StorageTrayLayout final : public engine::Component {
 public:
  float padding = 45, spacing = 45;
  void onLateUpdate() override;
};

// A price in a label: alone, or in a text with the placeholders {cost}, {level} and {size}.
class BuildCostLabelBinder final : public UIBinderBase {
 public:
  BuildCostLabelBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Label> target;
  BoundProperty bindProperty, levelProperty, sizeProperty;
  std::string package, key;

 protected:
  void OnBind() override;
};

void RegisterBuildParts();

}  // namespace game

template <>
struct base::Names<game::StorageFootprintViewModel::State> {
  using E = game::StorageFootprintViewModel::State;
  static constexpr EnumName list[] = {{"GOOD", E::GOOD}, {"BAD", E::BAD}};
};
AUTHORED(BuildToken);
AUTHORED(StorageTrayLayout, padding, spacing);
BINDABLE(StorageFootprintViewModel, ViewModelBase, GetState);
BINDABLE(BuildCostLabelBinder, UIBinderBase, target, bindProperty, levelProperty, sizeProperty, package, key);
