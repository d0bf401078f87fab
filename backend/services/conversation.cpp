// Chat. A message is written to disk before it is confirmed and sent to all subscribers, including the sender.
#include <algorithm>

#include "backend/front/backend.h"
#include "backend/game/neighbours.h"
#include "backend/players/players.h"
#include "backend/players/records.h"
#include "backend/services/chat.h"
#include "backend/services/realtime.h"
#include "backend/services/rooms.h"
#include "backend/services/words.h"
#include "base/data/guid.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {
namespace {

using base::Value;

constexpr size_t kMaxMessageBytes = 2000, kMaxMetaBytes = 4000, kMaxIdBytes = 200, kMaxLanguageBytes = 20,
                 kMaxRoomsShown = 50;
[[noreturn]] void refuse(const std::string& category, const std::string& message) {
  throw Refusal(plainError(400, "conversation.error." + category, message));
}

std::vector<std::string> playersIn(const Value& list) {
  std::vector<std::string> players;
  for (const Value& player : limitedList(list)) {
    // Other players' games cannot read a conversation in which one id is invalid.
    const int64_t id = numberIn(player.asText()).value_or(0);
    if (id < 1 || std::to_string(id) != player.asText()) refuse("badInput", "There is no such player.");
    players.emplace_back(player.asText());
  }
  return players;
}

class Conversation : public Service, public Chat {
 public:
  explicit Conversation(Backend& backend)
      : Service("conversation"),
        backend_(backend),
        players_(*backend.find<Players>()),
        realtime_(*backend.find<Realtime>()),
        rooms_(players_.folder()) {
    const auto serve = [this](const char* operation, Value (Conversation::*handler)(const std::string&, const Value&)) {
      on("POST", std::string("conversation/") + operation, [this, handler](const Call& call) {
        const std::string player = call.player();
        return plainResponse((this->*handler)(player, call.json()));
      });
    };
    serve("create", &Conversation::create);
    serve("get", &Conversation::get);
    serve("join", &Conversation::join);
    serve("subscribe", &Conversation::subscribe);
    serve("unsubscribe", &Conversation::unsubscribe);
    serve("message", &Conversation::message);
    serve("editMessage", &Conversation::editMessage);
    serve("markRead", &Conversation::markRead);
    serve("ignoreUsers", &Conversation::ignoreUsers);
    serve("acknowledgeUsers", &Conversation::acknowledgeUsers);
    serve("hideUsers", &Conversation::hideUsers);
    serve("showUsers", &Conversation::showUsers);
    serve("removePlayers", &Conversation::removePlayers);
    serve("reportUsers", &Conversation::reportUsers);
    serve("reportMessage", &Conversation::reportMessage);
    serve("getSubscribedConversations", &Conversation::subscribedRooms);
    serve("editConversationMeta", &Conversation::editMeta);
    serve("invite", &Conversation::invite);
    serve("cancelInvite", &Conversation::cancelInvite);
    serve("accept", &Conversation::accept);
    serve("decline", &Conversation::decline);
    serve("getIncomingPendingInvites", &Conversation::incomingInvites);
    serve("getOutgoingPendingInvites", &Conversation::outgoingInvites);
    serve("listSupportedLanguages", &Conversation::languages);
    serve("getUserLanguage", &Conversation::ownSettings);
    serve("getUserTranslationStatus", &Conversation::ownSettings);
    serve("setUserLanguage", &Conversation::setSettings);
    serve("setUserTranslationStatus", &Conversation::setSettings);
    for (const char* reserved : {"remove", "removeMessage", "blockUsers", "unblockUsers"})
      serve(reserved, &Conversation::reserved);
    rooms_.writePeriodically(backend.loop());
  }

