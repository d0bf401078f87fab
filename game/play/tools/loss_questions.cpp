/*
 * Decides whether storing a building would cost the player something, and shows the two questions
 * whose Yes button runs the caller's action.
 */
#include "game/play/tools/loss_questions.h"

#include "game/data/save/tile_data.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

// Any experience, critter or palette is enough. An unset id and an empty one both count as
// nothing.
bool HasSomethingToLose(const TileData& tileData) {
  const auto has = [](const base::OptText& id) { return !id.value_or("").empty(); };
  return tileData.Xp > 0 || has(tileData.CritterId) || has(tileData.PaletteId);
}

// The action is tied to the Yes button alone; No carries none, so declining changes nothing. The
// call itself does not wait for the answer.
void AskToStore(std::function<void()> store) {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "StoreConfirmTitle",
              .BodyKey = "StoreConfirmBody",
              .Buttons = {{"Dialogs", "StoreConfirmYes", std::move(store)}, {"Dialogs", "StoreConfirmNo"}},
              .BackButton = 1});
}

void AskToReplace(const std::string& names, std::function<void()> replace) {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "ReplaceConfirmTitle",
              .BodyKey = "ReplaceConfirmBody",
              .BodyTextReplacements = {{"what", base::Any(names)}},
              .Buttons = {{"Dialogs", "ReplaceConfirmYes", std::move(replace)}, {"Dialogs", "ReplaceConfirmNo"}},
              .BackButton = 1});
}

}  // namespace game
