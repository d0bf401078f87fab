#include "game/screens/city_screen.h"

#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/button.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

namespace {
constexpr double kToastSeconds = 3;

struct Tool {
  const char* name;
  BuildModeType mode;
  ZoneType zone;
};
constexpr Tool kTools[] = {
    {"Road", BuildModeType::ROAD, ZoneType::EMPTY},      {"Home", BuildModeType::ZONE, ZoneType::HOME},
    {"Shop", BuildModeType::ZONE, ZoneType::SHOP},       {"Office", BuildModeType::ZONE, ZoneType::OFFICE},
    {"Factory", BuildModeType::ZONE, ZoneType::FACTORY}, {"Erase", BuildModeType::ERASE, ZoneType::EMPTY}};
}  // namespace

// The open tools are one of the screens that take turns: dialogs wait for them, and the back key closes them.
class CityScreen::Planning final : public GameController {
 public:
  explicit Planning(CityScreen& screen) : screen_(screen) {}
  std::string Name() const override { return "BuildAll"; }
  int32_t GetPriority() const override { return MID; }
  State CheckState() override { return screen_ ? State::READY : State::ABORT; }
  void Enter() override { screen_->showTools(); }
  bool OnBackButton() override {
    if (screen_) screen_->CloseTools();
    return true;
  }

 private:
  engine::Ref<CityScreen> screen_;
};

void CityScreen::Show(ModelRoot& root, const GameTexts& texts) {
  root_ = &root;
  texts_ = &texts;
  GameboardModel& board = *root.GameboardModel;
  tool_.emplace(*root.ProtoDB, board, *root.BuildModeModel, *root.LandSubdivisionSystem);

  following_ += root.LocalPlayerInfo->Blob.QuestProgress.Changed.on([this] { showQuest(); });
  following_ += root.LocalPlayerInfo->Blob.CompletedQuest.Changed.on([this] { showQuest(); });
  following_ += root.BuildModeModel->TilesChanged.on([this] { showPlan(); });
  following_ += tool_->InTrouble.on([this](BuildTool::Trouble trouble, TileCoordinates) {
    const char* const words[] = {"BuildModeTipHome", "AtZoneLimit", "NotEnoughCoinFlyoff"};
    say((*texts_)(words[static_cast<size_t>(trouble)]));
  });
  following_ += root.TransactionProcessor->InTrouble.on(
      [this](SaveTrouble trouble) { say((*texts_)("SaveTrouble" + base::nameOf(trouble))); });
  for (const Tool& tool : kTools) {
    engine::SceneObject* button = object().find(std::string("Tools/") + tool.name);
    if (!button) continue;
    write((std::string("Tools/") + tool.name + "/Face/Label").c_str(), texts(std::string("BuildModeTool") + tool.name));
    following_ += button->get<engine::Button>()->clicked.on([this, &tool] { take(tool.mode, tool.zone, tool.name); });
  }
  showQuest();
}

void CityScreen::write(const char* label, const std::string& text) {
  engine::SceneObject* found = object().find(label);
  if (auto* shown = found ? found->get<engine::Label>() : nullptr) shown->setText(text);
}

void CityScreen::showQuest() {
  const ProtoQuest* quest = QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
  if (quest_ && quest != quest_) say((*texts_)(quest_->locKey + "_outro"));
  quest_ = quest;
  engine::SceneObject* panel = object().find("Quest");
  if (!panel) return;
  panel->setActive(quest != nullptr);
  if (!quest) return;
  const int32_t goal = std::max(1, quest->goalAmount),
                done = std::min(root_->LocalPlayerInfo->Blob.QuestProgress.Value(), goal);
  write("Quest/Words", (*texts_)(quest->locKey + "_directive"));
  write("Quest/Count", base::format("{0}/{1}", done, goal));
  if (engine::SceneObject* bar = panel->find("Filled"))
    bar->get<engine::Bar>()->setAmount(static_cast<float>(done) / static_cast<float>(goal));
  const auto* advisor = root_->ProtoDB->GetDataByTypeAndId<ProtoAdvisor>(quest->Advisor);
  panel->find("Figure")->get<engine::Picture>()->setSprite("stickers/" + (advisor ? advisor->UIVisual : "advisor_fern"));
  int32_t coins = 0;
  for (const ProtoQuestReward& reward : quest->Rewards) coins += reward.coinAmount;
  panel->find("Reward")->setActive(coins > 0);
  write("Quest/Reward/Amount", base::format("{0:N0}", coins));
}

void CityScreen::say(const std::string& text) {
  engine::SceneObject* toast = object().find("Toast");
  if (!toast) return;
  toast->setActive(true);
  write("Toast/Label", text);
  toastEnds_ = engine::frameTime().realNow + kToastSeconds;
}

