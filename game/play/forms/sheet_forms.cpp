/*
 * Lets the building sheets and the quest card read and set things that live elsewhere: the
 * interface camera, the quest story and the current model root. No state is kept here; each call
 * looks its object up again, so it works before a city is loaded and after it is gone. While that
 * object is missing, questions answer false or the zero point, and requests do nothing.
 */
#include "game/play/forms/sheet_forms.h"

#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/planning/tool_box.h"
#include "game/data/save/player_blob.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/quest_story.h"
#include "game/play/tasks/task_day.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"

namespace game::forms {

glm::vec2 BuildModeViewModel::GetHoldPoint() {
  const auto& camera = UIContext::Instance().UICamera;
  // The held point is in screen pixels; the camera turns it into interface units and the depth is
  // dropped.
  return camera ? glm::vec2(camera->screenToWorld({GameboardInputSystem::Instance().HoldPoint, 0})) : glm::vec2(0);
}

void BuildModeViewModel::ShowFlyOff(const glm::vec3& position, std::string key) {
  engine::SceneObject* root = UIContext::Instance().FlyoffRoot.get();
  const auto original = engine::load<engine::SceneObject>("ui/flyoff");
  // Both are checked before copying, so a missing root or prefab shows no text.
  if (!root || !original) return;
  engine::SceneObject& made = engine::copy(*original, root, engine::Attach::Fresh);
  made.transform().setPosition(position);
  if (auto* words = made.below<FlyoffTextSimple>(engine::Search::All)) words->Initialize(std::move(key), 0);
}

bool QuestViewModel::IsCompletePending() {
  const QuestStory* story = QuestStory::Instance();
  return story && story->IsCompletePending();
}
bool QuestViewModel::IsCameraLockedForFTUE() {
  const QuestStory* story = QuestStory::Instance();
  return story && story->IsCameraLockedByStep();
}

bool QuestViewModel::BlockYellowEP() {
  const auto* root = game::ModelRoot::Current();
  return root && root->GameboardModel && root->GameboardModel->WithheldItem == PlayerBlob::Inventory_EP_TravelTrade_ID;
}
// There is a single slot for a withheld item: blocking replaces whatever was in it, and unblocking
// empties it whichever item it held.
void QuestViewModel::SetBlockYellowEP(bool blocked) {
  if (const auto* root = game::ModelRoot::Current(); root && root->GameboardModel)
    root->GameboardModel->WithheldItem = blocked ? PlayerBlob::Inventory_EP_TravelTrade_ID : "";
}
bool QuestViewModel::BlockHints() { return QuestStory::Instance() && QuestStory::Instance()->AreHintsBlocked(); }
void QuestViewModel::SetBlockHints(bool blocked) {
  if (QuestStory* story = QuestStory::Instance()) story->SetHintsBlocked(blocked);
}
bool QuestViewModel::BlockStorage() {
  const auto* root = game::ModelRoot::Current();
  return root && root->ToolBox && root->ToolBox->BlocksStorage();
}
void QuestViewModel::SetBlockStorage(bool blocked) {
  if (const auto* root = game::ModelRoot::Current(); root && root->ToolBox) root->ToolBox->SetBlockStorage(blocked);
}
void QuestViewModel::RefreshDailyTasks() {
  if (const auto* root = game::ModelRoot::Current(); root && root->TaskDay) root->TaskDay->ReplaceTasks();
}

}  // namespace game::forms
