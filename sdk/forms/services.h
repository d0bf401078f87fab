// The services' classes and helpers under the names that external programs use.
#pragma once

#include "sdk/bootstrap/packages.h"
#include "sdk/localization/localization_package.h"
#include "sdk/services/authentication/captcha.h"
#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/conversation/wire_names.h"
#include "sdk/services/player_id/player_id_client.h"

namespace sdk::forms {

// ---- one class today, once an abstract class and its only subclass ----
using ZarediVireveBase = ZarediVireve;
using AuthenticationPackageBase = AuthenticationPackage;
using AuthenticationFlowBase = AuthenticationFlow;
using AuthenticationFlowUserAcquisitionBridge = AuthenticationFlow;  // it now reports registrations itself
using AuthenticationFlowTrackingBase = AuthenticationFlowTracking;
using MigrationFlowBase = MigrationFlow;
using MigrationFlowTrackingBase = MigrationFlowTracking;
using ISecurityChallengeResolver = AuthenticationFlow;
using IAuthenticationStore = AuthenticationFlow;
using SingularSsoTokenStoreBase = SingularSsoTokenStore;
using SingularSsoTokenStoreWrappingMultiple = SingularSsoTokenStore;
using CaptchaChallengeFlowBase = CaptchaChallengeFlow;
using CaptchaChallengeFlowHandlerBase = CaptchaChallengeFlowHandler;
using QorvaneAccountLoginFlowBase = QorvaneAccountLoginFlow;
using QorvaneAccountAuthCodeFlowBase = QorvaneAccountAuthCodeFlow;
using ConversationPackageBase = ServicePackageBase<ConversationServiceBase>;
using CsReportPackageBase = ServicePackageBase<CsReportServiceBase>;
using GuildsPackageBase = ServicePackageBase<GuildsServiceBase>;
using IStoragePackage = StoragePackageBase;
using LeaderboardPackageBase = ServicePackageBase<LeaderboardServiceBase>;
using ILeaderboardV2Package = LeaderboardPackageBase;
using ILeaderboardV2Service = LeaderboardServiceBase;
inline std::shared_ptr<LeaderboardServiceBase> Leaderboard(const ILeaderboardV2Package& package) {
  return package.Service();
}
using MessagingPackageBase = ServicePackageBase<MessagingServiceBase>;
using ProfanityFilterPackageBase = ServicePackageBase<ProfanityFilterServiceBase>;
using ProfilePackageBase = ServicePackageBase<ProfileServiceBase>;
using InAppPurchasePackageBase = InAppPurchasePackage;
using LogPackageBase = RemoteLog;
using TesselPackageBase = TesselPackage;
using TrackPackageBase = track::Package;
using LocalizationPackageBase = localization::LocalizationPackage;
using ILocalizationPackage = localization::LocalizationPackage;
using ILocaleSelector = localization::LocaleSelectorBase;
using ITranslator = localization::TranslatorBase;
using ILocalizer = localization::FastLocalizer;
struct LocaleFormatter : localization::LocaleFormatter {
  using localization::LocaleFormatter::LocaleFormatter;
  // The flags for money, hours and seconds have never had any effect.
  std::string formatNumber(double raw, std::string_view type, bool = false) const {
    return localization::LocaleFormatter::formatNumber(raw, type);
  }
  std::string formatDuration(int raw, bool, bool) const { return localization::LocaleFormatter::formatDuration(raw); }
};
using NativeCaptchaViewControllerBase = CaptchaChallengeFlowHandler;
using NativeCaptchaViewControllerAndroid = CaptchaChallengeFlowHandler;
using CaptchaViewControllerNoOp = CaptchaChallengeFlowHandler;  // has no view
using NativeCaptchaResult = CaptchaResult;
using TesselServerError = TesselError;
using MapQidsResult = Result<QidsService::Mappings, MapQidsError>;
using GetPidsForPrimaryQidsResult = Result<PlayerIdService::Mappings, TransportError>;
template <class R>
const auto& QidMappings(const R& result) {  // of both results
  return result.SuccessValue();
}
inline int64_t NewLength(const AppendResult& result) { return result.SuccessValue(); }
inline int64_t ToLong(Cas cas) { return cas.Value; }
inline Cas ToCas(const base::OptText& text) {
  Cas cas;
  const bool isRead = !text || text->empty() || base::parse(*text, cas.Value) == base::Parse::Ok;
  return Preconditions::True(isRead, "unable to parse '{0}' as long", text.value_or("")) ? cas : Cas();
}
enum class NativeCaptchaResultStatusCode : int32_t {
  Completed = 0,
  Internal = -1,
  Network = -2,
  Cancel = -3,
  NotSupported = -4,
  Preconditions = -5
};
using GuildsNotifierCommon = GuildsNotifierBase;
using QTrackBase = track::AreaBase;
using UATrackerBase = attribution::UATracker;
using SessionStartSettings = attribution::Session;

// ---- notifiers that never raise an event ----
using NoopConversationNotifier = ConversationNotifierBase;
using NoopGuildsNotifier = GuildsNotifierBase;

// ---- event arguments: one record for all with the same members ----
using ConversationMessageEditedEventArgs = ConversationMessageEventArgs;
using ConversationMessageDeletedEventArgs = ConversationMessageEventArgs;
template <class T>
struct InvitationNotifEventArgs {
  T Invitation;
  InvitationNotifEventArgs(const T& told) : Invitation(told) {}
};
using IncomingInvitationNotifEventArgs = InvitationNotifEventArgs<conversation::IncomingInvitation>;
using OutgoingInvitationNotifEventArgs = InvitationNotifEventArgs<conversation::OutgoingInvitation>;
struct ConversationJoinEventArgs : ConversationEventArgs {
  base::Date TimeStamp;  // a promised spelling
  ConversationJoinEventArgs(const ConversationEventArgs& told) : ConversationEventArgs(told), TimeStamp(Timestamp) {}
};
using ConversationLeaveEventArgs = ConversationJoinEventArgs;
using ConversationCreateEventArgs = ConversationEventArgs;
using ConversationDeleteEventArgs = ConversationEventArgs;
using ConversationLikedEventArgs = ConversationEventArgs;
using ConversationUnlikedEventArgs = ConversationEventArgs;
using UserBlockedEventArgs = ConversationEventArgs;
using UserUnblockedEventArgs = ConversationEventArgs;
using InvitationRecievedEventArgs = GuildEventArgs;
using RequestRecievedEventArgs = GuildEventArgs;
using PlayerJoinedEventArgs = GuildEventArgsWithMemberView;
using PlayerLeftEventArgs = GuildEventArgs;
using PlayerEjectedEventArgs = GuildEventArgs;
using RoleAddedEventArgs = GuildRoleEventArgs;
using RoleRemovedEventArgs = GuildRoleEventArgs;
struct AcquiredSessionEventArgs {
  Snid SessionSnid = Snid::Anonymous;
};

struct AuthenticationFlowSettings : sdk::AuthenticationFlowSettings {
  // Accepts no settings without a locale.
  struct Builder : sdk::AuthenticationFlowSettings {
    explicit Builder(FlowCallbacksPtr callbacks) {
      if (Preconditions::NotNull(callbacks, "callbacks")) AuthFlowCallbacks = std::move(callbacks);
    }
    explicit Builder(const sdk::AuthenticationFlowSettings& settings) {
      if (Preconditions::NotNullOrEmpty(settings.Locale, "locale"))
        sdk::AuthenticationFlowSettings::operator=(settings);
      ConfirmCreateAccount = nullptr;
    }
    sdk::AuthenticationFlowSettings Build() const {
      sdk::AuthenticationFlowSettings settings = *this;
      settings.ConfirmCreateAccount = nullptr;  // it was never used
      return settings;
    }
  };
};

// ---- helpers ----
struct AuthenticationFlowUtils {
  static bool IsValidEmail(std::string_view email) { return sdk::IsValidEmail(email); }
  static AdvertisementIds GetAdvertisementIdentitifers() { return ReadAdvertisementIds(); }
  static ServiceSessionPtr ToUserSession(const AccountDetails& account) { return SessionOf(account); }
  static AuthSecretError ToAuthSecretError(IdentityServiceErrorCategory category) {
    return flow::AuthSecretErrorOf(category);
  }
  // Logs out of the network if the operation fails, and returns the original failure.
  template <class R>
  static Task<R> EnsureChannelLogoutOnFailure(Task<R> task, std::shared_ptr<LoginChannelBase> channel) {
    const R result = co_await task.inlined();
    if (result.PeekSuccessful() || !channel) co_return result;
    const auto leaving = channel->Logout();
    const auto left = co_await leaving.inlined();
    left.DiscardErrors();
    co_return result;
  }
};

struct IdentityServiceUtils : sdk::IdentityServiceUtils {
  static constexpr VerificationMethod DefaultVerificationMethod = VerificationMethod::Code;
  static std::string VerificationMethodToString(VerificationMethod method) {
    if (method == VerificationMethod::Link) return "link";
    if (method != VerificationMethod::Code)
      sdk::Log<AuthenticationFlow>::Error("Unknown VerificationMethod {0}, returning {1}", static_cast<int32_t>(method),
                                          "code");
    return "code";
  }
  static std::span<const IdentityErrorCode> IdentityServiceErrors() { return IdentityErrorCodes(); }
  // The meanings of the texts that services send.
  static base::OrderedMap<std::string, AuthenticationMethod> LoginTypes() {
    return meanings<AuthenticationMethod>(
        {"SSO", "EMAIL_UNVERIFIED", "EMAIL_AUTHCODE", "EMAIL_PASSWORD", "PHONE", "FB", "AGC", "GG", "SIWA", "LINE"});
  }
  static base::OrderedMap<std::string, SecurityLoginType> SecurityChallengeLoginTypes() {
    return meanings<SecurityLoginType>({"EMAIL_AUTHCODE", "EMAIL_PASSWORD", "FB", "CAPTCHA"});
  }

 private:
  template <class E>
  static base::OrderedMap<std::string, E> meanings(std::initializer_list<const char*> texts) {
    base::OrderedMap<std::string, E> table;
    for (const char* text : texts) JsonForm<E>::Read(base::Value(text), table[text]);
    return table;
  }
};

struct AttachConflictDetails {
  Pid RemotePlayerId;
  static std::optional<AttachConflictDetails> Parse(const base::OptText& detail) {
    const auto player = ConflictingPlayer(detail);
    return player ? std::optional(AttachConflictDetails{*player}) : std::nullopt;
  }
};

struct ConversationServiceExtensions {
  static base::Value ToDictionary(const conversation::Range& range) { return conversation::JsonOf(range); }
  template <class E>
  static base::Value ListValue(E mask) {
    if constexpr (std::is_same_v<E, ReportCategoryCode>)
      return base::Value(conversation::BitPositionsOf(mask));
    else
      return conversation::NamesOf(mask);
  }
  template <class E>
  static std::string StringValue(E value) {
    std::string name = base::nameOf(value);
    name[0] |= 0x20;
    return name;
  }
};

}  // namespace sdk::forms
