// A screen that shows nothing and stays until it is ended, to test what happens meanwhile:
//
//   const auto lesson = std::make_shared<kit::EmptyScreen>("Lesson", GameController::HIGH);
//   ToDoList::OuterInstance().Add(lesson);
#pragma once

#include "game/ui/screens/to_do_list.h"

namespace kit {

class EmptyScreen final : public game::GameController {
 public:
  explicit EmptyScreen(std::string name, int32_t priority = MID) : name_(std::move(name)), priority_(priority) {}
  std::string Name() const override { return name_; }
  int32_t GetPriority() const override { return priority_; }
  State CheckState() override { return state; }
  void Enter() override {}
  State state = State::READY;

 private:
  const std::string name_;
  const int32_t priority_;
};

}  // namespace kit
