// Chat. A message is written to disk before it is confirmed and sent to all subscribers, including the sender.
#include <algorithm>

#include "backend/front/backend.h"
#include "backend/game/neighbours.h"
#include "backend/players/records.h"
#include "backend/services/chat.h"
#include "backend/services/chat_settings.h"
#include "backend/services/profane_words.h"
#include "backend/services/realtime.h"
#include "backend/services/rooms.h"
#include "base/data/guid.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {
namespace {

using base::Value;

// These limits count bytes, not characters: 1000 letters of two bytes each just fit into a
// message. Metadata is measured as the JSON it is written as.
constexpr size_t kMaxMessageBytes = 2000, kMaxMetaBytes = 4000, kMaxIdBytes = 200, kMaxRoomsShown = 50;

// Answers the game's calls and, as Chat, those of other services. Most changes take one path: a
// method of rooms_ finds the room and checks what the player may do, the handler changes its own
// copy, saveNow stores the copy, and notify tells the players concerned. A refusal on the way thus
// leaves the stored room as it was, and nobody hears of a change before saveNow has returned. The
// handlers join and markRead differ: they change the stored room in place and use saveSoon.
class Conversation : public Service, public Chat {
 public:
  // Players and Realtime must be in the backend already, as the results of find are used
  // unchecked.
  explicit Conversation(Backend& backend)
      : Service("conversation"),
        backend_(backend),
        realtime_(*backend.find<Realtime>()),
        settings_(*backend.find<Players>()),
        rooms_(backend.find<Players>()->folder()) {
    serve("create", &Conversation::create);
    serve("get", &Conversation::get);
    serve("join", &Conversation::join);
    serve("subscribe", &Conversation::subscribe);
    serve("unsubscribe", &Conversation::unsubscribe);
    serve("getSubscribedConversations", &Conversation::subscribedRooms);
    serve("editConversationMeta", &Conversation::editMeta);

    serve("message", &Conversation::message);
    serve("editMessage", &Conversation::editMessage);
    serve("markRead", &Conversation::markRead);
    serve("reportMessage", &Conversation::reportMessage);

    serve("invite", &Conversation::invite);
    serve("cancelInvite", &Conversation::cancelInvite);
    serve("accept", &Conversation::accept);
    serve("decline", &Conversation::decline);
    serve("getIncomingPendingInvites", &Conversation::incomingInvites);
    serve("getOutgoingPendingInvites", &Conversation::outgoingInvites);

    serve("hideUsers", &Conversation::hideUsers);
    serve("showUsers", &Conversation::showUsers);
    serve("removePlayers", &Conversation::removePlayers);
    serve("reportUsers", &Conversation::reportUsers);
    // These operations exist for the game but are refused for everybody, with the same access
    // error.
    for (const char* operation : {"remove", "removeMessage", "blockUsers", "unblockUsers"})
      serve(operation, &Conversation::refuseAll);

    // Handlers of settings_ take the same parameters as those of this class, so they are
    // registered directly, with settings_ as the owner.
    serve("ignoreUsers", &ChatSettings::ignoreUsers, settings_);
    serve("acknowledgeUsers", &ChatSettings::acknowledgeUsers, settings_);
    // One handler is enough for both names, as the answer contains all settings of the player.
    for (const char* operation : {"getUserLanguage", "getUserTranslationStatus"})
      serve(operation, &ChatSettings::get, settings_);
    for (const char* operation : {"setUserLanguage", "setUserTranslationStatus"})
      serve(operation, &ChatSettings::set, settings_);
    serve("listSupportedLanguages", &Conversation::languages);
    // Needed for the changes that join and markRead leave to saveSoon.
    rooms_.writePeriodically(backend.loop());
  }

