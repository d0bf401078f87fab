// A delivery for the neighbours: what they want, the progress, and their thanks.
#include "game/play/tasks/delivery.h"

#include "base/tasks/clock.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/buff.h"
#include "game/data/records/quest.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/tasks/daily_tasks.h"
#include "game/play/tasks/quest_radial.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/complete_dynamic_quest.h"
#include "game/transactions/actions/start_dynamic_quest.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/pickups/doober_worker.h"

namespace game {

using engine::SceneObject;

// Small cities can deliver as much as large ones, so pauses between deliveries keep the contest fair.
static constexpr PrefKey<int64_t> kLastDelivery{"lastDelivery"};
// Two hours, or 7200 seconds. HasNewDelivery compares it with the time since StartPause last
// stored the clock.
static constexpr double kBetweenDeliveriesSeconds = 2 * 60 * 60;

// Either the board already has social play enabled, or a SOCIAL buff lifts the base value of 0
// above 0.
bool Deliveries::IsUnlocked(const CitySystems& systems) {
  return systems.GameboardModel->IsSocialEnabled() ||
         BuffHelper::Apply(systems.Session.ProtoDB, systems.Session.LocalBlob, BuffType::SOCIAL, 0) > 0;
}

// Follows the chain of quests from the current one and counts the current one too: if only the
// quest after it grants the SOCIAL buff, the result is 2. A result of 0 means either already
// unlocked or that no quest ahead unlocks it, so callers who need the difference must ask
// IsUnlocked.
int32_t Deliveries::QuestsUntilUnlocked(const CitySystems& systems) {
  if (IsUnlocked(systems)) return 0;
  const IProtoDatabase& db = systems.Session.ProtoDB;
  const auto unlocksDeliveries = [&db](const ProtoQuestReward& reward) {
    const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId);
    return buff && std::ranges::find(buff->GeneralData, BuffType::SOCIAL, &ProtoBuffEffectGeneral::Type) !=
                       buff->GeneralData.end();
  };
  const auto quests = db.GetDataByType<ProtoQuest>();
  const ProtoQuest* quest = QuestHelper::GetQuest(systems.Session.LocalBlob, db);
  // The count is limited to the number of quests, so the loop ends even if nextQuestId leads back
  // to an earlier quest. An unknown next id ends it as well.
  for (int32_t left = 1; quest && static_cast<size_t>(left) <= quests.size(); ++left) {
    if (std::ranges::any_of(quest->Rewards, unlocksDeliveries)) return left;
    quest = quests.find(quest->nextQuestId);
  }
  return 0;
}

// True only if play with neighbours is unlocked, no known delivery is under way, the pause is over
// and there is a next delivery to start. It only asks and starts nothing.
bool Deliveries::HasNewDelivery(const CitySystems& systems) {
  const PlayerBlob& blob = systems.Session.LocalBlob;
  // Negative if the clock was set back after the pause began. That counts as a finished pause
  // below, or the player could wait far longer than two hours: -60 passes, 5400 does not, 7200
  // does.
  const double elapsedSeconds = base::utcNow().unixSeconds() - static_cast<double>(kLastDelivery.Value());
  const std::string current = blob.DynamicQuestId.Value().value_or("");  // a new release may have removed it
  return IsUnlocked(systems) && !systems.Session.ProtoDB.GetDataByTypeAndId<ProtoDynamicQuest>(current) &&
         (elapsedSeconds < 0 || elapsedSeconds >= kBetweenDeliveriesSeconds) &&
         StartDynamicQuest::GetNextDynamicQuestId(systems.Session.ProtoDB, blob);
}

void Deliveries::StartPause() { kLastDelivery.Set(static_cast<int64_t>(base::utcNow().unixSeconds())); }

const ProtoDynamicQuest* DynamicQuestDialogViewModel::quest(const base::OptText& id) const {
  return id ? root_->ProtoDB->GetDataByTypeAndId<ProtoDynamicQuest>(*id) : nullptr;
}
const ProtoDynamicQuest* DynamicQuestDialogViewModel::quest() const {
  return root_ ? quest(root_->GameboardModel->DynamicQuestId.Value()) : nullptr;
}

// COLLECTING is checked first, as the board may have no delivery any more while the thanks are
// still shown. Otherwise quest() has to come before IsUnlocked, because it also ensures that root_
// is set.
DynamicQuestDialogViewModel::CombinedState DynamicQuestDialogViewModel::GetCombinedState() const {
  const bool hasDelivery = deliveryState_ == State::COLLECTING || (quest() && Deliveries::IsUnlocked(*root_->Systems));
  return hasDelivery ? CombinedState::DAILY_TASKS_AND_DYNAMIC_QUEST : CombinedState::DAILY_TASKS;
}

int32_t DynamicQuestDialogViewModel::GetReward() const { return quest() ? quest()->reward : 0; }
std::string DynamicQuestDialogViewModel::GetBanner() const { return quest() ? quest()->image : ""; }
// The completed delivery goes first, so that its thanks do not change with the board. A delivery
// without a locKey uses its id: "d7" and "_title" give "d7_title".
std::string DynamicQuestDialogViewModel::questKey(const char* suffix) const {
  const ProtoDynamicQuest* current = fulfilled_ ? fulfilled_ : quest();
  return current ? (current->locKey.empty() ? current->id : current->locKey) + suffix : "";
}

