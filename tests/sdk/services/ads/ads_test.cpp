#include <gtest/gtest.h>

#include "sdk/services/ads/placements.h"
#include "sdk/services/ads/runner.h"

namespace sdk::ads {
namespace {

// An ads library that records its calls and numbers the objects it returns.
class AdLibrary : public testing::Test, protected NativePlugins {
 protected:
  struct Thing : NativeObject {
    Thing(AdLibrary& library, int32_t hash) : library(library), hash(hash) {}
    NativeValue Call(const std::string& method, const NativeArguments& arguments) override {
      if (method == "hashCode") return hash;
      library.calls.push_back(method);
      if (method == "getRewardValue") return std::string("50");
      if (method == "getReward") return std::make_shared<Thing>(library, 77);
      if (library.isCreditUnknown && method == "getCreditFromMap") return {};
      if (method == "getCreditFromMap" || method == "getRewardFromMap")
        return std::make_shared<Thing>(library, std::get<int32_t>(arguments[0]));
      if (method.starts_with("create") || method == "getApplicationContext")
        return std::make_shared<Thing>(library, --library.lastHash);
      return {};
    }
    AdLibrary& library;
    const int32_t hash;
  };
  NativeObjectPtr Create(const std::string&, const NativeArguments&) override {
    return std::make_shared<Thing>(*this, 1);
  }
  NativeObjectPtr Class(const std::string&) override { return std::make_shared<Thing>(*this, 2); }
  NativeObjectPtr CurrentActivity() override { return std::make_shared<Thing>(*this, 3); }

