/*
 * Parses loosely formatted input, looks up definitions of the running game, and manages work that
 * runs each frame. Parsing differs in how it reports trouble: numbers give false, while repeated
 * address parameters and unsuitable map values throw. Lookups go first to the game component and
 * then to the model root. Frame handlers live in a component on the scene object, which is created
 * by the first registration and destroyed with the last.
 */
#include "game/forms/shell_tools.h"

#include <algorithm>

#include "base/io/url.h"
#include "base/text/number.h"
#include "engine/scene/world.h"
#include "game/account/client_packages.h"
#include "game/entry/game_component.h"
#include "game/shell/model_root.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/core/convert.h"
#include "sdk/services/csreport/csreport_client.h"

namespace game {

template <class T>
static bool parseFlexible(std::string_view text, T& value) {
  // The order matters: a text that both cultures accept gets its invariant meaning, whatever the
  // device's settings.
  for (const base::Culture& culture : {base::Culture::invariant(), base::Culture::current()}) {
    if (base::parse(text, value, base::kAny, culture) == base::Parse::Ok) return true;
  }
  value = T();
  return false;
}

bool QorvaneConvert::TryParseFlexible(std::string_view text, float& value) { return parseFlexible(text, value); }
bool QorvaneConvert::TryParseFlexible(std::string_view text, double& value) { return parseFlexible(text, value); }
bool QorvaneConvert::TryParseFlexible(std::string_view text, base::Decimal& value) {
  return parseFlexible(text, value);
}

base::OrderedMap<std::string, std::string> UriExtensions::DecodeQueryParameters(const std::string& address) {
  base::OrderedMap<std::string, std::string> found;
  const size_t mark = address.find('?');
  if (mark == std::string::npos) return found;
  // Without a "#", `find` gives npos and the huge count is cut at the end of the text. For
  // "a?x=1#b" the mark is 1 and the "#" is at 5, so 4 characters remain: "?x=1".
  std::string query = address.substr(mark, address.find('#', mark) - mark);
  query.erase(0, query.find_first_not_of('?'));
  // A colon separates parameters just like "&", so "a=1:b=2" gives two. Splitting comes before
  // decoding, so separators that are still encoded do not split.
  for (const std::string& piece : base::split(base::replaceAll(query, ":", "&"), "&", base::EmptyParts::Drop)) {
    // The first part is the name and the rest are joined again: "k=a=b" gives "a=b" for "k". Empty
    // parts are dropped, so "k=" gives an empty value, and "=v" makes "v" the name.
    std::vector<std::string> parts = base::split(piece, "=", base::EmptyParts::Drop);
    if (parts.empty()) continue;
    const std::string key = base::decodeFormPart(parts.front());
    parts.erase(parts.begin());
    if (!found.add(key, base::decodeFormPart(base::join(parts, "="))))
      throw base::BadArgument("The address names " + key + " twice.");
  }
  return found;
}

template <class T>
T BlobHelpers::GetOrDefault(const base::Value& map, std::string_view key, T defaultValue) {
  // Anything but a map is treated like a map without the key.
  const base::Value* found = map.isMap() ? map.find(key) : nullptr;
  if (!found) return defaultValue;
  if constexpr (std::is_same_v<T, uint32_t>) {
    const auto number = sdk::Convert<int64_t>(*found);
    // Integers skip the range check and wrap in the cast below: -1 becomes 4294967295. Values of
    // other kinds, once converted, must fit or they throw.
    if (found->kind() != base::Kind::Int && (number < 0 || number > UINT32_MAX))
      throw base::Overflow("The number does not fit: " + std::to_string(number));
    return static_cast<uint32_t>(number);
  } else {
    return sdk::Convert<T>(*found);
  }
}
// The template's body is only in this file, so a further type needs its own line here or callers
// will not link.
template bool BlobHelpers::GetOrDefault(const base::Value&, std::string_view, bool);
template float BlobHelpers::GetOrDefault(const base::Value&, std::string_view, float);
template double BlobHelpers::GetOrDefault(const base::Value&, std::string_view, double);
template int32_t BlobHelpers::GetOrDefault(const base::Value&, std::string_view, int32_t);
template uint32_t BlobHelpers::GetOrDefault(const base::Value&, std::string_view, uint32_t);
template int64_t BlobHelpers::GetOrDefault(const base::Value&, std::string_view, int64_t);
template std::string BlobHelpers::GetOrDefault(const base::Value&, std::string_view, std::string);

bool MessageExtensions::AreMessagesEqual(const ChatMessage& one, const ChatMessage& other) {
  // Different messages often have the same content there, so only one shared record counts.
  const auto isMap = [](const ChatMessage& message) { return message.Metadata.isMap(); };
  // Compares the addresses of the two maps, not their contents.
  return one.Text == other.Text || (isMap(one) && isMap(other) && &one.Metadata.asMap() == &other.Metadata.asMap());
}

void MessageExtensions::TryInjectMessage(ObservableList<ChatMessagePtr>& messages, const ChatMessagePtr& message) {
  if (!message || messages.Count() == 0) return;
  // Finds the first message that is not older, which assumes a list sorted by ascending time.
  int32_t place = 0;
  while (place < messages.Count() && messages[place]->CreationTime < message->CreationTime) ++place;
  // Only the neighbours of the place are compared. With times 10, 20, 30 and a new 20, the place
  // is 1 and indexes 0 to 2 are checked; with a new 40 it is 3 and only index 2 is. The same text
  // further away does not prevent insertion.
  for (int32_t near = std::max(0, place - 1); near <= std::min(place + 1, messages.Count() - 1); ++near) {
    if (AreMessagesEqual(*messages[near], *message)) return;
  }
  messages.Insert(place, message);
}

const IProtoDatabase& JXProtoDatabase::db() {
  if (const GameComponent* game = GameComponent::Instance()) return game->ProtoDB;
  return *ModelRoot::Instance().ProtoDB;
}

std::shared_ptr<const ProtoSetting> JXProtoDatabase::GetSetting(const std::string& id) {
  // The pointer owns nothing, so a known setting is valid only as long as the database. The
  // substitute made below belongs to the caller and is not stored.
  if (const ProtoSetting* known = db().GetSetting(id)) return {std::shared_ptr<void>(), known};
  auto made = std::make_shared<ProtoSetting>();
  made->id = id;
  return made;
}

void CoroutineHandle::Start(engine::Routine routine, engine::SceneObject& host) {
  Stop();
  handle_ = host.start(std::move(routine));
  running_ = true;
}

void CoroutineHandle::Stop() {
  // The flag is cleared before the routine is stopped, so a repeated call does nothing.
  if (std::exchange(running_, false)) handle_.stop();
}

void UpdateDelegate::RegisterForUpdate(engine::SceneObject& object, const Handler& handler) {
  // Duplicates are kept: a handler registered twice runs twice per frame.
  object.getOrAdd<UpdateDelegate>().handlers_.push_back(handler);
}

void UpdateDelegate::DeregisterForUpdate(engine::SceneObject& object, const Handler& handler) {
  auto* updates = object.get<UpdateDelegate>();
  if (!updates) return;
  // Compares pointers, so callers must keep the `Handler` they registered; a new one around the
  // same function is not found. One call removes one registration.
  const auto found = std::ranges::find(updates->handlers_, handler);
  if (found != updates->handlers_.end()) updates->handlers_.erase(found);
  if (updates->handlers_.empty()) engine::destroy(engine::Ref<engine::Component>(*updates));
}

void UpdateDelegate::onUpdate() {
  // Runs over a copy, because a handler may register or remove handlers, or cause this component
  // to be destroyed. Such changes count from the next frame: a handler removed by an earlier one
  // still runs once more.
  for (const Handler& handler : std::vector(handlers_)) (*handler)();
}

std::shared_ptr<sdk::CsReportServiceBase> CsReport(const ModelRoot& root) {
  const auto package = root.ClientPackages ? root.ClientPackages->Sdk().CsReport() : nullptr;
  return package ? package->Service() : nullptr;
}

}  // namespace game
