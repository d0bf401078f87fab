// A text that turns over when its words change, so that they don't jump:
//
//   "Rewrites": {}                     beside a `UILabelBinder` or `UILocLabelBinder`
#pragma once

#include "game/shell/bindable.h"
#include "game/ui/binding/text_animation.h"
#include "game/view/tween/tween.h"

namespace game {

class Rewrites final : public engine::Component, public ITextAnimation {
 public:
  void Write(engine::Label& label, const std::string& words) override;
  void onEnabled() override;
  void onDisabled() override;

 private:
  void showWords();
  Sequence turn_;
  engine::Ref<engine::Label> label_;
  std::string words_;
  bool isFolding_ = false;
  int64_t shownInFrame_ = 0;  // number of the frame; words written until the next one appear without a motion
};

}  // namespace game

AUTHORED(Rewrites);
