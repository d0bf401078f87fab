// Most screens are a template, a view model and a call of `ShowScreen`. game/ui/README.md shows one, step by step.
#pragma once

#include "game/ui/binding/view_model.h"
#include "game/ui/screens/modal_controller.h"

namespace game {

// The component on the root of such a template. Buttons call `Close`.
class ScreenModel : public ViewModelBase {
 public:
  void Close() {  // same as the back key
    if (const auto screen = Controller.lock()) screen->OnBackButton();
  }
  std::weak_ptr<ModalController> Controller;
};

struct ScreenOptions {
  std::string id;  // of the record with its template
  int32_t priority = GameController::MID;
  std::function<void()> onClosed = {};  // called however it ended, also if a lesson has dropped it
  bool waitsForLessons = false;         // a running lesson would otherwise drop it
  std::function<base::Hold()> makeRoom =
      {};  // what steps aside while it is shown: `HoldRoom`, game/play/hud/hud_room.h
};

template <class Model, class Base = DialogController>
class Screen : public Base {
 public:
  using Fill = std::function<void(Model&)>;
  explicit Screen(ScreenOptions screen, Fill fill = {})
      : Base(std::move(screen.id), screen.priority),
        onClosed_(std::move(screen.onClosed)),
        fill_(std::move(fill)),
        waitsForLessons_(screen.waitsForLessons),
        makeRoom_(std::move(screen.makeRoom)) {}

  GameController::State CheckState() override {
    return waitsForLessons_ && ToDoList::OuterInstance().Controller() ? GameController::State::PENDING
                                                                      : Base::CheckState();
  }
  void Cleanup() override {
    Base::Cleanup();
    if (const auto onClosed = std::exchange(onClosed_, nullptr)) onClosed();
  }

 protected:
  void Initialize(engine::SceneObject& object) override {
    if (makeRoom_) this->roomHold_ = makeRoom_();
    Base::Initialize(object);
    auto* model = object.get<Model>();
    if (!model)
      throw base::NotFound("The template of " + this->Name() + " has no " +
                           std::string(base::typeOf<Model>().shortName()) + ".");
    model->Controller = std::static_pointer_cast<ModalController>(this->shared_from_this());
    if (fill_) fill_(*model);
    model->Initialize();
    model->NotifyAllPropertiesChanged();
  }

 private:
  std::function<void()> onClosed_;
  Fill fill_;
  const bool waitsForLessons_;
  const std::function<base::Hold()> makeRoom_;
};

template <class Model, class Base = DialogController>
void ShowScreen(ScreenOptions screen, typename Screen<Model, Base>::Fill fill = {}) {
  ToDoList::Instance().Add(std::make_shared<Screen<Model, Base>>(std::move(screen), std::move(fill)));
}

}  // namespace game

BINDABLE(ScreenModel, ViewModelBase, Close);
