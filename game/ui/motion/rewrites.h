// A text that turns over when its content changes, so that it doesn't jump:
//
//   "Rewrites": {}                     beside a `UILabelBinder` or `UILocLabelBinder`
#pragma once

#include "game/shell/bindable.h"
#include "game/ui/binding/text_animation.h"
#include "game/view/tween/tween.h"

namespace game {

class Rewrites final : public engine::Component, public ITextAnimation {
 public:
  void Write(engine::Label& label, const std::string& text) override;
  void onEnabled() override;
  void onDisabled() override;

 private:
  void showText();
  Sequence turn_;
  engine::Ref<engine::Label> label_;
  std::string text_;
  bool isFolding_ = false;
  int64_t shownInFrame_ = 0;  // number of the frame; text written until the next one appears without a motion
};

}  // namespace game

AUTHORED(Rewrites);
