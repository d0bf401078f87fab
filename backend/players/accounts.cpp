#include "backend/players/accounts.h"

#include "backend/front/report.h"
#include "backend/players/records.h"
#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/data/random.h"

namespace backend {

namespace {
constexpr int64_t kCodeSeconds = 600;
constexpr int kGuessesPerCode = 5;
constexpr int64_t kFreeGuesses = 10;  // wrong guesses before an address or a name is locked
constexpr int64_t kMinLockSeconds = 60, kMaxLockSeconds = 86400;

std::string newDigits() {
  uint64_t number;
  base::randomBytes(&number, sizeof number);
  return std::to_string(100'000 + number % 900'000);
}

// Seconds: a minute after ten wrong guesses, and twice as long after each five more.
int64_t lockSecondsAfter(int64_t wrong) {
  const int64_t excess = wrong - kFreeGuesses;
  if (excess < 0 || excess % kGuessesPerCode != 0) return 0;
  return std::min(kMaxLockSeconds, kMinLockSeconds << std::min<int64_t>(excess / kGuessesPerCode, 20));
}
// Wrong guesses are forgotten a day after their lock has ended. A lock that ends later than in a day is from a clock
// that was wrong.
bool isRecent(const StoredGuesses& guesses, int64_t now) { return std::abs(guesses.Until - now) <= kMaxLockSeconds; }

// The keys of the shards.
std::string keyOf(int64_t install) { return "install " + std::to_string(install); }
std::string keyOf(sdk::Pid player) { return "player " + player.ToString(); }
std::string keyOf(const std::string& type, const std::string& id) { return "login " + type + " " + id; }

std::shared_ptr<const StoredInstall> installIn(const StoredShard& shard, int64_t id) {
  const auto found = std::ranges::find(shard.Installs, id, [](const auto& install) { return install->Id; });
  return found == shard.Installs.end() ? nullptr : *found;
}
bool areSame(const StoredLogin& login, const StoredLogin& other) {  // whether verified or not
  return login.Type == other.Type && login.Id == other.Id && login.Player == other.Player;
}
Accounts::Login loginIn(const std::vector<std::shared_ptr<StoredLogin>>& logins, const StoredLogin& wanted) {
  const auto found = std::ranges::find_if(logins, [&](const auto& login) { return areSame(*login, wanted); });
  return found == logins.end() ? nullptr : *found;
}

}  // namespace

Accounts::Accounts(const std::string& folder, sdk::Pid lastKnown, bool isRestored)
    : Service("accounts"),
      folder_(folder),
      shards_(folder.empty() ? "" : base::joinPath(folder, "accounts"),
              isRestored ? AccountShards::Damaged::Drop : AccountShards::Damaged::Refuse) {
  if (!folder.empty()) {
    file_.emplace(base::joinPath(folder, "accounts.bin"), "list of accounts", base::ReadableBy::Owner);
    try {
      if (auto stored = readStored<StoredAccounts>(*file_)) stored_ = std::move(*stored);
    } catch (const base::DamagedFile& error) {
      if (!isRestored) throw;
      report(std::string(error.what()) + " A new list begins.");
    }
  }
  const bool isNew = stored_.Salt.empty();
  if (isNew) stored_.Salt = newSecret();
  shards_.open(stored_.Salt, isNew ? AccountShards::Salt::New : AccountShards::Salt::Stored);
  lastInstall_ = stored_.LastInstall;
  lastPlayer_ = std::max(stored_.LastPlayer, lastKnown.Value());
  importOldList();
}

Accounts::~Accounts() {
  if (stored_.LastInstall == lastInstall_ && stored_.LastPlayer <= lastPlayer_) return;
  stored_.LastInstall = lastInstall_;
  stored_.LastPlayer = lastPlayer_;
  try {
    writeList();
  } catch (const base::IoError&) {  // some numbers stay unused
  }
}

// If this is interrupted, the old list is still complete, and the next start begins again.
void Accounts::importOldList() {
  if (stored_.Installs.empty() && stored_.Logins.empty()) return;
  if (base::folderExists(shards_.folder())) {  // an older version of the game has added to it since
    copyOldListTo(shards_);
    shards_.write();
  } else {
    AccountShards newShards(shards_.folder() + ".new", AccountShards::Damaged::Drop);
    newShards.open(stored_.Salt, AccountShards::Salt::New);
    copyOldListTo(newShards);
    newShards.writeAs(shards_.folder());
    shards_.open(stored_.Salt, AccountShards::Salt::Stored);
  }
  stored_.Installs.clear();
  stored_.Logins.clear();
  writeList();
}

void Accounts::copyOldListTo(AccountShards& shards) const {
  const auto add = [&](const std::string& key, auto list, const auto& record, bool isThere) {
    if (!isThere) shards.changeLater(key, [&](StoredShard& shard) { (shard.*list).push_back(record); });
  };
  for (const auto& install : stored_.Installs) {
    const std::string key = keyOf(install->Id);
    add(key, &StoredShard::Installs, install, installIn(shards.get(key), install->Id) != nullptr);
  }
  for (const auto& login : stored_.Logins) {
    const std::string playerKey = keyOf(sdk::Pid(login->Player)), key = keyOf(login->Type, login->Id);
    add(playerKey, &StoredShard::Logins, login, loginIn(shards.get(playerKey).Logins, *login) != nullptr);
    if (login->Verified) add(key, &StoredShard::Owners, login, loginIn(shards.get(key).Owners, *login) != nullptr);
  }
}

void Accounts::writeList() {
  if (file_) writeStored(*file_, stored_);
}

// Writes the last numbers some accounts ahead, so that none is given twice after a crash.
void Accounts::reserveIds() {
  constexpr int64_t kReservedIds = 50;
  if (lastInstall_ <= stored_.LastInstall && lastPlayer_ <= stored_.LastPlayer) return;
  StoredAccounts next = stored_;
  next.LastInstall = lastInstall_ + kReservedIds;
  next.LastPlayer = lastPlayer_ + kReservedIds;
  if (file_) writeStored(*file_, next);
  stored_ = std::move(next);  // not before: what could not be written is not reserved
}

std::string Accounts::hashOf(const std::string& secret) const {
  return base::hex(base::hmacSha256(stored_.Salt, secret));
}

Accounts::Install Accounts::addInstall(std::optional<sdk::Pid> player) {
  do ++lastInstall_;  // a backup of the list may be older than the shards
  while (installIn(shards_.get(keyOf(lastInstall_)), lastInstall_));
  const Install install{lastInstall_, newSecret(), player ? *player : sdk::Pid(++lastPlayer_)};
  reserveIds();
  const auto stored =
      std::make_shared<StoredInstall>(StoredInstall{install.id, install.player.Value(), hashOf(install.secret)});
  shards_.change(keyOf(install.id), [&](StoredShard& shard) { shard.Installs.push_back(stored); });
  return install;
}

std::shared_ptr<const StoredInstall> Accounts::findInstall(int64_t id, const std::string& secret) const {
  const auto install = installIn(shards_.get(keyOf(id)), id);
  return install && install->SecretSum == hashOf(secret) ? install : nullptr;
}

// The last player who has verified a login owns it, but only with the login on their own shard.
Accounts::Login Accounts::findLogin(const std::string& type, const std::string& id) const {
  std::vector<Login> owners;
  for (const auto& login : shards_.get(keyOf(type, id)).Owners) {
    if (login->Type == type && login->Id == id) owners.push_back(login);
  }
  for (const Login& owner : owners) {
    const Login ownLogin = loginIn(shards_.get(keyOf(sdk::Pid(owner->Player))).Logins, *owner);
    if (ownLogin && ownLogin->Verified) return ownLogin;
  }
  return nullptr;
}

std::vector<Accounts::Login> Accounts::loginsOf(sdk::Pid player) const {
  std::vector<Login> found;
  for (const auto& login : shards_.get(keyOf(player)).Logins) {
    if (login->Player == player.Value()) found.push_back(login);
  }
  std::erase_if(found, [&](const Login& login) {  // another player has verified it since
    const Login owner = findLogin(login->Type, login->Id);
    return owner && owner->Player != player.Value();
  });
  return found;
}
Accounts::Login Accounts::loginOf(sdk::Pid player) const {
  const auto logins = loginsOf(player);
  return logins.empty() ? nullptr : logins.front();
}

std::string Accounts::storedAddress(const std::string& typed) const {
  const std::string lower = base::lowerInvariant(typed);
  const auto isStored = [this](const std::string& address) { return findLogin("EMAIL", address) != nullptr; };
  if (isStored(typed)) return typed;
  if (isStored(lower)) return lower;
  if (!capitalized_) {
    capitalized_.emplace();
    shards_.forEach([this](const StoredShard& shard) {
      for (const auto& login : shard.Owners) {
        const std::string key = base::lowerInvariant(login->Id);
        if (login->Type == "EMAIL" && login->Id != key) capitalized_->emplace(key, login->Id);
      }
    });
  }
  const auto [first, last] = capitalized_->equal_range(lower);
  const auto found = std::find_if(first, last, [&](const auto& entry) { return isStored(entry.second); });
  return found == last ? lower : found->second;
}

// Until the player's own shard is written, all earlier logins hold, and from then on the new one. Then those that it
// replaces are removed: the player's others of its type, and the same login of others.
void Accounts::addLogin(const std::string& type, const std::string& id, sdk::Pid player, Proof proof,
                        std::string name) {
  const bool isVerified = proof == Proof::Given;
  // The player has verified this login before. It must keep working when it is added again without a proof.
  if (const Login existing = findLogin(type, id); existing && existing->Player == player.Value()) return;
  const auto newLogin =
      std::make_shared<StoredLogin>(StoredLogin{type, id, player.Value(), isVerified, std::move(name)});
  std::vector<Login> replaced;
  if (isVerified) {
    shards_.change(keyOf(type, id), [&](StoredShard& shard) {
      std::erase_if(shard.Owners, [&](const auto& login) { return areSame(*login, *newLogin); });
      for (const auto& login : shard.Owners) {
        if (login->Type == type && login->Id == id) replaced.push_back(login);
      }
      shard.Owners.insert(shard.Owners.begin(), newLogin);
    });
  }
  shards_.change(keyOf(player), [&](StoredShard& shard) {
    std::erase_if(shard.Logins, [&](const auto& login) {
      if (login->Player != player.Value() || login->Type != type) return false;
      if (login->Id != id) replaced.push_back(login);
      return true;
    });
    shard.Logins.push_back(newLogin);
  });
  try {
    for (const Login& login : replaced) removeLogin(*login);
  } catch (const base::IoError&) {  // what is left of them gives no access
  }
}

// The player's own shard comes last: after a failure, it still tells what is left to remove.
void Accounts::removeLogin(const StoredLogin& login) {
  const auto removeFrom = [&](const std::string& key, auto list) {
    if (!loginIn(shards_.get(key).*list, login)) return;
    shards_.change(key, [&](StoredShard& shard) {
      std::erase_if(shard.*list, [&](const auto& entry) { return areSame(*entry, login); });
    });
  };
  removeFrom(keyOf(login.Type, login.Id), &StoredShard::Owners);
  removeFrom(keyOf(sdk::Pid(login.Player)), &StoredShard::Logins);
}

void Accounts::forgetPlayer(const std::string& player) {
  const sdk::Pid id(player);
  const std::vector<std::shared_ptr<StoredLogin>> logins = shards_.get(keyOf(id)).Logins;
  for (const auto& login : logins) {
    if (login->Player != id.Value()) continue;
    codes_.erase(login->Id);
    removeLogin(*login);
  }
  for (const std::string& folder : {folder_, shards_.folder()}) removeDamagedIn(folder);
}

// The guesses are counted on the disk, so that a restart allows no further ones.
bool Accounts::isLocked(const std::string& guessKey) const {
  const int64_t now = secondsNow();
  return std::ranges::any_of(shards_.get(guessKey).Guesses, [&](const auto& guess) {
    return guess->At == guessKey && isRecent(*guess, now) && guess->Until > now;
  });
}
void Accounts::countWrongGuess(const std::string& guessKey) {
  const int64_t now = secondsNow();
  shards_.change(guessKey, [&](StoredShard& shard) {
    std::erase_if(shard.Guesses, [&](const auto& guess) { return !isRecent(*guess, now); });
    auto guesses = std::ranges::find(shard.Guesses, guessKey, [](const auto& guess) { return guess->At; });
    if (guesses == shard.Guesses.end())
      guesses = shard.Guesses.insert(guesses, std::make_shared<StoredGuesses>(StoredGuesses{.At = guessKey}));
    (*guesses)->Until = now + lockSecondsAfter(++(*guesses)->Wrong);
  });
}
void Accounts::forgetWrongGuesses(const std::string& guessKey) {
  const auto isOwn = [&](const auto& guess) { return guess->At == guessKey; };
  if (std::ranges::none_of(shards_.get(guessKey).Guesses, isOwn)) return;
  shards_.change(guessKey, [&](StoredShard& shard) { std::erase_if(shard.Guesses, isOwn); });
}

std::string Accounts::newCode(const std::string& id) {
  const int64_t now = secondsNow();
  std::erase_if(codes_, [&](const auto& entry) { return entry.second.until < now; });
  if (isLocked(hashOf("code " + id))) return {};
  return (codes_[id] = {newDigits(), now + kCodeSeconds, kGuessesPerCode}).digits;
}

std::string Accounts::lastCode(const std::string& id) const {
  const auto found = codes_.find(id);
  return found == codes_.end() || found->second.until < secondsNow() ? std::string() : found->second.digits;
}

bool Accounts::tryCode(const std::string& id, const std::string& code) {
  const std::string expectedCode = lastCode(id), guessKey = hashOf("code " + id);
  if (expectedCode.empty()) return false;
  if (code == expectedCode) {
    forgetWrongGuesses(guessKey);
    return true;
  }
  if (--codes_.at(id).guessesLeft == 0) codes_.erase(id);
  countWrongGuess(guessKey);
  if (isLocked(guessKey)) codes_.erase(id);
  return false;
}

bool Accounts::useCode(const std::string& id, const std::string& code) { return tryCode(id, code) && codes_.erase(id); }

// A right password does not end the lock: it may be that of another user with the same name.
std::optional<std::string> Accounts::identifyNetworkUser(const std::string& nameAndPassword) {
  const size_t slash = nameAndPassword.find('/');
  const std::string lowerName = base::lowerInvariant(nameAndPassword.substr(0, slash));
  const std::string name = hashOf("name " + lowerName);
  if (isLocked(name)) return std::nullopt;
  std::string user = hashOf("network " + nameAndPassword);  // older versions distinguished capital letters
  if (!findLogin("FB", user)) user = hashOf("network " + lowerName + nameAndPassword.substr(slash));
  // The game asks several times for a new user before it creates the account: that counts as one guess.
  if (!findLogin("FB", user) && std::exchange(lastUnknownUser_, user) != user) countWrongGuess(name);
  return user;
}

}  // namespace backend
