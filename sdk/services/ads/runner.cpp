/*
 * Brings the native ads library up and passes it the game's settings. The full start builds the
 * native options, adds the runner's version to the context, has the message receiver made, loads
 * the library's class and calls its start last. The short start does the same with a context of
 * its own.
 */
#include "sdk/services/ads/runner.h"

namespace sdk::ads {

TargetingContext::TargetingContext()
    : object_(NativePlugins::Current().Create("com.qorvane.sdk.mobileads.kiln.KilnTargetingContext", {})) {}

AdsRunner::Events& AdsRunner::SharedEvents() {
  static Events events;
  return events;
}

void AdsRunner::Start(TargetingContext& context, const base::OptText& appId, int32_t clientId,
                      const AdClientConfigOptions& options) {
  NativePlugins& plugins = NativePlugins::Current();
  const NativeObjectPtr config = plugins.Create("com.qorvane.sdk.mobileads.config.ClientConfigOptions", {});
  const std::pair<const char*, std::optional<bool>> switches[] = {
      {"setDevelopmentModeEnabled", options.DevelopmentModeEnabled},
      {"setBannerHiddenLoadEnabled", options.BannerHiddenLoadEnabled},
      {"setStandInAdLoadEnabled", options.StandInAdLoadEnabled},
      {"setAdaptiveRotateEnabled", options.AdaptiveBannerRotateEnabled},
      {"setContinueLoadingEnabled", options.ContinueLoadingI12Enabled},
      {"setMopubTracingEnabled", options.MopubTracingEnabled},
      {"setMoatEnabled", options.MoatEnabled},
      {"setAmazonPrebidEnabled", options.AmazonPrebidEnabled}};
  // This tests whether a value is present, not whether it is true: false is sent too, and an unset
  // option makes no call.
  for (const auto& [method, value] : switches) {
    if (value) CallNative(config, method, {*value});
  }
  context.AddTargetingParameter("client.kilnVersion", Version);
  if (ReceiverFactory()) ReceiverFactory()();
  // From here on calls reach the library, even when a missing app id ends the method before the
  // start.
  GetLibrary() = plugins.Class("com.qorvane.sdk.mobileads.kiln.KilnHelper");
  if (!appId) return;
  const auto authorization = CallNative<NativeObjectPtr>(
      plugins.Class("com.qorvane.sdk.mobileads.auth.QapAnonymousAuthorization"), "getSharedInstance", {*appId});
  CallNative(GetLibrary(), "start",
             {plugins.CurrentActivity(), authorization, *appId, clientId, context.object_, config});
}

void AdsRunner::StartStandInAdLoad() {
  CallNative(GetLibrary(), "startStandInAdLoad", {NativePlugins::Current().CurrentActivity()});
}

void AdsRunner::Start(const base::OptText& appId, int32_t clientId) {
  // The caller never sees this context, so targeting data needs the other overload.
  TargetingContext context;
  Start(context, appId, clientId);
}

}  // namespace sdk::ads
