/*
 * Keeps the chat's conversations in memory as nested values, each mirrored in a JSON file. A room
 * edits just its own state and knows nothing of the disk; the collection loads the files, checks
 * what a player may do, and writes. A call that changes a room takes a copy, edits it and hands it
 * to `saveNow`, which replaces the stored room once the file is written. Lesser changes are made
 * to the stored room itself and announced with `saveSoon`, which writes them later by id. Failed
 * checks leave by throwing a `Refusal`.
 */
#include "backend/services/rooms.h"

#include "backend/front/responses.h"
#include "backend/players/json_file.h"
#include "backend/players/records.h"
#include "base/tasks/clock.h"
#include "sdk/net/player_ids.h"

namespace backend {

using base::Value;

static constexpr const char* kConversations = "conversations";
// The byte limit counts the messages as written in JSON, with their sender, time and meta, not
// just their text.
static constexpr size_t kKeptMessages = 200, kKeptBytes = 100'000, kMaxUnsavedRooms = 100;

// Parts such as "read", "owners" or "invites" are absent from a new room; `part` makes them when
// they are first needed.
Value Room::newState(const std::string& id, const std::string& creator, const std::string& access, const Value& meta) {
  return Value::map({{"conversationID", id},
                     {"snid", static_cast<int32_t>(sdk::Snid::QisGameAccount)},
                     {"gameID", "1"},
                     {"accessType", access},
                     {"creator", creator},
                     {"creationTime", base::utcNow().unixSeconds()},  // not rounded: it distinguishes rooms
                     {"modifiedTime", secondsNow()},
                     {"lastMessage", 0},
                     {"meta", meta.isMap() ? meta : Value::map()},
                     {"subscribers", Value::map()},
                     {"messages", Value::map()}});
}

std::vector<std::string> Room::subscribers() const {
  std::vector<std::string> players;
  for (const auto& [player, since] : state_["subscribers"].asMap()) players.emplace_back(std::string_view(player));
  return players;
}

// Creates the part if it is missing or not a map, so even a lookup through it can change the
// state. The const methods read `state_` directly for that reason.
Value& Room::part(const char* name) {
  if (!state_[name].isMap()) state_.asMap().set(name, Value::map());
  return *state_.asMap().find(name);
}

// Numbers count up from "lastMessage", not from the messages still stored, so the number of a
// removed message is not given out again. The first is 1, which leaves 0 free to mean "none".
int64_t Room::addMessage(const std::string& player, const Value& text, const Value& meta, const Value& language) {
  const int64_t id = state_["lastMessage"].asInt() + 1;
  part("messages")
      .asMap()
      .set(std::to_string(id), Value::map({{"qid", player},
                                           {"creationTime", secondsNow()},
                                           {"text", text},
                                           {"meta", meta.isMap() ? meta : Value::map()},
                                           {"language", language}}));
  dropOldMessages();
  state_.asMap().set("lastMessage", id);
  state_.asMap().set("modifiedTime", secondsNow());
  return id;
}

// Limits the stored messages: all are written again with each new one, and read by everyone who joins.
void Room::dropOldMessages() {
  auto& messages = part("messages").asMap();
  // Sorted by number, because as text "10" would come before "9". The loop below also needs this
  // separate list, since it removes from the messages as it goes.
  std::map<int64_t, size_t, std::greater<>> sizes;  // the newest first
  for (const auto& [id, message] : messages) sizes[numberIn(id).value_or(0)] = base::writeJson(message).size();
  size_t count = 0, bytes = 0;
  for (const auto& [id, size] : sizes) {
    bytes += size;
    // The sum only grows, so once one message exceeds the limit, every older one goes too. With
    // sizes of 60,000, 30,000, 20,000 and 5,000 from the newest on, the sum passes 100,000 at the
    // third, and the last two are removed.
    if (++count > kKeptMessages || bytes > kKeptBytes) messages.remove(std::to_string(id));
  }
}

int64_t Room::latestIdOf(std::string_view text) const {
  int64_t latest = 0;
  for (const auto& [id, message] : state_["messages"].asMap()) {
    if (message["text"].asText() == text) latest = std::max(latest, numberIn(id).value_or(0));
  }
  return latest;
}

int64_t Room::idOf(const std::string& player, const Value& guid) const {
  // Without this, a call that brings no guid could match a message that has none either.
  if (!guid.isText()) return 0;
  for (const auto& [id, message] : state_["messages"].asMap()) {
    if (message["qid"].asText() == player && message["meta"]["guid"] == guid) return numberIn(id).value_or(0);
  }
  return 0;
}

Value Room::lastMessage() const {
  // The number may belong to a message that `forget` has removed; then the result is null although
  // the room is not empty.
  const Value* lastMessage = message(state_["lastMessage"].asInt());
  return lastMessage ? *lastMessage : Value();
}

bool Room::hasRecentMessageFrom(const std::string& player) const {
  constexpr int64_t kLatestMessages = 50;  // games ask for a few more
  const int64_t last = state_["lastMessage"].asInt();
  // Goes by numbers, so gaps left by removed messages count among the 50. If the last is 60, it
  // looks at 60 down to 11; in a short room, the numbers below 1 simply find nothing.
  for (int64_t id = last; id > last - kLatestMessages; --id) {
    const Value* recentMessage = message(id);
    if (recentMessage && (*recentMessage)["qid"].asText() == player) return true;
  }
  return false;
}

void Room::markRead(const std::string& player, int64_t upTo) {
  // The cap keeps a number that is too high from marking future messages as read. A lower number
  // than before moves the mark back.
  part("read").asMap().set(player, std::min(upTo, state_["lastMessage"].asInt()));
}

void Room::leave(const std::string& player) {
  // The read mark goes too, so a player who returns has all stored messages of others unread
  // again.
  for (const char* name : {"subscribers", "read"}) part(name).asMap().remove(player);
}

bool Room::forget(const std::string& player) {
  bool hasRemoved = false;
  for (const char* name : {"subscribers", "read", "invites", "owners", "hidden", "blocked"})
    hasRemoved |= part(name).asMap().remove(player);
  // Invites are searched a second time here: above, by the player they are stored under, now by
  // who sent them.
  for (const auto& [name, author] : {std::pair("messages", "qid"), std::pair("invites", "by")}) {
    // The ids are collected first, because removing entries inside the loop would disturb the
    // iteration.
    std::vector<std::string> ownIds;
    for (const auto& [id, entry] : part(name).asMap()) {
      if (entry[author].asText() == player) ownIds.emplace_back(std::string_view(id));
    }
    for (const std::string& id : ownIds) hasRemoved |= part(name).asMap().remove(id);
  }
  if (creator() != player) return hasRemoved;
  state_.asMap().set("creator", "");
  part("meta") = Value::map();  // the founder's own words
  return true;
}

// Counts stored messages of others above the player's mark. With the mark at 5, messages 4 to 8
// stored and 7 their own, the result is 2: numbers 6 and 8.
int64_t Room::unreadBy(const std::string& player) const {
  const Value* read = state_["read"].find(player);
  const int64_t upTo = read ? read->asInt() : 0;
  int64_t count = 0;
  for (const auto& [id, message] : state_["messages"].asMap()) {
    if (numberIn(id).value_or(0) > upTo && message["qid"].asText() != player) ++count;
  }
  return count;
}

// Builds a separate view with selected fields, so the lists of owners, hidden and blocked players
// stay out of it. The unread count covers the whole room, whatever range was asked for.
Value Room::shownTo(const std::string& player, const Value& filters, const Value& ignored) const {
  Value view = Value::map();
  for (const char* name :
       {"conversationID", "snid", "gameID", "creator", "creationTime", "modifiedTime", "meta", "subscribers"})
    view.asMap().set(name, state_[name]);

  const Value& range = filters["range"];
  const auto bound = [&](const char* name, int64_t otherwise) {
    return range[name].isNull() ? otherwise : range[name].asInt();
  };
  const int64_t begin = bound("begin", 0), end = bound("end", std::numeric_limits<int64_t>::max());
  std::map<int64_t, Value> selected;
  for (const auto& [key, message] : state_["messages"].asMap()) {
    const int64_t id = numberIn(key).value_or(0);
    if (id < begin || id > end) continue;
    Value visibleMessage = message;
    const std::string_view sender = message["qid"].asText();
    // The first reason that applies wins, so ignoring comes before hiding and blocking. The
    // message keeps its text and is only marked.
    const char* reason = ignored.find(sender)             ? "UserIgnored"
                         : state_["hidden"].find(sender)  ? "UserHidden"
                         : state_["blocked"].find(sender) ? "UserBlocked"
                                                          : nullptr;
    if (reason) visibleMessage.asMap().set("visibility", reason);
    selected.emplace(id, visibleMessage);
  }
  // When too many match, the oldest are left out: of messages 10 to 100 with a limit of 50, 51 to
  // 100 remain. A negative limit gives none.
  const auto limit = static_cast<size_t>(std::clamp<int64_t>(bound("limit", kKeptMessages), 0, kKeptMessages));
  Value messages = Value::map();
  while (selected.size() > limit) selected.erase(selected.begin());
  for (const auto& [id, message] : selected) messages.asMap().set(std::to_string(id), message);
  view.asMap().set("messages", messages);
  view.asMap().set("unread", Value::map({{player, unreadBy(player)}}));
  return view;
}

// ---- all of them ----

Rooms::Rooms(std::string folder)
    : folder_(std::move(folder)), delayedWrites_([this](const std::string& id, base::Flush flush) {
        if (const Room* room = find(id)) write(*room, flush);
      }) {
  for (Value& state : JsonFile::all(folder_, kConversations)) add(Room(std::move(state)));
}

// Returns the stored room itself, so edits through the reference take effect at once, before
// anything is written.
Room& Rooms::readableBy(const std::string& player, const Value& id) {
  Room* room = find(id.asText());
  if (!room) refuseChat("objectDoesNotExist", "The Conversation does not exist.");
  if (!room->isReadableBy(player)) refuseChatAccess("read");
  return *room;
}

Room Rooms::writableBy(const std::string& player, const Value& id) {
  Room& room = readableBy(player, id);
  // A public room can be read by everyone, but writing needs a subscription.
  if (!room.isSubscribed(player) || room.isBlocked(player)) refuseChatAccess("write");
  return room;
}

Room Rooms::managedBy(const std::string& player, const Value& id) {
  Room& room = readableBy(player, id);
  // Decided by the "owners" part, not by "creator": whoever creates a room must also enter its
  // owner there.
  if (!room.part("owners").find(player)) refuseChatAccess("grant");
  return room;
}

Room* Rooms::find(std::string_view id) {
  const auto found = rooms_.find(id);
  return found == rooms_.end() ? nullptr : &found->second;
}

void Rooms::forget(const std::string& player) {
  for (auto next = rooms_.begin(); next != rooms_.end();) {
    // The iterator moves on before the room is handled, so erasing this one does not break the
    // loop.
    const auto it = next++;
    Room room = it->second;
    const bool isFounder = room.creator() == player;
    if (!room.forget(player)) continue;
    // A room is deleted only if its founder is being forgotten and no subscriber remains;
    // otherwise the edited copy is saved.
    if (!isFounder || !room.subscribers().empty()) {
      saveNow(std::move(room));
      continue;
    }
    JsonFile(folder_, kConversations, room.id()).remove();
    delayedWrites_.remove(room.id());
    rooms_.erase(it);
  }
}

void Rooms::saveNow(Room room, base::Flush flush) {
  // The file comes first: if writing throws, the map still has the old room.
  write(room, flush);
  rooms_.insert_or_assign(room.id(), std::move(room));
}

void Rooms::write(const Room& room, base::Flush flush) {
  JsonFile(folder_, kConversations, room.id()).write(room.state(), flush);
  // The file now has the full state, so a waiting write is no longer needed. If the write above
  // throws, it stays waiting.
  delayedWrites_.remove(room.id());
}

// Pass the stored room, not an edited copy: only the id is remembered, and the later write looks
// the room up by it.
void Rooms::saveSoon(const Room& room) {
  delayedWrites_.add(room.id());
  if (delayedWrites_.size() > kMaxUnsavedRooms) write(room);
}

// ---- calls ----

void refuseChat(const std::string& category, const std::string& message) {
  throw Refusal(plainError(400, "conversation.error." + category, message));
}

void refuseChatAccess(const char* permission) {
  refuseChat("accessDenied",
             std::string("Access Denied. The actor qid does not have the '") + permission + "' permission.");
}

std::vector<std::string> playersIn(const Value& list) {
  std::vector<std::string> players;
  for (const Value& player : limitedList(list)) {
    // Other players' games cannot read a conversation in which one id is invalid.
    const int64_t id = numberIn(player.asText()).value_or(0);
    // Comparing with the number written out again also refuses other spellings of an id, such as
    // "007" for "7".
    if (id < 1 || std::to_string(id) != player.asText()) refuseChat("badInput", "There is no such player.");
    players.emplace_back(player.asText());
  }
  return players;
}

}  // namespace backend
