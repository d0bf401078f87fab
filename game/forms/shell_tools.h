// Helpers to parse values, addresses and numbers, to insert chat messages, and to run code each frame.
#pragma once

#include <string>

#include "base/data/ordered.h"
#include "base/data/value.h"
#include "base/text/format.h"
#include "engine/scene/object.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/setting.h"
#include "game/neighbours/chat/chat_model.h"
#include "game/shell/bindable.h"

namespace sdk {
class CsReportServiceBase;
}

namespace game {

struct ModelRoot;

// Parses numbers in the invariant format, then in the device's. Returns false and sets 0 if neither fits.
struct QorvaneConvert {
  static bool TryParseFlexible(std::string_view text, float& value);
  static bool TryParseFlexible(std::string_view text, double& value);
  static bool TryParseFlexible(std::string_view text, base::Decimal& value);
  static std::string RemoveCurrencySymbols(std::string text) { return text; }
  template <class T>
  static std::string ToStringInvariant(const T& value) {
    return ToStringInvariant(value, {});
  }
  template <class T>
  static std::string ToStringInvariant(const T& value, std::string_view form) {
    return base::formatArg(value).text(form, base::Culture::invariant());
  }
};

struct UriExtensions {
  // The parameters after the "?"; throws BadArgument for a repeated name.
  static base::OrderedMap<std::string, std::string> DecodeQueryParameters(const std::string& address);
};

// For bool, float, double, int32_t, uint32_t, int64_t and texts. The default is used only for a missing key: null is
// read as zero, and a value that cannot be converted throws. A uint32_t takes the low 32 bits of larger integers.
struct BlobHelpers {
  template <class T>
  static T GetOrDefault(const base::Value& map, std::string_view key, T defaultValue);
};

struct MessageExtensions {
  static bool AreMessagesEqual(const ChatMessage& one, const ChatMessage& other);
  // Inserts the message by its time, but not into an empty list, and not twice.
  static void TryInjectMessage(ObservableList<ChatMessagePtr>& messages, const ChatMessagePtr& message);
};

struct ProtoLanguage : ProtoData {
  std::string data;
};
struct ProtoActionValidator_Game {};

// The definitions of the running game.
struct JXProtoDatabase {
  // Never null: an unknown setting has an empty text.
  static std::shared_ptr<const ProtoSetting> GetSetting(const std::string& id);
  template <class T>
  static const T* GetDataByTypeAndId(const std::string& id) {
    return db().GetDataByTypeAndId<T>(id);
  }
  template <class T>
  static auto GetDataByType(bool /*useCache*/ = true) {
    return db().GetDataByType<T>();
  }

 private:
  static const IProtoDatabase& db();  // throws NoObject before the game has begun
};

struct TupleExtensions {
  template <class K, class V>
  static void Deconstruct(const std::pair<const K, V>& tuple, K& key, V& value) {
    std::tie(key, value) = tuple;
  }
};

// Holds a routine; starting another one stops it.
class CoroutineHandle {
 public:
  void Start(engine::Routine routine, engine::SceneObject& host);
  void Stop();
  bool Running() const { return running_; }  // true until `Stop`, even after the routine has ended

 private:
  engine::RoutineRef handle_;
  bool running_ = false;
};

// Calls its handlers each frame. Removed with its last handler.
class UpdateDelegate final : public engine::Component {
 public:
  using Handler = std::shared_ptr<std::function<void()>>;
  static void RegisterForUpdate(engine::SceneObject& object, const Handler& handler);
  static void DeregisterForUpdate(engine::SceneObject& object, const Handler& handler);
  void onUpdate() override;

 private:
  std::vector<Handler> handlers_;
};

struct GameBonusManager final : engine::Component {
  static GameBonusManager* Instance() { return nullptr; }
  static constexpr bool IsAvailable = false, CurrentlyActive = false;
  engine::Routine StartBonusMode() { co_return; }
  engine::Routine CheckBonusState() { co_return; }
};

// The service for reports about other players; null if switched off.
std::shared_ptr<sdk::CsReportServiceBase> CsReport(const ModelRoot& root);

}  // namespace game

AUTHORED(UpdateDelegate);
