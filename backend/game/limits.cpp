#include "backend/game/limits.h"

#include "game/data/records/city.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/data/wire/message.h"
#include "game/transactions/actions/modify_city.h"

namespace backend {
namespace {

using game::wire::Codec;
using game::wire::Field;
using game::wire::Message;

constexpr size_t kLongestText = 2000;
constexpr size_t kMostItems = 10000;  // in all lists of an action: some actions compare them with each other
constexpr size_t kMostTiles = 2000;   // changed at once
constexpr int32_t kMostNames = 3000;
constexpr size_t kMostKinds = 500;  // of what waits on a tile, or was won in a minigame
constexpr int32_t kMostLands = 2;   // in tiles; a later release may have less land than the one the player built on

bool isLarge(const Message& message, const void* object, size_t& items);

bool isLarge(const Codec& codec, const void* value, size_t& items) {
  using enum Codec::Form;
  switch (codec.form) {
    case Text:
      return static_cast<const std::string*>(value)->size() > kLongestText;
    case MaybeText:
      return static_cast<const base::OptText*>(value)->value_or("").size() > kLongestText;
    case Bytes:
      return static_cast<const std::vector<uint8_t>*>(value)->size() > kLongestText;
    case Codec::Form::Message:
      return isLarge(*codec.message, value, items);
    case Held: {
      const void* held = codec.holder->get(const_cast<void*>(value));
      return held && isLarge(*codec.element, held, items);
    }
    case List: {
      const size_t size = codec.holder->size(value);
      if ((items += size) > kMostItems) return true;
      for (size_t i = 0; i < size; ++i) {
        if (isLarge(*codec.element, codec.holder->at(const_cast<void*>(value), i), items)) return true;
      }
      return false;
    }
    case Set:
    case Map: {
      struct Context {
        const Codec& codec;
        size_t& items;
        bool large = false;
      } context{codec, items};
      codec.holder->each(value, &context, [](void* context, const void* key, void* value) {
        auto& [codec, items, large] = *static_cast<Context*>(context);
        large = large || ++items > kMostItems || static_cast<const std::string*>(key)->size() > kLongestText ||
                (codec.form == Map && isLarge(*codec.element, value, items));
      });
      return context.large;
    }
    default:
      return false;
  }
}

bool isLarge(const Message& message, const void* object, size_t& items) {
  if (message.family()) {
    if (const Message::Subtype* subtype = message.subtypeOf(object);
        subtype && isLarge(*subtype->message, subtype->down(const_cast<void*>(object)), items))
      return true;
  }
  return std::ranges::any_of(message.fields, [&](const Field& field) {
    return field.entry->name != "ClientProcessLog" && isLarge(*field.codec, field.in(object), items);  // not stored
  });
}

}  // namespace

bool isTooLarge(const game::Transaction& action) {
  size_t items = 0;
  const auto* building = dynamic_cast<const game::ModifyCity*>(&action);
  return (building && building->Actions.size() > kMostTiles) ||
         isLarge(game::wire::messageOf<game::Transaction>(), &action, items);
}

static bool isOvergrown(const game::PlayerBlob& save) {
  const game::IProtoDatabase* db = save.protodb();
  return std::ranges::any_of(save.Cities, [&](const auto& entry) {
    const auto& [id, city] = entry;
    const std::string planId = game::CityData::GetCityProtoDataIdFromCityId(id);
    const auto* plan = db ? db->GetDataByTypeAndId<game::ProtoCity>(planId) : nullptr;
    return plan && city->TileDict.Count() > kMostLands * plan->Width * plan->Height;
  });
}

static bool hasManyKinds(const game::PlayerBlob& save) {
  const auto isLong = [](const auto& entry) { return entry.second->size() > kMostKinds; };
  const auto hasLong = [](const auto& entry) {
    return std::ranges::any_of(entry.second->TapToCollect,
                               [](const auto& tap) { return tap.second->Payload.size() > kMostKinds; });
  };
  return std::ranges::any_of(save.Minigames, isLong) || std::ranges::any_of(save.Cities, hasLong);
}

bool isFull(const game::PlayerBlob& save) {
  if (isOvergrown(save) || hasManyKinds(save)) return true;
  return save.Flags.Count() + save.PlayerStats.Count() + save.Inventory.Count() + save.Storage.Count() +
             save.DiscoveredIds.Count() + save.CompletedFTUEs.Count() >
         kMostNames;
}

}  // namespace backend