  // For other services, which are not checked as a device is: neither the player's rights nor the
  // length of the text matter, and no words are replaced. It does not raise messageReceived, so a
  // listener can answer through it without setting itself off.
  void sendMessage(const std::string& player, const std::string& room, const std::string& text,
                   const Value& meta) override {
    const Room* found = rooms_.find(room);
    Room changed = found ? *found : newRoom(player, Value::map({{"id", room}}));
    addSubscriber(changed, player);
    // The game waits for the first greetings. They can be said again, but not what players have written.
    const bool areAlone = std::ranges::all_of(changed.subscribers(), isNeighbour);
    // The sender was added above and counts as well: with one real player in the room, the message
    // is flushed at once.
    sendMessage(changed, player, text, meta, "en", areAlone ? base::Flush::Later : base::Flush::Now);
  }
  bool isEmpty(const std::string& room) const override { return roomOrEmpty(room).isEmpty(); }
  bool hasRecentMessageFrom(const std::string& player, const std::string& room) const override {
    return roomOrEmpty(room).hasRecentMessageFrom(player);
  }
  Value lastMessage(const std::string& room) const override { return roomOrEmpty(room).lastMessage(); }
  int64_t latestIdOf(const std::string& room, std::string_view text) const override {
    return roomOrEmpty(room).latestIdOf(text);
  }

  void forgetPlayer(const std::string& player) override {
    rooms_.forget(player);
    settings_.forget(player);
  }

 private:
  // Registers a handler under "conversation/" and the operation's name. The acting player comes
  // from call.player() and is never read from the body, so a body cannot speak for someone else.
  // The owner is captured by reference and must live as long as the service; here it is the
  // service itself or its member.
  template <class Owner>
  void serve(const char* operation, Value (Owner::*handler)(const std::string& player, const Value& body),
             Owner& owner) {
    on("POST", std::string("conversation/") + operation, [handler, &owner](const Call& call) {
      const std::string player = call.player();
      return plainResponse((owner.*handler)(player, call.json()));
    });
  }
  void serve(const char* operation, Value (Conversation::*handler)(const std::string& player, const Value& body)) {
    serve(operation, handler, *this);
  }

  // A missing room reads like one without messages, so the queries of Chat need no null check and
  // create no room.
  const Room& roomOrEmpty(const std::string& id) const {
    const Room* room = rooms_.find(id);
    return room ? *room : emptyRoom_;
  }

