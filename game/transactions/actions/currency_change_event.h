// One change of a balance. Results carry these to the device, which reports them once the server has confirmed them.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "game/transactions/actions/action.h"

namespace game {

struct Credit;

struct CurrencyChangeEvent {
  base::OptText Currency;
  int64_t FreeBefore = 0, FreeAfter = 0;  // earned part
  int64_t PaidBefore = 0, PaidAfter = 0;  // bought part
  base::OptText Action;                   // "game_grant"
  base::OptText SourceType;               // "building"
  base::OptText SourceId;                 // "autocollect"
  base::OptText CurrencyCategory;

  CurrencyChangeEvent() = default;
  CurrencyChangeEvent(std::string currency, const Credit& credit, std::string action, base::OptText sourceType,
                      base::OptText sourceId);

  int64_t TotalBefore() const { return FreeBefore + PaidBefore; }
  int64_t TotalAfter() const { return FreeAfter + PaidAfter; }
  int64_t Delta() const { return TotalAfter() - TotalBefore(); }
  int64_t DeltaFree() const { return FreeAfter - FreeBefore; }
  int64_t DeltaPaid() const { return PaidAfter - PaidBefore; }
  std::string_view Flow() const;  // "free", "paid" or "mixed"

  // Reports the change, with the player's city score.
  void Track(OperationContext& operation) const;
};

// A result with balance changes to report.
class CurrencyResult : public TransactionResult {
 public:
  using TransactionResult::TransactionResult;
  virtual std::span<const CurrencyChangeEvent> Events() const = 0;
};

class CurrencyEventsResult : public CurrencyResult {
 public:
  using CurrencyResult::CurrencyResult;
  std::vector<CurrencyChangeEvent> CurrencyChangeEvents;
  std::span<const CurrencyChangeEvent> Events() const override { return CurrencyChangeEvents; }
};

}  // namespace game

CITY_FIELDS(CurrencyChangeEvent);
