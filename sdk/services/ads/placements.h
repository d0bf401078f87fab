// Places in the game where ads are shown. Each is an object of the library, made with its place's name.
//
//   RewardedAd ad("free_coins");
//   loaded = ad.AdLoaded.on([&] { offer->show(); });
//   ad.Precache();
#pragma once

#include "base/data/event.h"
#include "sdk/services/ads/plugin.h"

namespace sdk::ads {

enum class Kind { Banner, Interstitial, Prestitial, Rewarded };

class Placement {
 public:
  base::Event<> AdLoaded, AdDisplayed, AdClicked, AdDismissed, AdSkipped, AdFailedToDisplay, AdFailedToLoad;
  base::Event<const std::string&> AdFailedMemoryThreshold;  // at which stage
  base::Event<bool> AdDismissedWithResult;                  // of a rewarded one, instead: is there a reward?

  void Precache();
  bool Available() const;
  void Show();

  // What a message says has happened to it; false: its kind knows no such event.
  bool Hear(const std::string& event, const std::vector<std::string>& fields);

 protected:
  Placement(Kind kind, const base::OptText& slot);
  const Kind kind_;
  Handle handle_;

 private:
  Listening<Placement> listening_;
};

class BannerAd : public Placement {
 public:
  explicit BannerAd(const base::OptText& slot) : Placement(Kind::Banner, slot) {}
  void Hide() { handle_.Do("hide"); }
  void SetPosition(int32_t x, int32_t y, int32_t width, int32_t height) {
    handle_.DoOnScreen("setFrame", {x, y, width, height});
  }
};
class InterstitialAd : public Placement {
 public:
  explicit InterstitialAd(const base::OptText& slot) : Placement(Kind::Interstitial, slot) {}
  std::string OfferImageUrl() const { return handle_.Do<std::string>("getOfferImageURL"); }
};
class PrestitialAd : public Placement {
 public:
  explicit PrestitialAd(const base::OptText& slot) : Placement(Kind::Prestitial, slot) {}
};

// What an ad gives. Its words come from the library each time, and stay there until it is disposed of.
class Reward {
 public:
  explicit Reward(Handle handle) : handle_(std::move(handle)) {}
  static std::shared_ptr<Reward> Of(const NativeObjectPtr& object, int32_t hash);  // never none
  std::string Type() const { return handle_.Do<std::string>("getRewardType"); }
  std::string Value() const { return handle_.Do<std::string>("getRewardValue"); }
  std::string Validity() const { return handle_.Do<std::string>("getValidity"); }
  std::string ValiditySignature() const { return handle_.Do<std::string>("getValiditySignature"); }
  void Dispose() { handle_.Destroy("destroyReward"); }
  bool IsDisposed() const { return !handle_; }

 private:
  Handle handle_;
};
using RewardPtr = std::shared_ptr<Reward>;

class RewardedAd : public Placement {
 public:
  explicit RewardedAd(const base::OptText& slot) : Placement(Kind::Rewarded, slot) {}
  std::string OfferImageUrl() const { return handle_.Do<std::string>("getOfferImageURL"); }
  void DidOfferAd() { handle_.Do("didOfferAd"); }
  void DidNotOfferAd() { handle_.Do("didNotOfferAd"); }
  RewardPtr Reward() const;  // none while the library knows none
};

// The proof that somebody has watched an ad: have it validated, give the reward, say so, and dispose of it. Until then
// the library keeps it, also while nobody holds it here.
class Credit : public std::enable_shared_from_this<Credit> {
 public:
  Credit(Handle handle) : handle_(std::move(handle)) {}
  std::string ImpressionId, ProviderPayload, ProviderPayloadSignature, RewardClaim, RewardClaimSignature;

  using Good = std::function<void(const RewardPtr&)>;
  using Bad = std::function<void(const std::string& code, const std::string& message)>;
  void Validate(Good onSuccess, Bad onFailure);  // one of them is called, once
  void NotifyGranted() { handle_.Do("notifyCreditProcessed"); }
  void Dispose() { handle_.Destroy("destroyCredit"); }
  bool IsDisposed() const { return !handle_; }

  static base::Event<const std::shared_ptr<Credit>&>& Available();

 private:
  friend void receive(const std::string&, const std::string&);
  static std::shared_ptr<Credit> of(int32_t hash);  // never none
  struct Waiting {
    std::vector<std::pair<Good, Bad>> calls;
    std::shared_ptr<Credit> self;  // the answer finds it by its number
  };
  Handle handle_;
  Waiting waiting_;
};

// Ads that the game draws itself.
struct CustomContent {
  std::string LineItemId, SlotName, Json;
  std::shared_ptr<bool> Disposed = std::make_shared<bool>(false);  // of all copies
  void TrackDisplayed() const { call(library(), "trackDisplayedCustomContent", {LineItemId}); }
  void TrackFailedToDisplay(const std::string& why) const {
    call(library(), "trackFailedToDisplayCustomContent", {LineItemId, why});
  }
  void TrackClicked(const std::string& url) const { call(library(), "trackClickedCustomContent", {LineItemId, url}); }
  void TrackAndHandleClicked(const std::string& url) const {  // the library opens the address
    call(library(), "trackAndHandleClickedCustomContent", {LineItemId, url});
  }
  void Dispose() const {
    if (!std::exchange(*Disposed, true)) call(library(), "destroyCustomContent", {LineItemId});
  }
};
// What the library hands over, from the third field of its message on: "line item:slot:JSON in base64". None for
// damaged ones.
std::optional<std::vector<CustomContent>> contentsIn(const std::vector<std::string>& fields);

class CustomContentLoader {
 public:
  struct Click {
    std::string SlotName, LineItemId, Url, ErrorMessage;
  };
  CustomContentLoader();
  void Load(const std::string& slot) { handle_.DoOnScreen("loadCustomContent", {slot}); }
  base::Event<const std::string&, const std::vector<CustomContent>&> ContentLoaded;  // for which slot
  base::Event<const std::string&, const std::string&> ContentFailedToLoad;           // and why
  base::Event<const Click&> HandledClick, FailedHandleClick;

 private:
  const Handle handle_;
  const Listening<CustomContentLoader> listening_;
};

}  // namespace sdk::ads
