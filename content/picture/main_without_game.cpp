// The small program draws stages and looks alone: it is part of each build, and must not grow old with the game's code.
#include "base/error/error.h"
#include "content/picture/game_picture.h"

namespace content {

bool isTemplate(const GameWish&) { return false; }
void drawGame(const GameWish& wish) { throw base::NotFound("only game_picture draws " + wish.name); }

}  // namespace content
