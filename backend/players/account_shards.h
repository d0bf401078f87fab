// The entries of all accounts, spread over many small files by their keys.
#pragma once

#include <functional>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "base/io/sealed_file.h"
#include "game/data/wire/message.h"

namespace backend {

// One installation of the game; the only key that a player without a login has.
struct StoredInstall {
  int64_t Id = 0, Player = 0;
  std::string SecretSum;
};
struct StoredLogin {
  std::string Type, Id;  // "EMAIL", "a@b"
  int64_t Player = 0;
  bool Verified = false;
  std::string Name;  // of a user of the social network, whose id is a hash; older versions did not store it
};
// Wrong guesses at a code or a password.
struct StoredGuesses {
  std::string At;  // a hash of the address or the name
  int64_t Wrong = 0;
  int64_t Until = 0;  // end of the lock, in seconds since 1970; without a lock, the time of the last wrong guess
};
struct StoredShard {
  std::vector<std::shared_ptr<StoredInstall>> Installs;
  std::vector<std::shared_ptr<StoredLogin>> Logins;  // by player
  std::vector<std::shared_ptr<StoredLogin>> Owners;  // who has verified a login, by type and id: the last one first
  std::vector<std::shared_ptr<StoredGuesses>> Guesses;
};

class AccountShards {
 public:
  enum class Damaged : uint8_t { Refuse, Drop };
  // Without a folder everything stays in memory. With `Damaged::Drop`, damaged files may be lost, as devices
  // register again.
  AccountShards(std::string folder, Damaged damaged) : folder_(std::move(folder)), damaged_(damaged) {}
  const std::string& folder() const { return folder_; }
  enum class Salt : uint8_t { New, Stored };
  // Must be called first. Keep `salt` secret: with it, anyone could choose keys that share a shard.
  void open(const std::string& salt, Salt kind);

  const StoredShard& get(const std::string& key);  // valid until the next call
  void forEach(const std::function<void(const StoredShard& shard)>& visit);
  using Change = std::function<void(StoredShard& shard)>;
  void change(const std::string& key, const Change& change);       // on the disk when it returns
  void changeLater(const std::string& key, const Change& change);  // on the disk after `write`
  void write() { write(base::Flush::Now); }
  // Writes a new folder with a single flush, as flushing each file would take a minute, and then gives it this name.
  void writeAs(const std::string& folder);

 private:
  struct LoadedShard {
    StoredShard content;
    std::optional<base::SealedFile> file;
  };
  LoadedShard& loadShard(const std::string& name);
  std::string nameOf(const std::string& key) const;
  void write(base::Flush flush);

  const std::string folder_;
  const Damaged damaged_;
  std::string salt_;
  std::unordered_set<std::string> files_;
  std::unordered_map<std::string, LoadedShard> shards_;  // those read so far, by name
  std::set<std::string> changed_;
};

}  // namespace backend

template <>
struct base::Fields<backend::StoredInstall> {
  using T = backend::StoredInstall;
  static constexpr Entry list[] = {field<&T::Id>("Id").wire(1), field<&T::Player>("Player").wire(2),
                                   field<&T::SecretSum>("SecretSum").wire(3)};
};
template <>
struct base::Fields<backend::StoredLogin> {
  using T = backend::StoredLogin;
  static constexpr Entry list[] = {field<&T::Type>("Type").wire(1), field<&T::Id>("Id").wire(2),
                                   field<&T::Player>("Player").wire(3), field<&T::Verified>("Verified").wire(4),
                                   field<&T::Name>("Name").wire(5)};
};
template <>
struct base::Fields<backend::StoredGuesses> {
  using T = backend::StoredGuesses;
  static constexpr Entry list[] = {field<&T::At>("At").wire(1), field<&T::Wrong>("Wrong").wire(2),
                                   field<&T::Until>("Until").wire(3)};
};
template <>
struct base::Fields<backend::StoredShard> {
  using T = backend::StoredShard;
  static constexpr Entry list[] = {field<&T::Installs>("Installs").wire(1), field<&T::Logins>("Logins").wire(2),
                                   field<&T::Owners>("Owners").wire(3), field<&T::Guesses>("Guesses").wire(4)};
};
