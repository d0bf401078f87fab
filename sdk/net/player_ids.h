// Ids of players, accounts and users of social networks. Invalid input leaves the value empty and is logged.
#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/data/names.h"
#include "base/text/text.h"

namespace sdk {

// Social networks and kinds of accounts, as the services number them.
enum class Snid : int32_t {
  Facebook = 1,
  Twitter = 13,
  QorvaneNetwork = 18,  // the publisher's own accounts
  Email = 19,
  GooglePlay = 21,
  Anonymous = 24,
  WindowsPhone = 33,
  AppleGameCenter = 36,
  Steam = 37,
  AmazonGameCircle = 38,
  GoogleGames = 39,
  QorvaneLogin = 40,
  QisGameAccount = 47,
  SignInWithApple = 54,
  Line = 56,
  QorvaneVyr = 104
};

}  // namespace sdk

template <>
struct base::Names<sdk::Snid> {
  using enum sdk::Snid;
  static constexpr EnumName list[] = {{"Facebook", Facebook},
                                      {"Twitter", Twitter},
                                      {"QorvaneNetwork", QorvaneNetwork},
                                      {"Email", Email},
                                      {"GooglePlay", GooglePlay},
                                      {"Anonymous", Anonymous},
                                      {"WindowsPhone", WindowsPhone},
                                      {"AppleGameCenter", AppleGameCenter},
                                      {"Steam", Steam},
                                      {"AmazonGameCircle", AmazonGameCircle},
                                      {"GoogleGames", GoogleGames},
                                      {"QorvaneLogin", QorvaneLogin},
                                      {"QisGameAccount", QisGameAccount},
                                      {"SignInWithApple", SignInWithApple},
                                      {"Line", Line},
                                      {"QorvaneVyr", QorvaneVyr}};
};

namespace sdk {

namespace detail {
int64_t CheckedId(int64_t id, const char* condition);
int64_t ParsedId(std::string_view text, const char* condition);
}  // namespace detail

// The account id; for accounts of games it is the number of the player id.
class Qid {
 public:
  constexpr Qid() = default;
  explicit Qid(int64_t qid) : id_(detail::CheckedId(qid, "qid > 0")) {}
  explicit Qid(std::string_view text) : id_(detail::ParsedId(text, "qid > 0")) {}
  int64_t Value() const { return id_; }
  std::string ToString() const { return std::to_string(id_); }
  friend auto operator<=>(const Qid&, const Qid&) = default;

 private:
  int64_t id_ = 0;
};

// The player id: the key of everything a player owns and shares with others.
class Pid {
 public:
  constexpr Pid() = default;
  explicit Pid(int64_t pid) : id_(detail::CheckedId(pid, "pid > 0")) {}
  explicit Pid(std::string_view text) : id_(detail::ParsedId(text, "pid > 0")) {}
  int64_t Value() const { return id_; }
  Qid ToQid() const { return Qid(id_); }
  static Pid FromQid(Qid qid) { return Pid(qid.Value()); }
  std::string ToString() const { return std::to_string(id_); }
  friend auto operator<=>(const Pid&, const Pid&) = default;

 private:
  int64_t id_ = 0;
};

// The id of a user within a social network.
class Snuid {
 public:
  Snuid() = default;
  explicit Snuid(const base::OptText& snuid);
  std::string ToString() const { return text_.value_or("not set"); }
  friend bool operator==(const Snuid&, const Snuid&) = default;
  friend auto operator<=>(const Snuid&, const Snuid&) = default;

 private:
  base::OptText text_;
};

// A player id with its network.
struct PidInfo {
  sdk::Snid Snid{};
  Pid PlayerId;
  std::string ToString() const { return "snid = " + base::nameOf(Snid) + ", pid = " + PlayerId.ToString(); }
  friend bool operator==(const PidInfo&, const PidInfo&) = default;
};
struct QidInfo {
  sdk::Snid Snid{};
  sdk::Qid Qid;
  std::string ToString() const { return "snid = " + base::nameOf(Snid) + ", qid = " + Qid.ToString(); }
  friend bool operator==(const QidInfo&, const QidInfo&) = default;
};

inline std::string toText(const Pid& id) { return id.ToString(); }
inline std::string toText(const Qid& id) { return id.ToString(); }
inline std::string toText(const Snuid& id) { return id.ToString(); }

}  // namespace sdk

template <>
struct std::hash<sdk::Pid> {
  size_t operator()(const sdk::Pid& id) const { return std::hash<int64_t>()(id.Value()); }
};
template <>
struct std::hash<sdk::Qid> {
  size_t operator()(const sdk::Qid& id) const { return std::hash<int64_t>()(id.Value()); }
};
template <>
struct std::hash<sdk::Snuid> {
  size_t operator()(const sdk::Snuid& id) const {
    return id == sdk::Snuid() ? 0 : std::hash<std::string>()(id.ToString());
  }
};
