#include "sdk/services/payments/payments_client.h"

#include "sdk/core/collections_util.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using ServiceLog = Log<InAppPurchaseService>;

namespace {

constexpr const char* kVersion = "2.6.1";

const char* nameOf(Environment environment) {
  static constexpr const char* names[] = {"iap",         "iap-staging", "iap-smoke", "iap-smoke-2",
                                          "iap-smoke-3", "iap-smoke-4", "iap"};
  return names[static_cast<size_t>(environment)];
}

template <class T>
PaymentsAnswer answerOf(const ServiceClientResult<T>& sent) {
  PaymentsAnswer answer;
  answer.Good = sent.IsSuccessful();
  if (sent.Response) answer.Status = sent.Response->Status;
  if constexpr (std::is_same_v<T, Value>) answer.Body = sent.ResponseValue;
  if (!answer.Good) answer.Error = sent.ErrorInfo()->Message;
  return answer;
}

// What never came, or cannot be used, is an answer too.
template <class T>
Task<PaymentsAnswer> answered(Task<ServiceClientResult<T>> sending) {
  try {
    const ServiceClientResult<T> sent = co_await sending;
    co_return answerOf(sent);
  } catch (const base::Error& error) {
    co_return PaymentsAnswer{.Error = error.message()};
  }
}
Task<PaymentsAnswer> json(const ServiceRequest& request) { return answered(request.sendJson()); }
Task<PaymentsAnswer> text(const ServiceRequest& request) { return answered(request.sendText()); }

// The status as a member of the enumeration, or what stands for all others.
template <class E>
Task<E> statusOf(Task<PaymentsAnswer> asking, E otherwise) {
  const PaymentsAnswer answer = co_await asking;
  co_return base::isDeclared(E(answer.Status)) && answer.Status != 1 ? E(answer.Status) : otherwise;
}

std::optional<base::Date> readDate(const Value& json, std::string_view key) {
  base::OffsetDate date;
  if (base::parse(Util::GetString(json, key), date) != base::Parse::Ok) return std::nullopt;
  return base::Date{date.utcTicks(), base::DateKind::Utc};
}
base::Date dateIn(const Value& json, std::string_view key) { return readDate(json, key).value_or(base::Date()); }

// Throws where it cannot be known whether it still runs.
SubscriptionInfo subscriptionIn(const Value& json) {
  if (!json["cancelled_at"].isNull() && !readDate(json, "cancelled_at"))
    throw base::BadFormat("\"cancelled_at\" is no date.");
  return {.GameSkuId = Util::GetLong(json, "appId", -1),
          .CancelledAt = dateIn(json, "cancelled_at"),
          .CreatedAt = dateIn(json, "created_at"),
          .ExpiresAt = dateIn(json, "expires_at"),
          .RenewedAt = dateIn(json, "renewed_at"),
          .StartedAt = dateIn(json, "started_at"),
          .UpdatedAt = dateIn(json, "updatedAt"),
          .OriginalTransactionIdentifier = Util::GetString(json, "original_transaction_id"),
          .PlayerId = Util::GetString(json, "playerId"),
          .Qid = Util::GetString(json, "qid"),
          .ProductId = Util::GetString(json, "product_id"),
          .VendorId = Util::GetString(json, "vendor_id")};
}

std::vector<WebStoreCardInfo> cardsIn(const Value& json, std::string_view key) {
  std::vector<WebStoreCardInfo> cards;
  for (const Value& card : Util::GetListOrDefault<Value>(json, key)) {
    if (card.isMap()) cards.push_back(WebStoreCardInfo::FromDictionary(card, WebStoreCardInfo::ServerKeySchema));
  }
  return cards;
}

Task<Result<>> reclaimed(Task<PaymentsAnswer> asking) {
  const PaymentsAnswer answer = co_await asking;
  if (answer.Status == 200) co_return Result<>::Success();
  const std::string message =
      "The subscriptions were not reclaimed: " + std::to_string(answer.Status) + " " + answer.Error;
  ServiceLog::Error("{0}", message);
  co_return Result<>::Error(base::Any(answer.Status), message);
}

}  // namespace

std::string userAgent() { return "IAP/" + std::string(kVersion); }
std::string serviceDate(const base::Date& date) { return base::toText(date, "yyyy-MM-ddTHH:mm:ss") + "Z"; }

WebStoreCardInfo WebStoreCardInfo::FromDictionary(const Value& card, const Keys& keys) {
  return {Util::GetString(card, keys.IdKey), Util::GetString(card, keys.BrandKey),
          Util::GetString(card, keys.CardNumber)};
}
Value WebStoreCardInfo::ToDictionary(const Keys& keys) const {
  return Value::map({{keys.IdKey, Id}, {keys.BrandKey, Brand}, {keys.CardNumber, CardNumber}});
}

