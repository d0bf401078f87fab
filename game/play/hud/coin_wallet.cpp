/*
 * Keeps the coin display in step with the board, the plan, the simulation and the save, by turning
 * their changes into notifications for the bound properties. Three clocks run here: for the coin
 * effect, the highlighted rate and the payment on show. A change handler sets its clock to 0 and
 * turns updates on; onUpdate advances the clocks and turns updates off when nothing is left to do.
 * Without a city root the getters fall back to defaults, while the handlers use the root
 * unchecked, since they are subscribed only when it exists.
 */
#include "game/play/hud/coin_wallet.h"

#include "engine/scene/frame_time.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/tool_box.h"
#include "game/city/planning/twins.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"
#include "game/play/hud/screen_requests.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

static constexpr float kOnePaymentSeconds = 0.3f;  // payments this close together are shown as one

void CoinWalletViewModel::onStarted() {
  engine::singleton<CoinWalletViewModel> = this;
  const ModelRoot* root = ModelRoot::Current();
  // A root that has no systems yet counts as none.
  root_ = root && root->Systems ? root : nullptr;
  if (root_) follow(*root_);
  updatePurseMeter();
  Initialize();
  NotifyAllPropertiesChanged();
}

void CoinWalletViewModel::follow(const CityRoot& root) {
  GameboardModel& board = *root.GameboardModel;
  listen(board.GetInventoryObservable(kCoin).ChangedValue,
         [this](const auto& change) { onCoinsChanged(change.OldValue, change.NewValue); });
  listen(board.GetAverageCurrencyPerHourObservable(kCoin).Changed, [this] { onRateChanged(); });
  listen(board.TilesChanged, [this] { notifyFullText(); });
  // Takes the present rate as already shown, so that opening the display does not celebrate it as
  // a rise.
  if (showsRates()) visibleSpeed_ = GetBankSpeed();
  // While the calculation runs, only its state and progress are renewed; the rate itself follows
  // when it is done.
  listen(root.CitySimFast->Progress.Changed, [this] {
    NotifyPropertiesChanged({"GetBankRateState", "GetRecalculatingPercent"});
    if (!IsRecalculatingBankSpeed()) notifyRate();
  });
  listen(root.BuildModeModel->TilesChanged, [this] { UpdatePlanningCosts(); });
  listen(root.ProjectMonitoringSystem->OnProjectStatusChanged, [this](const std::string&) { notifyFullText(); });
  // Finished quests and projects may enlarge the purse.
  const PlayerBlob& blob = root.LocalPlayerInfo->Blob;
  const auto changed = [this] { onAmountsChanged(); };
  listen(blob.CompletedQuest.Changed, changed);
  listen(blob.ProjectScheduleProgress.CollectionModified, changed);
  listen(blob.ProjectChoiceNext.CollectionModified, changed);
  listen(blob.Inventory.CollectionModified, [this](const auto& change) {
    if (change.Modification == DictionaryModification::Clear)
      return setSecondsSincePayment(kPaidShownSeconds);  // the save is reloaded
    if (change.Modification == DictionaryModification::Set && change.Key == kCoin)
      onSavedChanged(change.OldValue, change.SingleValue);
  });
}

// ---- coins ---------------------------------------------------------------------------------------------------------

int32_t CoinWalletViewModel::GetGoldAmount() const {
  return root_ ? root_->GameboardModel->GetInventoryObservable(kCoin).Value() : 0;
}

int32_t CoinWalletViewModel::maxGold() const {
  return root_ ? BuffHelper::GetMaxGold(*root_->ProtoDB, root_->LocalPlayerInfo->Blob) : 0;
}

// A negative `spent` is a gain. With 30 coins and a limit of 100, spending 10 gives 0.2, spending
// 50 gives 0, and a gain of 20 gives 0.5. The subtraction is done in floats, so it cannot overflow
// an integer.
float CoinWalletViewModel::purseShareAfter(int32_t spent) const {
  const int32_t limit = maxGold();
  const auto left = static_cast<float>(GetGoldAmount()) - static_cast<float>(spent);
  return limit > 0 ? std::clamp(left / static_cast<float>(limit), 0.0f, 1.0f) : 0;
}

