#include "game/social/hud_room.h"

#include "game/ui/context/ui_context.h"
#include "game/ui/hud/hud_panels.h"
#include "game/ui/hud/hud_root.h"
#include "game/ui/hud/hud_tween.h"

namespace game {

static constexpr const char* kAlways[] = {"TopBar", "QuestCard"};

static void countHides(int32_t by) {
  if (UIRootViewModel* hud = UIRootViewModel::Instance())
    hud->TaskAssistantHides.SetValue(hud->TaskAssistantHides.Value() + by);
}

void HideHud(HudPieces pieces, const std::string& panel) {
  for (const char* piece : pieces) HUDTween::Hide(piece);
  for (const char* piece : kAlways) HUDTween::Hide(piece);
  HUDPanels::Show(panel);
  countHides(1);
}

void ShowHud(HudPieces pieces) {
  for (const char* piece : pieces) HUDTween::Show(piece);
  for (const char* piece : kAlways) HUDTween::Show(piece);
  if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->ShowCityPanel();
  countHides(-1);
}

}  // namespace game
