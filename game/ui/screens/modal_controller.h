// A screen made from a template. The record of its id holds the template's path; the template's root carries the view
// model, and a `DialogTween` if it slides. `DialogController` shows it in front of the others and darkens them,
// `PanelController` shows it among the panels.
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

  // Hides it, then calls `hidden`, then ends the screen. Only the first call counts, so a double tap closes once.
  void Close(std::function<void()> hidden = {});
  bool IsClosing() const { return isClosing_; }
  void FinishDialog();  // call once it is hidden

 protected:
  virtual engine::SceneObject* Root() const = 0;
  virtual std::string TemplatePath() const;         // empty: it ends at once
  virtual void Initialize(engine::SceneObject&) {}  // after the template is there, before it is shown
  virtual void WhenDialogLeaves() {}                // as it starts to close
  virtual void WhenDialogIsHidden(const std::function<void()>& hidden);
  DialogBase* dialog() const { return dialog_.get(); }
  InputLimits::Roots enabledUI_;

 private:
  const std::string id_;
  const int32_t priority_;
  engine::Ref<DialogBase> dialog_;
  bool isClosing_ = false, isFinished_ = false;
};

class DialogController : public ModalController {
 public:
  using ModalController::ModalController;
  bool CoversCity() const override { return true; }
  // A more important screen interrupts: this one leaves, and comes back afterwards.
  void Suspend() override;
  void Resume() override;
  void Exit() override;
  void Uncover() { backdropHold_.release(); }  // so that rewards flying to the counters can be seen

 protected:
  engine::SceneObject* Root() const override;
  void Initialize(engine::SceneObject& object) override;
  void WhenDialogLeaves() override { Uncover(); }  // the city comes back while it closes
  virtual bool Darkens() const { return true; }  // false: the city stays bright, but all signs and counters are hidden

 private:
  void cover();
  Sequence hideSequence_;
  base::Hold backdropHold_;   // restores what it changed behind it
  bool wasCovering_ = false;  // before it was interrupted
};

class PanelController : public ModalController {
 public:
  using ModalController::ModalController;

 protected:
  engine::SceneObject* Root() const override;
};

}  // namespace game