void DynamicQuestDialogViewModel::showQuest() {
  makeRadials();
  NotifyPropertiesChanged({"GetCombinedState", "GetReward", "GetTitleKey", "GetBodyKey", "GetBanner"});
}

// Rebuilds the gauges from nothing. Old subscriptions and gauges go first, even when there is no
// delivery now, so that none of the previous one remain.
void DynamicQuestDialogViewModel::makeRadials() {
  deliverySubscriptions_.end();
  if (RadialAnchor) {
    for (SceneObject* old : RadialAnchor->children()) engine::destroy(engine::Ref<SceneObject>(old));
  }
  const ProtoDynamicQuest* current = quest();
  if (!current) return;
  for (const auto* goal : {&current->goal1, &current->goal2}) {
    if (!*goal || (*goal)->item.empty()) continue;
    // Subscribes before looking for a gauge: an item without one must still be able to make the
    // delivery READY.
    deliverySubscriptions_ +=
        root_->GameboardModel->GetDynamicQuestInventoryObservable((*goal)->item).Changed.on(engine::safely([this] {
          updateDeliveryState();
        }));
    const auto* original = Radials.find((*goal)->item);
    if (!original || !*original || !RadialAnchor) continue;
    SceneObject& instance = engine::copy(**original, RadialAnchor.get(), engine::Attach::Fresh);
    if (auto* gauge = instance.below<QuestRadialViewModel>(engine::Search::All)) gauge->Expand(**goal);
  }
}

// Only goes from NORMAL to READY, so repeated calls from the item subscriptions do no harm and
// cannot disturb COLLECTING.
void DynamicQuestDialogViewModel::updateDeliveryState() {
  const ProtoDynamicQuest* current = quest();
  if (deliveryState_ != State::NORMAL || !current ||
      !CompleteDynamicQuest::IsQuestCompletable(root_->LocalPlayerInfo->Blob, *current))
    return;
  SetProperty(deliveryState_, State::READY, "GetState");
  // After the state has changed, since the hint is shown only in NORMAL.
  updateHint();
}

// Points to the neighbours' games while one is ready, as it is the quickest way to the missing items.
void DynamicQuestDialogViewModel::updateHint() const {
  if (root_->ScreenRequests->CanPlayAtNeighbours.Value() && deliveryState_ == State::NORMAL) {
    HUDTween::Show(pieces::kDynamicQuestDialogHint);
  } else {
    HUDTween::Hide(pieces::kDynamicQuestDialogHint);
  }
}

void DynamicQuestDialogViewModel::OnGoToTeamPlay() {
  root_->ScreenRequests->TeamGamesRequested.raise();
  CloseAtOnce();
}

// Commits the completion but leaves the state alone; questChanged switches to COLLECTING. The
// dialog is uncovered even during a visit, but nothing is committed then.
void DynamicQuestDialogViewModel::OnComplete() {
  if (deliveryState_ != State::READY) return;
  if (const auto screen = std::dynamic_pointer_cast<DialogController>(Controller.lock())) screen->Uncover();
  if (root_->GameboardModel->IsVisiting()) return;
  // What the city has earned so far counts for this delivery; what it earns meanwhile does not.
  root_->GameboardModel->BankEarnings();
  // The empty callback exists to hold this pointer. Without the capture, the hold would be
  // destroyed when this method returns, and not kept for as long as the callback lives.
  const auto paused = std::make_shared<base::Hold>(root_->GameboardModel->PauseGoldAccumulation());
  CommitDetached(root_->TransactionProcessor,
                 std::make_shared<CompleteDynamicQuest>(root_->LocalPlayerInfo->Blob, base::offsetNow()), [paused] {});
}

// If the new id belongs to a delivery, that one is shown. Otherwise the previous one was
// completed: the pause begins, its thanks appear, the reward flies out and the dialog closes at
// the end.
void DynamicQuestDialogViewModel::questChanged(const base::OptText& before) {
  if (quest()) {
    showQuest();
    return updateDeliveryState();
  }
  SetProperty(deliveryState_, State::COLLECTING, "GetState");
  Deliveries::StartPause();
  updateHint();
  // Set before the notification, as both keys depend on it. If the earlier id is missing or
  // unknown, there is nothing to thank for, and the dialog stays open.
  fulfilled_ = quest(before);
  if (!fulfilled_) return;
  NotifyPropertiesChanged({"GetTitleKey", "GetBodyKey"});
  RaiseAudio("QuestComplete");
  const auto run = std::make_shared<DooberWorker>(*root_->Systems, DooberWorker::Winnings{{"Rep", fulfilled_->reward}});
  run->Run([from = RadialAnchor](const std::string&) { return from.get(); }, {.minimum = 2, .after = 1},
           [screen = Controller] {
             // The player may have closed the dialog during the flight, so its controller is held
             // weakly and checked here.
             if (const auto open = screen.lock()) open->Close();
           });
}

}  // namespace game
