/*
 * Masks the whole value if its key is secret; otherwise text loses only the secrets inside it.
 */
#include "sdk/core/unknown_keys.h"

#include "sdk/core/record_json.h"
#include "sdk/tasks/logging/secrets.h"

namespace sdk {

std::string LogText(std::string_view key, const base::Value& value) {
  if (IsSecretName(key)) return "***";
  return value.isText() ? WithoutSecrets(value.asText()) : LogText(value);
}

}  // namespace sdk