  void sendMessage(const std::string& player, const std::string& room, const std::string& text,
                   const Value& meta) override {
    Room* found = find(room);
    if (!found) found = &createRoom(player, Value::map({{"id", room}}));
    addSubscriber(*found, player);
    // The game waits for the first greetings. They can be said again, but not what players have written.
    const bool areAlone = std::ranges::all_of(found->subscribers(), isNeighbour);
    sendMessage(*found, player, text, meta, "en", areAlone ? base::Flush::Later : base::Flush::Now);
  }
  bool isEmpty(const std::string& room) const override {
    const Room* found = rooms_.find(room);
    return !found || found->isEmpty();
  }
  bool hasRecentMessageFrom(const std::string& player, const std::string& room) const override {
    const Room* found = rooms_.find(room);
    return found && found->hasRecentMessageFrom(player);
  }
  std::string lastSender(const std::string& room) const override {
    const Room* found = rooms_.find(room);
    return found ? found->lastSender() : "";
  }
  int64_t latestIdOf(const std::string& room, std::string_view text) const override {
    const Room* found = rooms_.find(room);
    return found ? found->latestIdOf(text) : 0;
  }

  void forgetPlayer(const std::string& player) override {
    rooms_.forget(player);
    for (const sdk::Pid other : players_.all()) stopIgnoring(other, player);
    settings_.erase(player);
  }

 private:
  // ---- rooms ----
  Room* find(const Value& id) { return rooms_.find(id.asText()); }
  Room& readableRoom(const std::string& player, const Value& body) {
    Room* room = find(body["id"]);
    if (!room) refuse("objectDoesNotExist", "The Conversation does not exist.");
    if (!room->isPublic() && !room->isSubscribed(player)) refuseAccess("read");
    return *room;
  }
  Room& writableRoom(const std::string& player, const Value& body) {
    Room& room = readableRoom(player, body);
    if (!room.isSubscribed(player) || room.isBlocked(player)) refuseAccess("write");
    return room;
  }
  // The founder manages the conversation.
  Room& ownedRoom(const std::string& player, const Value& body) {
    Room& room = readableRoom(player, body);
    if (room.part("owners").find(player) == nullptr) refuseAccess("grant");
    return room;
  }
  [[noreturn]] static void refuseAccess(const char* permission) {
    refuse("accessDenied",
           std::string("Access Denied. The actor qid does not have the '") + permission + "' permission.");
  }

  Room& createRoom(const std::string& player, const Value& body) {
    const std::string id = body["id"].isText() ? std::string(body["id"].asText()) : base::Guid::random().text();
    if (id.empty() || id.size() > kMaxIdBytes) refuse("badInput", "The id is empty or too long.");
    if (base::writeJson(body["meta"]).size() > kMaxMetaBytes) refuse("badInput", "The metadata is too long.");
    const std::string access = body["accessType"].isText() ? std::string(body["accessType"].asText()) : "public";
    const auto others = body["subscribers"].isList() ? playersIn(body["subscribers"]) : std::vector<std::string>();
    Room& room = rooms_.add(Room(Room::newState(id, player, access, body["meta"])));
    room.part("owners").asMap().set(player, true);
    for (const std::string& other : others)
      room.part("subscribers").asMap().set(other, secondsNow());  // the caller saves
    return room;
  }
  void addSubscriber(Room& room, const std::string& player) {
    if (room.isSubscribed(player)) return;
    room.part("subscribers").asMap().set(player, secondsNow());
    room.part("invites").asMap().remove(player);
    rooms_.saveSoon(room);
  }
  Value roomView(Room& room, const std::string& player, const Value& body) {
    return room.shownTo(player, body["filters"], settings(player)["ignored"]);
  }
  void notify(const std::vector<std::string>& players, const char* type, const Room& room, const std::string& actor,
              const Value& details = Value::map()) {
    Value event = Value::map(
        {{"type", type}, {"conversationID", room.id()}, {"actor", actor}, {"timestamp", base::utcNow().unixSeconds()}});
    for (const auto& [key, value] : details.asMap()) event.asMap().set(key, value);
    realtime_.push(players, "conversation", event);
  }

