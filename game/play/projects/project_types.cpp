#include "game/play/projects/project_types.h"

namespace game {

// Their classes are private to their .cpp files.
void RegisterProjectBooks();
void RegisterProjectCard();
void RegisterProjectOffer();

void RegisterProjectTypes() {
  RegisterProjectBooks();
  RegisterProjectCard();
  RegisterProjectOffer();
}

}  // namespace game