  // ---- rooms ----
  Value create(const std::string& player, const Value& body) {
    // Just an id from the caller is looked up; without one, newRoom makes a random id. The check
    // keeps create from taking over a room that others already use.
    if (body["id"].isText() && rooms_.find(body["id"].asText())) refuseChat("objectExists", "The Conversation exists.");
    Room room = newRoom(player, body);
    addSubscriber(room, player);
    rooms_.saveNow(room);
    return roomView(room, player, body);
  }
  // One id as text gives one view, or a refusal. A list gives a map by id, in which null stands
  // both for a missing room and for one the player may not read, so a single bad id does not spoil
  // the others.
  Value get(const std::string& player, const Value& body) {
    const Value& ids = body["ids"];
    if (ids.isText()) return roomView(rooms_.readableBy(player, ids), player, body);
    Value views = Value::map();
    for (const Value& id : limitedList(ids, kMaxRoomsShown)) {
      const Room* room = rooms_.find(id.asText());
      views.asMap().set(id.asText(), room && room->isReadableBy(player) ? roomView(*room, player, body) : Value());
    }
    return views;
  }
  // Unlike subscribe, this creates a missing room, with the player as its owner. Both pointers
  // lead to the stored room, so the changes take effect there without a copy.
  Value join(const std::string& player, const Value& body) {
    Room* room = rooms_.find(body["id"].asText());
    if (!room) {
      room = &rooms_.add(newRoom(player, body));
      rooms_.saveSoon(*room);
    }
    if (!room->isReadableBy(player)) refuseChatAccess("read");
    // Joining again changes nothing and sends no event. On the first time the player is added
    // before notify, so the event goes to them too.
    if (!room->isSubscribed(player)) {
      addSubscriber(*room, player);
      rooms_.saveSoon(*room);
      notify(room->subscribers(), "joinConversation", *room, player);
    }
    return roomView(*room, player, body);
  }
  Value subscribe(const std::string& player, const Value& body) {
    Room room = rooms_.readableBy(player, body["id"]);
    addSubscriber(room, player);
    rooms_.saveNow(room);
    return roomView(room, player, body);
  }
  Value unsubscribe(const std::string& player, const Value& body) {
    Room room = rooms_.readableBy(player, body["id"]);
    room.leave(player);
    rooms_.saveNow(room);
    // The subscribers are listed after the player has left, so the player gets the response but no
    // event.
    notify(room.subscribers(), "leaveConversation", room, player);
    return roomView(room, player, body);
  }
  // A page of the player's conversations, each with its last message.
  Value subscribedRooms(const std::string& player, const Value& body) {
    const auto number = [&](const char* name, int64_t usual) {
      const Value& given = body["filters"][name];
      return given.isNull() ? usual : given.asInt();
    };
    // A size of 500 becomes 50, and 0 becomes 1. Pages count from 0, and a negative number means
    // the first: page 2 with a size of 10 skips 20 rooms.
    const int64_t size = std::clamp<int64_t>(number("pageSize", 10), 1, 50);
    const int64_t skip = size * std::max<int64_t>(number("pageNumber", 0), 0);
    Value page = Value::list();
    int64_t index = 0;
    for (const auto& [id, room] : rooms_.all()) {
      // The order of the conditions matters: index must go up for the player's own rooms alone,
      // and also for those that are skipped. With a skip of 20 and a size of 10, the rooms with
      // index 20 to 29 are taken.
      if (room.isSubscribed(player) && index++ >= skip && page.asList().size() < static_cast<size_t>(size))
        page.asList().push_back(summaryOf(room, player));
    }
    return Value::map({{"info", page}});
  }
  static Value summaryOf(const Room& room, const std::string& player) {
    // The limit of 1 leaves the last message as the single one in the view, so the loop below runs
    // once, or not at all in a room without messages.
    const Value view = room.shownTo(player, Value::map({{"range", Value::map({{"limit", 1}})}}), {});
    const std::vector<std::string> subscribers = room.subscribers();
    Value summary = Value::map({{"convId", room.id()},
                                {"creationTime", view["creationTime"]},
                                {"modifiedTime", view["modifiedTime"]},
                                {"unreadMsgCount", room.unreadBy(player)},
                                {"meta", view["meta"]},
                                {"subscribers", base::ValueList(subscribers.begin(), subscribers.end())}});
    for (const auto& [id, last] : view["messages"].asMap()) {
      Value message = last;
      message.asMap().set("messageID", numberIn(id).value_or(0));
      summary.asMap().set("lastMessage", message);
    }
    return summary;
  }
  Value editMeta(const std::string& player, const Value& body) {
    Room room = rooms_.managedBy(player, body["id"]);
    if (base::writeJson(body["meta"]).size() > kMaxMetaBytes) refuseChat("badInput", "The metadata is too long.");
    // Anything but a map clears the metadata, so this part is a map afterwards, whatever the body
    // held.
    room.part("meta") = body["meta"].isMap() ? body["meta"] : Value::map();
    rooms_.saveNow(room);
    notify(room.subscribers(), "editConversation", room, player, Value::map({{"meta", room.part("meta")}}));
    return Value::map({{"conversationID", room.id()}, {"audience", "1:Many"}, {"modifiedTime", secondsNow()}});
  }

  // Builds a room without storing it; the callers do that. The player becomes its owner here, but
  // the callers also have to add them with addSubscriber. Other subscribers named in the body are
  // entered directly, without an invitation.
  static Room newRoom(const std::string& player, const Value& body) {
    const std::string id = body["id"].isText() ? std::string(body["id"].asText()) : base::Guid::random().text();
    if (id.empty() || id.size() > kMaxIdBytes) refuseChat("badInput", "The id is empty or too long.");
    if (base::writeJson(body["meta"]).size() > kMaxMetaBytes) refuseChat("badInput", "The metadata is too long.");
    const std::string access = body["accessType"].isText() ? std::string(body["accessType"].asText()) : "public";
    const auto others = body["subscribers"].isList() ? playersIn(body["subscribers"]) : std::vector<std::string>();
    Room room(Room::newState(id, player, access, body["meta"]));
    room.part("owners").asMap().set(player, true);
    for (const std::string& other : others) room.part("subscribers").asMap().set(other, secondsNow());
    return room;
  }
  // Subscribing also settles an open invitation, which would otherwise stay in the lists of
  // pending ones. The early return keeps the time at which an existing subscriber came.
  static void addSubscriber(Room& room, const std::string& player) {
    if (room.isSubscribed(player)) return;
    room.part("subscribers").asMap().set(player, secondsNow());
    room.part("invites").asMap().remove(player);
  }
  // Not const, because ignoredBy may have to read the player's settings first. It throws if they
  // cannot be parsed.
  Value roomView(const Room& room, const std::string& player, const Value& body) {
    return room.shownTo(player, body["filters"], settings_.ignoredBy(player));
  }
  void notify(const std::vector<std::string>& players, const char* type, const Room& room, const std::string& actor,
              const Value& details = Value::map()) {
    Value event = Value::map(
        {{"type", type}, {"conversationID", room.id()}, {"actor", actor}, {"timestamp", base::utcNow().unixSeconds()}});
    // Details are set last, so a key such as "type" or "actor" among them would replace the value
    // above.
    for (const auto& [key, value] : details.asMap()) event.asMap().set(key, value);
    realtime_.push(players, "conversation", event);
  }

