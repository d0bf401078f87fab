// The scene object that receives messages from the native ads library, which calls its functions by name.
#include "sdk/device/ads_receiver.h"

#include "sdk/device/persistent_component.h"
#include "sdk/services/ads/plugin.h"

namespace sdk {

// A name's position is the template argument of its handler, so the table is the only place that
// lists the messages. The names must match exactly what the native library calls. The stated size
// has to follow the list: too small does not compile, too large leaves empty names at the end that
// would be registered as well.
constexpr std::array<std::string_view, 37> kAdMessages = {"OnSessionStartSuccess",
                                                          "OnSessionStartFailure",
                                                          "OnMediatorSdkInitializationFinished",
                                                          "OnBannerAdDisplayed",
                                                          "OnBannerAdClicked",
                                                          "OnBannerAdFailedToDisplay",
                                                          "OnBannerAdFailedMemoryThreshold",
                                                          "OnInterstitialAdLoaded",
                                                          "OnInterstitialAdDisplayed",
                                                          "OnInterstitialAdClicked",
                                                          "OnInterstitialAdDismissed",
                                                          "OnInterstitialAdSkipped",
                                                          "OnInterstitialAdFailedToDisplay",
                                                          "OnInterstitialAdFailedToLoad",
                                                          "OnInterstitialAdFailedMemoryThreshold",
                                                          "OnPrestitialAdLoaded",
                                                          "OnPrestitialAdDisplayed",
                                                          "OnPrestitialAdClicked",
                                                          "OnPrestitialAdDismissed",
                                                          "OnPrestitialAdSkipped",
                                                          "OnPrestitialAdFailedToDisplay",
                                                          "OnPrestitialAdFailedToLoad",
                                                          "OnPrestitialAdFailedMemoryThreshold",
                                                          "OnRewardedAdLoaded",
                                                          "OnRewardedAdDisplayed",
                                                          "OnRewardedAdClicked",
                                                          "OnRewardedAdDismissed",
                                                          "OnRewardedAdFailedToDisplay",
                                                          "OnRewardedAdFailedToLoad",
                                                          "OnRewardedAdFailedMemoryThreshold",
                                                          "OnCreditAvailable",
                                                          "OnValidationSuccess",
                                                          "OnValidationFailure",
                                                          "OnCustomContentLoaded",
                                                          "OnCustomContentFailedToLoad",
                                                          "OnHandledClick",
                                                          "OnFailedHandleClick"};

struct AdsReceiver : engine::Component {
  // The caller hands over only the payload, so the message's name has to come from the function
  // itself. Each index makes a separate function: Receive<3> passes its payload on as
  // "OnBannerAdDisplayed".
  template <size_t I>
  void Receive(const std::string& payload) {
    ads::Receive(std::string(kAdMessages[I]), payload);
  }
};

}  // namespace sdk

namespace base {

// Expands the indices 0 to N-1 into one entry each, pairing the name at that position with the
// Receive function of the same index. Name and handler therefore cannot drift apart when the table
// is reordered.
template <size_t... I>
constexpr std::array<Entry, sizeof...(I)> adMessages(std::index_sequence<I...>) {
  return {call<&sdk::AdsReceiver::Receive<I>>(sdk::kAdMessages[I])...};
}
// Stands before AddAdsReceiver, because a specialization must be declared before the first use
// that would otherwise instantiate the general template.
template <>
struct Fields<sdk::AdsReceiver> {
  // Takes its length from the table, so a name added there gets its handler without a change here.
  static constexpr auto list = adMessages(std::make_index_sequence<sdk::kAdMessages.size()>());
};

}  // namespace base

namespace sdk {

void AddAdsReceiver() {
  // Only stores the factory; no scene object is made until the ads call it. Without this step they
  // have no factory from here to create their receiver with.
  ads::ReceiverFactory() = [] {
    auto& receiver = engine::singleton<AdsReceiver>;
    // Repeated calls keep the existing receiver, so that one object at a time is registered under
    // the name in kReceiver.
    if (!receiver) receiver = &MakePersistentComponent<AdsReceiver>(ads::kReceiver);
  };
}

}  // namespace sdk
