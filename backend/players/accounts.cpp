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

// The keys of the shelves.
std::string shelfOf(int64_t install) { return "install " + std::to_string(install); }
std::string shelfOf(sdk::Pid player) { return "player " + player.ToString(); }
std::string shelfOf(const std::string& type, const std::string& id) { return "login " + type + " " + id; }

std::shared_ptr<const StoredInstall> installIn(const StoredShelf& shelf, int64_t id) {
  const auto found = std::ranges::find(shelf.Installs, id, [](const auto& install) { return install->Id; });
  return found == shelf.Installs.end() ? nullptr : *found;
}
Accounts::Login loginIn(const std::vector<std::shared_ptr<StoredLogin>>& logins, const StoredLogin& like) {
  const auto found = std::ranges::find_if(logins, [&](const auto& one) {
    return one->Type == like.Type && one->Id == like.Id && (like.Player == 0 || one->Player == like.Player);
  });
  return found == logins.end() ? nullptr : *found;
}

}  // namespace

std::string newSecret() {
  std::string bytes(16, '\0');
  base::randomBytes(bytes.data(), bytes.size());
  return base::hex(bytes);
}

Accounts::Accounts(const std::string& folder, sdk::Pid lastKnown, bool restored)
    : Service("accounts"),
      folder_(folder),
      shelves_(folder.empty() ? "" : base::joinPath(folder, "accounts"), restored) {
  if (!folder.empty()) {
    file_.emplace(base::joinPath(folder, "accounts.bin"), "list of accounts", base::Access::Owner);
    try {
      if (auto held = readStored<StoredAccounts>(*file_)) held_ = std::move(*held);
    } catch (const base::DamagedFile& error) {
      if (!restored) throw;
      std::fprintf(stderr, "backend: %s A new list begins.\n", error.what());
    }
  }
  const bool isNew = held_.Salt.empty();
  if (isNew) held_.Salt = newSecret();
  shelves_.open(held_.Salt, isNew);
  lastInstall_ = held_.LastInstall;
  lastPlayer_ = std::max(held_.LastPlayer, lastKnown.Value());
  takeFromOldList();
}

Accounts::~Accounts() {
  if (held_.LastInstall == lastInstall_ && held_.LastPlayer <= lastPlayer_) return;
  held_.LastInstall = lastInstall_;
  held_.LastPlayer = lastPlayer_;
  try {
    keep();
  } catch (const base::IoError&) {  // some numbers stay unused
  }
}

void Accounts::takeFromOldList() {
  if (held_.Installs.empty() && held_.Logins.empty()) return;
  for (const auto& install : held_.Installs) {
    shelves_.changeLater(shelfOf(install->Id), [&](StoredShelf& shelf) {
      if (!installIn(shelf, install->Id)) shelf.Installs.push_back(install);
    });
  }
  for (const auto& login : held_.Logins) {
    const auto add = [&](auto& logins) {
      if (!loginIn(logins, *login)) logins.push_back(login);
    };
    shelves_.changeLater(shelfOf(sdk::Pid(login->Player)), [&](StoredShelf& shelf) { add(shelf.Logins); });
    if (login->Verified)
      shelves_.changeLater(shelfOf(login->Type, login->Id), [&](StoredShelf& shelf) { add(shelf.Owners); });
  }
  shelves_.write();
  held_.Installs.clear();
  held_.Logins.clear();
  keep();
}

void Accounts::keep() {
  if (file_) writeStored(*file_, held_);
}

// Writes the last numbers some accounts ahead, so that none is given twice after a crash.
void Accounts::reserve() {
  constexpr int64_t kAhead = 50;
  if (lastInstall_ <= held_.LastInstall && lastPlayer_ <= held_.LastPlayer) return;
  held_.LastInstall = lastInstall_ + kAhead;
  held_.LastPlayer = lastPlayer_ + kAhead;
  keep();
}

std::string Accounts::sum(const std::string& secret) const { return base::hex(base::hmacSha256(held_.Salt, secret)); }

