/*
 * Keeps a plot object for each offered house and animates it from the age that the city counts, so
 * no clock of its own is needed. `Initialize` adds the present offers, and the `Changed` event
 * adds or removes later ones. Each frame `onUpdate` matches the city's list with `offers_` by tile
 * and passes the pairs to `animate`. The plot carries the scale that yields to the player's plans,
 * and its child `turning` carries the rotation, hovering and appearance, so both effects multiply.
 */
#include "game/view/board/shown_offers.h"

#include <cmath>

#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "game/view/board/building_model.h"
#include "game/view/colors/ghost_material.h"
#include "game/view/colors/material_mapper.h"
#include "game/view/tween/ease.h"

namespace game {

using engine::SceneObject;

namespace {
constexpr float kTurnSeconds = 5;
constexpr float kAppearSeconds = 0.34f, kLeaveSeconds = 0.15f;
constexpr float kVanishSeconds = 0.35f;  // after it was accepted; its site appears a moment later
constexpr float kOfferScale = 0.72f;     // small enough to rotate above its own plot
constexpr float kHoverHeight = 0.07f, kBobHeight = 0.03f, kBobSeconds = 2.4f;
// Between those of planned buildings and of real ones.
constexpr float kOfferOpacity = 0.85f, kOfferPaleness = 0.45f;
}  // namespace

void ShownOffers::Initialize(const CitySystems& systems, engine::Ref<BoardLook> look) {
  systems_ = &systems;
  look_ = look;
  const auto& houses = systems.OfferedHouses->Houses();
  for (const OfferedHouses::House& house : houses) add(house);
  // `houses` refers to the city's own list, so the search sees its state at the time of the event.
  // A tile that is no longer in it has lost its offer.
  listen(systems.OfferedHouses->Changed, [this, &houses](TileCoordinates tile) {
    const auto house = std::ranges::find(houses, tile, &OfferedHouses::House::tile);
    if (house != houses.end()) return add(*house);
    if (const auto ended = offers_.extract(tile.index)) engine::destroy(ended.mapped().plot);
  });
  // Hide them during a visit instead of removing them, as a quest may wait for the tap.
  listen(systems.GameboardModel->OnGameboardInitialized, [this] {
    for (const auto& [tileIndex, offer] : offers_) {
      if (offer.plot) offer.plot->setActive(!systems_->GameboardModel->IsVisiting());
    }
  });
}

void ShownOffers::add(const OfferedHouses::House& house) {
  SceneObject& plot = engine::makeObject("GhostHouse", &object());  // quest hints find it by this name
  plot.transform().setLocalPosition(TileCentre(house.tile));
  if (look_ && look_->Offer) engine::copy(*look_->Offer, &plot, engine::Attach::Fresh);
  SceneObject& turning = engine::makeObject("Turning", &plot);
  // Invisible until the first `animate` sets a scale.
  turning.transform().setLocalScale(glm::vec3(0));
  TileData tileData(house.id, house.tile.index);
  tileData.PaletteId = house.palette;
  if (SceneObject* model = SpawnBuildingModel(*systems_, tileData, house.tile, turning)) {
    // Centres the model on `turning`, so that it rotates about the middle of the tile.
    model->transform().setLocalPosition(glm::vec3(0));
    MakeGhost(*model, UnmarkedParts::Hide,
              [](engine::MeshRenderer& part) { MaterialMapper::Instance().Remap(part, MaterialMapType::FADE); });
    setValue(*model, "_Fade", kOfferOpacity);
    setValue(*model, "_Bare", kOfferPaleness);
  }
  offers_[house.tile.index] = {engine::Ref<SceneObject>(&plot), engine::Ref<SceneObject>(&turning)};
}

void ShownOffers::onUpdate() {
  // Plots are hidden during a visit, so their animation rests too.
  if (offers_.empty() || systems_->GameboardModel->IsVisiting()) return;
  for (const OfferedHouses::House& house : systems_->OfferedHouses->Houses()) {
    const auto offer = offers_.find(house.tile.index);
    // `turning` is empty once an accepted house has vanished, and its plot may wait a little
    // longer for removal.
    if (offer != offers_.end() && offer->second.plot && offer->second.turning) animate(house, offer->second);
  }
}

void ShownOffers::animate(const OfferedHouses::House& house, Offer& offer) {
  const auto frame = engine::frameSeconds();
  const float seconds = house.ageSeconds + frame;  // the city counts this frame only after this update
  engine::Transform &plot = offer.plot->transform(), &turning = offer.turning->transform();
  // Whatever the player plans there takes its place.
  const float change =
      systems_->BuildModeModel->AnyChanges(house.tile) ? -frame / kLeaveSeconds : frame / kLeaveSeconds;
  // A full change takes 0.15 seconds: a frame of 0.03 seconds moves the scale by 0.2. If the plan
  // is dropped halfway, the plot grows back from its present size.
  plot.setLocalScale(glm::vec3(std::clamp(plot.localScale().x + change, 0.0f, 1.0f)));
  if (!house.acceptedAt) {
    // Only the fraction of a turn counts: after 12 seconds the share is 2.4, which gives 144
    // degrees.
    const float share = seconds / kTurnSeconds, bob = std::sin(seconds / kBobSeconds * glm::two_pi<float>());
    turning.setLocalEuler({0, 360 * (share - std::floor(share)), 0});
    turning.setLocalPosition({0, kHoverHeight + kBobHeight * bob, 0});
    // Both scales are 1 for most of the offer's life. The second one falls to 0 over the last 0.15
    // seconds, so the house is gone when its time ends.
    const float appearScale = Eased(Ease::EaseOutBack, 0, 1, std::min(seconds / kAppearSeconds, 1.0f)),
                leaveScale = std::clamp((house.SecondsLeft() - frame) / kLeaveSeconds, 0.0f, 1.0f);
    turning.setLocalScale(glm::vec3(kOfferScale * appearScale * leaveScale));
    return;
  }
  // It swells and vanishes.
  const float share = (seconds - *house.acceptedAt) / kVanishSeconds,
              size = share < 0.4f ? 1 + 0.4f * share : 1.16f * (1 - share) / 0.6f;
  turning.setLocalScale(glm::vec3(kOfferScale * std::max(0.0f, size)));
  if (share < 1) return;
  // Emptying the reference makes `onUpdate` skip this offer from now on, so the effect plays only
  // once.
  engine::destroy(std::exchange(offer.turning, {}));
  if (!look_ || !look_->DemolishEffect) return;
  // Placed beside the plot and not below it, so that removing the plot does not cut the effect
  // short.
  SceneObject& puff = engine::copy(*look_->DemolishEffect, &object());
  puff.transform().setLocalPosition(plot.localPosition());
}

}  // namespace game
