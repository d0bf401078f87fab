/*
 * Invents purchases on the device and sends them down the path of real ones. Purchase counts the
 * start, lets simulatePurchase turn the controller's decision into a TransactionData, and hands
 * that to saver_, which has sold ones validated and tells the purchaser the outcome. Products,
 * consumption and the list of unconsumed purchases come from needs_.Service. PostInitialize and
 * OnResume both lead to reportUnfinished, which passes purchases that were never consumed to
 * saver_ again.
 */
#include "sdk/services/payments/stores/simulation_store.h"

#include "base/data/guid.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;

namespace {

// The support team searches the log for these texts, so their mistakes stay.
Task<StoreProductsResult> productsIn(Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  if (!response.IsSuccessful) co_return StoreProductsResult::Error(StoreProductsError::InvalidResponse);
  if (!response.Body["products"].isList()) {
    co_return StoreProductsResult::Error(
        StoreProductsError::InvalidResponse,
        "invalid response from Facebook Store Fetch Products (no products): " + JsonText(response.Body));
  }
  StoreProducts found;
  for (const Value& entry : response.Body["products"].asList()) {
    if (!entry.isMap()) {
      Log<StoreLog>::Warn(
          "Product in FetchProduct was not valid JSON and could not be parsed. code={0}, "
          "categlory=product_not_valid_json",
          "simulation_get_products_failure");
      // The entry lands in neither list, but the rest of the answer is still used.
      continue;
    }
    StoreProduct product{.ProductId = Util::GetString(entry, "product_id"),
                         .Name = Util::GetNullableString(entry, "name"),
                         .Description = Util::GetNullableString(entry, "description"),
                         .DisplayPrice = Util::GetNullableString(entry, "display_price"),
                         .Currency = Util::GetString(entry, "currency"),
                         .PriceAmount = Util::GetDecimal(entry, "price_amount")};
    // Must come before IsValid, so that the check sees the replacement. XXX is the ISO 4217 code
    // for "no currency".
    if (product.Currency.empty()) product.Currency = "XXX";
    // An invalid product is logged and kept in Invalid instead of failing the fetch. For example,
    // a list of one text, one valid map and one invalid map gives one entry in Products, one in
    // Invalid and still a success.
    if (!product.IsValid()) {
      Log<StoreLog>::Warn(
          "StoreProducts is not valid. ProductId={0} code={1} category=store_product_not_valid validationMessage={2}",
          product.ProductId, "simulation_get_products_failure", product.ValidationErrorInfo());
    }
    (product.IsValid() ? found.Products : found.Invalid).push_back(std::move(product));
  }
  co_return StoreProductsResult::Success(std::move(found));
}

Task<Result<>> consumed(Task<ConsumeResult> consumeTask) {
  const ConsumeResult result = co_await consumeTask;
  // Unfulfilled means that it was already consumed, but the response was lost.
  if (result == ConsumeResult::Successful || result == ConsumeResult::Unfulfilled) co_return Result<>::Success();
  co_return FailedResult("The purchase could not be consumed: " + base::nameOf(result));
}

}  // namespace

Task<StoreProductsResult> SimulationStore::FetchProducts(std::vector<std::string> productIds) {
  return productsIn(needs_.Service->FetchProducts(productIds));
}

Task<Result<>> SimulationStore::Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) {
  countStart();
  // simulatePurchase takes copies, because it may still be waiting for the controller when the
  // caller's references are gone.
  return simulatePurchase(request, params);
}

Task<Result<>> SimulationStore::simulatePurchase(PurchaseRequest request, AdditionalPurchaseParams params) {
  SimulatorPurchaseConfig config;
  // Without a controller the default config stands: success, metadata kept, no delay.
  const auto& controller = needs_.Settings->SimulatorStoreController;
  if (controller) {
    try {
      const auto deciding = controller->OnPurchase(request, params);
      config = co_await base::within(life_, deciding);
    } catch (const base::Cancelled&) {
      config.Status = SimulatorPurchaseConfig::Cancelled;
    } catch (const base::Error&) {
      config.Status = SimulatorPurchaseConfig::Failed;
    }
  }
  TransactionData transaction{.ProductId = request.ProductId, .State = TransactionState::Completed};
  // A delay outranks Status. With Status Failed, a delay of 5 seconds and a time of 12:00:00, the
  // transaction is Completed, has a purchase dated 12:00:00, and gets 12:00:05 as its Simulator
  // time.
  if (config.DelayDuration || config.Status == SimulatorPurchaseConfig::Success) {
    const base::Date now = TimeUtil::CurrentDateTime();
    transaction.Purchase.emplace(TransactionData::PurchaseData{base::Guid::random().text(), "", ToServiceDate(now)});
    if (config.DelayDuration) transaction.Purchase->Simulator = {now.plus(*config.DelayDuration)};
  } else if (config.Status == SimulatorPurchaseConfig::Cancelled) {
    transaction.State = TransactionState::Cancelled;
  } else {
    transaction.State = TransactionState::Failed;
    transaction.Failed = {PurchaseError::PurchaseError, "Simulated Failure"};
  }
  const Passthrough passthrough = config.DropMetadata ? std::nullopt : Passthrough(PassthroughData(request));
  saver_.Save(transaction, passthrough);
  // Save takes the transaction by const reference, so State is still what the store decided. A
  // Completed one is therefore counted as complete here, whatever the service answers later.
  countEnd("simulator_store", &transaction, needs_.Purchaser.SessionId(), passthrough);
  // Simulated failures and cancellations end in success too, since saver_ has already passed them
  // to the purchaser.
  co_return Result<>::Success();
}

Task<Result<>> SimulationStore::FinishPurchase(const TransactionData& transaction) {
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no purchase to finish."))
    return base::finished(FailedResult("Unable to Finish Transaction. Preconditions were not met."));
  // The transaction id is the only link to the purchase at the service, which is why a transaction
  // without Purchase is refused above.
  return consumed(needs_.Service->Consume(transaction.TransactionId()));
}

// Nobody waits for this task, so LogExceptions is where its errors end up. Overlapping runs do no
// harm to a purchase whose save is still running: Save ignores the second report.
void SimulationStore::OnResume() { LogExceptions(reportUnfinished()); }

Task<> SimulationStore::reportUnfinished() {
  using Open = Result<std::vector<UnconsumedTransaction>, FetchUnconsumedError>;
  const Retry<Open> retry(
      {Log<StoreLog>::Instance(), "FetchUnconsumed"},
      [this, life = life_.ref()] { return life ? needs_.Service->FetchUnconsumed() : base::cancelled<Open>(); },
      needs_.Settings->FetchUnconsumed, needs_.Settings->ThreadDispatcher);
  const Task<Open> running = retry.Run();
  const Open open = co_await base::within(life_, running);
  if (!open.IsSuccessful()) co_return;  // the next start tries again
  for (const UnconsumedTransaction& unconsumed : open.SuccessValue()) {
    // Completed together with a Purchase makes Save ask the service again instead of reporting the
    // outcome directly.
    TransactionData transaction{.ProductId = unconsumed.ProductId, .State = TransactionState::Completed};
    transaction.Purchase.emplace(
        TransactionData::PurchaseData{unconsumed.TransactionId, "", unconsumed.TransactionDate});
    // The request id kept with the purchase leads back to the request, so that the purchaser's
    // callbacks can receive it as for a new purchase.
    saver_.Save(transaction, needs_.Requests->FindByRequestId(unconsumed.RequestId));
  }
}

}  // namespace sdk::payments
