#include "sdk/core/unknown_keys.h"

#include "sdk/core/record_json.h"
#include "sdk/tasks/logging/secrets.h"

namespace sdk {

std::string logText(std::string_view key, const base::Value& value) {
  if (isSecretName(key)) return "***";
  return value.isText() ? withoutSecrets(value.asText()) : logText(value);
}

}  // namespace sdk
