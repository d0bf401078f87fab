#include "sdk/services/authentication/sso_token_store.h"

#include "sdk/tasks/logging/log.h"

namespace sdk {

std::vector<SsoTokenInfo> SsoTokenStorePreferences::Get() {
  try {
    const auto infos =
        fromJsonText<std::vector<SsoTokenInfo>>(preferences_.HasKey(key_) ? preferences_.GetString(key_) : "");
    return infos.value_or(std::vector<SsoTokenInfo>());
  } catch (const base::Error& error) {  // they only spare a login
    Log<SsoTokenStorePreferences>::Error("The sign-on tokens cannot be read: {0}", error.name());
    return {};
  }
}

void SsoTokenStorePreferences::keep(const std::vector<SsoTokenInfo>& infos) {
  preferences_.SetString(key_, jsonText(toJson(infos)));
  preferences_.Save();
}

void SsoTokenStorePreferences::Save(const SsoTokenInfo& info) {
  std::vector<SsoTokenInfo> infos = Get();
  const auto same = std::find_if(infos.begin(), infos.end(), [&](const SsoTokenInfo& known) {
    return known.UserAccount && info.UserAccount && known.UserAccount->Id == info.UserAccount->Id;
  });
  if (same == infos.end()) {
    infos.push_back(info);
  } else {
    *same = info;
  }
  keep(infos);
}

void SsoTokenStorePreferences::Delete(Qid userAccountId) {
  std::vector<SsoTokenInfo> infos = Get();
  std::erase_if(infos,
                [&](const SsoTokenInfo& info) { return info.UserAccount && info.UserAccount->Id == userAccountId; });
  keep(infos);
}

void SsoTokenStorePreferences::DeleteAll() {
  preferences_.DeleteKey(key_);
  preferences_.Save();
}

std::optional<SsoTokenInfo> SingularSsoTokenStore::Get() const {
  std::optional<SsoTokenInfo> newest;
  for (SsoTokenInfo& info : implementation_->Get()) {
    if (!info.UserAccount || !info.SsoToken) continue;
    if (!newest || info.SsoToken->IssuedAt > newest->SsoToken->IssuedAt) newest = std::move(info);
  }
  return newest;
}

void SingularSsoTokenStore::Save(const SsoTokenInfo& info) {
  implementation_->DeleteAll();
  implementation_->Save(info);
}

}  // namespace sdk