  // ---- messages ----
  Value message(const std::string& player, const Value& body) {
    // A copy, which the steps below check and fill in order. A repeated message is recognised by
    // the guid in its metadata and answered with the stored one, before anything is saved, pushed
    // or raised a second time.
    Room room = rooms_.writableBy(player, body["id"]);
    // A body without a text counts as an empty message, not as an error.
    std::string text(body["text"].isText() ? body["text"].asText() : "");
    if (text.size() > kMaxMessageBytes) refuseChat("badInput", "The message is too long.");
    checkMeta(body["meta"]);
    // The answer was lost, and the game sends the message again.
    if (const int64_t known = room.idOf(player, body["meta"]["guid"]); known > 0) return messageResponse(room, known);
    // If the game gives a locale, words are replaced, whichever locale it is; its shortened name
    // is kept as the language of the message. Without one, the text stays as it is and the
    // language is null.
    const Value& filter = body["profanityFilterLocales"];
    const Value language =
        filter.isText() ? Value(base::shortened(filter.asText(), ChatSettings::kMaxLanguageBytes)) : Value();
    if (filter.isText()) text = replaceProfane(text, starsFor);
    const int64_t id = sendMessage(room, player, text, body["meta"], language);
    // Raised after the message is stored, so that a listener who looks into the room finds it
    // there.
    messageReceived.raise(player, room.id());
    // This is still the call's own copy, so the message is in it whatever a listener has done to
    // the stored room since.
    return messageResponse(room, id);
  }
  // Changes just the metadata; a new text in the body is not used. The right to write in the room
  // is not enough, as the message must be the player's own.
  Value editMessage(const std::string& player, const Value& body) {
    Room room = rooms_.writableBy(player, body["id"]);
    if (existingMessage(room, body)["qid"].asText() != player) refuseChatAccess("write");
    if (!body["meta"].isMap()) refuseChat("badInput", "The metadata cannot be used.");
    checkMeta(body["meta"]);
    const int64_t id = body["messageID"].asInt();
    // The entry exists, since existingMessage has found the same id in this copy.
    Value& message = room.part("messages").asMap().at(std::to_string(id));
    message.asMap().set("meta", body["meta"]);
    rooms_.saveNow(room);
    notify(room.subscribers(), "editMessage", room, player,
           Value::map({{"messageID", id},
                       {"text", message["text"]},
                       {"meta", message["meta"]},
                       {"language", message["language"]}}));
    return messageResponse(room, id);
  }
  // Works on the stored room through a reference. Saving it later is enough: if the mark is lost,
  // messages merely show as unread again.
  Value markRead(const std::string& player, const Value& body) {
    Room& room = rooms_.readableBy(player, body["id"]);
    // A reader who has not subscribed gets a count as well, but leaves no mark in the room.
    if (room.isSubscribed(player)) {
      room.markRead(player, body["messageID"].asInt());
      rooms_.saveSoon(room);
    }
    return Value::map({{"unread", Value::map({{player, room.unreadBy(player)}})}});
  }
  Value reportMessage(const std::string& player, const Value& body) {
    Room& room = rooms_.readableBy(player, body["id"]);
    // Called for its refusal: an unknown message is not recorded, and messageResponse below needs
    // one that exists.
    existingMessage(room, body);
    backend_.recordReceived(name(), Value::map({{"reportedBy", player}, {"report", body}}));
    return messageResponse(room, body["messageID"].asInt());
  }

