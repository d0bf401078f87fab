// A simulated social network on this machine, with what the game needs: profiles, friends, and messages between them.
// All users are friends of each other.
#include <algorithm>
#include <boost/crc.hpp>
#include <set>

#include "backend/front/backend.h"
#include "backend/players/accounts.h"
#include "backend/players/json_file.h"
#include "backend/players/players.h"
#include "base/data/compress.h"

namespace backend {
namespace {

using base::Value;

constexpr const char* kNetwork = "network";
// kMaxOpenRequests limits a single mailbox, kMaxFriendsAsked the recipients of one request.
// kMaxNoteBytes holds for the message and its data separately, and for the login token too.
constexpr size_t kMaxOpenRequests = 100, kMaxNoteBytes = 1000, kMaxFriendsAsked = 50;

// ---- pictures -------------------------------------------------------------------------------------------------------

constexpr uint32_t kPicturePixels = 64;

// PNG requires this CRC-32 at the end of each chunk. It also serves as a stable number from which
// a user's colours are picked.
uint32_t checksumOf(const std::string& bytes) {
  boost::crc_32_type sum;
  sum.process_bytes(bytes.data(), bytes.size());
  return sum.checksum();
}
// PNG stores numbers with the highest byte first: 0x01020304 becomes the bytes 1, 2, 3, 4.
std::string bigEndian(uint32_t value) {
  return {static_cast<char>(value >> 24), static_cast<char>(value >> 16), static_cast<char>(value >> 8),
          static_cast<char>(value)};
}
// Takes the four letters of the kind and the data as one string, because the checksum covers both.
// The length counts the data alone, hence the 4 taken off: "IEND" by itself has length 0.
std::string chunk(const std::string& kindAndData) {
  return bigEndian(static_cast<uint32_t>(kindAndData.size()) - 4) + kindAndData + bigEndian(checksumOf(kindAndData));
}

// A round head under coloured hair, each user's own.
std::string pictureOf(const std::string& user) {
  static constexpr uint32_t kHair[] = {0x5b3a29, 0xd9a441, 0x2c2c34, 0xb5523b},
                            kGround[] = {0x8fc9c3, 0xf2c57c, 0xd7a6cf};
  // The same id always gives the same picture, so none needs storing. Dividing by 3 before
  // choosing the hair keeps that choice apart from the ground: a sum of 10 gives ground 1 and hair
  // 3, counted from 0.
  const uint32_t sum = checksumOf(user);
  std::string rows;
  for (uint32_t y = 0; y < kPicturePixels; ++y) {
    // Each PNG row begins with a filter byte, and zero means unfiltered. A row is thus 1 + 64 * 3
    // = 193 bytes.
    rows += '\0';
    for (uint32_t x = 0; x < kPicturePixels; ++x) {
      const int dx = static_cast<int>(x) - 32, dy = static_cast<int>(y) - 34;
      const bool isHead = dx * dx + dy * dy < 20 * 20;
      // The eyes are 6 to 8 pixels left and right of the middle, and 5 rows high.
      const bool isEye = std::abs(std::abs(dx) - 7) < 2 && std::abs(dy) < 3;
      // The ground is decided first, so hair and eyes appear only inside the head. y grows
      // downwards, so dy < -8 is the top of the head.
      const uint32_t color = !isHead ? kGround[sum % 3] : dy < -8 || isEye ? kHair[sum / 3 % 4] : 0xf3cfae;
      // The colour fills the lower three bytes, so the leading zero byte is dropped to leave red,
      // green and blue.
      rows += bigEndian(color).substr(1);
    }
  }
  return "\x89PNG\r\n\x1a\n" +
         chunk("IHDR" + bigEndian(kPicturePixels) + bigEndian(kPicturePixels) +
               std::string("\x08\x02\x00\x00\x00", 5)) +
         chunk("IDAT" + base::pack(rows, base::Packing::Zlib)) + chunk("IEND");
}

// ---- the network ----------------------------------------------------------------------------------------------------

class Network : public Service {
 public:
  explicit Network(Backend& backend)
      : Service("network"),
        backend_(backend),
        accounts_(*backend.find<Accounts>()),
        folder_(backend.find<Players>()->folder()) {
    for (const Value& user : JsonFile::all(folder_, kNetwork)) users_[std::string(user["id"].asText())] = user;
    // Wraps a handler so that callingUser runs first: a request without a usable token never
    // reaches it. The handler gets a reference into users_, which a std::map keeps valid while
    // others are added.
    const auto serve = [this](const char* method, const char* path,
                              Response (Network::*handler)(const Call&, Value& self)) {
      on(method, std::string("network/") + path,
         [this, handler](const Call& call) { return (this->*handler)(call, callingUser(call)); });
    };
    serve("GET", "me", &Network::me);
    serve("GET", "me/permissions", &Network::permissions);
    serve("GET", "me/friends", &Network::friends);
    serve("GET", "me/picture", &Network::picture);
    serve("GET", "me/apprequests", &Network::requests);
    serve("POST", "apprequests", &Network::send);
    serve("DELETE", "{request}", &Network::remove);
    // Needs no token and no known user, since the picture follows from the id alone.
    on("GET", "network/{user}/face",
       [](const Call& call) { return Response{.body = pictureOf(std::string(call["user"])), .type = "image/png"}; });
  }