static int32_t planningCost(const CityRoot* root) { return root ? root->BuildModeModel->GetPlanningCost() : 0; }
// The cost is split by its sign: a plan costing 40 moves only the spend share, and one that
// returns 40 only the gain share. The other one stays at the present amount.
float CoinWalletViewModel::GetPlanningSpendPercent() const { return purseShareAfter(std::max(planningCost(root_), 0)); }
float CoinWalletViewModel::GetPlanningGainPercent() const { return purseShareAfter(std::min(planningCost(root_), 0)); }

CoinWalletViewModel::SpendState CoinWalletViewModel::GetSpendState() const {
  const int32_t cost = planningCost(root_);
  if (GetGoldAmount() < cost) return SpendState::CANNOT_AFFORD;  // spending the last coin is allowed
  // The gain share is capped at 1, so a refund that cannot lift it above GetTotalPercent is
  // reported as SPEND.
  return cost < 0 && GetPlanningGainPercent() > GetTotalPercent() ? SpendState::GAIN : SpendState::SPEND;
}

void CoinWalletViewModel::UpdatePlanningCosts() {
  NotifyPropertiesChanged({"GetSpendState", "GetPlanningSpendPercent", "GetPlanningGainPercent"});
}

void CoinWalletViewModel::updatePurseMeter() {
  // The limit is set first, so that whoever hears of the new count finds the matching limit.
  purse_.CountMax.SetValue(maxGold());
  purse_.CountCurrent.SetValue(GetGoldAmount());
}

void CoinWalletViewModel::onAmountsChanged() {
  updatePurseMeter();
  NotifyPropertiesChanged({"GetGoldAmount", "maxGold", "GetTotalPercent", "IsFull", "GetBankRateState"});
  notifyFullText();
  UpdatePlanningCosts();
}

void CoinWalletViewModel::onCoinsChanged(int32_t before, int32_t now) {
  onAmountsChanged();
  // Small automatic earnings are only counted. Collected coins always sparkle; each icon may bring just a few.
  constexpr int32_t kMaxUnnoticedCoins = 4;
  const bool wasCollected = root_->GameboardModel->InventoryHelper.IsHeld(kCoin);
  // A gain of 4 passes quietly and 5 sparkles, but while coins are held back a gain of 1 is
  // enough. Losses stop here in either case.
  if (now - before <= (wasCollected ? 0 : kMaxUnnoticedCoins)) return;
  // Coins that arrive during the effect prolong it without another burst.
  const float rate = GetCoinParticleRate();
  // The rate has to be read before the clock restarts, as it depends on it. An idle effect begins
  // at the burst maximum; a running one continues from its present rate, raised to the normal
  // maximum if it is lower.
  coinEffectMaxPerSecond_ = rate <= 0 ? coinEffectMaxBurstPerSecond : std::max(rate, coinEffectMaxNormalPerSecond);
  effectSeconds_ = 0;
  NotifyPropertyChanged("GetCoinParticleRate");
  setUpdates(Updates::Update);
}

// Uses the save, not the counter: the counter also falls when the save is updated before the latest earnings are
// booked, and then nothing was paid.
void CoinWalletViewModel::onSavedChanged(int32_t before, int32_t now) {
  // A rerun of actions can lower the saved amount again without a new payment, so it is ignored.
  if (now >= before || (root_->TransactionProcessor && root_->TransactionProcessor->IsRerunningActions())) return;
  // Going from 100 to 80 shows 20. If 10 more are paid 0.2 seconds later, 30 is shown; after 0.3
  // seconds or more it would be 10. The clock may restart only after this test.
  paidCoins_ = before - now + (sincePaidSeconds_ < kOnePaymentSeconds ? paidCoins_ : 0);
  setSecondsSincePayment(0);
  setUpdates(Updates::Update);
}

bool CoinWalletViewModel::ShowsPayment() {
  const CoinWalletViewModel* wallet = engine::singleton<CoinWalletViewModel>.get();
  return wallet && wallet->sincePaidSeconds_ < kPaidShownSeconds;
}

void CoinWalletViewModel::setSecondsSincePayment(float sincePaidSeconds) {
  sincePaidSeconds_ = sincePaidSeconds;
  // A new payment keeps the present opacity, so that a number still on show does not blink.
  if (sincePaidSeconds >= kPaidShownSeconds) paidAlpha_ = 0;
  NotifyPropertiesChanged({"GetPaid", "GetPaidTime", "GetPaidAlpha"});
}