StripeDisplayParameters readDisplayParameters(const Value& screened) {
  const Value player = Util::GetDictionaryOrDefault(screened, "player_data");
  const Value proof = Util::GetDictionaryOrDefault(screened, "auth_result");
  const Value price = Util::GetDictionaryOrDefault(screened, "product_pricing");
  return {.SavedCards = cardsIn(player, "saved_cards"),
          .Email = Util::GetString(player, "receipt_email"),
          .DisplayPrice = Util::GetString(price, "total"),
          .TaxDescription = Util::GetString(price, "description"),
          .IsZipRequired = Util::GetBool(proof, "zip_required"),
          .IsEmailRequired = Util::GetBool(proof, "email_required")};
}

InAppPurchaseService::InAppPurchaseService(ServiceClientPtr client, InAppPurchaseSettingsPtr settings)
    : client_(std::move(client)), settings_(std::move(settings)) {
  PackageInfo::Register("Qorvane.Payments.IAP", kVersion);
  if (settings_->Environment != Environment::Local || settings_->LocalEnvironmentIp.empty()) return;
  ServicesSettings own = *client_->Settings();
  own.QorvaneServiceUrl = settings_->LocalEnvironmentIp;
  elsewhere_ = own.Build();
}

template <class... P>
auto InAppPurchaseService::call(WebMethod method, std::string_view path, const P&... parts) const -> Call {
  Call call(client_, method, std::string(nameOf(settings_->Environment)) + "/v3/" + std::string(path), parts...);
  call.headers({{"IAP-User-Agent", userAgent()}});
  if (elsewhere_) call.at(elsewhere_);
  return call;
}

Value InAppPurchaseService::device() const {
  const Platform platform = DeviceInfo::Platform();
  return Value::map({{"device_id", DeviceInfo::DeviceUniqueIdentifier()},
                     {"os", platform == Platform::Amazon ? "android" : base::nameOf(platform)},
                     {"os_version", DeviceInfo::OperatingSystem()},
                     {"form_factor", base::nameOf(DeviceInfo::FormFactor())},
                     {"manufacturer", base::lowerInvariant(DeviceInfo::Manufacturer())},
                     {"model", DeviceInfo::DeviceModel()},
                     {"game_version", settings_->GameVersion},
                     {"sdk_version", kVersion},
                     {"store", settings_->ActiveStoreName()}});
}

Task<PaymentsAnswer> InAppPurchaseService::InitializePurchase(const PurchaseRequest& request, const std::string& locale,
                                                              const std::string& currency) const {
  Call call = this->call(WebMethod::Post, "transactions/initialize");
  call.needsPlayer()
      .with("store", settings_->ActiveStoreName())
      .with("product_id", request.ProductId)
      .with("request_id", request.RequestId)
      .with("request_date", serviceDate(request.StartTime))
      .with("custom_attributes", request.Metadata)
      .with("client_id", static_cast<int32_t>(DeviceInfo::ClientId()))
      .withAny("locale", locale)
      .withAny("localized_currency", currency);
  return json(call);
}

static Task<PaymentsAnswer> jsonWhenReady(Task<bool> login, ServiceRequest request) {
  try {
    co_await login;
  } catch (const base::Error& error) {
    co_return PaymentsAnswer{.Error = error.message()};
  }
  const Task<PaymentsAnswer> asking = json(request);
  co_return co_await asking;
}

Task<PaymentsAnswer> InAppPurchaseService::FetchProducts(std::vector<std::string> productIds, std::string currency,
                                                         std::string locale) const {
  Call call = this->call(WebMethod::Post, "products");
  call.with("product_ids", productIds).with("locale", locale).with("currency", currency).with("device", device());
  if (!settings_->GameSkuLabel.empty()) call.with("game_sku", settings_->GameSku());
  return jsonWhenReady(client_->WaitForReady(), call);
}

auto InAppPurchaseService::transaction(std::string_view path, const TransactionData& transaction,
                                       const Passthrough& request) const -> Call {
  Call call = this->call(WebMethod::Post, path);
  call.with("game_sku", settings_->GameSku())
      .with("product_id", transaction.ProductId)
      .with("device", device())
      .with("client_id", static_cast<int32_t>(DeviceInfo::ClientId()));
  if (const auto& purchase = transaction.Purchase) {
    call.with("transaction_identifier", purchase->TransactionId)
        .with("receipt_data", purchase->ReceiptData)
        .with("transaction_date", purchase->Date);
  }
  if (const auto& failed = transaction.Failed)
    call.with("error_code", base::nameOf(failed->Error)).with("error_message", failed->ErrorMessage);
  if (request) {
    call.with("request_id", request->PurchaseRequestId).with("metadata", request->Metadata);
    if (const auto& item = request->PurchasableItem) {
      call.with("game_sku_id", item->GameSkuId)
          .with("localized_amount", item->PriceAmount.toDouble())
          .with("localized_currency", item->Currency);
    }
  }
  if (!transaction.Purchase) return call;
  if (const auto& google = transaction.Purchase->GooglePlay) call.with("receipt_signature", google->Signature);
  if (const auto& amazon = transaction.Purchase->Amazon)
    call.with("receipt_user_id", amazon->UserId).with("sandbox", amazon->Sandbox);
  if (const auto& simulated = transaction.Purchase->Simulator)
    call.with("delayed_until", serviceDate(simulated->DelayedUntil));
  return call;
}

