#include "sdk/forms/parameters.h"

#include "sdk/core/preconditions.h"

namespace sdk {

void UpdateToken(AccountDetails& account, const std::optional<QisToken>& token) {
  if (Preconditions::NotNullStruct(token, "token")) account.QisToken = token;
}
void SetMetadata(AccountDetails& account, const base::Value& metadata) {
  if (Preconditions::True(metadata.isMap(), "metadata")) account.Metadata = metadata;
}

namespace conversation {

static bool same(const Metadata& a, const Metadata& b) { return jsonText(a) == jsonText(b); }  // the order matters, too
bool operator==(const MessageParameters& a, const MessageParameters& b) {
  return a.ConversationId == b.ConversationId && same(a.MetaData, b.MetaData);
}
bool operator==(const EditMetaParameters& a, const EditMetaParameters& b) {
  return a.ConversationId == b.ConversationId && same(a.MetaData, b.MetaData);
}

}  // namespace conversation
}  // namespace sdk
