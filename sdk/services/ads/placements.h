// Places in the game where ads are shown. Each is an object of the library, created with the name of its place.
//
//   RewardedAd ad("free_coins");
//   loadSubscription = ad.AdLoaded.on([&] { offer->show(); });
//   ad.Precache();
#pragma once

#include "base/data/event.h"
#include "sdk/services/ads/plugin.h"

namespace sdk::ads {

enum class Kind { Banner, Interstitial, Prestitial, Rewarded };

class Placement {
 public:
  base::Event<> AdLoaded, AdDisplayed, AdClicked, AdDismissed, AdSkipped, AdFailedToDisplay, AdFailedToLoad;
  base::Event<const std::string&> AdFailedMemoryThreshold;  // the stage that lacked memory
  base::Event<bool> AdDismissedWithResult;                  // for rewarded ads, instead: whether there is a reward

  void Precache();
  bool Available() const;
  void Show();
  void Dispose() {  // also done by the destructor
    messageReceiver_.End();
    handle_ = Handle();
  }

  // Raises the event for a message of the library; false if this kind of ad does not know it.
  bool HandleMessage(const std::string& event, const std::vector<std::string>& fields);

 protected:
  Placement(Kind kind, const base::OptText& slot);
  const Kind kind_;
  Handle handle_;

 private:
  MessageReceiver<Placement> messageReceiver_;
};

class BannerAd : public Placement {
 public:
  explicit BannerAd(const base::OptText& slot) : Placement(Kind::Banner, slot) {}
  void Hide() { handle_.Call("hide"); }
  void SetPosition(int32_t x, int32_t y, int32_t width, int32_t height) {
    handle_.CallOnScreen("setFrame", {x, y, width, height});
  }
};
class InterstitialAd : public Placement {
 public:
  explicit InterstitialAd(const base::OptText& slot) : Placement(Kind::Interstitial, slot) {}
  std::string OfferImageUrl() const { return handle_.Call<std::string>("getOfferImageURL"); }
};
class PrestitialAd : public Placement {
 public:
  explicit PrestitialAd(const base::OptText& slot) : Placement(Kind::Prestitial, slot) {}
};

// The reward for an ad. Its texts are read from the library each time, until it is disposed.
class Reward {
 public:
  explicit Reward(Handle handle) : handle_(std::move(handle)) {}
  static std::shared_ptr<Reward> Of(const NativeObjectPtr& object, int32_t hash);  // never null
  std::string Type() const { return handle_.Call<std::string>("getRewardType"); }
  std::string Value() const { return handle_.Call<std::string>("getRewardValue"); }
  std::string Validity() const { return handle_.Call<std::string>("getValidity"); }
  std::string ValiditySignature() const { return handle_.Call<std::string>("getValiditySignature"); }
  void Dispose() { handle_.Destroy("destroyReward"); }
  bool IsDisposed() const { return !handle_; }

 private:
  Handle handle_;
};
using RewardPtr = std::shared_ptr<Reward>;

class RewardedAd : public Placement {
 public:
  explicit RewardedAd(const base::OptText& slot) : Placement(Kind::Rewarded, slot) {}
  std::string OfferImageUrl() const { return handle_.Call<std::string>("getOfferImageURL"); }
  void DidOfferAd() { handle_.Call("didOfferAd"); }
  void DidNotOfferAd() { handle_.Call("didNotOfferAd"); }
  RewardPtr Reward() const;  // null until the library knows it
};

// The proof that the player has watched an ad: validate it, give the reward, call `NotifyGranted`, and dispose it.
// Until then the library keeps it, even if the game holds no reference.
class Credit : public std::enable_shared_from_this<Credit> {
 public:
  Credit(Handle handle) : handle_(std::move(handle)) {}
  std::string ImpressionId, ProviderPayload, ProviderPayloadSignature, RewardClaim, RewardClaimSignature;

  using SuccessCallback = std::function<void(const RewardPtr&)>;
  using FailureCallback = std::function<void(const std::string& code, const std::string& message)>;
  // One of them is called, once; both may be empty.
  void Validate(SuccessCallback onSuccess, FailureCallback onFailure);
  void NotifyGranted() { handle_.Call("notifyCreditProcessed"); }
  void Dispose() { handle_.Destroy("destroyCredit"); }
  bool IsDisposed() const { return !handle_; }

  static base::Event<const std::shared_ptr<Credit>&>& Available();

 private:
  friend void Receive(const std::string&, const std::string&);
  static std::shared_ptr<Credit> of(int32_t hash);  // never null
  // Messages of the library.
  static void onAvailable(const std::vector<std::string>& fields);
  static void onValidated(bool hasSucceeded, const std::vector<std::string>& fields);
  struct PendingCalls {
    std::vector<std::pair<SuccessCallback, FailureCallback>> calls;
    std::shared_ptr<Credit> self;  // stays alive until the response arrives
  };
  Handle handle_;
  PendingCalls pendingCalls_;
};

// Ads that the game draws itself.
struct CustomContent {
  std::string LineItemId, SlotName, Json;
  std::shared_ptr<bool> Disposed = std::make_shared<bool>(false);  // shared by all copies
  void TrackDisplayed() const { CallNative(GetLibrary(), "trackDisplayedCustomContent", {LineItemId}); }
  void TrackFailedToDisplay(const std::string& reason) const {
    CallNative(GetLibrary(), "trackFailedToDisplayCustomContent", {LineItemId, reason});
  }
  void TrackClicked(const std::string& url) const {
    CallNative(GetLibrary(), "trackClickedCustomContent", {LineItemId, url});
  }
  void TrackAndHandleClicked(const std::string& url) const {  // also opens the address
    CallNative(GetLibrary(), "trackAndHandleClickedCustomContent", {LineItemId, url});
  }
  void Dispose() const {
    if (!std::exchange(*Disposed, true)) CallNative(GetLibrary(), "destroyCustomContent", {LineItemId});
  }
};
// Parses the library's message from the third field on: "line item:slot:JSON in base64". Empty if it is damaged.
std::optional<std::vector<CustomContent>> ContentsIn(const std::vector<std::string>& fields);

class CustomContentLoader {
 public:
  struct Click {
    std::string SlotName, LineItemId, Url, ErrorMessage;
  };
  CustomContentLoader();
  void Load(const std::string& slot) { handle_.CallOnScreen("loadCustomContent", {slot}); }
  base::Event<const std::string&, const std::vector<CustomContent>&> ContentLoaded;  // slot, contents
  base::Event<const std::string&, const std::string&> ContentFailedToLoad;           // slot, reason
  base::Event<const Click&> HandledClick, FailedHandleClick;
  void Dispose() {  // also done by the destructor
    messageReceiver_.End();
    handle_ = Handle();
  }

 private:
  Handle handle_;
  MessageReceiver<CustomContentLoader> messageReceiver_;
};

}  // namespace sdk::ads