Task<CreateTransactionResult> InAppPurchaseService::CreateTransaction(const TransactionData& transaction,
                                                                      const Passthrough& request) const {
  if (!client_->HasUserAuth()) return base::finished(CreateTransactionResult::NoUserAuth);
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no receipt to judge."))
    return base::finished(CreateTransactionResult::InvalidTransaction);
  return statusOf(text(this->transaction("transactions", transaction, request)),
                  CreateTransactionResult::NetworkFailure);
}

Task<PaymentsAnswer> InAppPurchaseService::FailedTransaction(const TransactionData& transaction,
                                                             const Passthrough& request) const {
  Call call = this->transaction("failed_transactions", transaction, request);
  call.needs(transaction.State == TransactionState::Failed, "The transaction has not failed.").needsPlayer();
  return json(call);
}

Task<PaymentsAnswer> InAppPurchaseService::FetchTransactionHistory(TransactionHistoryRequest page) const {
  const auto session = client_->Session();
  Call call = this->call(WebMethod::Get, "transactions");
  call.needsPlayer()
      .needs(session && session->HasPlayerId(), "User does not have a player ID to get transaction history for.")
      .query("page", std::max(page.Page, 1))
      .query("per_page", page.PerPage < 0 || page.PerPage > 100 ? 100 : page.PerPage);
  return json(call);
}

namespace {

using Unconsumed = Result<std::vector<UnconsumedTransaction>, FetchUnconsumedError>;

Task<Unconsumed> unconsumedIn(Task<PaymentsAnswer> asking) {
  using enum FetchUnconsumedError;
  const PaymentsAnswer answer = co_await asking;
  if (answer.Status == 403) co_return Unconsumed::Error(UnsupportedStore, "FetchUnconsumed Unsupported Store");
  if (!answer.Good) co_return Unconsumed::Error(RequestFailed, answer.Error);
  if (!answer.Body["transactions"].isList()) co_return Unconsumed::Error(EmptyResponse, "There is no list.");
  std::vector<UnconsumedTransaction> list;
  for (const Value& one : answer.Body["transactions"].asList()) {
    UnconsumedTransaction read{.TransactionId = Util::GetString(one, "transaction_id"),
                               .TransactionDate = Util::GetString(one, "transaction_date"),
                               .RequestId = Util::GetString(one, "purchase_request_id"),
                               .RequestDate = dateIn(one, "purchase_request_date"),
                               .ProductId = Util::GetString(one, "product_id"),
                               .Metadata = Util::GetDictionaryOrDefault(one, "custom_attributes")};
    const bool whole = !read.TransactionId.empty() && !read.TransactionDate.empty() && !read.RequestId.empty() &&
                       !Util::GetString(one, "purchase_request_date").empty() && !read.ProductId.empty();
    if (whole)
      list.push_back(std::move(read));
    else if (one.isMap())
      ServiceLog::Warn("An unconsumed transaction lacks something: {0}", logText(one));
  }
  co_return Unconsumed::Success(std::move(list));
}

}  // namespace

Task<Unconsumed> InAppPurchaseService::FetchUnconsumed() const {
  if (!client_->HasUserAuth()) return base::finished(Unconsumed::Error(FetchUnconsumedError::NoUserAuth));
  Call call = this->call(WebMethod::Get, "transactions/unconsumed");
  call.query("store", settings_->ActiveStoreName());
  return unconsumedIn(json(call));
}

Task<ConsumeResult> InAppPurchaseService::Consume(const std::string& transactionId) const {
  Call call = this->call(WebMethod::Post, "transactions/unconsumed/{}/consume", transactionId);
  call.needsPlayer().body(Value::map());
  return statusOf(text(call), ConsumeResult::Failed);
}

