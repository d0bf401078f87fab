#include "game/view/life/bounce.h"

#include <cmath>

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/shell/sound.h"
#include "game/view/animation/reactions.h"
#include "game/view/faces_eye.h"
#include "game/view/tween/tween.h"

namespace game {

namespace {
struct Key {
  float time, size;
};
constexpr Key kKeys[] = {{0, 1}, {0.07f, 0.9f}, {0.17f, 1.08f}, {0.34f, 1}};

float sizeAt(float time) {
  for (size_t i = 1; i < std::size(kKeys); ++i) {
    const Key &from = kKeys[i - 1], &to = kKeys[i];
    if (time >= to.time) continue;
    const float share = (time - from.time) / (to.time - from.time);
    return from.size + (to.size - from.size) * share * share * (3 - 2 * share);
  }
  return 1;
}

std::string_view soundOf(ZoneType zone) {
  switch (zone) {
    case ZoneType::HOME:
      return "TapHome";
    case ZoneType::SHOP:
      return "TapShop";
    case ZoneType::OFFICE:
      return "TapOffice";
    case ZoneType::FACTORY:
      return "TapFactory";
    case ZoneType::FROSTING:
      return "TapPark";
    default:
      return "Knock";
  }
}
}  // namespace

Bounce& Bounce::of(engine::SceneObject& object) {
  auto* known = object.get<Bounce>();
  Bounce& bounce = known ? *known : object.add<Bounce>();
  if (bounce.elapsed_ < 0 && !bounce.pop_.running()) bounce.rest_ = object.transform().localScale();
  return bounce;
}

void Bounce::Begin(engine::SceneObject& object) {
  Bounce& bounce = of(object);
  if (!bounce.pop_.running()) bounce.elapsed_ = 0;  // that is an answer, too
}

void Bounce::Welcome(engine::SceneObject& object) {
  constexpr float kSeconds = 0.15f, kSize = 1.25f;
  Bounce& bounce = of(object);
  bounce.elapsed_ = -1;
  bounce.pop_.stop();
  object.transform().setLocalScale(bounce.rest_);
  bounce.pop_ = object.start(ScaleAndFlashReact(&object, kSeconds, kSize));
}

void Bounce::onUpdate() {
  if (elapsed_ < 0) return;
  elapsed_ += static_cast<float>(engine::frameTime().delta);
  transform().setLocalScale(rest_ * sizeAt(elapsed_));
  if (elapsed_ >= std::rbegin(kKeys)->time) elapsed_ = -1;
}

// What is closed shakes its head.
static void refuse(engine::SceneObject& sign) {
  constexpr float kSeconds = 0.4f, kTimes = 3, kDegrees = 9;
  RaiseAudio("No");
  const engine::Ref<FacesEye> plate(sign.get<FacesEye>());
  QTween::Instance().Number(engine::Ref<engine::SceneObject>(&sign), 0, 1, kSeconds, Ease::Linear, [plate](float share) {
    if (plate) plate->lean = kDegrees * (1 - share) * std::sin(share * kTimes * 6.2832f);
  });
}

void AnswerTouch(const ShownBoard& board, const BoardModels& models, TileCoordinates tile) {
  const ProtoSubdivision* area = models.land.IsActiveSign(tile.index) ? models.land.GetSubdivision(tile.index) : nullptr;
  engine::SceneObject* sign = area ? board.land.SignAt(tile) : nullptr;
  if (sign && models.board.CityScore.Value() < area->UnlockAmount) return refuse(*sign);
  const TileCoordinates origin = models.board.GetOriginTile(tile);
  const TilePtr data = models.board.Get(origin);
  const ZoneType zone = data ? data->ZoneType(models.db) : ZoneType::EMPTY;
  const std::string own = data ? ProtoBuilding::Find(models.db, data->Id.value_or("")).TapSound : "";
  RaiseAudio(own.empty() ? soundOf(zone) : own);
  if (zone == ZoneType::ROAD) return;  // it lies too firmly
  const GameboardView& layer = zone == ZoneType::EMPTY ? static_cast<const GameboardView&>(board.land) : board.city;
  const GameboardView::Data* shown = layer.find(origin);
  if (shown && shown->go) Bounce::Begin(*shown->go);
}

}  // namespace game