  AdLibrary() { NativePlugins::SetCurrent(std::shared_ptr<NativePlugins>(std::shared_ptr<void>(), this)); }
  ~AdLibrary() override {
    GetLibrary().reset();
    NativePlugins::SetCurrent(nullptr);
  }
  int callCount(const std::string& method) const {
    return static_cast<int>(std::count(calls.begin(), calls.end(), method));
  }
  std::vector<std::string> calls;
  int32_t lastHash = 0;
  bool isCreditUnknown = false;
};

TEST_F(AdLibrary, ShowsNothingBeforeItIsThere) {
  InterstitialAd ad("place");
  ad.Show();
  EXPECT_FALSE(ad.Available());
  EXPECT_TRUE(calls.empty());
}

TEST_F(AdLibrary, TellsEachPlaceOfItsAd) {
  GetLibrary() = Class("");
  {
    RewardedAd rewarded("coins");
    InterstitialAd other("pause");
    const std::string hash = std::to_string(lastHash + 1);  // of the first
    std::string events;
    const auto loaded = rewarded.AdLoaded.on([&] { events += "loaded "; });
    const auto dismissed =
        rewarded.AdDismissedWithResult.on([&](bool reward) { events += reward ? "paid " : "left "; });
    const auto memory = rewarded.AdFailedMemoryThreshold.on([&](const std::string& stage) { events += stage; });
    Receive("OnRewardedAdLoaded", hash);
    Receive("OnRewardedAdDismissed", hash + ":1");
    Receive("OnRewardedAdDismissed", hash + ":0");
    Receive("OnRewardedAdFailedMemoryThreshold", hash + ":show");
    for (const char* unknownHash : {"", "x", "12345", "99999999999"}) Receive("OnRewardedAdLoaded", unknownHash);
    rewarded.Show();
    other.Show();
    EXPECT_TRUE(callCount("showRewardedAd") && callCount("showInterstitialAd"));
    EXPECT_EQ(events, "loaded paid left show");
  }
  EXPECT_EQ(callCount("destroyRewardedAd"), 1);
}

// The library uses the same number for objects of different kinds.
TEST_F(AdLibrary, DistinguishesAdsOfDifferentKindsWithTheSameNumber) {
  GetLibrary() = Class("");
  BannerAd banner("below");
  const std::string hash = std::to_string(lastHash);
  ++lastHash;
  InterstitialAd pause("pause");
  int banners = 0, pauses = 0;
  const auto subscription = banner.AdDisplayed.on([&] { ++banners; });
  const auto other = pause.AdDisplayed.on([&] { ++pauses; });
  Receive("OnBannerAdDisplayed", hash);
  EXPECT_EQ(std::pair(banners, pauses), std::pair(1, 0));
  ++lastHash;
  EXPECT_THROW(BannerAd("above"), base::BadArgument) << "the two banners could not be told apart";
  Receive("OnBannerAdDisplayed", hash);
  EXPECT_EQ(banners, 2);
}

// Nothing works before that; the player and the version are sent first.
TEST_F(AdLibrary, StartsWithThePlayersId) {
  AdsRunner::Start("7", 3);
  EXPECT_EQ(calls, (std::vector<std::string>{"setDevelopmentModeEnabled", "addGlobalTargetingParameter",
                                             "getSharedInstance", "start"}));
  std::string text;
  const auto ready =
      AdsRunner::SharedEvents().SessionStartSuccess.on([&](AdsRunner::Network network, const std::string& message) {
        text = (network == AdsRunner::Network::mopub ? "mopub " : "orlin ") + message;
      });
  Receive("OnSessionStartSuccess", "mopub:ready");
  EXPECT_EQ(text, "mopub ready");
  calls.clear();
  AdsRunner::Start(std::nullopt, 3);
  EXPECT_EQ(callCount("start"), 0) << "no app";
  EXPECT_EQ(callCount("getSharedInstance"), 0);
}

TEST_F(AdLibrary, KeepsARewardWhileItIsInUse) {
  GetLibrary() = Class("");
  const RewardedAd ad("coins");
  const RewardPtr reward = ad.Reward();
  EXPECT_EQ(ad.Reward()->Value(), "50");
  EXPECT_EQ(callCount("destroyReward"), 0) << "the reward is still in use";
  RewardedAd other("gems");
  for (int twice = 0; twice < 2; ++twice) other.Dispose();
  EXPECT_EQ(callCount("destroyRewardedAd"), 1);
}

struct AdCredits : AdLibrary {
  AdCredits() { GetLibrary() = Class(""); }
  void offerCredit(const std::string& credit) { Receive("OnCreditAvailable", credit); }
  void validate() {
    credit->Validate([&](const RewardPtr& reward) { creditLog += reward->Value(); },
                     [&](const std::string& code, const std::string& message) { creditLog += code + message; });
  }
  static constexpr const char* kWholeCredit = "-7:impression:payload:sealed:claim:sealed too";
  std::string creditLog;
  std::shared_ptr<Credit> credit;
  const base::Subscription creditSubscription =
      Credit::Available().on([this](const std::shared_ptr<Credit>& newCredit) { credit = newCredit; });
};

TEST_F(AdCredits, AreReportedOnlyWhole) {
  offerCredit("-7:impression:payload:sealed:claim");
  EXPECT_FALSE(credit) << "a field is missing";
  offerCredit(kWholeCredit);
  ASSERT_TRUE(credit);
  EXPECT_EQ(credit->RewardClaimSignature, "sealed too");
}

TEST_F(AdCredits, AreValidatedOnce) {
  offerCredit(kWholeCredit);
  credit->Validate(nullptr, nullptr);
  validate();
  for (int twice = 0; twice < 2; ++twice) Receive("OnValidationSuccess", "-7,8");
  EXPECT_EQ(creditLog, "50");
  credit->Validate(nullptr, nullptr);
  validate();
  Receive("OnValidationFailure", "-7,odd");
  EXPECT_EQ(creditLog, "50UnknownSystem error");
  EXPECT_EQ(callCount("validateCredit"), 4);
}

TEST_F(AdCredits, AreAnsweredEvenIfTheCallerDropsThem) {
  offerCredit(kWholeCredit);
  validate();
  credit.reset();
  Receive("OnValidationSuccess", "-7,no number");
  Receive("OnValidationSuccess", "-7,8");
  EXPECT_EQ(creditLog, "50");
}

TEST_F(AdCredits, StayValidUntilTheyAreDisposedOf) {
  offerCredit(kWholeCredit);
  validate();
  credit.reset();
  Receive("OnValidationSuccess", "-7,8");
  EXPECT_EQ(callCount("destroyCredit"), 0);
  offerCredit(kWholeCredit);
  for (int twice = 0; twice < 2; ++twice) credit->Dispose();
  EXPECT_EQ(callCount("destroyCredit"), 1);
  isCreditUnknown = true;
  offerCredit("-9:late:payload:sealed:claim:sealed too");
  EXPECT_EQ(credit->ImpressionId, "late") << "a credit that the library no longer knows must still arrive";
}

TEST_F(AdLibrary, HandsOverContentToDraw) {
  GetLibrary() = Class("");
  CustomContentLoader loader;
  const std::string hash = std::to_string(lastHash);
  std::vector<CustomContent> contents;
  const auto subscription =
      loader.ContentLoaded.on([&](const std::string&, const std::vector<CustomContent>& loaded) { contents = loaded; });
  Receive("OnCustomContentLoaded", hash + "|slot|1:slot:w6Q=|2:slot:e30=");
  ASSERT_EQ(contents.size(), 2u);
  EXPECT_EQ(contents[0].Json, "ä");
  const CustomContent copy = contents[0];
  contents[0].Dispose();
  copy.Dispose();
  EXPECT_EQ(callCount("destroyCustomContent"), 1);
  contents.clear();
  Receive("OnCustomContentLoaded", hash + "|slot|1:slot:%%%");
  EXPECT_TRUE(contents.empty());
  for (int twice = 0; twice < 2; ++twice) loader.Dispose();
  EXPECT_EQ(callCount("destroyCustomContentLoader"), 1);
  Receive("OnCustomContentLoaded", hash + "|slot|1:slot:w6Q=");
  EXPECT_TRUE(contents.empty()) << "nobody waits for it any more";
}

}  // namespace
}  // namespace sdk::ads
