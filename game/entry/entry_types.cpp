#include "game/entry/entry_types.h"

#include "engine/draw/draw_types.h"
#include "engine/sound/sound_types.h"
#include "engine/ui/widgets/widget_types.h"
#include "game/debug/debug_menu.h"
#include "game/entry/content_screen.h"
#include "game/entry/game_component.h"
#include "game/performance/controllers.h"
#include "game/play/city/player_city.h"
#include "game/play/hud/hud_types.h"
#include "game/play/minigame/minigame_types.h"
#include "game/play/projects/project_types.h"
#include "game/play/quests/quest_types.h"
#include "game/play/quests/tutorial/ftue_controller.h"
#include "game/play/tasks/task_types.h"
#include "game/shell/asset_group.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/social/notifications/native_replies.h"
#include "game/social/social_types.h"
#include "game/ui/binding/binding_types.h"
#include "game/ui/motion/motions.h"
#include "game/ui/pickups/pickup_types.h"
#include "game/ui/screens/screen_types.h"
#include "game/ui/widgets/widget_types.h"
#include "game/view/animation/animation_types.h"
#include "game/view/audio/triggers.h"
#include "game/view/tween/tween.h"
#include "sdk/device/register_types.h"

namespace game {

void RegisterGameTypes() {
  engine::registerDrawTypes();
  engine::registerSoundTypes();
  engine::registerWidgetTypes();
  sdk::RegisterDeviceTypes();
  engine::registerComponent<QTween>();
  RegisterAudioTypes();
  RegisterAnimationTypes();
  RegisterBindingTypes();
  RegisterWidgetTypes();
  RegisterMotionTypes();
  RegisterPickupTypes();
  RegisterScreenTypes();
  RegisterHudTypes();
  RegisterQuestTypes();
  RegisterTutorialTypes();
  RegisterProjectTypes();
  RegisterTaskTypes();
  RegisterPlayTypes();
  RegisterMinigameTypes();
  RegisterPerformanceTypes();
  RegisterSocialTypes();
  RegisterComplianceTypes();
  RegisterAccountTypes();
  RegisterDebugTypes();
  RegisterContentScreen();
  engine::registerComponents<GameComponent, QDKInit, LoadingScreenController, QorvaneKilnCallbacks>();
  engine::registerAsset<BuildInfo>();
  engine::registerAsset<AssetGroup>();
  engine::registerAsset<SpriteAtlas>();
}

}  // namespace game
