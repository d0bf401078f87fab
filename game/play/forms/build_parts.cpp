/*
 * Connects tool and store templates to the game: touches on a plate go to the board's input system
 * with the plate's tile, a tray lays out its children in late update, and a label binder writes a
 * formatted price.
 */
#include "game/play/forms/build_parts.h"

#include "base/text/format.h"
#include "engine/ui/rect.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/forms/screen_names.h"
#include "game/shell/translate.h"
#include "game/ui/binding/text_binders.h"

namespace game {

// Worked out from the transform at each call, so a plate that moves between press and click
// reports its new tile.
TileCoordinates BuildToken::tile() const {
  return forms::TileCoordinatesExtensions::ToTileCoordinates(object().transform());
}
void BuildToken::OnPointerPressed(engine::PointerEvent& event) {
  GameboardInputSystem::Instance().PointerPressed(tile(), event.position);
}
void BuildToken::OnPointerHeld(engine::PointerEvent&) { GameboardInputSystem::Instance().PointerHeld(); }
void BuildToken::OnPointerReleased(engine::PointerEvent&) { GameboardInputSystem::Instance().PointerReleased(); }
void BuildToken::OnPointerClicked(engine::PointerEvent&) { GameboardInputSystem::Instance().PointerClicked(tile()); }

void StorageFootprintViewModel::SetState(State state) {
  state_ = state;
  NotifyPropertyChanged("GetState");
}

void StorageTrayLayout::onLateUpdate() {
  // Starts at -spacing because each child adds one gap too many. Two children 100 wide with the
  // default 45 give 245, or 335 with padding, and their centres land at -72.5 and 72.5.
  float total = -spacing;
  for (const engine::SceneObject* child : object().children()) total += child->need<engine::Rect>().size().x + spacing;
  object().need<engine::Rect>().setSize(0, total + 2 * padding);
  float x = -total / 2;
  for (engine::SceneObject* child : object().children()) {
    auto& rect = child->need<engine::Rect>();
    const float width = rect.size().x;
    rect.setAnchored(glm::vec2(x + width / 2, rect.anchored().y));
    x += width + spacing;
  }
}

void BuildCostLabelBinder::OnBind() {
  engine::Label* label = widget(target);
  const base::Any price = value(bindProperty);
  // Without a label or a price the old text stays; a price that is not a number is shown as 0.
  if (!label || !price) return;
  const std::string cost = base::toText(NumberIn(price).value_or(0), "N0", PlayersCulture());
  if (package.empty() || key.empty()) return label->setText(cost);
  sdk::localization::NamedReplacements words{{"cost", base::Any(cost)}};
  // Level and size are optional: a placeholder gets a replacement only if its property has a
  // value.
  if (const base::Any level = value(levelProperty)) words.set("level", level);
  if (const base::Any size = value(sizeProperty)) words.set("size", size);
  label->setText(T(package, key, words));
}

void RegisterBuildParts() {
  engine::registerComponents<BuildToken, StorageFootprintViewModel, StorageTrayLayout, BuildCostLabelBinder,
                             forms::InspectInfoTooltipViewModel>();
}

}  // namespace game