  // ---- operations ----
  Value create(const std::string& player, const Value& body) {
    if (body["id"].isText() && find(body["id"])) refuse("objectExists", "The Conversation exists.");
    Room& room = createRoom(player, body);
    addSubscriber(room, player);
    rooms_.saveNow(room);
    return roomView(room, player, body);
  }
  Value get(const std::string& player, const Value& body) {
    const Value& ids = body["ids"];
    if (ids.isText()) return roomView(readableRoom(player, Value::map({{"id", ids}})), player, body);
    Value views = Value::map();
    for (const Value& id : limitedList(ids, kMaxRoomsShown)) {
      Room* room = find(id);
      const bool visible = room && (room->isPublic() || room->isSubscribed(player));
      views.asMap().set(id.asText(), visible ? roomView(*room, player, body) : Value());
    }
    return views;
  }
  Value join(const std::string& player, const Value& body) {
    Room* room = find(body["id"]);
    if (!room) {
      room = &createRoom(player, body);
      rooms_.saveSoon(*room);
    }
    if (!room->isPublic() && !room->isSubscribed(player)) refuseAccess("read");
    if (!room->isSubscribed(player)) {
      addSubscriber(*room, player);
      notify(room->subscribers(), "joinConversation", *room, player);
    }
    return roomView(*room, player, body);
  }
  Value subscribe(const std::string& player, const Value& body) {
    Room& room = readableRoom(player, body);
    addSubscriber(room, player);
    rooms_.saveNow(room);
    return roomView(room, player, body);
  }
  Value unsubscribe(const std::string& player, const Value& body) {
    Room& room = readableRoom(player, body);
    room.leave(player);
    rooms_.saveNow(room);
    notify(room.subscribers(), "leaveConversation", room, player);
    return roomView(room, player, body);
  }

  // It contains the name under which others see the sender.
  static void checkMeta(const Value& meta) {
    if (base::writeJson(meta).size() > kMaxMetaBytes) refuse("badInput", "The metadata is too long.");
    const Value& name = meta["_prefName"];
    if (!name.isNull() && (!name.isText() || !profaneIn(name.asText()).empty()))
      refuse("badInput", "There is no such player.");
  }
  Value message(const std::string& player, const Value& body) {
    Room& room = writableRoom(player, body);
    std::string text(body["text"].isText() ? body["text"].asText() : "");
    if (text.size() > kMaxMessageBytes) refuse("badInput", "The message is too long.");
    checkMeta(body["meta"]);
    const Value& filter = body["profanityFilterLocales"];
    const Value language = filter.isText() ? Value(base::shortened(filter.asText(), kMaxLanguageBytes)) : Value();
    if (filter.isText()) text = replaceProfane(text, starsFor);
    const int64_t id = sendMessage(room, player, text, body["meta"], language);
    messageReceived.raise(player, room.id());
    return messageResponse(room, id);
  }
  // Writes the message to disk, then sends it to everyone who wants it.
  int64_t sendMessage(Room& room, const std::string& player, const std::string& text, const Value& meta,
                      const Value& language, base::Flush flush = base::Flush::Now) {
    const Room before(room.state().clone());
    const int64_t id = room.addMessage(player, text, meta, language);
    try {
      rooms_.saveNow(room, flush);
    } catch (const base::IoError&) {  // or it would appear twice when the player tries again
      room = before;
      throw;
    }
    const Value& message = *room.message(id);
    std::vector<std::string> listeners = room.subscribers();
    std::erase_if(listeners, [&](const std::string& other) {
      return !realtime_.wasOnlineRecently(other) ||
             ignores(other, player);  // avoids reading the files of absent players
    });
    notify(listeners, "message", room, player,
           Value::map({{"messageID", id}, {"text", text}, {"meta", message["meta"]}, {"language", language}}));
    return id;
  }
  static Value messageResponse(const Room& room, int64_t id) {
    return Value::map({{"messages", Value::map({{std::to_string(id), *room.message(id)}})}});
  }
  const Value& existingMessage(Room& room, const Value& body) {
    const Value* message = room.message(body["messageID"].asInt());
    if (!message) refuse("objectDoesNotExist", "The Message does not exist.");
    return *message;
  }
  Value editMessage(const std::string& player, const Value& body) {
    Room& room = writableRoom(player, body);
    Value message = existingMessage(room, body);
    if (message["qid"].asText() != player) refuseAccess("write");
    if (!body["meta"].isMap()) refuse("badInput", "The metadata cannot be used.");
    checkMeta(body["meta"]);
    message.asMap().set("meta", body["meta"]);
    rooms_.saveNow(room);
    const int64_t id = body["messageID"].asInt();
    notify(room.subscribers(), "editMessage", room, player,
           Value::map({{"messageID", id},
                       {"text", message["text"]},
                       {"meta", message["meta"]},
                       {"language", message["language"]}}));
    return messageResponse(room, id);
  }
  Value markRead(const std::string& player, const Value& body) {
    Room& room = readableRoom(player, body);
    if (room.isSubscribed(player)) {
      room.markRead(player, body["messageID"].asInt());
      rooms_.saveSoon(room);
    }
    return Value::map({{"unread", Value::map({{player, room.unreadBy(player)}})}});
  }

