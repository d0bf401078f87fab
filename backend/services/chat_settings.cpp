/*
 * Keeps the settings of each player as one map, read from their private text on first use and then
 * held in settings_. The handlers change that map through the reference they get from settingsOf
 * or ignoredBy, then call save; without it, a change would be lost at the next start.
 */
#include "backend/services/chat_settings.h"

#include "backend/services/rooms.h"
#include "base/data/json.h"
#include "base/text/text.h"

namespace backend {

using base::Value;
using sdk::BlobType;

Value& ChatSettings::settingsOf(const std::string& player) {
  if (const auto found = settings_.find(player); found != settings_.end()) return found->second;
  const auto blob = players_.readBlob(sdk::Pid(player), BlobType::Private, kChatSettings);
  // The right side is evaluated first, so a text that cannot be parsed throws before settings_
  // gets an entry.
  return settings_[player] = blob ? base::parseJson(blob->Text) : Value::map({{"ignored", Value::map()}});
}

// The player's settings must have been read before, as an empty node has no value to write.
void ChatSettings::save(const std::string& player) {
  auto changed = settings_.extract(player);  // if the write fails, the next call reads the old file again
  players_.writeBlob(sdk::Pid(player), BlobType::Private, {kChatSettings, base::writeJson(changed.mapped())});
  // The same node goes back, so references taken before the save can be used again.
  settings_.insert(std::move(changed));
}

bool ChatSettings::ignores(const std::string& player, const std::string& other) {
  try {
    return ignoredBy(player).find(other) != nullptr;
  } catch (const base::Error&) {  // an unreadable file must not stop the others' chat
    return false;
  }
}

void ChatSettings::forget(const std::string& player) {
  for (const sdk::Pid pid : players_.all()) {
    const std::string other = pid.ToString();
    // Checking for a text first keeps settings_ from filling up with defaults. Unreadable settings
    // count as ignoring nobody, so they are skipped here as well.
    if (!players_.readBlob(pid, BlobType::Private, kChatSettings) || !ignores(other, player)) continue;
    ignoredBy(other).asMap().remove(player);
    save(other);
  }
  // Comes last, as the loop may have read the player's own settings into memory.
  settings_.erase(player);
}

Value ChatSettings::ignoreUsers(const std::string& player, const Value& body) {
  Value& ignored = ignoredBy(player);
  for (const std::string& other : playersIn(body["offensiveQIDs"])) ignored.asMap().set(other, secondsNow());
  save(player);
  return Value::map();
}

// Ends the ignoring. A text in place of the list asks whom the player ignores.
Value ChatSettings::acknowledgeUsers(const std::string& player, const Value& body) {
  Value& ignored = ignoredBy(player);
  if (body["offensiveQIDs"].isText()) return Value::map({{player, ignored}});
  for (const std::string& other : playersIn(body["offensiveQIDs"])) ignored.asMap().remove(other);
  save(player);
  return Value::map();
}

Value ChatSettings::get(const std::string& player, const Value&) { return Value::map({{player, settingsOf(player)}}); }

Value ChatSettings::set(const std::string& player, const Value& body) {
  Value& settings = settingsOf(player);
  // A field that is not given keeps its value, so one handler can serve calls that each set a
  // single field.
  if (body["language"].isText())
    settings.asMap().set("language", base::shortened(body["language"].asText(), kMaxLanguageBytes));
  if (!body["translationEnabled"].isNull())
    settings.asMap().set("translationEnabled", body["translationEnabled"].asBool());
  save(player);
  return get(player, body);
}

}  // namespace backend