// Suggests a finished project page if it costs a good part of the purse, since its reward lasts. Otherwise merging two
// buildings, or filling the free places with new houses, whichever costs more.
CoinWalletViewModel::Spending CoinWalletViewModel::bestSpending() const {
  if (!root_) return Spending::Build;
  const ToolBox& tools = *root_->ToolBox;
  int64_t buildingCost = 0;
  // 4 free homes at 500 and 2 free shops at 800 make 3600. A negative remainder counts as 0, and
  // the products are 64 bits wide because price times count may exceed 32.
  for (const ZoneType zone : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY})
    buildingCost += int64_t{tools.CakeCost(zone)} * std::max(tools.ZoneCountRemaining(zone), 0);
  const ProjectMonitoringSystem& books = *root_->ProjectMonitoringSystem;
  const ProtoProjectSchedule* book = books.SuggestedSchedule();
  const int64_t pageCost = book && books.HasNextProject(*book) ? books.GetProgress(book->id)->MinGoldRequirement : 0;
  const auto twins = MostExpensiveTwins(*root_->ProtoDB, *root_->GameboardModel, GetGoldAmount());
  const int64_t mergeCost = twins ? twins->price : 0;
  // The quarter is rounded down: with 1000 coins a page qualifies from 250. Below 4 coins it is 0,
  // so the first test is needed to rule out a missing page.
  if (pageCost > 0 && pageCost >= GetGoldAmount() / 4) return Spending::Book;
  // Merging is also the answer when nothing can be built, even if there are no twins.
  return mergeCost > buildingCost || buildingCost == 0 ? Spending::Merge : Spending::Build;
}

// Only updates while the purse is full, as the text is hidden otherwise.
void CoinWalletViewModel::notifyFullText() {
  if (IsFull()) NotifyPropertyChanged("GetFullKey");
}

std::string CoinWalletViewModel::GetFullKey() const {
  // The value of Spending is the index, so the keys must keep the order of that enum.
  constexpr const char* kTextKeys[] = {"PurseFull", "PurseFullMerge", "PurseFullBook"};
  return kTextKeys[static_cast<size_t>(bestSpending())];
}

void CoinWalletViewModel::OnFullPressed() {
  if (!root_) return;
  const ScreenRequests& requests = *root_->ScreenRequests;
  switch (bestSpending()) {
    case Spending::Build:
      return requests.BuildRequested.raise({});
    case Spending::Merge: {
      const auto twins = MostExpensiveTwins(*root_->ProtoDB, *root_->GameboardModel, GetGoldAmount());
      // Null means that no pair was found, which listeners must accept. The pair is a local
      // variable, so the pointer holds only during the call.
      return requests.TwinsRequested.raise(twins ? &*twins : nullptr);
    }
    case Spending::Book:
      return requests.ReadyBookRequested.raise();
  }
}

float CoinWalletViewModel::GetCoinParticleRate() const {
  // A negative clock means that no effect has started. Otherwise the rate falls in a straight
  // line: with a duration of 2 seconds and a maximum of 60, it is 45 after half a second.
  if (effectSeconds_ < 0 || coinEffectDurationSeconds <= 0) return 0;
  return std::clamp(1 - effectSeconds_ / coinEffectDurationSeconds, 0.0f, 1.0f) * coinEffectMaxPerSecond_;
}

// ---- hourly earnings ------------------------------------------------------------------------------------------------

bool CoinWalletViewModel::showsRates() const {
  return root_ && root_->LocalPlayerInfo->Blob.GetFlag("recalculating") >= 1;
}

int32_t CoinWalletViewModel::GetBankSpeed() const {
  return root_ ? root_->GameboardModel->GetAverageCurrencyPerHourObservable(kCoin).Value() : 0;
}

float CoinWalletViewModel::GetRecalculatingPercent() const { return root_ ? root_->CitySimFast->Progress.Value() : 0; }

CoinWalletViewModel::BankRateState CoinWalletViewModel::GetBankRateState() const {
  if (!showsRates() || GetBankSpeed() <= 0) return BankRateState::HIDDEN;  // not calculated yet
  // Hidden until the quest that introduces it has been presented.
  if (visibleSpeed_ <= 0 && root_->GameboardModel->InventoryHelper.IsHeld(kCoin)) return BankRateState::HIDDEN;
  return IsRecalculatingBankSpeed() ? BankRateState::RECALCULATING : BankRateState::NORMAL;
}

