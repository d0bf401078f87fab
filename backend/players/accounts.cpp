#include "backend/players/accounts.h"

#include "base/data/hash.h"
#include "base/data/random.h"
#include "base/io/files.h"
#include "game/data/wire/generated_serializer.h"

namespace backend {

std::string newSecret() {
  std::string bytes(16, '\0');
  base::randomBytes(bytes.data(), bytes.size());
  return base::hex(bytes);
}

Accounts::Accounts(const std::string& folder) : Service("accounts") {
  if (!folder.empty()) path_ = base::joinPath(folder, "accounts.bin");
  if (!path_.empty() && base::fileExists(path_)) {
    held_ = game::GeneratedSerializer::Deserialize<StoredAccounts>(base::readFile(path_));
  } else {
    held_.Salt = newSecret();
  }
}

void Accounts::keep() const {
  if (!path_.empty())
    base::replaceFile(path_, game::GeneratedSerializer::Serialize(held_), base::Flush::Data, base::Access::Owner);
}

std::string Accounts::sum(const std::string& secret) const { return base::hex(base::hmacSha256(held_.Salt, secret)); }

Accounts::Install Accounts::install(std::optional<sdk::Pid> player) {
  const Install made{++held_.LastInstall, newSecret(), player ? *player : sdk::Pid(++held_.LastPlayer)};
  held_.Installs.push_back(
      std::make_shared<StoredInstall>(StoredInstall{made.id, made.player.Value(), sum(made.secret)}));
  keep();
  return made;
}

const StoredInstall* Accounts::check(int64_t id, const std::string& secret) const {
  for (const auto& install : held_.Installs) {
    if (install->Id == id) return install->SecretSum == sum(secret) ? install.get() : nullptr;
  }
  return nullptr;
}

StoredLogin* Accounts::login(const std::string& type, const std::string& id) {
  for (const auto& login : held_.Logins) {
    if (login->Type == type && login->Id == id) return login.get();
  }
  return nullptr;
}

const StoredLogin* Accounts::loginOf(sdk::Pid player) const {
  for (const auto& login : held_.Logins) {
    if (login->Player == player.Value()) return login.get();
  }
  return nullptr;
}

void Accounts::attach(const std::string& type, const std::string& id, sdk::Pid player, bool verified) {
  std::erase_if(held_.Logins, [&](const auto& login) {
    return login->Type == type && (login->Id == id || login->Player == player.Value());
  });
  held_.Logins.push_back(std::make_shared<StoredLogin>(StoredLogin{type, id, player.Value(), verified}));
  keep();
}

std::string Accounts::newCode(const std::string& id) {
  std::string& code = codes_[id];
  uint32_t number;
  base::randomBytes(&number, sizeof number);
  code = std::to_string(100000 + number % 900000);
  return code;
}

bool Accounts::useCode(const std::string& id, const std::string& code) {
  const auto found = codes_.find(id);
  if (found == codes_.end() || found->second != code) return false;
  codes_.erase(found);
  return true;
}

}  // namespace backend
