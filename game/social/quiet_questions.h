// Asks the player one question after a success: for their name, whether they want messages, or for stars. It waits for
// a quiet moment, and new players are only asked for their name.
#pragma once

#include "engine/scene/routine.h"

namespace game {

struct ModelRoot;

class QuietQuestions {
 public:
  explicit QuietQuestions(const ModelRoot& root) : root_(root) {}
  ~QuietQuestions() { routine_.stop(); }
  void AskSoon();            // a success; if no moment is quiet for a while, the next one is another chance
  void AskForMissingName();  // the same, but only if the player has yet to choose a name

 private:
  engine::Routine askWhenQuiet() const;
  void askNextQuestion() const;
  const ModelRoot& root_;
  engine::RoutineRef routine_;
};

}  // namespace game
