#include "game/play/critters/balloon_compass.h"

#include <cmath>
#include <glm/trigonometric.hpp>

#include "engine/draw/camera.h"
#include "engine/ui/rect.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

void BalloonCompassViewModel::show(bool shown) {
  if (std::exchange(shown_, shown) == shown) return;
  if (content) content->setActive(shown);
  const auto* words = Tooltip::Shown() ? Tooltip::Shown()->get<TooltipViewModel>() : nullptr;
  if (!shown && words && words->Target() == &object()) Tooltip::Hide();  // it hangs in the air
  NotifyPropertyChanged("ShouldShowCompass");
}

void BalloonCompassViewModel::onLateUpdate() {
  const UIContext& context = UIContext::Instance();
  if (!target_ || target_->HasPopped() || !context.CityCamera || !context.UICamera) return show(false);
  const glm::vec3 seen = context.CityCamera->worldToViewport(target_->transform().position());
  constexpr float kHalf = 0.05f;  // of it is still seen at the edge
  const auto within = [](float share) { return share >= -kHalf && share <= 1 + kHalf; };
  const bool inSight = seen.z > 0 && within(seen.x) && within(seen.y);
  // Nobody looks at anything else, or reads the name of something new.
  const bool points = !inSight && !ToDoList::Instance().Controller() && !Flyoff::HasToBeRead();
  const glm::vec2 here = place(), half = object().need<engine::Rect>().size() / 2.0f;
  const engine::Box plate{here - half, here + half};
  if (!points || !over_.isFree(OverCity::Pointer, plate)) return show(false);
  over_.take(OverCity::Pointer, plate);
  transform().setPosition({here, 0});
  const glm::vec2 way = glm::vec2(context.UICamera->viewportToWorld({glm::vec2(seen), 0})) - here;
  if (arrowPivot) arrowPivot->transform().setLocalEuler({0, 0, glm::degrees(std::atan2(way.y, way.x))});
  show(true);
}

// Below the buttons. Next to the balloon, it would slide over the houses whenever that or the eye moves.
glm::vec2 BalloonCompassViewModel::place() const {
  constexpr float kBelow = 94;  // as far as the buttons stand apart
  const UIContext& context = UIContext::Instance();
  const bool right = engine::ahead() > 0;
  const glm::vec3 edge = context.UICamera->viewportToWorld({right ? 1 : 0, 0.5f, 0});
  const auto* last = context.DynamicQuestButton ? context.DynamicQuestButton->get<engine::Rect>() : nullptr;
  const float high = last ? (last->corners()[0].y + last->corners()[2].y) / 2 - kBelow : edge.y;
  return {edge.x + (right ? -distanceFromEdgeOfScreen : distanceFromEdgeOfScreen), high};
}

void BalloonCompassViewModel::OnClick() { Tooltip::Show(object(), {0, 0, 0}, "", "", "HotAirBalloon_Tip"); }

}  // namespace game