void CityScreen::onUpdate() {
  if (toastEnds_ == 0 || engine::frameTime().realNow < toastEnds_) return;
  toastEnds_ = 0;
  if (engine::SceneObject* toast = object().find("Toast")) toast->setActive(false);
}

void CityScreen::OpenTools() {
  if (!root_ || planning_) return;
  planning_ = std::make_shared<Planning>(*this);
  root_->InnerToDoList->Add(planning_);
}

void CityScreen::showTools() {
  object().find("Tools")->setActive(true);
  object().find("Build")->setActive(false);
  write("Tools/Title", (*texts_)("BuildModeTitleNone"));
  const ProtoQuest* quest = QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
  write("Tools/Tip", quest ? (*texts_)(quest->locKey + "_explanation") : "");
  showPlan();
}

void CityScreen::take(BuildModeType mode, ZoneType zone, const char* name) {
  taken_ = name;
  tool_->Take(mode, zone);
  for (const Tool& tool : kTools) {
    engine::SceneObject* face = object().find(std::string("Tools/") + tool.name + "/Face");
    if (!face) continue;
    face->get<engine::Card>()->setStyle(taken_ == tool.name ? "primary" : "chip");
    face->find("Label")->get<engine::Label>()->setStyle(taken_ == tool.name ? "primary" : "heading");
  }
  write("Tools/Title", (*texts_)(std::string("BuildModeTitle") + name));
  write("Tools/Tip", (*texts_)(std::string("BuildModeTip") + name));
  showPlan();
}

void CityScreen::showPlan() {
  if (held_) return;
  const int32_t cost = root_->BuildModeModel->GetPlanningCost();
  write("Tools/Apply/Face/Label",
        cost == 0 ? (*texts_)("BuildModeApply")
                  : base::format("{0} <sprite name=\"coin\"> {1:N0}", (*texts_)("BuildModeApply"), std::abs(cost)));
}

void CityScreen::Apply() {
  if (tool_->Apply(nullptr)) CloseTools();
}

void CityScreen::CloseTools() {
  const auto planning = std::exchange(planning_, nullptr);
  if (!planning) return;
  tool_->PutAway();
  object().find("Tools")->setActive(false);
  object().find("Build")->setActive(true);
  planning->Exit();
}

void CityScreen::Tap(TileCoordinates tile) {
  if (!root_ || held_) return;
  if (root_->BuildModeModel->BuildMode.Value() != BuildModeType::NONE) return tool_->Tap(tile);
  if (root_->LandSubdivisionSystem->IsActiveSign(tile.index)) root_->LandSubdivisionSystem->TryUnlockSubdivision(tile);
}

bool CityScreen::BeginDrag(TileCoordinates tile) { return held_ || (root_ && tool_->BeginStroke(tile)); }

void CityScreen::Drag(TileCoordinates tile) {
  if (!held_) return tool_->Stroke(tile);
  held_->MoveTo(tile);
  HeldChanged.raise();
}

void CityScreen::EndDrag() {
  if (!root_) return;
  tool_->EndStroke();
  if (!held_) return;
  if (held_->WhatNow() == HeldBuilding::Drop::Nothing) {
    if (held_->CanMerge()) say((*texts_)("NotEnoughCoinFlyoff"));
  } else if (held_->Target() != held_->Origin()) {
    held_->PutDown(nullptr);
    RaiseAudio("BuildConfirm");
  }
  held_.reset();
  HeldChanged.raise();
}

bool CityScreen::Lift(TileCoordinates tile) {
  if (!root_ || held_ || root_->BuildModeModel->BuildMode.Value() != BuildModeType::NONE) return false;
  const TilePtr standing = root_->GameboardModel->GetWithOffsets(tile);
  const ZoneType zone = standing ? standing->ZoneType(*root_->ProtoDB) : ZoneType::EMPTY;
  if (zone == ZoneType::EMPTY || zone == ZoneType::ROAD || zone == ZoneType::HOLE || !isBuilt(*standing)) return false;
  held_.emplace(*root_->ProtoDB, *root_->GameboardModel, *root_->BuildModeModel, *root_->LandSubdivisionSystem, tile);
  say((*texts_)("BuildModeTipMerge"));
  HeldChanged.raise();
  return true;
}

void CityScreen::onDestroyed() {
  if (const auto planning = std::exchange(planning_, nullptr)) planning->Exit();
  following_.end();
  held_.reset();
  tool_.reset();
}

void registerScreens() { engine::registerComponent<CityScreen>(); }

}  // namespace game
