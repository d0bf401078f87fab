// A store without a platform: a controller decides on each purchase. The payments service still has to accept it, as
// with any other store; it also keeps the list of purchases, including unfinished ones.
#pragma once

#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

struct SimulatorPurchaseConfig {
  enum Outcome { Success, Failed, Cancelled } Status = Success;
  bool DropMetadata = false;                         // simulates a purchase whose request is unknown
  std::optional<base::TimeSpan> DelayDuration = {};  // if set, the purchase succeeds then, whatever `Status` is
};

class ISimulatorStoreController {
 public:
  virtual ~ISimulatorStoreController() = default;
  virtual Task<SimulatorPurchaseConfig> OnPurchase(const PurchaseRequest& request,
                                                   const AdditionalPurchaseParams& params) = 0;
};

class SimulationStore final : public StoreBase {
 public:
  using StoreBase::StoreBase;
  Task<Result<>> Initialize() override { return base::finished(Result<>::Success()); }
  Task<StoreProductsResult> FetchProducts(std::vector<std::string> productIds) override;
  Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  Task<Result<>> FinishPurchase(const TransactionData& transaction) override;
  void PostInitialize() override { OnResume(); }
  void OnResume() override;

 private:
  Task<Result<>> simulatePurchase(PurchaseRequest request, AdditionalPurchaseParams params);
  Task<> reportUnfinished();
  base::Life life_;
};

}  // namespace sdk::payments
