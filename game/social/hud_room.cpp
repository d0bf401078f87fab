/*
 * Clears the HUD for a screen over the city and brings it back afterwards; ShowHud needs the same
 * pieces that HideHud was given, as neither remembers them.
 */
#include "game/social/hud_room.h"

#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/quest_card.h"
#include "game/ui/context/ui_context.h"

namespace game {

void HideHud(HudPieces pieces, const std::string& panel) {
  for (const char* piece : pieces) HUDTween::Hide(piece);
  HUDTween::Hide("TopBar");
  if (QuestViewModel* card = QuestViewModel::Instance()) card->ForceOffscreen();
  HUDPanels::Show(panel);
  if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->HideTaskAssistant();
}

void ShowHud(HudPieces pieces) {
  for (const char* piece : pieces) HUDTween::Show(piece);
  HUDTween::Show("TopBar");
  if (QuestViewModel* card = QuestViewModel::Instance()) card->ForceOnscreen();
  if (UIRootViewModel* hud = UIRootViewModel::Instance()) {
    // Brings the city panel back, whichever panel HideHud had shown.
    hud->ShowCityPanel();
    hud->ShowTaskAssistant();
  }
}

}  // namespace game