  // ---- ignored players ----
  const Value& settings(const std::string& player) {
    const auto found = settings_.find(player);
    if (found != settings_.end()) return found->second;
    const auto blob = players_.readBlob(sdk::Pid(player), sdk::BlobType::Private, kChatSettings);
    return settings_[player] = blob ? base::parseJson(blob->Text) : Value::map({{"ignored", Value::map()}});
  }
  bool ignores(const std::string& player, const std::string& other) {
    try {
      return settings(player)["ignored"].find(other) != nullptr;
    } catch (const base::Error&) {  // an unreadable file must not stop the others' chat
      return false;
    }
  }
  void saveSettings(const std::string& player) {
    players_.writeBlob(sdk::Pid(player), sdk::BlobType::Private, {kChatSettings, base::writeJson(settings_[player])});
  }
  void stopIgnoring(sdk::Pid player, const std::string& other) {
    const std::string id = player.ToString();
    if (!players_.readBlob(player, sdk::BlobType::Private, kChatSettings) || !ignores(id, other)) return;
    settings(id)["ignored"].asMap().remove(other);
    saveSettings(id);
  }
  Value ignoreUsers(const std::string& player, const Value& body) {
    const Value& chatSettings = settings(player);
    for (const std::string& other : playersIn(body["offensiveQIDs"]))
      chatSettings["ignored"].asMap().set(other, secondsNow());
    saveSettings(player);
    return Value::map();
  }
  Value acknowledgeUsers(const std::string& player, const Value& body) {
    const Value& chatSettings = settings(player);
    if (body["offensiveQIDs"].isText()) return Value::map({{player, chatSettings["ignored"]}});  // requests the list
    for (const std::string& other : playersIn(body["offensiveQIDs"])) chatSettings["ignored"].asMap().remove(other);
    saveSettings(player);
    return Value::map();
  }

