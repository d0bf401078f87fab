#include "backend/players/accounts.h"

#include "backend/front/fair_lines.h"
#include "backend/players/players.h"
#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/data/random.h"
#include "base/tasks/clock.h"

namespace backend {

namespace {
constexpr int64_t kCodeSeconds = 600;
constexpr size_t kMostNames = 500000;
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
bool areSame(const StoredLogin& one, const StoredLogin& other) {  // whether verified or not
  return one.Type == other.Type && one.Id == other.Id && one.Player == other.Player;
}
Accounts::Login loginIn(const std::vector<std::shared_ptr<StoredLogin>>& logins, const StoredLogin& like) {
  const auto found = std::ranges::find_if(logins, [&](const auto& one) { return areSame(*one, like); });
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

// If this is interrupted, the old list is still complete, and the next start begins again.
void Accounts::takeFromOldList() {
  if (held_.Installs.empty() && held_.Logins.empty()) return;
  if (base::folderExists(shelves_.folder())) {  // an older version of the game has added to it since
    putOldListOn(shelves_);
    shelves_.write();
  } else {
    AccountShelves all(shelves_.folder() + ".new", true);
    all.open(held_.Salt, true);
    putOldListOn(all);
    all.writeAs(shelves_.folder());
    shelves_.open(held_.Salt, false);
  }
  held_.Installs.clear();
  held_.Logins.clear();
  keep();
}

void Accounts::putOldListOn(AccountShelves& shelves) const {
  const auto add = [&](const std::string& key, auto list, const auto& record, bool isThere) {
    if (!isThere) shelves.changeLater(key, [&](StoredShelf& shelf) { (shelf.*list).push_back(record); });
  };
  for (const auto& install : held_.Installs) {
    const std::string key = shelfOf(install->Id);
    add(key, &StoredShelf::Installs, install, installIn(shelves.of(key), install->Id) != nullptr);
  }
  for (const auto& login : held_.Logins) {
    const std::string own = shelfOf(sdk::Pid(login->Player)), key = shelfOf(login->Type, login->Id);
    add(own, &StoredShelf::Logins, login, loginIn(shelves.of(own).Logins, *login) != nullptr);
    if (login->Verified) add(key, &StoredShelf::Owners, login, loginIn(shelves.of(key).Owners, *login) != nullptr);
  }
}

void Accounts::keep() {
  if (file_) writeStored(*file_, held_);
}

// Writes the last numbers some accounts ahead, so that none is given twice after a crash.
void Accounts::reserve() {
  constexpr int64_t kAhead = 50;
  if (lastInstall_ <= held_.LastInstall && lastPlayer_ <= held_.LastPlayer) return;
  StoredAccounts next = held_;
  next.LastInstall = lastInstall_ + kAhead;
  next.LastPlayer = lastPlayer_ + kAhead;
  if (file_) writeStored(*file_, next);
  held_ = std::move(next);  // not before: what could not be written is not reserved
}

std::string Accounts::sum(const std::string& secret) const { return base::hex(base::hmacSha256(held_.Salt, secret)); }

// The id tells FairLines who came together.
sdk::Pid Accounts::newPlayer() {
  const int64_t now = base::utcNow().unixSeconds(), before = std::exchange(lastNewcomer_, now);
  const size_t newDigits = now / 3600 != before / 3600 ? kHourDigits
                           : now / 60 != before / 60   ? kMinuteDigits
                           : now != before             ? kSecondDigits
                                                       : 0;
  int64_t step = 1;
  for (size_t i = 0; i < newDigits; ++i) step *= 10;
  lastPlayer_ = (lastPlayer_ + step - 1) / step * step + 1;
  return sdk::Pid(lastPlayer_);
}

Accounts::Install Accounts::install(std::optional<sdk::Pid> player) {
  do ++lastInstall_;  // a backup of the list may be older than the shelves
  while (installIn(shelves_.of(shelfOf(lastInstall_)), lastInstall_));
  const Install made{lastInstall_, newSecret(), player ? *player : newPlayer()};
  reserve();
  const auto stored = std::make_shared<StoredInstall>(StoredInstall{made.id, made.player.Value(), sum(made.secret)});
  const bool mayBeLost = !player && ++newcomers_ > kFlushedNewcomers;
  const auto change = mayBeLost ? &AccountShelves::changeQuickly : &AccountShelves::change;
  (shelves_.*change)(shelfOf(made.id), [&](StoredShelf& shelf) { shelf.Installs.push_back(stored); });
  return made;
}

std::shared_ptr<const StoredInstall> Accounts::check(int64_t id, const std::string& secret) const {
  const auto install = installIn(shelves_.of(shelfOf(id)), id);
  return install && install->SecretSum == sum(secret) ? install : nullptr;
}

// The last player who has verified a login owns it, but only with the login on their own shelf.
Accounts::Login Accounts::login(const std::string& type, const std::string& id) const {
  std::vector<Login> owners;
  for (const auto& one : shelves_.of(shelfOf(type, id)).Owners) {
    if (one->Type == type && one->Id == id) owners.push_back(one);
  }
  for (const Login& owner : owners) {
    const Login own = loginIn(shelves_.of(shelfOf(sdk::Pid(owner->Player))).Logins, *owner);
    if (own && own->Verified) return own;
  }
  return nullptr;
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

// Until the player's own shelf is written, all earlier logins hold, and from then on the new one. Then those that it
// replaces are removed: the player's others of its type, and the same login of others.
void Accounts::attach(const std::string& type, const std::string& id, sdk::Pid player, bool verified) {
  // The player has verified it before: without a new proof it must not lead nowhere. Also, everybody waits during a
  // flush, and hundreds of players may attach logins without a pause.
  if (const Login held = login(type, id); held && held->Player == player.Value()) return;
  const auto change = verified ? &AccountShelves::change : &AccountShelves::changeCheaply;
  const auto made = std::make_shared<StoredLogin>(StoredLogin{type, id, player.Value(), verified});
  std::vector<Login> replaced;
  if (verified) {
    shelves_.change(shelfOf(type, id), [&](StoredShelf& shelf) {
      std::erase_if(shelf.Owners, [&](const auto& one) { return areSame(*one, *made); });
      for (const auto& one : shelf.Owners) {
        if (one->Type == type && one->Id == id) replaced.push_back(one);
      }
      shelf.Owners.insert(shelf.Owners.begin(), made);
    });
  }
  (shelves_.*change)(shelfOf(player), [&](StoredShelf& shelf) {
    std::erase_if(shelf.Logins, [&](const auto& one) {
      if (one->Player != player.Value() || one->Type != type) return false;
      if (one->Id != id) replaced.push_back(one);
      return true;
    });
    shelf.Logins.push_back(made);
  });
  try {
    for (const Login& one : replaced) remove(*one);
  } catch (const base::IoError&) {  // what is left of them gives no access
  }
}

// From the player's own shelf last, as it tells what is left to remove.
void Accounts::remove(const StoredLogin& login) {
  const auto from = [&](const std::string& key, auto list) {
    if (!loginIn(shelves_.of(key).*list, login)) return;
    shelves_.change(key, [&](StoredShelf& shelf) {
      std::erase_if(shelf.*list, [&](const auto& one) { return areSame(*one, login); });
    });
  };
  from(shelfOf(login.Type, login.Id), &StoredShelf::Owners);
  from(shelfOf(sdk::Pid(login.Player)), &StoredShelf::Logins);
}

void Accounts::forgetPlayer(const std::string& player) {
  const sdk::Pid id(player);
  const std::vector<std::shared_ptr<StoredLogin>> shelf = shelves_.of(shelfOf(id)).Logins;
  for (const auto& login : shelf) {
    if (login->Player != id.Value()) continue;
    dropCodes(login->Id);
    remove(*login);
  }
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
