// Products for sale: an entry of the publisher's catalogue, combined with the data of the platform's store.
#pragma once

#include "base/text/decimal.h"
#include "sdk/core/convert.h"
#include "sdk/core/record_json.h"

namespace sdk::payments {

// The JSON may also give the position as a number, from 0 for Day to 3 for Year, so reordering the
// members changes what such files mean.
enum class TimeUnit { Day, Week, Month, Year };
// `StrictName` throws for any other kind, so an unknown offer makes the reading of its product
// fail.
enum class IntroductoryType { Free_Trial };

struct IntroductoryPricing {
  // `OptionalRecord` looks for these before it reads. Duration and price may be missing and then
  // stay 0.
  static constexpr std::string_view Needed[] = {"unit_of_time", "type"};  // required members
  TimeUnit UnitOfTime = TimeUnit::Day;
  int32_t Duration = 0;
  IntroductoryType Type = IntroductoryType::Free_Trial;
  double Price = 0;
  friend bool operator==(const IntroductoryPricing&, const IntroductoryPricing&) = default;
};
struct BillingPeriod {
  // The introductory offer may be missing or empty, but otherwise it must have its own needed
  // members.
  static constexpr std::string_view Needed[] = {"unit_of_time"};
  TimeUnit UnitOfTime = TimeUnit::Day;
  int32_t Duration = 0;
  std::optional<IntroductoryPricing> IntroPricing;
  friend bool operator==(const BillingPeriod&, const BillingPeriod&) = default;
};

struct CatalogProduct {
  std::string ProductCode;  // the game's id
  std::string Name;
  base::Decimal UsdAmount;
  int32_t GameSkuId = 0;
  std::string ProductId;  // the store's
  std::string Category, ImageUrl;
  int32_t Priority = 0;
  std::vector<std::string> Tags;
  base::Value Metadata = base::Value::map();
  base::OrderedMap<std::string, int64_t> Adjustments;
  bool Subscription = false;
  // The type is written in full because the member has the same name and hides it in this struct.
  std::optional<sdk::payments::BillingPeriod> BillingPeriod;

  // `ReadCatalogProduct` does not ask this, so a product it returns may be invalid.
  bool IsValid() const { return !ProductCode.empty() && !ProductId.empty(); }
};
// Throws for an invalid billing period; other errors are ignored.
CatalogProduct ReadCatalogProduct(const base::Value& json);

struct StoreProduct {
  std::string ProductId;
  base::OptText Name, Description, DisplayPrice;  // may be empty texts; no value means that the store gave none
  std::string Currency = "XXX";                   // unknown currency
  base::Decimal PriceAmount;

  // An empty name or price text passes, an empty product id does not.
  bool IsValid() const { return GetErrorReasonString().empty(); }
  std::string GetErrorReasonString() const;  // "Name is invalid. " for each missing required value
  std::string ValidationErrorInfo() const;   // "Name was null." for each, on separate lines
  friend bool operator==(const StoreProduct&, const StoreProduct&) = default;
};

// Name, description and price come from the store if it knows the product.
struct PurchasableItem {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.PurchasableItem";
  std::string ProductCode, Name, Description, DisplayPrice;
  base::Decimal PriceAmount;
  std::string Currency;  // ISO 4217 code
  int32_t GameSkuId = 0;
  std::string ProductId, Category;
  int32_t Priority = 0;
  std::vector<std::string> Tags;
  base::Value Metadata = base::Value::map();
  base::OrderedMap<std::string, int64_t> Adjustments;
  bool Subscription = false;
  std::optional<sdk::payments::BillingPeriod> BillingPeriod;
  // The sources stay with the item, so the catalogue's own name and dollar price can still be read
  // after the store's have replaced them above.
  std::optional<StoreProduct> StoreInfo;
  std::optional<CatalogProduct> CatalogInfo;

  PurchasableItem() = default;
  PurchasableItem(const CatalogProduct& product, const std::optional<StoreProduct>& storeProduct);
  // Compares the product itself, not its description.
  friend bool operator==(const PurchasableItem& a, const PurchasableItem& b);
};
using PurchasableItemPtr = std::shared_ptr<const PurchasableItem>;
PurchasableItemPtr ReadPurchasableItem(const base::Value& json);  // null for invalid JSON

// The game's request to buy one product.
struct PurchaseRequest {
  // 30 * 86400 = 2,592,000 seconds, or 30 days. `HasExpired` is true only when more than that has
  // passed since `StartTime`; exactly 30 days is still in time.
  static constexpr base::TimeSpan Expires = base::TimeSpan::exactSeconds(30 * 86400.0);
  explicit PurchaseRequest(std::string productId, base::Value metadata = base::Value::map());
  explicit PurchaseRequest(PurchasableItemPtr item, base::Value metadata = base::Value::map());

