// The small program draws only stages and looks. It is part of each build, so it must not have to be rebuilt whenever
// the game's code changes.
#include "base/error/error.h"
#include "content/picture/game_picture.h"

namespace content {

bool isTemplate(const GamePictureOptions&) { return false; }
void drawGame(const GamePictureOptions& picture) { throw base::NotFound("only game_picture can draw " + picture.name); }

}  // namespace content
