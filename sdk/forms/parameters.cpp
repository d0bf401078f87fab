#include "sdk/forms/parameters.h"

#include "sdk/core/preconditions.h"

namespace sdk {

void UpdateToken(AccountDetails& account, const std::optional<QisToken>& token) {
  if (Preconditions::NotNullStruct(token, "token")) account.QisToken = token;
}
void SetMetadata(AccountDetails& account, const base::Value& metadata) {
  if (Preconditions::True(metadata.isMap(), "metadata")) account.Metadata = metadata;
}

size_t hashOfRecord(const base::Value& json) {
  size_t hash = 0;
  if (json.isMap()) {
    for (const auto& [key, member] : json.asMap()) {
      if (!key.str().ends_with("_at")) hash += (std::hash<std::string>()(key.str()) ^ hashOfRecord(member)) * 397;
    }
  } else if (json.isList()) {
    for (const base::Value& item : json.asList()) hash += hashOfRecord(item);
  } else {
    hash = std::hash<std::string>()(JsonText(json));
  }
  return hash;
}

namespace conversation {

static bool same(const Metadata& a, const Metadata& b) { return JsonText(a) == JsonText(b); }  // the order matters, too
bool operator==(const MessageParameters& a, const MessageParameters& b) {
  return a.ConversationId == b.ConversationId && same(a.MetaData, b.MetaData);
}
bool operator==(const EditMetaParameters& a, const EditMetaParameters& b) {
  return a.ConversationId == b.ConversationId && same(a.MetaData, b.MetaData);
}

}  // namespace conversation
}  // namespace sdk
