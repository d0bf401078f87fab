// How a dialog opens and closes. `DialogSimple` appears at once (its pieces move by themselves), and disappears at once
// unless its pieces get time to leave; `DialogTween` slides in from beyond an edge and out again.
#pragma once

#include "game/shell/bindable.h"
#include "game/view/tween/tween.h"

namespace game {

class ModalController;

class DialogBase : public engine::Component {
 public:
  using Callback = std::function<void()>;
  virtual void HideImmediate() = 0;
  virtual void Show(Callback visible) = 0;
  virtual void Hide(Callback hidden) = 0;

  void Bind(std::weak_ptr<ModalController> controller) { controller_ = std::move(controller); }
  void Close();                                          // also ends its screen
  static void Close(const engine::SceneObject& inside);  // the dialog around `inside`

  // For buttons without a view model.
  void CloseDialog() { Close(); }

  void onDestroyed() override;  // however it ended, the next screen gets its turn

 private:
  std::weak_ptr<ModalController> controller_;
};

class DialogSimple final : public DialogBase {
 public:
  bool hasOwnSound = false;  // else it plays the default sound
  float OutSeconds = 0;      // how long its pieces take to leave
  static base::Event<DialogSimple&>& Opening();
  void HideImmediate() override;
  void Show(Callback visible) override;
  void Hide(Callback hidden) override;

 private:
  Sequence hideSequence_;
};

class DialogTween final : public DialogBase {
 public:
  enum class eTweenDirection : int32_t { Up, Down, Left, Right };  // the direction it moves in while opening
  eTweenDirection TweenDirection = eTweenDirection::Up;
  Ease EaseInType = Ease::EaseOutQuad, EaseOutType = Ease::EaseInQuad;
  float InSeconds = 0.5f, OutSeconds = 0.5f;  // for the whole way

  static base::Event<DialogTween&>& Opening();
  static base::Event<DialogTween&>& Closing();
  base::Event<> Opened;

  void HideImmediate() override;
  void Show(Callback visible) override;
  void Hide(Callback hidden) override;

 private:
  glm::vec3 hiddenPlace() const;
  void slide(const glm::vec3& to, float seconds, Ease ease, Callback end);
  Sequence slide_;
};

}  // namespace game

template <>
struct base::Names<game::DialogTween::eTweenDirection> {
  using E = game::DialogTween::eTweenDirection;
  static constexpr EnumName list[] = {{"Up", E::Up}, {"Down", E::Down}, {"Left", E::Left}, {"Right", E::Right}};
};
AUTHORED(DialogBase, CloseDialog);
BINDABLE(DialogSimple, DialogBase, hasOwnSound, OutSeconds);
BINDABLE(DialogTween, DialogBase, TweenDirection, EaseInType, EaseOutType, InSeconds, OutSeconds);
