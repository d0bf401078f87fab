// The player inspects a citizen: everyone stops, and a card flies out of the citizen.
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/city/agents/city_sim.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/inspect/citizen_card.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/tween/tween.h"

namespace game {

namespace {
constexpr float kCentreHeight = 0.1f;  // a citizen's centre above the ground
constexpr float kZoomFactor = 1.3f;
constexpr float kLightWidth = 0.05f;  // the light is only as wide as its soft rim
constexpr float kFirstCardScale = 0.1f;
}  // namespace

// Pauses the city, spawns the card and flies it from the citizen to its resting place while the
// camera moves. Offset and the flight both handle the card's transform, so Offset has to leave it
// as it was.
class CitizenInspectController final : public InspectScreen {
 public:
  CitizenInspectController(CityRoot& root, std::shared_ptr<Citizen> hero)
      : InspectScreen(root, "CitizenInspect", {pieces::kTopBar}, pieces::kNoPanel), hero_(std::move(hero)) {}

 private:
  void Open() override {
    cityPause_ = root_.CitySim->Pause();
    const UIContext& context = *root_.UIContext;
    card_ = SpawnFromRecord("InspectGuitarPickCitizen", context.DialogRoot.get());
    // The city is already paused here; Leave releases the pause and copes with a missing card.
    if (!card_) return Close();
    if (auto* viewModel = card_->below<InspectCitizenViewModel>(engine::Search::All))
      viewModel->Initialize(*this, root_, hero_);
    enabledUI_.push_back(card_);
    // Read before the flight starts to move the card. Offset needs this place to measure where the
    // portrait will end up.
    restPosition_ = card_->transform().localPosition();
    GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
    const glm::vec2 position = hero_->Sample().position;
    LookAt({position.x, kCentreHeight, position.y});
    camera.SetExtraZoom(ExtraZoomFor(kZoomFactor), kCameraMoveSeconds * 1.5f, true);
    flight_ = card_->start(fly(context, card_, {position.x, 0, position.y}));
  }

  // The card grows on its way from the citizen to its place.
  static engine::Routine fly(const UIContext& context, engine::Ref<engine::SceneObject> card, glm::vec3 feet) {
    // Without the cameras or the foot marker there is no path, and the card simply stays at its
    // resting place in full size.
    if (!context.CityCamera || !context.UICamera || !context.InspectCitizenFoot) co_return;
    engine::Transform& cardTransform = card->transform();
    const engine::Transform& parent = card->parent()->transform();
    // The start goes from the city to the screen, from there into the UI's world, and then into
    // the space of the card's parent, because the card is placed by its local position.
    const glm::vec3 restPosition = cardTransform.localPosition(), seen = context.CityCamera->worldToScreen(feet),
                    from = parent.toLocal(context.UICamera->screenToWorld({seen.x, seen.y, 0}));
    CameraMove move = CameraMove::EaseOut({1, 0}, {0, 0}, kCameraMoveSeconds);
    // `left` is the share of the way still to go, from 1 down to 0. The first pass places the card
    // at the citizen before any time is counted.
    for (float left = 1;; left = move.Advance(engine::frameSeconds()).x) {
      // The citizen's place on the card sets the path.
      const glm::vec3 foot = cardTransform.toLocal(context.InspectCitizenFoot->transform().position());
      // Grows from a tenth to full size: 0.1 at the start, 0.55 halfway, 1 at the end.
      const float size = 1 - (1 - kFirstCardScale) * left;
      // The foot travels in a straight line, and the card is set back by the scaled foot. With
      // rest (0, 0), foot (10, -20) and start (100, 50), the card begins at (100, 50) - (1, -2) =
      // (99, 52), which puts its foot exactly at the start. At the end the foot cancels out and
      // the card is at rest.
      const glm::vec2 position =
          glm::mix(glm::vec2(restPosition + foot), glm::vec2(from), left) - glm::vec2(foot) * size;
      cardTransform.setLocalPosition({position, restPosition.z});
      cardTransform.setLocalScale(glm::vec3(size));
      // Tested after the card is placed, so the last step of the move is applied too.
      if (!move.IsRunning()) co_return;
      co_yield engine::NextFrame{};
    }
  }

  // Moves the view so that the citizen fits beside the card.
  glm::vec2 Offset(const engine::Camera& cityCamera, const glm::vec3& anchor) const override {
    const UIContext& context = *root_.UIContext;
    const engine::Camera* screen = context.UICamera.get();
    // No shift if the card or one of its markers is missing.
    if (!card_ || !screen || !context.InspectCitizenHead || !context.InspectCitizenFoot) return {0, 0};
    engine::Transform& card = card_->transform();
    const glm::vec3 position = card.localPosition(), size = card.localScale();
    // The card may be in mid-flight, small and far from its place. It is put at rest just for the
    // measurement and gets its position and size back below, so the flight goes on undisturbed.
    card.setLocalPosition(restPosition_);
    card.setLocalScale(glm::vec3(1));
    const glm::vec2 head(screen->worldToViewport(context.InspectCitizenHead->transform().position())),
        foot(screen->worldToViewport(context.InspectCitizenFoot->transform().position()));
    card.setLocalPosition(position);
    card.setLocalScale(size);
    const glm::vec2 ground(cityCamera.worldToViewport({anchor.x, 0, anchor.z})),
        middle(cityCamera.worldToViewport(anchor));
    // Compares feet and centre with their places on the card, in shares of the screen, and takes
    // the smaller shift on each axis. Feet off by (-0.2, -0.2) and centre off by (-0.2, 0.05) give
    // (-0.2, -0.2).
    return glm::min(foot - ground, head - middle);
  }

  static void sinkAway(const engine::Ref<engine::SceneObject>& card) {
    constexpr float kSeconds = 0.15f, kSinkUnits = 800;  // the card with the portrait on it
    // The card lives on until it has sunk, and must not take a touch meanwhile.
    card->getOrAdd<engine::OpacityGroup>().takesTouches = false;
    const glm::vec3 position = card->need<engine::Rect>().anchored();
    QTween::Instance().LocalMoveTo(card, position - glm::vec3(0, kSinkUnits, 0), kSeconds, Ease::EaseInQuad);
    // The delay equals the length of the tween, so the card goes when it has reached the bottom.
    engine::destroyLater(card, kSeconds);
  }

  void Leave() override {
    cityPause_.release();
    // Must come before sinkAway: a running flight would set the card's position each frame and
    // work against the sinking.
    flight_.stop();
    if (card_) sinkAway(card_);
  }
  // Clears the choice in the input system, which would otherwise still hold this citizen.
  void Cleanup() override { root_.GameboardInputSystem->inspectCitizen.SetValue(nullptr); }
  Light LitArea() override { return {hero_->Sample().position, {0, kLightWidth}}; }

  const std::shared_ptr<Citizen> hero_;
  engine::Ref<engine::SceneObject> card_;
  glm::vec3 restPosition_{0};  // of the card
  engine::RoutineRef flight_;
  base::Hold cityPause_;
};

// Shared ownership is required, since the card's view model takes its weak pointer from
// shared_from_this.
void ShowCitizenInspect(std::shared_ptr<Citizen> hero) {
  ToDoList::Instance().Add(std::make_shared<CitizenInspectController>(ModelRoot::Instance(), std::move(hero)));
}

}  // namespace game
