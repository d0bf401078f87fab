// A frame that highlights one piece of the interface.
#pragma once

#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

// Its object must have a Rect; an OpacityGroup is optional.
class FocusRect final : public engine::Component {
 public:
  static FocusRect* Instance();
  void Focus(engine::Rect& target, float seconds, std::function<void()> shown);
  // Fades over the time given to the last Focus, and keeps its target.
  void Hide(std::function<void()> hidden);

  void onCreated() override;
  void onUpdate() override;
  void onDestroyed() override;

 private:
  void fadeTo(float alpha, std::function<void()> onDone);
  // Called once, when its fade ends or another request replaces it.
  std::function<void()> fadeCallback_;
  float fadeSeconds_ = 0, targetAlpha_ = 0;
  engine::Ref<engine::Rect> target_;
};

}  // namespace game

AUTHORED(FocusRect);