  Value hideUsers(const std::string& player, const Value& body) { return markPlayers("hidden", true, player, body); }
  Value showUsers(const std::string& player, const Value& body) { return markPlayers("hidden", false, player, body); }
  Value markPlayers(const char* part, bool set, const std::string& player, const Value& body) {
    Room& room = ownedRoom(player, body);
    for (const std::string& other : playersIn(body["offensiveQIDs"])) {
      room.part(part).asMap().remove(other);
      if (set) room.part(part).asMap().set(other, true);
    }
    rooms_.saveNow(room);
    return roomView(room, player, body);
  }
  Value removePlayers(const std::string& player, const Value& body) {
    Room& room = ownedRoom(player, body);
    const std::vector<std::string> removed = playersIn(body["qids"]);
    for (const std::string& other : removed) room.leave(other);
    rooms_.saveNow(room);
    notify(room.subscribers(), "removedPlayersFromChat", room, player, Value::map({{"qid", body["qids"]}}));
    notify(removed, "removePlayer", room, player);
    return Value::map({{"conversationID", room.id()}, {"removedQIDs", body["qids"]}});
  }
  Value reportUsers(const std::string& player, const Value& body) {
    backend_.recordReceived(name(), Value::map({{"reportedBy", player}, {"report", body}}));
    return roomView(readableRoom(player, body), player, body);
  }
  Value reportMessage(const std::string& player, const Value& body) {
    Room& room = readableRoom(player, body);
    existingMessage(room, body);
    backend_.recordReceived(name(), Value::map({{"reportedBy", player}, {"report", body}}));
    return messageResponse(room, body["messageID"].asInt());
  }
  Value reserved(const std::string&, const Value&) { refuseAccess("delete"); }

  // ---- lists, data, invitations ----
  Value subscribedRooms(const std::string& player, const Value& body) {
    const Value& filters = body["filters"];
    constexpr int64_t kUsualPageSize = 10, kMaxPageSize = 50;
    const int64_t size = std::clamp<int64_t>(
        filters["pageSize"].isNull() ? kUsualPageSize : filters["pageSize"].asInt(), 1, kMaxPageSize);
    const int64_t skip =
        size * std::max<int64_t>(filters["pageNumber"].isNull() ? 0 : filters["pageNumber"].asInt(), 0);
    Value info = Value::list();
    int64_t index = 0;
    for (const auto& [id, room] : rooms_.all()) {
      if (!room.isSubscribed(player) || index++ < skip || info.asList().size() >= static_cast<size_t>(size)) continue;
      const Value view = room.shownTo(player, Value::map({{"range", Value::map({{"limit", 1}})}}), {});
      Value summary = Value::map({{"convId", id},
                                  {"creationTime", view["creationTime"]},
                                  {"modifiedTime", view["modifiedTime"]},
                                  {"unreadMsgCount", room.unreadBy(player)},
                                  {"meta", view["meta"]}});
      for (const auto& [number, last] : view["messages"].asMap()) {
        Value message = last.clone();
        message.asMap().set("messageID", numberIn(number).value_or(0));
        summary.asMap().set("lastMessage", message);
      }
      Value members = Value::list();
      for (const std::string& other : room.subscribers()) members.asList().push_back(other);
      summary.asMap().set("subscribers", members);
      info.asList().push_back(summary);
    }
    return Value::map({{"info", info}});
  }
  Value editMeta(const std::string& player, const Value& body) {
    Room& room = ownedRoom(player, body);
    if (base::writeJson(body["meta"]).size() > kMaxMetaBytes) refuse("badInput", "The metadata is too long.");
    room.part("meta") = body["meta"].isMap() ? body["meta"] : Value::map();
    rooms_.saveNow(room);
    notify(room.subscribers(), "editConversation", room, player, Value::map({{"meta", room.part("meta")}}));
    return Value::map({{"conversationID", room.id()}, {"audience", "1:Many"}, {"modifiedTime", secondsNow()}});
  }