Task<Result<>> InAppPurchaseService::SubscriptionReclaim(const std::string& appReceipt) const {
  Call call = this->call(WebMethod::Post, "subscriptions/ios/reclaim");
  call.needsPlayer()
      .needs(appReceipt, "receipt")
      .with("gameSku", settings_->GameSku())
      .with("receipt", appReceipt)
      .with("device", device())
      .with("clientId", static_cast<int32_t>(DeviceInfo::ClientId()));
  return reclaimed(text(call));
}
Task<Result<>> InAppPurchaseService::SubscriptionReclaim(const Value& receipts) const {
  Call call = this->call(WebMethod::Post, "subscriptions/google_play/reclaim");
  call.needsPlayer()
      .with("gameSku", settings_->GameSku())
      .with("receipts", receipts)
      .with("device", device())
      .with("clientId", static_cast<int32_t>(DeviceInfo::ClientId()));
  return reclaimed(text(call));
}

Task<PaymentsAnswer> InAppPurchaseService::GetSubscriptionIntroductoryPricingStatus() const {
  return json(call(WebMethod::Get, "subscriptions/{}/getSubscriptionIntroPriceEligible", settings_->GameSku()));
}

namespace {

using Subscribed = Result<InAppPurchaseService::Subscriptions, std::string>;

Task<Subscribed> subscriptionsIn(Task<PaymentsAnswer> asking) {
  const PaymentsAnswer answer = co_await asking;
  if (!answer.Good || answer.Status != 200)
    co_return Subscribed::Error("status " + std::to_string(answer.Status), answer.Error);
  InAppPurchaseService::Subscriptions all;
  const Value& list = answer.Body["subscriptions"];
  if (!list.isNull() && !list.isList()) co_return Subscribed::Error("Could not parse subscription array.");
  for (const Value& one : Util::GetListOrDefault<Value>(answer.Body, "subscriptions")) {
    if (!one.isMap()) co_return Subscribed::Error("A subscription is no object.");
    SubscriptionInfo subscription;
    try {
      subscription = subscriptionIn(one);
    } catch (const base::Error& error) {
      ServiceLog::Warn(error, "A subscription is left out.");
      continue;
    }
    // A renewed subscription leaves a second record.
    if (!all.add(std::string(subscription.ProductId), subscription))
      ServiceLog::Warn("There are several subscriptions of {0}; the first counts.", subscription.ProductId);
  }
  co_return Subscribed::Success(std::move(all));
}

Task<Result<base::OptText, std::string>> publicKeyIn(Task<PaymentsAnswer> asking) {
  using R = Result<base::OptText, std::string>;
  const PaymentsAnswer answer = co_await asking;
  if (!answer.Good) co_return R::Error(answer.Error);
  const std::string key = Util::GetString(answer.Body["stripe"], "pub_key");
  co_return R::Success(key.empty() ? std::nullopt : base::OptText(key));
}

Task<std::optional<std::vector<WebStoreCardInfo>>> cardsLeft(Task<PaymentsAnswer> asking) {
  const PaymentsAnswer answer = co_await asking;
  if (answer.Good) co_return cardsIn(answer.Body, "active_cards");
  ServiceLog::Error("Could not delete the saved card. code=delete_card_failed error={0}", answer.Error);
  co_return std::nullopt;
}

}  // namespace

Task<Subscribed> InAppPurchaseService::GetUserSubscriptionsInformation(bool active) const {
  Call call = this->call(WebMethod::Get, "subscriptions/getUserSubscriptions");
  call.query("active", std::string(active ? "True" : "False"));
  return subscriptionsIn(json(call));
}

Task<PaymentsAnswer> InAppPurchaseService::MakeWebPurchase(const WebPurchase& purchase) const {
  Call call = this->call(WebMethod::Post, "purchases");
  call.with("device", device())
      .with("product_id", purchase.ProductId)
      .with("request_id", purchase.RequestId)
      .with("client_id", static_cast<int32_t>(DeviceInfo::ClientId()))
      .with("save_card", purchase.ShouldSaveCard && !purchase.IsUsingSavedCard)
      .with(purchase.IsUsingSavedCard ? "card_to_charge" : "payment_source_id", purchase.Id)
      .withAny("receipt_email", purchase.Email);
  if (!purchase.Metadata.isNull()) call.with("metadata", purchase.Metadata);
  return json(call);
}

Task<Result<base::OptText, std::string>> InAppPurchaseService::GetWebConfig() const {
  Call call = this->call(WebMethod::Get, "config");
  call.needsPlayer().query("store", settings_->ActiveStoreName());
  return publicKeyIn(json(call));
}

Task<std::optional<std::vector<WebStoreCardInfo>>> InAppPurchaseService::DeleteSavedCard(
    const std::vector<std::string>& cards) const {
  Call call = this->call(WebMethod::Post, "cards");
  call.with("cards_to_delete", cards);
  return cardsLeft(json(call));
}

}  // namespace sdk::payments
