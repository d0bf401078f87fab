#include "backend/players/accounts.h"

#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/data/random.h"
#include "base/tasks/clock.h"

namespace backend {

namespace {
constexpr int64_t kCodeSeconds = 600;
constexpr size_t kMostCodes = 10000;
constexpr int kGuesses = 5;
}  // namespace

std::string newSecret() {
  std::string bytes(16, '\0');
  base::randomBytes(bytes.data(), bytes.size());
  return base::hex(bytes);
}

Accounts::Accounts(const std::string& folder, sdk::Pid lastKnown, bool restored) : Service("accounts") {
  if (!folder.empty()) {
    file_.emplace(base::joinPath(folder, "accounts.bin"), "list of accounts", base::Access::Owner);
    try {
      if (auto held = readStored<StoredAccounts>(*file_)) held_ = std::move(*held);
    } catch (const base::DamagedFile& error) {
      if (!restored) throw;
      std::fprintf(stderr, "backend: %s A new list begins.\n", error.what());
    }
  }
  if (held_.Salt.empty()) held_.Salt = newSecret();
  held_.LastPlayer = std::max(held_.LastPlayer, lastKnown.Value());
}

void Accounts::keep() {
  if (file_) writeStored(*file_, held_);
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

std::vector<const StoredLogin*> Accounts::loginsOf(sdk::Pid player) const {
  std::vector<const StoredLogin*> found;
  for (const auto& login : held_.Logins) {
    if (login->Player == player.Value()) found.push_back(login.get());
  }
  return found;
}
const StoredLogin* Accounts::loginOf(sdk::Pid player) const {
  const auto all = loginsOf(player);
  return all.empty() ? nullptr : all.front();
}

void Accounts::attach(const std::string& type, const std::string& id, sdk::Pid player, bool verified) {
  std::erase_if(held_.Logins, [&](const auto& login) {
    return login->Type == type && (login->Id == id || login->Player == player.Value());
  });
  held_.Logins.push_back(std::make_shared<StoredLogin>(StoredLogin{type, id, player.Value(), verified}));
  keep();
}

void Accounts::forgetPlayer(const std::string& player) {
  const int64_t number = sdk::Pid(player).Value();
  std::erase_if(held_.Logins, [&](const auto& login) {
    if (login->Player != number) return false;
    codes_.erase(login->Id);
    return true;
  });
  keep();
}

std::string Accounts::newCode(const std::string& id) {
  const int64_t now = base::utcNow().unixSeconds();
  std::erase_if(codes_,
                [&](const auto& entry) { return std::max(entry.second.until, entry.second.guessesUntil) < now; });
  if (codes_.size() >= kMostCodes && !codes_.contains(id))
    throw base::IoError(base::IoKind::Other, "Too many codes are on their way.");
  Code& entry = codes_[id];
  entry.until = now + kCodeSeconds;
  uint32_t number;
  base::randomBytes(&number, sizeof number);
  return entry.code = std::to_string(100000 + number % 900000);
}

bool Accounts::isCode(const std::string& id, const std::string& code) {
  const int64_t now = base::utcNow().unixSeconds();
  const auto found = codes_.find(id);
  if (found == codes_.end() || found->second.until < now) return false;
  Code& entry = found->second;
  if (entry.guessesUntil < now) entry.guesses = kGuesses, entry.guessesUntil = now + kCodeSeconds;
  if (entry.guesses == 0 || entry.code.empty()) return false;
  --entry.guesses;
  if (entry.code != code) return false;
  entry.guesses = kGuesses;
  return true;
}

bool Accounts::useCode(const std::string& id, const std::string& code) {
  if (!isCode(id, code)) return false;
  codes_.at(id).code.clear();
  return true;
}

}  // namespace backend