  void forgetPlayer(const std::string& player) override {
    std::set<std::string> userIds;
    // First removes the player's own users, then their requests in other mailboxes. In the other
    // order, saving a mailbox could write back a file of a user who is to be forgotten.
    for (const auto& login : accounts_.loginsOf(sdk::Pid(player))) {
      if (login->Type != "FB") continue;
      users_.erase(login->Id);
      userIds.insert(login->Id);
      JsonFile(folder_, kNetwork, login->Id).remove();
    }
    for (const auto& [id, storedUser] : users_) {
      Value user = storedUser;
      const size_t removed = std::erase_if(requestsOf(user), [&](const Value& request) {
        return userIds.contains(std::string(request["from"]["id"].asText()));
      });
      if (removed > 0) saveUser(user);
    }
  }

 private:
  // The user who sent the request. In this simulated network, a token is the user's name and password.
  Value& callingUser(const Call& call) {
    const std::string token = decodeUrl(call.request.header("Network-Token"));
    const size_t password = token.find('/');
    // The part before the first "/" is the name and must not be empty: "Ann/secret" logs in as
    // Ann. The length is limited before the token is looked up or remembered.
    if (password == std::string::npos || password == 0 || token.size() > kMaxNoteBytes)
      throw Refusal(plainResponse(Value::map({{"error", "No player is logged in."}})));
    const std::string id = userOf(token);
    const auto [user, isNew] = users_.try_emplace(id);
    if (isNew) {
      user->second = Value::map({{"id", id}, {"name", token.substr(0, password)}, {"requests", Value::list()}});
      // Every new user starts as a guest. If an account already exists, the check below saves the
      // user at once and ends that state.
      guests_.insert(id);
    }
    // A guest may have gained an account since the last request, so this is checked each time
    // until the user is stored.
    if (guests_.contains(id) && isPlayer(user->second)) saveUser(user->second);
    return user->second;
  }
  // A known token is not checked again: its name may be locked since.
  std::string userOf(const std::string& token) {
    if (const auto found = ids_.find(token); found != ids_.end()) return found->second;
    const auto id = accounts_.identifyNetworkUser(token);
    if (!id) throw Refusal(plainResponse(Value::map({{"error", "Too many attempts. Wait a moment."}})));
    // Only a successful answer is remembered, so a refused token is checked again at the next
    // request.
    return ids_[token] = *id;
  }
  // Writes the file first: if that fails, the user in memory is unchanged, so a retry does not deliver twice.
  void saveUser(const Value& user) {
    const std::string id(user["id"].asText());
    JsonFile(folder_, kNetwork, id).write(user);
    users_[id] = user;
    // A stored user is no longer a guest, so a message delivered to a guest also makes that guest
    // permanent.
    guests_.erase(id);
  }
  static base::ValueList& requestsOf(Value& user) { return user.asMap()["requests"].asList(); }
  bool isPlayer(const Value& user) const {
    return accounts_.findLogin("FB", std::string(user["id"].asText())) != nullptr;
  }

  Value publicProfile(const Value& user) const {
    const std::string name(user["name"].asText()), id(user["id"].asText());
    // Without a space in the name, find returns npos and the first name is the whole name.
    Value profile = Value::map({{"id", id}, {"name", name}, {"first_name", name.substr(0, name.find(' '))}});
    profile.asMap().set("picture", pictureAt(id));
    if (isPlayer(user)) profile.asMap().set("installed", true);
    return profile;
  }
  Value pictureAt(const std::string& id) const {
    return Value::map({{"data", Value::map({{"url", backend_.url() + "network/" + id + "/face"}})}});
  }