  // It contains the name under which others see the sender.
  static void checkMeta(const Value& meta) {
    if (base::writeJson(meta).size() > kMaxMetaBytes) refuseChat("badInput", "The metadata is too long.");
    // A missing name is accepted. One that is not a text or has a profane word is refused, while
    // such words in a message are replaced.
    const Value& name = meta["_prefName"];
    if (!name.isNull() && (!name.isText() || !profaneIn(name.asText()).empty()))
      refuseChat("badInput", "There is no such player.");
  }
  // Writes the message to disk, then sends it to everyone who wants it.
  int64_t sendMessage(Room& room, const std::string& player, const std::string& text, const Value& meta,
                      const Value& language, base::Flush flush = base::Flush::Now) {
    const int64_t id = room.addMessage(player, text, meta, language);
    // If the write throws, nobody has been told of the message yet.
    rooms_.saveNow(room, flush);
    const Value& message = *room.message(id);
    std::vector<std::string> listeners = room.subscribers();
    // This narrows the push alone. The message is stored for the whole room, so an absent player
    // finds it there later.
    std::erase_if(listeners, [&](const std::string& other) {
      // In this order, so that the files of absent players are not read.
      return !realtime_.wasOnlineRecently(other) || settings_.ignores(other, player);
    });
    notify(listeners, "message", room, player,
           Value::map({{"messageID", id}, {"text", text}, {"meta", message["meta"]}, {"language", language}}));
    return id;
  }
  // The id must be that of a message in this room, as the pointer is not checked. In the response
  // it is a key and therefore text.
  static Value messageResponse(const Room& room, int64_t id) {
    return Value::map({{"messages", Value::map({{std::to_string(id), *room.message(id)}})}});
  }
  // Since refuseChat does not return, the pointer is not null below it. The result refers into the
  // given room and is valid no longer than that copy.
  const Value& existingMessage(Room& room, const Value& body) {
    const Value* message = room.message(body["messageID"].asInt());
    if (!message) refuseChat("objectDoesNotExist", "The Message does not exist.");
    return *message;
  }

