// Small operations on the SDK's records, for external callers.
#pragma once

#include "sdk/services/authentication/account_details.h"
#include "sdk/services/authentication/login_results.h"
#include "sdk/services/conversation/conversation_service.h"
#include "sdk/services/realtime/package.h"
#include "sdk/services/storage/storage_service.h"

namespace sdk {

void UpdateToken(AccountDetails& account, const std::optional<QisToken>& token);  // an empty token changes nothing
void SetMetadata(AccountDetails& account, const base::Value& metadata);           // ignores anything but a map

// Without times, as equal tokens may differ by a second, and whatever the order of a list or map.
size_t hashOfRecord(const base::Value& json);

namespace conversation {

// Parameters to fill in, created with those that are always needed:
//   Builder<MessageParameters> message(room, text, language);
template <class Parameters>
struct Builder : Parameters {
  template <class... Needed>
  explicit Builder(Needed... needed) : Parameters{std::move(needed)...} {}
  Parameters Build() const { return *this; }
};

// Compares only the conversation and the metadata, whose pairs must be in the same order.
bool operator==(const MessageParameters& a, const MessageParameters& b);
bool operator==(const EditMetaParameters& a, const EditMetaParameters& b);

}  // namespace conversation
}  // namespace sdk

// Hashes for use as keys: conversations and their parameters by conversation id, messages by message id,
// versions of stored texts by their number.
#define SDK_KEY(Type, key)                                                                             \
  template <>                                                                                          \
  struct std::hash<Type> {                                                                             \
    size_t operator()(const Type& one) const { return std::hash<std::decay_t<decltype(key)>>()(key); } \
  }
SDK_KEY(sdk::Conversation, one.ConversationId);
SDK_KEY(sdk::conversation::MessageParameters, one.ConversationId);
SDK_KEY(sdk::conversation::EditMetaParameters, one.ConversationId);
SDK_KEY(sdk::conversation::Message, one.MessageId);
SDK_KEY(sdk::Cas, one.Value);
#undef SDK_KEY

// Records of accounts and their logins: by all members.
#define SDK_RECORD(Type)                                                                          \
  template <>                                                                                     \
  struct std::hash<sdk::Type> {                                                                   \
    size_t operator()(const sdk::Type& one) const { return sdk::hashOfRecord(sdk::ToJson(one)); } \
  }
SDK_RECORD(InstallCredentials);
SDK_RECORD(GameAccount);
SDK_RECORD(EmailState);
SDK_RECORD(FacebookState);
SDK_RECORD(SiwaState);
SDK_RECORD(UserAccount);
SDK_RECORD(QisToken);
SDK_RECORD(SsoToken);
SDK_RECORD(AccountCreated);
SDK_RECORD(AccountUpdated);
SDK_RECORD(AccountInfo);
SDK_RECORD(AccountImpersonated);
SDK_RECORD(FolioAccount);
SDK_RECORD(AccountDetails);
#undef SDK_RECORD
template <>
struct std::hash<sdk::LoginErrorInfo> {
  size_t operator()(const sdk::LoginErrorInfo& error) const {
    const auto& login = error.LoginCredentials;
    return static_cast<size_t>(error.LoginError) * 397 ^ (login ? sdk::hashOfRecord(sdk::ToJson(*login)) : 0);
  }
};
template <>
struct std::hash<sdk::TesselServiceError> {
  size_t operator()(const sdk::TesselServiceError& error) const {
    const auto of = [](const base::OptText& text) { return text ? std::hash<std::string>()(*text) : 0; };
    return ((static_cast<size_t>(error.Code) * 397) ^ of(error.Category)) * 397 ^ of(error.Message);
  }
};
