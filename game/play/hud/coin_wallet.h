// The player's purse: coins, fill level, the cost of the current plan, and the city's hourly earnings.
#pragma once

#include "game/ui/binding/view_model.h"
#include "game/ui/pickups/filling_meter.h"

namespace game {

struct CityRoot;

// Borrows the session's root and owns the meter. Widgets see the results through the names in the
// BINDABLE list at the end, so the getters are the border between the private state and the
// screen. Code that reads the root must cope with null.
class CoinWalletViewModel final : public ViewModelBase {
 public:
  // A new state also needs an entry in its Names list below, which pairs each enumerator with its
  // text.
  enum class SpendState : int32_t { CANNOT_AFFORD, SPEND, GAIN };
  enum class BankRateState : int32_t { HIDDEN, RECALCULATING, NORMAL };

  // The defaults keep the particles inside the highlight: 0.2 < 1 < 2 seconds. Keep that order
  // when changing one of them.
  float highlightDurationSeconds = 2, highlightParticlesStartSeconds = 0.2f, highlightParticlesStopSeconds = 1;
  std::string highlightBankSpeedSoundId;
  float coinEffectDurationSeconds = 0.5f, coinEffectMaxBurstPerSecond = 25, coinEffectMaxNormalPerSecond = 5;

  int32_t GetGoldAmount() const;
  int32_t maxGold() const;
  // Spending nothing leaves the present share, so this needs no formula of its own.
  float GetTotalPercent() const { return purseShareAfter(0); }
  float GetPlanningSpendPercent() const;
  float GetPlanningGainPercent() const;
  SpendState GetSpendState() const;
  int32_t GetBankSpeed() const;
  float GetSpeedDelta() const { return speedDelta_; }
  float GetBankSpeedHighlightTime() const { return highlightSeconds_; }
  bool GetBankSpeedHighlightingParticles() const;
  float GetRecalculatingPercent() const;
  // Derived from the percentage, so the two cannot disagree. Exactly 0 counts as not
  // recalculating.
  bool IsRecalculatingBankSpeed() const { return GetRecalculatingPercent() > 0; }
  BankRateState GetBankRateState() const;
  float GetCoinParticleRate() const;
  int32_t GetPaid() const { return paidCoins_; }  // last payment, and seconds since then
  float GetPaidTime() const { return sincePaidSeconds_; }
  float GetPaidAlpha() const { return paidAlpha_; }
  // Static, so the answer cannot depend on the fields of a wallet.
  static bool ShowsPayment();  // below the purse, where the quest card would cover it
  bool IsFull() const { return purse_.IsMeterFull(); }
  std::string GetFullKey() const;  // text for a full purse: the best way to spend now
  void OnFullPressed();
  void UpdatePlanningCosts();
  void onStarted() override;
  void onUpdate() override;
  void onDisabled() override {  // otherwise it would show an old payment when the counters return
    // The same 2 seconds that a new wallet starts with, so the last payment counts as long over.
    setSecondsSincePayment(kPaidShownSeconds);
    ViewModelBase::onDisabled();
  }

 private:
  void follow(const CityRoot& root);
  float purseShareAfter(int32_t spent) const;
  bool showsRates() const;
  void updatePurseMeter();
  void onAmountsChanged();
  void onCoinsChanged(int32_t before, int32_t now);
  void onSavedChanged(int32_t before, int32_t now);
  void setSecondsSincePayment(float sincePaidSeconds);
  void onRateChanged();
  enum class Spending : uint8_t { Build, Merge, Book };
  Spending bestSpending() const;
  void notifyFullText();
  void notifyRate();

  const CityRoot* root_ = nullptr;  // null without a session
  FillingMeterModel purse_;
  int32_t visibleSpeed_ = 0;
  bool announcesRise_ = false;
  // A billion seconds lies far beyond the default duration of 2, so a new wallet does not start in
  // the middle of a highlight.
  float speedDelta_ = 0, highlightSeconds_ = 1e9f;
  float effectSeconds_ = -1, coinEffectMaxPerSecond_ = 0;
  static constexpr float kPaidShownSeconds = 2;
  int32_t paidCoins_ = 0;
  float sincePaidSeconds_ = kPaidShownSeconds, paidAlpha_ = 0;
};

}  // namespace game

// A specialization has to stand in a namespace that encloses base, hence outside game, and before
// the first use that would instantiate it.
template <>
struct base::Names<game::CoinWalletViewModel::SpendState> {
  using E = game::CoinWalletViewModel::SpendState;
  static constexpr EnumName list[] = {{"CANNOT_AFFORD", E::CANNOT_AFFORD}, {"SPEND", E::SPEND}, {"GAIN", E::GAIN}};
};
template <>
struct base::Names<game::CoinWalletViewModel::BankRateState> {
  using E = game::CoinWalletViewModel::BankRateState;
  static constexpr EnumName list[] = {
      {"HIDDEN", E::HIDDEN}, {"RECALCULATING", E::RECALCULATING}, {"NORMAL", E::NORMAL}};
};
// A renamed getter must be renamed here too. ShowsPayment and UpdatePlanningCosts are not listed,
// so they are for C++ callers only.
BINDABLE(CoinWalletViewModel, ViewModelBase, highlightDurationSeconds, highlightParticlesStartSeconds,
         highlightParticlesStopSeconds, highlightBankSpeedSoundId, coinEffectDurationSeconds,
         coinEffectMaxBurstPerSecond, coinEffectMaxNormalPerSecond, GetGoldAmount, maxGold, GetTotalPercent,
         GetPlanningSpendPercent, GetPlanningGainPercent, GetSpendState, GetBankSpeed, GetSpeedDelta,
         GetBankSpeedHighlightTime, GetBankSpeedHighlightingParticles, GetRecalculatingPercent,
         IsRecalculatingBankSpeed, GetBankRateState, GetCoinParticleRate, GetPaid, GetPaidTime, GetPaidAlpha, IsFull,
         GetFullKey, OnFullPressed);
