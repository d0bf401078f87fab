/*
 * Changes a label's text behind a short fold: Write() squashes the object flat, showText() swaps
 * the text, and the object opens again.
 */
#include "game/ui/motion/rewrites.h"

#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"

namespace game {

void Rewrites::Write(engine::Label& label, const std::string& text) {
  constexpr float kFoldSeconds = 0.06f, kUnfoldSeconds = 0.12f;
  constexpr glm::vec3 kFlatScale{1, 0.05f, 1};
  label_ = engine::Ref<engine::Label>(&label);
  text_ = text;
  if (isFolding_) return;  // the latest text is written once it is flat
  // Shown in frame 10, it still takes the texts of frames 10 and 11 at once.
  const bool isUnread = !object().active() || engine::frameTime().frame <= shownInFrame_ + 1;
  if (isUnread || label.text().empty() || label.text() == text) return showText();
  isFolding_ = true;
  turn_.Reset();
  turn_.ScaleTo(object(), kFlatScale, kFoldSeconds, Ease::EaseInQuad, 0, [this] { showText(); });
  turn_.ScaleTo(object(), glm::vec3(1), kUnfoldSeconds, Ease::EaseOutQuad);
}

void Rewrites::showText() {
  isFolding_ = false;
  if (label_) label_->setText(text_);
}

void Rewrites::onEnabled() { shownInFrame_ = engine::frameTime().frame; }

void Rewrites::onDisabled() {
  // A fold cut short here hasn't written its text yet, and would leave the object flat.
  turn_.Reset();
  if (isFolding_) showText();
  object().transform().setLocalScale(glm::vec3(1));
}

}  // namespace game
