// A store without a platform: a controller decides each purchase. Whether it then counts is still up to the payments
// service, as with any other store; the service also keeps the books, and knows what was bought and never finished.
#pragma once

#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

struct SimulatorPurchaseConfig {
  enum Outcome { Success, Failed, Cancelled } Status = Success;
  bool DropMetadata = false;                         // as if nobody knew any more who asked for it
  std::optional<base::TimeSpan> DelayDuration = {};  // it succeeds this much later, whatever the status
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
  Task<Result<>> purchase(PurchaseRequest request, AdditionalPurchaseParams params);
  Task<> tellOfUnfinished();
  base::Life life_;
};

}  // namespace sdk::payments