  std::string RequestId;      // new for each
  std::string TransactionId;  // the store's, once known
  std::string ProductId, ProductUrl;
  // Null if the request was made from a product id alone.
  PurchasableItemPtr PurchasableItem;
  base::Value Metadata;  // handed back with the outcome
  base::Date StartTime;
  bool HasExpired() const;
  // True until the store's transaction id is filled in; it says nothing about success or expiry.
  bool IsProcessing() const { return TransactionId.empty(); }
  std::string ToString() const;
  // The request id alone counts: two requests for the same product differ, while a copy stays
  // equal after its transaction id is set.
  friend bool operator==(const PurchaseRequest& a, const PurchaseRequest& b) { return a.RequestId == b.RequestId; }
};

// A value that does not convert leaves the member unchanged.
struct Lenient {
  // Only reading is lenient; writing uses the normal form of the type.
  template <class T>
  static base::Value Write(const T& value) {
    return ToJson(value);
  }
  static void Read(const base::Value& json, std::string& value);
  static void Read(const base::Value& json, base::OptText& value);
  static void Read(const base::Value& json, int32_t& value);
  static void Read(const base::Value& json, double& value);
  static void Read(const base::Value& json, bool& value);
  static void Read(const base::Value& json, std::vector<std::string>& value);
  static void Read(const base::Value& json, base::OrderedMap<std::string, int64_t>& value);
};
struct Price {
  // The price is written as a number, so digits beyond the precision of a double are lost.
  static base::Value Write(const base::Decimal& price) { return price.toDouble(); }
  static void Read(const base::Value& json, base::Decimal& price);
};
struct PlainMap {
  static base::Value Write(const base::Value& map) { return map; }
  static void Read(const base::Value& json, base::Value& map) {
    // Anything but a map is dropped, so metadata stays the empty map it starts as and can be used
    // as a map.
    if (json.isMap()) map = json;
  }
};
// Empty for an empty object; throws if a required member is missing.
struct OptionalRecord {
  template <class T>
  static base::Value Write(const std::optional<T>& value) {
    return ToJson(value);
  }
  template <class T>
  static void Read(const base::Value& json, std::optional<T>& value) {
    // Null, a text, a list or {} all count as no record, and an old value is removed.
    if (!json.isMap() || json.size() == 0) return value.reset();
    // Runs before `emplace`, so a missing member throws while the old value is still in place. A
    // null member counts as missing. For a billing period {"duration": 3} throws, while
    // {"unit_of_time": "month", "duration": 3} reads as three months.
    for (const std::string_view key : T::Needed) {
      if (json[key].isNull()) throw base::BadFormat("There is no \"" + std::string(key) + "\": " + JsonText(json));
    }
    // Starts from a new default record, so members that the JSON lacks do not keep older values.
    // An error in a nested record passes through here to the caller.
    JsonForm<T>::Read(json, value.emplace());
  }
};
// Reads a name, ignoring case, or a number; throws for anything else.
template <class E>
struct StrictName {
  static base::Value Write(E value) { return base::nameOf(value); }
  static void Read(const base::Value& json, E& value) {
    auto parsed = json.isText() ? base::parseNameIgnoringCase<E>(json.asText()) : std::nullopt;
    // Reached by numbers and by texts that are no known name. The cast also accepts a number that
    // has no member, which is why the next line checks it: for `TimeUnit`, 2 becomes Month and 7
    // throws.
    if (!parsed) parsed = E(Convert<int32_t>(json));
    if (!parsed || !base::isDeclared(*parsed)) throw base::BadFormat("Unknown member: " + JsonText(json));
    // Assigned last, so an error leaves the member as it was.
    value = *parsed;
  }
};

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::TimeUnit> {
  using enum sdk::payments::TimeUnit;
  // These names are both written and accepted; "month" and "MONTH" also read as Month.
  static constexpr EnumName list[] = {{"Day", Day}, {"Week", Week}, {"Month", Month}, {"Year", Year}};
};
template <>
struct base::Names<sdk::payments::IntroductoryType> {
  // The underscore belongs to the name: "free_trial" is accepted, "free trial" is not.
  static constexpr EnumName list[] = {{"Free_Trial", sdk::payments::IntroductoryType::Free_Trial}};
};

template <>
struct base::Fields<sdk::payments::IntroductoryPricing> {
  using T = sdk::payments::IntroductoryPricing;
  // The enums are strict and the numbers lenient: a bad unit throws, a bad duration stays 0.
  static constexpr Entry list[] = {
      sdk::JsonField<&T::UnitOfTime, sdk::payments::StrictName<sdk::payments::TimeUnit>>("unit_of_time"),
      sdk::JsonField<&T::Duration, sdk::payments::Lenient>("duration"),
      sdk::JsonField<&T::Type, sdk::payments::StrictName<sdk::payments::IntroductoryType>>("type"),
      sdk::JsonField<&T::Price, sdk::payments::Lenient>("price")};
};
template <>
struct base::Fields<sdk::payments::BillingPeriod> {
  using T = sdk::payments::BillingPeriod;
  // `OptionalRecord` applies its rules again inside this record, so an offer without its type
  // makes the whole billing period fail.
  static constexpr Entry list[] = {
      sdk::JsonField<&T::UnitOfTime, sdk::payments::StrictName<sdk::payments::TimeUnit>>("unit_of_time"),
      sdk::JsonField<&T::Duration, sdk::payments::Lenient>("duration"),
      sdk::JsonField<&T::IntroPricing, sdk::payments::OptionalRecord>("introductory_pricing")};
};
template <>
struct base::Fields<sdk::payments::CatalogProduct> {
  using T = sdk::payments::CatalogProduct;
  using Any = sdk::payments::Lenient;
  // The key "id" is listed only to be skipped; `codeIn` reads it after the table has run. The
  // billing period is the one entry here whose converter throws for bad data.
  static constexpr Entry list[] = {sdk::JsonField<&T::Name, Any>("name"),
                                   sdk::JsonField<&T::UsdAmount, sdk::payments::Price>("usd_amount"),
                                   sdk::JsonField<&T::GameSkuId, Any>("game_sku_id"),
                                   sdk::JsonField<&T::ProductId, Any>("product_id"),
                                   sdk::JsonField<&T::Category, Any>("category"),
                                   sdk::JsonField<&T::ImageUrl, Any>("icon_url"),
                                   sdk::JsonField<&T::Priority, Any>("priority"),
                                   sdk::JsonField<&T::ProductCode, Any>("product_code"),
                                   sdk::JsonField<&T::Subscription, Any>("subscription"),
                                   sdk::JsonField<&T::Tags, Any>("tags"),
                                   sdk::JsonField<&T::Metadata, sdk::payments::PlainMap>("metadata"),
                                   sdk::JsonField<&T::Adjustments, Any>("adjustments"),
                                   sdk::JsonField<&T::BillingPeriod, sdk::payments::OptionalRecord>("billing_period"),
                                   sdk::SkippedField("id")};
};
template <>
struct base::Fields<sdk::payments::StoreProduct> {
  using T = sdk::payments::StoreProduct;
  using Any = sdk::payments::Lenient;
  // These keys are in camel case, unlike those of the other tables: the item below has
  // "display_price" where this has "displayPrice".
  static constexpr Entry list[] = {sdk::JsonField<&T::ProductId, Any>("productId"),
                                   sdk::JsonField<&T::Name, Any>("name"),
                                   sdk::JsonField<&T::Description, Any>("description"),
                                   sdk::JsonField<&T::DisplayPrice, Any>("displayPrice"),
                                   sdk::JsonField<&T::Currency, Any>("currency"),
                                   sdk::JsonField<&T::PriceAmount, sdk::payments::Price>("priceAmount")};
};
template <>
struct base::Fields<sdk::payments::PurchasableItem> {
  using T = sdk::payments::PurchasableItem;
  using Any = sdk::payments::Lenient;
  // This table does not take "id" in place of "product_code", neither at the top nor inside
  // "catalog_info". `ReadPurchasableItem` adds that step and rejects items without ids, so reading
  // through the table alone gives a different result.
  static constexpr Entry list[] = {sdk::JsonField<&T::ProductCode, Any>("product_code"),
                                   sdk::JsonField<&T::ProductId, Any>("product_id"),
                                   sdk::JsonField<&T::GameSkuId, Any>("game_sku_id"),
                                   sdk::JsonField<&T::Name, Any>("name"),
                                   sdk::JsonField<&T::Description, Any>("description"),
                                   sdk::JsonField<&T::DisplayPrice, Any>("display_price"),
                                   sdk::JsonField<&T::PriceAmount, sdk::payments::Price>("price_amount"),
                                   sdk::JsonField<&T::Currency, Any>("currency"),
                                   sdk::JsonField<&T::Category, Any>("category"),
                                   sdk::JsonField<&T::Priority, Any>("priority"),
                                   sdk::JsonField<&T::Subscription, Any>("subscription"),
                                   sdk::JsonField<&T::Adjustments, Any>("adjustments"),
                                   sdk::JsonField<&T::Metadata, sdk::payments::PlainMap>("metadata"),
                                   sdk::JsonField<&T::Tags, Any>("tags"),
                                   sdk::JsonField<&T::BillingPeriod, sdk::payments::OptionalRecord>("billing_period"),
                                   sdk::JsonField<&T::CatalogInfo>("catalog_info"),
                                   sdk::JsonField<&T::StoreInfo>("store_info"),
                                   sdk::SkippedField("id")};
};
