// Which parts of the SDK this game has. Set before the SDK starts; what is off is never built.
#pragma once

namespace sdk {

// Holds on/off flags for the parts of the SDK, each with its default. The flags are plain and
// independent: nothing in this struct turns AuthenticationFacebookEnabled off, for example, when
// AuthenticationEnabled is off. Code that depends on both has to look at both.
struct FeaturesEnabledSwitch {
  bool AnalyticsEnabled = true;
  bool QTrackEnabled = false;
  bool UserAcquisitionEnabled = true;
  bool LogEnabled = true;
  bool AuthenticationEnabled = true;
  bool AuthenticationFacebookEnabled = true;
  bool AuthenticationGooglePlayGamesEnabled = false;
  bool AuthenticationAppleGameCenterEnabled = false;
  bool AuthenticationSignInWithAppleEnabled = false;
  bool AuthenticationCaptchaEnabled = true;
  bool GraphEnabled = false;
  bool IdentityEnabled = true;
  bool ChatEnabled = false;
  bool NameEnabled = false;
  bool ProfileEnabled = false;
  bool TesselEnabled = true;
  bool LoginEnabled = false;
  bool PaymentsEnabled = true;
  bool TrackEnabled = true;
  bool KilnAdsEnabled = false;
  bool LeaderboardEnabled = true;
  bool ConversationEnabled = true;
  bool StorageEnabled = true;
  bool GuildsEnabled = true;
  bool MessagingEnabled = true;
  bool NotificationsEnabled = false;
  bool MediaEnabled = false;
  bool CsReportEnabled = true;
  bool AbexEnabled = false;
  bool ProfanityFilterEnabled = true;
  bool FinderEnabled = false;
  bool ComplianceEnabled = false;
  bool OrlinEnabled = false;
  bool CommonEnabled = true;

  // Gives a reference, so writing through it changes the shared set, while changes to a copy made
  // from it stay in the copy.
  static FeaturesEnabledSwitch& Current();  // of this process
  static void DisableAll();
};

}  // namespace sdk