  // ---- invitations ----
  Value invite(const std::string& player, const Value& body) {
    Room room = rooms_.writableBy(player, body["id"]);
    // Each player named goes into exactly one of these lists. Being subscribed counts before an
    // open invitation, and the question of ignoring comes last, as it may have to read a file.
    Value invited = Value::list(), existing = Value::list(), subscribed = Value::list(), refused = Value::list();
    for (const std::string& other : playersIn(body["qids"])) {
      if (room.isSubscribed(other)) {
        subscribed.asList().push_back(other);
      } else if (room.part("invites").find(other)) {
        existing.asList().push_back(other);
      } else if (settings_.ignores(other, player)) {
        refused.asList().push_back(other);
      } else {
        room.part("invites").asMap().set(other, Value::map({{"by", player}, {"time", secondsNow()}}));
        invited.asList().push_back(other);
      }
    }
    rooms_.saveNow(room);
    // Players who were invited before hear nothing again, and neither do those who ignore the
    // inviter. The response tells the inviter about both.
    notify(playersIn(invited), "invite", room, player);
    return Value::map({{"conversationID", room.id()},
                       {"invitedQIDs", invited},
                       {"existingInvites", existing},
                       {"subscribedUsers", subscribed},
                       {"blockedByUsers", refused},
                       {"timestamp", secondsNow()}});
  }
  Value cancelInvite(const std::string& player, const Value& body) {
    Room room = rooms_.writableBy(player, body["id"]);
    Value cancelled = Value::list(), missing = Value::list();
    for (const std::string& other : playersIn(body["qids"])) {
      // An invitation can be taken back just by the player who sent it. One from somebody else and
      // one that does not exist both end up as unavailable.
      const bool isOwnInvite = room.part("invites")[other]["by"] == Value(player);
      if (isOwnInvite) room.part("invites").asMap().remove(other);
      (isOwnInvite ? cancelled : missing).asList().push_back(other);
    }
    rooms_.saveNow(room);
    notify(playersIn(cancelled), "cancelInvite", room, player);
    return Value::map(
        {{"conversationID", room.id()}, {"cancelledInvites", cancelled}, {"unavailableInvites", missing}});
  }
  Value accept(const std::string& player, const Value& body) { return answerInvite(player, body, true); }
  Value decline(const std::string& player, const Value& body) { return answerInvite(player, body, false); }
  // Accepting and declining differ in two things: whether the player is subscribed, and which
  // event the inviter gets. Either way the invitation is used up, so a second answer is refused.
  Value answerInvite(const std::string& player, const Value& body, bool accepts) {
    // Found without a check of rights, as the invitation itself gives the right to answer.
    const Room* found = rooms_.find(body["id"].asText());
    // Taken by value, because "by" is needed for the event after the invitation has been removed
    // and the room saved. A missing room gives null, so the check below also makes sure that found
    // can be dereferenced.
    const Value invitation = found ? found->state()["invites"][player] : Value();
    if (!invitation.isMap()) refuseChat("badInput", "no pending invite available");
    Room room = *found;
    room.part("invites").asMap().remove(player);
    if (accepts) addSubscriber(room, player);
    rooms_.saveNow(room);
    notify({std::string(invitation["by"].asText())}, accepts ? "accept" : "decline", room, player);
    return Value::map();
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
  // Goes through the invitations of all rooms; partnerOf picks those that concern the player and
  // names the other side. If 1001 has invited 1002, the incoming list of 1002 shows 1001, and the
  // outgoing list of 1001 shows 1002, both with the time. Rooms without a match are left out.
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

  // ---- the players of a room ----
  Value hideUsers(const std::string& player, const Value& body) { return setHidden(player, body, true); }
  Value showUsers(const std::string& player, const Value& body) { return setHidden(player, body, false); }
  // For those who manage the room. Unlike ignoring, which is one player's own choice, the mark is
  // stored in the room. It removes neither messages nor subscriptions, so showUsers can undo it.
  Value setHidden(const std::string& player, const Value& body, bool isHidden) {
    Room room = rooms_.managedBy(player, body["id"]);
    for (const std::string& other : playersIn(body["offensiveQIDs"])) {
      if (isHidden)
        room.part("hidden").asMap().set(other, true);
      else
        room.part("hidden").asMap().remove(other);
    }
    rooms_.saveNow(room);
    return roomView(room, player, body);
  }
  Value removePlayers(const std::string& player, const Value& body) {
    Room room = rooms_.managedBy(player, body["id"]);
    const std::vector<std::string> removed = playersIn(body["qids"]);
    for (const std::string& other : removed) room.leave(other);
    rooms_.saveNow(room);
    // Two events are needed: the first tells those who remain who was removed, and the second goes
    // to the removed players, who are no longer among the subscribers.
    notify(room.subscribers(), "removedPlayersFromChat", room, player, Value::map({{"qid", body["qids"]}}));
    notify(removed, "removePlayer", room, player);
    return Value::map({{"conversationID", room.id()}, {"removedQIDs", body["qids"]}});
  }
  Value reportUsers(const std::string& player, const Value& body) {
    // Recorded before the room is looked up, so the report is kept even if the player may not read
    // the room and the call is refused.
    backend_.recordReceived(name(), Value::map({{"reportedBy", player}, {"report", body}}));
    return roomView(rooms_.readableBy(player, body["id"]), player, body);
  }

  // Needs no return, as refuseChatAccess does not come back.
  Value refuseAll(const std::string&, const Value&) { refuseChatAccess("delete"); }
  Value languages(const std::string&, const Value&) {
    return Value::map(
        {{"en", "English"}, {"de", "Deutsch"}, {"es", "Español"}, {"fr", "Français"}, {"it", "Italiano"}});
  }

  Backend& backend_;
  Realtime& realtime_;
  ChatSettings settings_;
  Rooms rooms_;
  // Has no id and no messages, and is never changed or added to rooms_.
  const Room emptyRoom_{Room::newState("", "", "", {})};
};

}  // namespace

std::unique_ptr<Service> makeConversation(Backend& backend) { return std::make_unique<Conversation>(backend); }

}  // namespace backend
