#include "sdk/services/authentication/sso_token_store.h"

#include "sdk/tasks/logging/log.h"

namespace sdk {

// ---- shared by the publisher's apps ----
namespace {

template <class F>
void guarded(const char* operation, F call) {
  try {
    call();
  } catch (...) {
    Log<SsoTokenStoreAndroid>::Error(std::current_exception(), "native operation failed during {0}", operation);
  }
}

}  // namespace

SsoTokenStoreAndroid::SsoTokenStoreAndroid() {
  guarded("GetNativeTokenStore", [this] {
    NativePlugins& plugins = NativePlugins::Current();
    const auto context = CallNative<NativeObjectPtr>(plugins.CurrentActivity(), "getApplicationContext");
    store_ = plugins.Create(StoreClass, {context});
    if (store_) tokens_ = plugins.Class(TokenClass);
  });
}

SsoTokenStoreAndroid::~SsoTokenStoreAndroid() {
  guarded("Dispose", [this] { CallNative(store_, "close"); });
}

std::vector<SsoTokenInfo> SsoTokenStoreAndroid::Get() {
  std::vector<SsoTokenInfo> infos;
  guarded("Get", [&] {
    const auto list = CallNative<NativeObjectPtr>(store_, "get");
    for (int32_t i = 0, count = CallNative<int32_t>(list, "size"); i < count; ++i) {
      const auto json = CallNative<NativeObjectPtr>(CallNative<NativeObjectPtr>(list, "get", {i}), "toJson");
      try {
        if (const auto info = FromJsonText<SsoTokenInfo>(CallNative<std::string>(json, "toString")))
          infos.push_back(*info);
      } catch (const base::Error& error) {  // written by another app; others may be valid
        Log<SsoTokenStoreAndroid>::Error("A shared sign-on token cannot be read: {0}", error.name());
      }
    }
  });
  return infos;
}

void SsoTokenStoreAndroid::Save(const SsoTokenInfo& info) {
  guarded("Save", [&] {
    const std::string text = JsonText(ToJson(info));
    CallNative(store_, "save", {CallNative<NativeObjectPtr>(tokens_, "Parse", {text})});
  });
}
void SsoTokenStoreAndroid::Delete(Qid userAccountId) {
  guarded("Delete", [&] { CallNative(store_, "delete", {userAccountId.Value()}); });
}
void SsoTokenStoreAndroid::DeleteAll() {
  guarded("DeleteAll", [&] { CallNative(store_, "deleteAll"); });
}

// ---- for this app only ----
std::vector<SsoTokenInfo> SsoTokenStorePreferences::Get() {
  try {
    const auto infos =
        FromJsonText<std::vector<SsoTokenInfo>>(preferences_.HasKey(key_) ? preferences_.GetString(key_) : "");
    return infos.value_or(std::vector<SsoTokenInfo>());
  } catch (const base::Error& error) {  // tokens are optional, so this is not a failure
    Log<SsoTokenStorePreferences>::Error("The sign-on tokens cannot be read: {0}", error.name());
    return {};
  }
}

void SsoTokenStorePreferences::storeAll(const std::vector<SsoTokenInfo>& infos) {
  preferences_.SetString(key_, JsonText(ToJson(infos)));
  preferences_.Save();
}

void SsoTokenStorePreferences::Save(const SsoTokenInfo& info) {
  std::vector<SsoTokenInfo> infos = Get();
  const auto found = std::find_if(infos.begin(), infos.end(), [&](const SsoTokenInfo& stored) {
    return stored.UserAccount && info.UserAccount && stored.UserAccount->Id == info.UserAccount->Id;
  });
  if (found == infos.end()) {
    infos.push_back(info);
  } else {
    *found = info;
  }
  storeAll(infos);
}

void SsoTokenStorePreferences::Delete(Qid userAccountId) {
  std::vector<SsoTokenInfo> infos = Get();
  std::erase_if(infos,
                [&](const SsoTokenInfo& info) { return info.UserAccount && info.UserAccount->Id == userAccountId; });
  storeAll(infos);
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