  Value invite(const std::string& player, const Value& body) {
    Room& room = writableRoom(player, body);
    Value invited = Value::list(), existing = Value::list(), subscribed = Value::list(), refused = Value::list();
    std::vector<std::string> newlyInvited;
    for (const std::string& other : playersIn(body["qids"])) {
      if (room.isSubscribed(other)) {
        subscribed.asList().push_back(other);
      } else if (room.part("invites").find(other)) {
        existing.asList().push_back(other);
      } else if (ignores(other, player)) {
        refused.asList().push_back(other);
      } else {
        room.part("invites").asMap().set(other, Value::map({{"by", player}, {"time", secondsNow()}}));
        invited.asList().push_back(other);
        newlyInvited.push_back(other);
      }
    }
    rooms_.saveNow(room);
    notify(newlyInvited, "invite", room, player);
    return Value::map({{"conversationID", room.id()},
                       {"invitedQIDs", invited},
                       {"existingInvites", existing},
                       {"subscribedUsers", subscribed},
                       {"blockedByUsers", refused},
                       {"timestamp", secondsNow()}});
  }
  Value cancelInvite(const std::string& player, const Value& body) {
    Room& room = writableRoom(player, body);
    Value cancelled = Value::list(), missing = Value::list();
    for (const std::string& other : playersIn(body["qids"])) {
      const bool isOwnInvite = room.part("invites")[other]["by"] == Value(player);
      if (isOwnInvite) room.part("invites").asMap().remove(other);
      (isOwnInvite ? cancelled : missing).asList().push_back(other);
    }
    rooms_.saveNow(room);
    notify(playersIn(cancelled), "cancelInvite", room, player);
    return Value::map(
        {{"conversationID", room.id()}, {"cancelledInvites", cancelled}, {"unavailableInvites", missing}});
  }
  Value answerInvite(const std::string& player, const Value& body, bool accepts) {
    Room* room = find(body["id"]);
    const Value invitation = room ? room->part("invites")[player] : Value();
    if (!invitation.isMap()) refuse("badInput", "no pending invite available");
    room->part("invites").asMap().remove(player);
    if (accepts) addSubscriber(*room, player);
    rooms_.saveNow(*room);
    notify({std::string(invitation["by"].asText())}, accepts ? "accept" : "decline", *room, player);
    return Value::map();
  }
  Value accept(const std::string& player, const Value& body) { return answerInvite(player, body, true); }
  Value decline(const std::string& player, const Value& body) { return answerInvite(player, body, false); }
  Value pendingInvites(
      const std::function<std::optional<std::string>(const std::string& invited, const Value& invite)>& partnerOf) {
    Value invites = Value::map();
    for (auto& [id, room] : rooms_.all()) {
      Value players = Value::map();
      for (const auto& [invited, invite] : room.part("invites").asMap()) {
        if (const auto other = partnerOf(std::string(std::string_view(invited)), invite))
          players.asMap().set(*other, invite["time"]);
      }
      if (!players.asMap().empty()) invites.asMap().set(id, players);
    }
    return Value::map({{"pendingInvites", invites}});
  }
  Value incomingInvites(const std::string& player, const Value&) {
    return pendingInvites([&](const std::string& invited, const Value& invite) {
      return invited == player ? std::optional(std::string(invite["by"].asText())) : std::nullopt;
    });
  }
  Value outgoingInvites(const std::string& player, const Value&) {
    return pendingInvites([&](const std::string& invited, const Value& invite) {
      return invite["by"].asText() == player ? std::optional(invited) : std::nullopt;
    });
  }

  Value languages(const std::string&, const Value&) {
    return Value::map(
        {{"en", "English"}, {"de", "Deutsch"}, {"es", "Español"}, {"fr", "Français"}, {"it", "Italiano"}});
  }
  Value ownSettings(const std::string& player, const Value&) { return Value::map({{player, settings(player)}}); }
  Value setSettings(const std::string& player, const Value& body) {
    const Value& chatSettings = settings(player);
    if (body["language"].isText())
      chatSettings.asMap().set("language", base::shortened(body["language"].asText(), kMaxLanguageBytes));
    if (!body["translationEnabled"].isNull())
      chatSettings.asMap().set("translationEnabled", body["translationEnabled"].asBool());
    saveSettings(player);
    return ownSettings(player, body);
  }

  Backend& backend_;
  Players& players_;
  Realtime& realtime_;
  Rooms rooms_;
  std::map<std::string, Value> settings_;
};

}  // namespace

std::unique_ptr<Service> makeConversation(Backend& backend) { return std::make_unique<Conversation>(backend); }

}  // namespace backend
