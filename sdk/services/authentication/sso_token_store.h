// Tokens that let another app of the same publisher on this device log the player in without asking again.
#pragma once

#include "sdk/core/native_plugins.h"
#include "sdk/core/preferences.h"
#include "sdk/services/identity/records.h"

namespace sdk {

struct SsoTokenInfo {
  std::optional<sdk::UserAccount> UserAccount;
  std::optional<sdk::SsoToken> SsoToken;
  std::string ToString() const { return LogText(*this); }
  friend bool operator==(const SsoTokenInfo&, const SsoTokenInfo&) = default;
};

// Stores any number of tokens. Never throws, as a missing token only means one more login.
class SsoTokenStoreBase {
 public:
  virtual ~SsoTokenStoreBase() = default;
  virtual std::vector<SsoTokenInfo> Get() = 0;
  virtual void Save(const SsoTokenInfo& info) = 0;
  virtual void Delete(Qid userAccountId) = 0;
  virtual void DeleteAll() = 0;
};

// Stores nothing.
class SsoTokenStoreNoOp final : public SsoTokenStoreBase {
 public:
  std::vector<SsoTokenInfo> Get() override { return {}; }
  void Save(const SsoTokenInfo&) override {}
  void Delete(Qid) override {}
  void DeleteAll() override {}
};

// The store shared by all apps of the publisher, on platforms that have it.
class SsoTokenStoreAndroid final : public SsoTokenStoreBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.SsoTokenStoreAndroid";
  static constexpr const char *StoreClass = "com.qorvane.identities.sso.SsoTokenStoreCrossPackageAggregator",
                              *TokenClass = "com.qorvane.identities.sso.SsoTokenInfo";
  SsoTokenStoreAndroid();
  ~SsoTokenStoreAndroid() override;
  bool IsAvailable() const { return store_ != nullptr; }
  std::vector<SsoTokenInfo> Get() override;
  void Save(const SsoTokenInfo& info) override;
  void Delete(Qid userAccountId) override;
  void DeleteAll() override;

 private:
  NativeObjectPtr store_, tokens_;
};

// Stores the tokens in this app's preferences.
class SsoTokenStorePreferences final : public SsoTokenStoreBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.SsoTokenStorePreferences";
  SsoTokenStorePreferences(PreferencesBase& preferences, const std::string& appId,
                           const std::string& prefix = "qorvane_sso_tokens_v2")
      : preferences_(preferences), key_(prefix + "_" + appId) {}
  std::vector<SsoTokenInfo> Get() override;
  void Save(const SsoTokenInfo& info) override;
  void Delete(Qid userAccountId) override;
  void DeleteAll() override;

 private:
  void storeAll(const std::vector<SsoTokenInfo>& infos);
  PreferencesBase& preferences_;
  const std::string key_;
};

// Only uses the newest token, as if there were just one.
class SingularSsoTokenStore {
 public:
  explicit SingularSsoTokenStore(std::shared_ptr<SsoTokenStoreBase> implementation)
      : implementation_(std::move(implementation)) {}
  std::optional<SsoTokenInfo> Get() const;  // only if it has both an account and a token
  void Save(const SsoTokenInfo& info);
  void Delete() { implementation_->DeleteAll(); }
  void Dispose() { implementation_ = std::make_shared<SsoTokenStoreNoOp>(); }

 private:
  std::shared_ptr<SsoTokenStoreBase> implementation_;
};

}  // namespace sdk

template <>
struct base::Fields<sdk::SsoTokenInfo> {
  static constexpr bool confidential = true;
  static constexpr Entry list[] = {sdk::JsonField<&sdk::SsoTokenInfo::UserAccount>("user_account"),
                                   sdk::JsonField<&sdk::SsoTokenInfo::SsoToken>("sso_token")};
};