bool CoinWalletViewModel::GetBankSpeedHighlightingParticles() const {
  return showsRates() && highlightSeconds_ >= highlightParticlesStartSeconds &&
         highlightSeconds_ <= highlightParticlesStopSeconds;
}

void CoinWalletViewModel::onRateChanged() {
  // Each call decides anew whether a rise must wait. While it waits, visibleSpeed_ keeps the old
  // rate, so that the later call from onUpdate still finds the full difference.
  announcesRise_ = false;
  if (root_->GameboardModel->IsVisiting()) return notifyRate();  // a neighbour's earnings are not the player's
  const int32_t now = GetBankSpeed();
  // Announce a rise after a running celebration has paid its gifts, not at its start.
  announcesRise_ = showsRates() && now > visibleSpeed_ && root_->GameboardModel->InventoryHelper.IsHeld(kCoin);
  if (announcesRise_) {
    setUpdates(Updates::Update);
    return notifyRate();
  }
  // From 100 to 130 the delta is 30; from 130 to 90 it is 0, as only rises are shown.
  speedDelta_ = visibleSpeed_ > 0 ? static_cast<float>(std::max(now - visibleSpeed_, 0)) : 0;  // the first is no rise
  if (now > visibleSpeed_) {
    RaiseAudio(highlightBankSpeedSoundId);
    highlightSeconds_ = 0;
    setUpdates(Updates::Update);
  }
  visibleSpeed_ = showsRates() ? now : 0;
  notifyRate();
}

void CoinWalletViewModel::notifyRate() {
  NotifyPropertiesChanged({"GetBankSpeed", "GetSpeedDelta", "GetBankRateState", "GetBankSpeedHighlightTime",
                           "GetBankSpeedHighlightingParticles"});
}

void CoinWalletViewModel::onUpdate() {
  const auto frameSeconds = engine::frameSeconds();
  // The held coins have been released, so the postponed rise is handled now, before the clocks are
  // tested, and its highlight starts in this same frame.
  if (announcesRise_ && !root_->GameboardModel->InventoryHelper.IsHeld(kCoin)) onRateChanged();
  // These flags are taken before the clocks advance. The frame in which a clock runs out therefore
  // still sends its final values, and updates end one frame later.
  const bool sparkles = effectSeconds_ >= 0 && effectSeconds_ < coinEffectDurationSeconds;
  // The particles may outlast the highlight, so the clock runs until the later of the two ends.
  const bool shines = highlightSeconds_ < std::max(highlightDurationSeconds, highlightParticlesStopSeconds);
  if (sparkles) {
    effectSeconds_ += frameSeconds;
    NotifyPropertyChanged("GetCoinParticleRate");
  }
  if (shines) {
    const bool hadParticles = GetBankSpeedHighlightingParticles();
    highlightSeconds_ += frameSeconds;
    NotifyPropertyChanged("GetBankSpeedHighlightTime");
    if (hadParticles != GetBankSpeedHighlightingParticles()) NotifyPropertyChanged("GetBankSpeedHighlightingParticles");
  }
  const bool showsPayment = sincePaidSeconds_ < kPaidShownSeconds;
  if (showsPayment) {
    constexpr float kAppearSeconds = 0.1f, kFadeSeconds = 0.15f;
    sincePaidSeconds_ += frameSeconds;
    // The upper bound fades the number in and the remaining time fades it out. Frames of 0.05
    // seconds raise it from 0 to 0.5 and then 1; with 0.03 seconds left it is at most 0.2.
    paidAlpha_ = std::clamp((kPaidShownSeconds - sincePaidSeconds_) / kFadeSeconds, 0.0f,
                            std::min(paidAlpha_ + frameSeconds / kAppearSeconds, 1.0f));
    NotifyPropertiesChanged({"GetPaidTime", "GetPaidAlpha"});
  }
  // A waiting rise keeps updates on although no clock runs; otherwise nothing would notice when
  // the coins are released.
  if (!sparkles && !shines && !showsPayment && !announcesRise_) setUpdates(Updates::None);
}

}  // namespace game
