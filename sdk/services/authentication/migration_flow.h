// Moves accounts between the publisher's older account system and the identity service.
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk {

class MigrationFlow : public std::enable_shared_from_this<MigrationFlow> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.MigrationFlow";
  MigrationFlow(AuthenticationFlowSettings settings, std::shared_ptr<IdentityServiceBase> identity,
                std::shared_ptr<AuthenticationFlow> flow)
      : settings_(std::move(settings)), identity_(std::move(identity)), flow_(std::move(flow)) {}

  Task<LoginResult> Migrate(LoginCredentials login, std::optional<std::vector<LoginCredentials>> externalLogins,
                            bool partialFacebookMigrationEnabled);
  Task<LoginResult> RecoverAndMigrate(LoginCredentials login);
  Task<Result<FolioAccount, LoginErrorInfo>> RollbackQISToFolio(std::string qisToken, base::OptText password);
  void Dispose() { isDisposed_ = true; }

 private:
  using Ask = std::function<Task<IdentityResult<AccountCreated>>(LoginRequest)>;
  enum class Kind : uint8_t { Migrate, RecoverAndMigrate };
  Task<LoginResult> move(LoginCredentials login, std::string failureText, Kind kind, Ask ask);
  const AuthenticationFlowSettings settings_;
  const std::shared_ptr<IdentityServiceBase> identity_;
  const std::shared_ptr<AuthenticationFlow> flow_;
  bool isDisposed_ = false;
};

enum class TrackMigrateState : int32_t { Assign, Login, Migrate, Rollback };
enum class TrackMigrateInfo : int32_t { Folio, Initiate, Fail, Fallback, Success, Qis, None };
enum class TrackMigrateSource : int32_t { Anon, Fb, Install, None };
enum class TrackMigrateAction : int32_t { View, Click, Success, Fail };

class MigrationFlowTracking {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.MigrationFlowTracking";
  static constexpr const char* CounterMigrate = "qis_migration";
  explicit MigrationFlowTracking(CountSink sink) : sink_(std::move(sink)) {}
  void MigrationStep(TrackMigrateState state, TrackMigrateInfo info, TrackMigrateSource source,
                     base::OptText contextOrError);
  void MigrationStep(TrackMigrateAction action, base::OptText contextOrError);

 private:
  void send(CountTaxonomy taxonomy);
  const CountSink sink_;
  int32_t sessionCounter_ = 1;
};

}  // namespace sdk