Accounts::Install Accounts::install(std::optional<sdk::Pid> player) {
  const Install made{++lastInstall_, newSecret(), player ? *player : sdk::Pid(++lastPlayer_)};
  reserve();
  const auto stored = std::make_shared<StoredInstall>(StoredInstall{made.id, made.player.Value(), sum(made.secret)});
  shelves_.change(shelfOf(made.id), [&](StoredShelf& shelf) { shelf.Installs.push_back(stored); });
  return made;
}

std::shared_ptr<const StoredInstall> Accounts::check(int64_t id, const std::string& secret) const {
  const auto install = installIn(shelves_.of(shelfOf(id)), id);
  return install && install->SecretSum == sum(secret) ? install : nullptr;
}

// The owner counts only if the player still has the login: the two are written one after the other.
Accounts::Login Accounts::login(const std::string& type, const std::string& id) const {
  const Login owner = loginIn(shelves_.of(shelfOf(type, id)).Owners, {type, id});
  if (!owner) return nullptr;
  const Login own = loginIn(shelves_.of(shelfOf(sdk::Pid(owner->Player))).Logins, *owner);
  return own && own->Verified ? own : nullptr;
}

std::vector<Accounts::Login> Accounts::loginsOf(sdk::Pid player) const {
  std::vector<Login> found;
  for (const auto& login : shelves_.of(shelfOf(player)).Logins) {
    if (login->Player == player.Value()) found.push_back(login);
  }
  std::erase_if(found, [&](const Login& one) {  // another player has verified it since
    const Login owner = login(one->Type, one->Id);
    return owner && owner->Player != player.Value();
  });
  return found;
}
Accounts::Login Accounts::loginOf(sdk::Pid player) const {
  const auto all = loginsOf(player);
  return all.empty() ? nullptr : all.front();
}

void Accounts::attach(const std::string& type, const std::string& id, sdk::Pid player, bool verified) {
  const auto made = std::make_shared<StoredLogin>(StoredLogin{type, id, player.Value(), verified});
  if (verified) {
    shelves_.change(shelfOf(type, id), [&](StoredShelf& shelf) {
      std::erase_if(shelf.Owners, [&](const auto& one) { return one->Type == type && one->Id == id; });
      shelf.Owners.push_back(made);
    });
  }
  replace(player, made);
}

// Removes the player's logins of the same type, or all of them.
std::vector<Accounts::Login> Accounts::replace(sdk::Pid player, const std::shared_ptr<StoredLogin>& by) {
  std::vector<Login> old;
  shelves_.change(shelfOf(player), [&](StoredShelf& shelf) {
    std::erase_if(shelf.Logins, [&](const auto& one) {
      if (one->Player != player.Value() || (by && one->Type != by->Type)) return false;
      old.push_back(one);
      return true;
    });
    if (by) shelf.Logins.push_back(by);
  });
  for (const Login& one : old) {
    if (!one->Verified || (by && one->Id == by->Id)) continue;
    shelves_.change(shelfOf(one->Type, one->Id), [&](StoredShelf& shelf) {
      std::erase_if(shelf.Owners, [&](const auto& owner) {
        return owner->Type == one->Type && owner->Id == one->Id && owner->Player == player.Value();
      });
    });
  }
  return old;
}

void Accounts::forgetPlayer(const std::string& player) {
  for (const Login& login : replace(sdk::Pid(player), nullptr)) dropCodes(login->Id);
  for (const std::string& folder : {folder_, shelves_.folder()}) removeDamagedIn(folder);
}

void Accounts::dropCodes(const std::string& id) {
  room_.remove(id);
  codes_.erase(id);
}

void Accounts::dropOld(Codes& codes, int64_t now) {
  std::erase_if(codes.open, [now](const auto& one) { return one.second < now; });
  if (codes.open.empty()) codes.guesses = 0;
  if (codes.since + kCodeSeconds < now) codes.since = now, codes.made = 0;
}

std::string Accounts::newCode(const std::string& id, const std::string& player) {
  constexpr size_t kEntry = 300;
  const int64_t now = base::utcNow().unixSeconds();
  if (const auto known = codes_.find(id); known != codes_.end() && known->second.player.empty()) room_.remove(id);
  Codes& codes = codes_[id];
  if (codes.player.empty()) codes.player = player;
  for (const std::string& dropped : room_.keep(id, codes.player, kEntry + id.size())) codes_.erase(dropped);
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
