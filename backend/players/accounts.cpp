#include "backend/players/accounts.h"

#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/data/random.h"
#include "base/tasks/clock.h"

namespace backend {

namespace {
constexpr int64_t kCodeSeconds = 600;
constexpr size_t kMostStrangers = 10000, kMostNames = 500000;
constexpr int kGuesses = 5, kCodesAtOnce = 3;
constexpr size_t kShortCode = 6, kLongCode = 16;  // digits
constexpr int kFreeTries = 10;                    // new users need some: their name is unknown until they register
constexpr int kTriesOfPeople = 50;
constexpr int64_t kLongestRest = 600;

// The long ones are beyond guessing: ten million guesses find one in a billion.
std::string newDigits(size_t count) {
  uint64_t number;
  base::randomBytes(&number, sizeof number);
  uint64_t least = 1;
  while (--count > 0) least *= 10;
  return std::to_string(least + number % (9 * least));
}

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
  sortLogins();
}

void Accounts::sortLogins() {
  proved_.clear();
  for (const auto& login : held_.Logins) {
    if (login->Verified) proved_.try_emplace(login->Type + " " + login->Id, login.get());
  }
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
  const auto found = std::ranges::lower_bound(held_.Installs, id, {}, [](const auto& install) { return install->Id; });
  const bool isKnown = found != held_.Installs.end() && (*found)->Id == id && (*found)->SecretSum == sum(secret);
  return isKnown ? found->get() : nullptr;
}

const StoredLogin* Accounts::login(const std::string& type, const std::string& id) const {
  const auto found = proved_.find(type + " " + id);
  return found == proved_.end() ? nullptr : found->second;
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
    return login->Type == type && (login->Player == player.Value() || (login->Id == id && verified));
  });
  held_.Logins.push_back(std::make_shared<StoredLogin>(StoredLogin{type, id, player.Value(), verified}));
  sortLogins();
  keep();
}

void Accounts::forgetPlayer(const std::string& player) {
  const int64_t number = sdk::Pid(player).Value();
  std::erase_if(held_.Logins, [&](const auto& login) {
    if (login->Player != number) return false;
    codes_.erase(login->Id);
    return true;
  });
  sortLogins();
  keep();
}

void Accounts::dropOld(Codes& codes, int64_t now) {
  std::erase_if(codes.open, [now](const auto& one) { return one.second < now; });
  if (codes.open.empty()) codes.guesses = 0;
  if (codes.since + kCodeSeconds < now) codes.since = now, codes.made = 0;
}

std::string Accounts::newCode(const std::string& id, bool forStranger) {
  const int64_t now = base::utcNow().unixSeconds();
  if (!codes_.contains(id)) {
    if (forStranger) strangers_.push_back(id);
    for (; strangers_.size() > kMostStrangers; strangers_.pop_front()) {
      const auto oldest = codes_.find(strangers_.front());
      if (oldest != codes_.end() && !oldest->second.isKnown) codes_.erase(oldest);
    }
    if (codes_.size() > 2 * kMostStrangers)
      std::erase_if(codes_, [now](const auto& entry) { return entry.second.since + 2 * kCodeSeconds < now; });
  }
  Codes& codes = codes_[id];
  codes.isKnown = codes.isKnown || !forStranger;
  dropOld(codes, now);
  const bool isLast = codes.made >= kCodesAtOnce && !codes.open.empty();
  const bool isUsedUp = isLast && codes.guesses == 0 && codes.open.back().first.size() < kLongCode;
  if (isLast && !isUsedUp) return codes.open.back().first;
  ++codes.made;
  if (!isUsedUp) codes.guesses += kGuesses;
  codes.open.emplace_back(newDigits(isUsedUp ? kLongCode : kShortCode), now + kCodeSeconds);
  return codes.open.back().first;
}

std::string Accounts::lastCode(const std::string& id) const {
  const auto found = codes_.find(id);
  return found == codes_.end() || found->second.open.empty() ? std::string() : found->second.open.back().first;
}

bool Accounts::isCode(const std::string& id, const std::string& code) {
  const auto found = codes_.find(id);
  if (found == codes_.end()) return false;
  Codes& codes = found->second;
  dropOld(codes, base::utcNow().unixSeconds());
  const bool mayGuess = codes.guesses > 0 || code.size() == kLongCode;
  const bool right = mayGuess && std::ranges::any_of(codes.open, [&](const auto& one) { return one.first == code; });
  if (!right && codes.guesses > 0) --codes.guesses;
  return right;
}

bool Accounts::useCode(const std::string& id, const std::string& code) {
  if (!isCode(id, code)) return false;
  std::erase_if(codes_.at(id).open, [&](const auto& one) { return one.first == code; });
  return true;
}

std::string Accounts::keyOf(const std::string& nameAndPassword) const {
  return base::hmacSha256(held_.Salt, "name " + nameAndPassword.substr(0, nameAndPassword.find('/'))).substr(0, 8);
}

// Limits the memory for failed tries, as names can be invented: names with few tries are dropped first. To have the
// count of a real name dropped, an attacker must fill half of the table with invented names, with ten tries each. So
// ten more guesses cost 2.75 million requests, while solving captchas gives more guesses an hour.
void Accounts::forgetTries(int64_t now) {
  std::erase_if(tries_, [now](const auto& entry) { return entry.second.last + kLongestRest < now; });
  if (tries_.size() <= kMostNames / 2) return;
  std::vector<int> wrong;
  for (const auto& [name, tries] : tries_) wrong.push_back(tries.wrong);
  const auto least = wrong.end() - kMostNames / 2;
  std::ranges::nth_element(wrong, least);
  std::erase_if(tries_, [most = *least](const auto& entry) { return entry.second.wrong <= most; });
}

bool Accounts::networkNameRests(const std::string& nameAndPassword) const {
  const auto found = tries_.find(keyOf(nameAndPassword));
  return found != tries_.end() && found->second.restsUntil > base::utcNow().unixSeconds();
}

std::optional<std::string> Accounts::networkUser(const std::string& nameAndPassword, bool isPerson) {
  std::string user = sum("network " + nameAndPassword);
  const int64_t now = base::utcNow().unixSeconds();
  if (tries_.size() >= kMostNames) forgetTries(now);
  Tries& tries = tries_[keyOf(nameAndPassword)];
  tries.last = now;
  const bool rests = tries.restsUntil > now;
  if (rests && (!isPerson || tries.wrongWhileResting >= kTriesOfPeople)) return std::nullopt;
  if (login("FB", user)) {
    tries = {};
  } else if (rests) {
    ++tries.wrongWhileResting;
  } else if (++tries.wrong > kFreeTries) {
    tries.restsUntil = now + std::min(kLongestRest, int64_t{1} << std::min(tries.wrong - kFreeTries, 10));
    tries.wrongWhileResting = 0;
  }
  return user;
}

}  // namespace backend