  Response me(const Call&, Value& self) { return plainResponse(publicProfile(self)); }
  Response picture(const Call&, Value& self) { return plainResponse(pictureAt(std::string(self["id"].asText()))); }
  Response permissions(const Call&, Value&) {
    Value list = Value::list();
    for (const char* name : {"public_profile", "email", "user_friends"})
      list.asList().push_back(Value::map({{"permission", name}, {"status", "granted"}}));
    return plainResponse(Value::map({{"data", list}}));
  }
  // Pages by position. With 120 others and a limit of 50, the pages start at 0, 50 and 100, and
  // the last has no "next" because 150 is past the end.
  Response friends(const Call& call, Value& self) {
    const auto clampedQuery = [&](const char* name, int64_t otherwise, int64_t maximum) {
      return static_cast<size_t>(std::clamp<int64_t>(call.request.queryNumber(name, otherwise), 0, maximum));
    };
    // Both numbers are limited before they are added, so their sum cannot overflow.
    const size_t limit = clampedQuery("limit", 50, 500),
                 after = clampedQuery("after", 0, static_cast<int64_t>(users_.size()));
    std::vector<const Value*> others;  // players first: the game stops searching at a page without players
    for (const auto& [id, user] : users_) {
      if (user["id"] != self["id"]) others.push_back(&user);
    }
    // The stable form keeps each group in order of id, so positions mean the same from one page to
    // the next while the users stay the same.
    std::stable_partition(others.begin(), others.end(), [this](const Value* user) { return isPlayer(*user); });
    Value page = Value::list();
    for (size_t i = after; i < std::min(others.size(), after + limit); ++i)
      page.asList().push_back(publicProfile(*others[i]));
    Value response = Value::map({{"data", page}});
    if (after + limit < others.size())
      response.asMap().set("paging", Value::map({{"next", "me/friends?after=" + std::to_string(after + limit)}}));
    return plainResponse(response);
  }

  Response requests(const Call&, Value& self) { return plainResponse(Value::map({{"data", self["requests"]}})); }
  // Chooses all recipients before delivering to any. The reply lists those reached, so a sender
  // can tell who was left out because of a full mailbox.
  Response send(const Call& call, Value& self) {
    const Value& body = call.json();
    if (body["message"].asText().size() > kMaxNoteBytes || body["data"].asText().size() > kMaxNoteBytes)
      return plainError(400, "network.invalid", "The message is too long.");
    std::set<std::string_view> requestedIds;
    for (const Value& recipient : limitedList(body["to"])) requestedIds.insert(recipient.asText());
    std::vector<std::string> recipients;
    bool isRefused = false;
    for (const auto& [id, user] : users_) {
      const std::string_view filter = body["filter"].asText();
      // With a filter, the ids in "to" are ignored: "app_users" selects players, and any other
      // filter selects users who are not players. Without one, unknown ids simply match nobody.
      const bool isWanted = filter.empty() ? requestedIds.contains(id) : isPlayer(user) == (filter == "app_users");
      if (user["id"] == self["id"] || !isWanted) continue;
      if (recipients.size() >= kMaxFriendsAsked) break;
      if (user["requests"].asList().size() < kMaxOpenRequests)
        recipients.push_back(id);
      else
        isRefused = true;
    }
    // A full mailbox is an error only if nobody else can be reached.
    if (isRefused && recipients.empty()) return plainResponse(Value::map({{"error", "The mailbox is full."}}));
    const Value request = Value::map({{"message", body["message"]},
                                      {"data", body["data"]},
                                      {"from", Value::map({{"id", self["id"]}, {"name", self["name"]}})}});
    Value reachedIds = Value::list();
    for (const std::string& id : recipients) {
      Value delivered = request;
      // Each copy has its own id, so a recipient can remove theirs without touching the others.
      delivered.asMap().set("id", newSecret() + "_" + id);
      Value user = users_[id];
      requestsOf(user).push_back(delivered);
      try {
        saveUser(user);
      } catch (const base::IoError&) {
        // Nothing has been delivered yet, so the error can go to the sender, who may safely try
        // again.
        if (reachedIds.size() == 0) throw;
        break;  // after an error the sender tries again, and would reach the first friends twice
      }
      reachedIds.asList().push_back(id);
    }
    return plainResponse(Value::map({{"to", reachedIds}}));
  }
  // Looks only in the caller's own mailbox. An id that is not there gives "success" false and
  // writes nothing.
  Response remove(const Call& call, Value& self) {
    Value user = self;
    const size_t removed = std::erase_if(
        requestsOf(user), [&](const Value& request) { return request["id"].asText() == call["request"]; });
    if (removed > 0) saveUser(user);
    return plainResponse(Value::map({{"success", removed > 0}}));
  }

  Backend& backend_;
  Accounts& accounts_;
  const std::string folder_;
  // By user id, each with "id", "name" and the open "requests". Guests are here too, so a user in
  // this map need not have a file.
  std::map<std::string, Value> users_;
  std::set<std::string> guests_;  // users without an account or a message here; not stored, as their name may be a typo
  std::map<std::string, std::string> ids_;  // user ids by the tokens seen in this run
};

}  // namespace

std::unique_ptr<Service> makeNetwork(Backend& backend) { return std::make_unique<Network>(backend); }

}  // namespace backend
