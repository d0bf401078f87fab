// A screen made of a template. The template's path stands in the record of its id; its root carries the view model, and
// a `DialogTween` where it slides. `DialogController` puts it before the others and darkens them, `PanelController`
// puts it among the panels.
//
// Most screens need no class of their own: see screen.h.
#pragma once

#include "base/data/hold.h"
#include "game/ui/screens/dialog_base.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

class ModalController : public GameController {
 public:
  ModalController(std::string id, int32_t priority) : id_(std::move(id)), priority_(priority) {}

  std::string Name() const override { return id_; }
  int32_t GetPriority() const override { return priority_; }
  void Enter() override;
  void Cleanup() override;
  bool OnBackButton() override;
  const InputLimits::Roots* EnabledUI() const override { return &enabledUI_; }

  // Hides it, then calls, then ends the screen. Only the first call counts: a double tap closes once.
  void Close(std::function<void()> hidden = {});
  bool IsClosing() const { return closing_; }
  void FinishDialog();  // it is hidden

 protected:
  virtual engine::SceneObject* Root() const = 0;
  virtual std::string TemplatePath() const;         // empty: it ends at once
  virtual void Initialize(engine::SceneObject&) {}  // after the template is there, before it is shown
  virtual void WhenDialogLeaves() {}                // it begins to go
  virtual void WhenDialogIsHidden(const std::function<void()>& hidden);
  DialogBase* dialog() const { return dialog_.get(); }
  InputLimits::Roots enabledUI_;

 private:
  const std::string id_;
  const int32_t priority_;
  engine::Ref<DialogBase> dialog_;
  bool closing_ = false, finished_ = false;
};

class DialogController : public ModalController {
 public:
  using ModalController::ModalController;
  // Somebody more important speaks: it steps back, and nothing of it calls to be touched.
  void Suspend() override { fade(0); }
  void Resume() override { fade(1); }
  void Exit() override;
  void Uncover() { behind_.release(); }  // what flies to the counters now is to be seen

 protected:
  engine::SceneObject* Root() const override;
  void Initialize(engine::SceneObject& object) override;
  void WhenDialogLeaves() override { Uncover(); }  // the city comes back meanwhile
  virtual bool Darkens() const {
    return true;
  }  // otherwise the city stays bright, and all signs and counters are hidden

 private:
  void fade(float alpha);
  Sequence fading_;
  base::Hold behind_;  // what its coming has changed there
};

class PanelController : public ModalController {
 public:
  using ModalController::ModalController;

 protected:
  engine::SceneObject* Root() const override;
};

}  // namespace game
