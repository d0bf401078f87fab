#include "game/screens/city_screen.h"

#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

namespace {
constexpr double kToastSeconds = 3;

}  // namespace

void CityScreen::Show(ModelRoot& root, const GameTexts& texts) {
  root_ = &root;
  texts_ = &texts;
  following_ += root.LocalPlayerInfo->Blob.QuestProgress.Changed.on([this] { showQuest(); });
  following_ += root.LocalPlayerInfo->Blob.CompletedQuest.Changed.on([this] { showQuest(); });
  following_ += root.TransactionProcessor->InTrouble.on(
      [this](SaveTrouble trouble) { say((*texts_)("SaveTrouble" + base::nameOf(trouble))); });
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
  if (!panel || !panel->find("Figure")) return;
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

void registerScreens() { engine::registerComponent<CityScreen>(); }

}  // namespace game
