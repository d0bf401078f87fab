#include "sdk/services/authentication/migration_flow.h"

#include "sdk/services/authentication/flow_failures.h"
#include "sdk/services/authentication/track_text.h"

namespace sdk {

using flow::Category;
using flow::FailedLogin;

Task<LoginResult> MigrationFlow::Migrate(LoginCredentials login,
                                         std::optional<std::vector<LoginCredentials>> externalLogins,
                                         bool partialFacebookMigrationEnabled) {
  Log<MigrationFlow>::Trace(
      "MigrateToQIS loginCredentials={0} external_logins={1} partial_facebook_migration_enabled={2}", login,
      externalLogins ? externalLogins->size() : 0, partialFacebookMigrationEnabled);
  return move(std::move(login), "Migrate to QIS failed", Kind::Migrate,
              [identity = identity_, externalLogins, partialFacebookMigrationEnabled](LoginRequest request) {
                return identity->Migrate(std::move(request), externalLogins, partialFacebookMigrationEnabled);
              });
}

Task<LoginResult> MigrationFlow::RecoverAndMigrate(LoginCredentials login) {
  Log<MigrationFlow>::Trace("RecoverAndMigrateToQIS loginCredentials={0}", login);
  return move(std::move(login), "Recover and Migrate to QIS failed", Kind::RecoverAndMigrate,
              [identity = identity_](LoginRequest request) { return identity->RecoverAndMigrate(std::move(request)); });
}

Task<LoginResult> MigrationFlow::move(LoginCredentials login, std::string failureText, Kind kind, Ask ask) {
  const bool knowsExternalTokens = kind == Kind::Migrate;
  const auto self = shared_from_this();
  if (!Preconditions::False(isDisposed_, "isDisposed")) co_return FailedLogin(LoginError::Preconditions);
  LoginRequest request{.Login = login, .Locale = settings_.Locale, .CustomAttributes = settings_.CustomAttributes};
  for (;;) {
    const auto migration = ask(request);
    const auto response = co_await migration;
    if (response.IsSuccessful()) {
      Log<MigrationFlow>::Trace(knowsExternalTokens ? "Account Migrated: {0}" : "Account Recovered and Migrated: {0}",
                                response.SuccessValue());
      const AccountDetails account = AccountDetails::From(response.SuccessValue(), nullptr);
      flow_->SaveAndSetSession(account);
      co_return LoginResult::Success(account);
    }
    const auto failure = response.ErrorInfo();
    const Category category = failure->Error.Category;
    const auto fail = [&](LoginError error, const char* trace, const char* reason) {
      Log<MigrationFlow>::Trace("{0} {1}", knowsExternalTokens ? "MigrateToQIS" : "RecoverAndMigrateToQIS", trace);
      return FailedLogin(error, {}, failureText + reason, failure);
    };
    if (category == Category::SecurityChallenge) {
      Log<MigrationFlow>::Trace("{0} Received Security Challenge",
                                knowsExternalTokens ? "MigrateToQIS" : "RecoverAndMigrateToQis");
      const auto proofTask = flow_->ResolveSecurityChallenge(failure->Error, std::nullopt);
      const auto proof = co_await proofTask;
      if (!proof.IsSuccessful()) {
        co_return LoginResult::Error(proof.ErrorInfo()->Error, "Create account failed because of security challenge",
                                     proof.ErrorInfo());
      }
      request.Security = proof.SuccessValue();
      continue;
    }
    if (category == Category::NoConnection)
      co_return fail(LoginError::NoConnection, "Connection Error", " - no Internet connection.");
    if (category == Category::InvalidExtToken && knowsExternalTokens)
      co_return fail(LoginError::InvalidExtToken, "Invalid External Token Error", " - invalid ext token");
    co_return fail(LoginError::Unknown, "Unknown Error", ".");
  }
}

Task<Result<FolioAccount, LoginErrorInfo>> MigrationFlow::RollbackQISToFolio(std::string qisToken,
                                                                             base::OptText password) {
  using R = Result<FolioAccount, LoginErrorInfo>;
  MultiPreconditions checks;
  checks.False(isDisposed_, "isDisposed");
  checks.NotNullOrEmpty(qisToken, "qisToken");
  if (!checks.IsSuccessful()) co_return R::Error({LoginError::Preconditions, {}});
  const auto rollback = identity_->RollbackQISToFolio(std::move(qisToken), std::move(password));
  const auto response = co_await rollback.inlined();
  if (response.IsSuccessful()) co_return R::Success(response.SuccessValue());
  const auto failure = response.ErrorInfo();
  const bool isOffline = failure->Error.Category == Category::NoConnection;
  Log<MigrationFlow>::Trace(isOffline ? "Rollback Connection Error" : "Rollback Error");
  co_return R::Error({isOffline ? LoginError::NoConnection : LoginError::Unknown, {}},
                     isOffline ? "Rollback - no Internet connection." : "Rollback Failed", failure);
}

// ---- tracking ----
namespace {

std::string step(TrackMigrateState state, TrackMigrateInfo info) {
  if (state == TrackMigrateState::Assign) return "1";
  if (state == TrackMigrateState::Rollback) return "5";
  if (state == TrackMigrateState::Login && info == TrackMigrateInfo::Folio) return "1";
  if (state == TrackMigrateState::Login && info == TrackMigrateInfo::Qis) return "";
  if (state == TrackMigrateState::Migrate) {
    static constexpr const char* steps[] = {nullptr, "2", "3", "4", "3"};
    const auto index = static_cast<size_t>(info);
    if (index < std::size(steps) && steps[index]) return steps[index];
  }
  if (state == TrackMigrateState::Migrate || state == TrackMigrateState::Login)
    Log<MigrationFlowTracking>::Error("Unexpected TrackMigrateInfo: {0} {1}", static_cast<int32_t>(state),
                                      static_cast<int32_t>(info));
  else
    Log<MigrationFlowTracking>::Error("Unexpected TrackMigrateState: {0}", static_cast<int32_t>(state));
  return "-3";
}

}  // namespace

void MigrationFlowTracking::send(CountTaxonomy taxonomy) {
  const int32_t value = sessionCounter_++;
  if (sink_) sink_(CounterMigrate, value, taxonomy);
}

void MigrationFlowTracking::MigrationStep(TrackMigrateState state, TrackMigrateInfo info, TrackMigrateSource source,
                                          base::OptText contextOrError) {
  static constexpr const char* states[] = {"assign", "login", "migrate", "roll_back"};
  static constexpr const char* infos[] = {"folio", "initiate", "fail", "fall_back", "success", "qis", ""};
  static constexpr const char* sources[] = {"anon", "fb", "new_install", ""};
  send({TextForTracking<MigrationFlowTracking>(state, states, "TrackMigrateState", "unknown_migrate_state_choice"),
        TextForTracking<MigrationFlowTracking>(info, infos, "TrackMigrateInfo", "unknown_migrate_info_choice"),
        TextForTracking<MigrationFlowTracking>(source, sources, "TrackMigrateSource", "unknown_migrate_source_choice"),
        std::move(contextOrError), step(state, info)});
}

void MigrationFlowTracking::MigrationStep(TrackMigrateAction action, base::OptText contextOrError) {
  static constexpr const char *actions[] = {"view", "click", "success", "fail"}, *steps[] = {"1", "2", "3", "3"};
  send({"facebook_auth", "reconnect",
        TextForTracking<MigrationFlowTracking>(action, actions, "TrackMigrateAction", "unknown_migrate_action_choice"),
        std::move(contextOrError), TextForTracking<MigrationFlowTracking>(action, steps, "TrackMigrateAction", "-3")});
}

}  // namespace sdk
