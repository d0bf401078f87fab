// A dialog that returns an answer:
//
//   class LoginViewModel final : public QuestionModel<LoginChoice> {
//     void OnTap_Anonymous() { Answer(LoginChoice::Anonymous); }
//   };
//   return Ask<LoginViewModel>("logout", LoginChoice::Cancel);
//
// The answer comes once, when the dialog is gone: the last one given, or the default.
#pragma once

#include "game/ui/screens/screen.h"

namespace game {

template <class T>
struct PendingAnswer {
  explicit PendingAnswer(T defaultAnswer) : answer(std::move(defaultAnswer)) {}
  ~PendingAnswer() { source.tryDone(answer); }
  T answer;
  base::TaskSource<T> source;
};

template <class T>
class QuestionModel : public ScreenModel {
 public:
  using Answered = T;
  std::shared_ptr<PendingAnswer<T>> pending;

 protected:
  void Answer(T answer) {
    if (pending) pending->answer = std::move(answer);
    if (const auto screen = Controller.lock()) screen->Close();
  }
};

template <class Model>
base::Task<typename Model::Answered> Ask(std::string dialog, typename Model::Answered defaultAnswer,
                                         std::function<void(Model&)> fill = {},
                                         int32_t priority = GameController::MAX) {
  const auto pending = std::make_shared<PendingAnswer<typename Model::Answered>>(std::move(defaultAnswer));
  const auto answered = pending->source.task();
  ShowScreen<Model>({std::move(dialog), priority}, [pending, fill = std::move(fill)](Model& model) {
    model.pending = pending;
    if (fill) fill(model);
  });
  return answered;
}

}  // namespace game
