// Small operations on records of the SDK that callers of old expect.
#pragma once

#include "sdk/services/authentication/account_details.h"
#include "sdk/services/conversation/conversation_service.h"

namespace sdk {

void UpdateToken(AccountDetails& account, const std::optional<QisToken>& token);  // none changes nothing
void SetMetadata(AccountDetails& account, const base::Value& metadata);           // the same, for what is no map

namespace conversation {

// By conversation and metadata alone, whose pairs must stand in the same order.
bool operator==(const MessageParameters& a, const MessageParameters& b);
bool operator==(const EditMetaParameters& a, const EditMetaParameters& b);

}  // namespace conversation
}  // namespace sdk
