// The context in which an expression is evaluated: the functions it may call, and their data.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/text/date.h"
#include "game/data/expressions/function_table.h"
#include "game/data/expressions/game_settings.h"

namespace game {

class PlayerBlob;

class ProtoExpressionEvalContext {
 public:
  explicit ProtoExpressionEvalContext(bool isEditor = false) : IsEditor(isEditor) {}
  ProtoExpressionEvalContext(std::shared_ptr<game::FunctionTable> table, bool isEditor)
      : IsEditor(isEditor), FunctionTable(std::move(table)) {}
  virtual ~ProtoExpressionEvalContext() = default;

  bool IsEditor;  // skips the checks of proposed values
  std::shared_ptr<game::FunctionTable> FunctionTable = std::make_shared<game::FunctionTable>();

  virtual std::optional<Variant> GetVariable(std::string_view) const { return std::nullopt; }
  virtual const FunctionInfo* GetFunction(std::string_view name) const { return FunctionTable->GetFunction(name); }
};

// With a player's save and the definitions; either may be null.
class ProtoExpressionBaseEvalContext : public ProtoExpressionEvalContext {
 public:
  explicit ProtoExpressionBaseEvalContext(bool isEditor = false) : ProtoExpressionEvalContext(isEditor) {}
  ProtoExpressionBaseEvalContext(game::PlayerBlob* blob, const IGameSettings* protoDb)
      : PlayerBlob(blob), ProtoDB(protoDb) {}
  ProtoExpressionBaseEvalContext(std::shared_ptr<game::FunctionTable> table, game::PlayerBlob* blob,
                                 const IGameSettings* protoDb, bool isEditor)
      : ProtoExpressionEvalContext(std::move(table), isEditor), PlayerBlob(blob), ProtoDB(protoDb) {}

  game::PlayerBlob* PlayerBlob = nullptr;
  const IGameSettings* ProtoDB = nullptr;
};

// For checking one value proposed by an experiment; filled again before each evaluation.
class ProtoExpressionOverrideValidationContext : public ProtoExpressionBaseEvalContext {
 public:
  static constexpr std::string_view FullName = "ProtoExpressionOverrideValidationContext";
  explicit ProtoExpressionOverrideValidationContext(bool isEditor = false) : ProtoExpressionBaseEvalContext(isEditor) {}
  explicit ProtoExpressionOverrideValidationContext(const IGameSettings* protoDb)
      : ProtoExpressionBaseEvalContext(nullptr, protoDb) {}

  base::OptText overrideValue;
  base::OptText overriddenProtoDataId;
};

// For the filters and amounts of one loot roll.
class ChestProtoExpressionEvalContext : public ProtoExpressionBaseEvalContext {
 public:
  ChestProtoExpressionEvalContext(std::shared_ptr<game::FunctionTable> table, game::PlayerBlob* blob,
                                  const IGameSettings* protoDb, base::OffsetDate timestamp)
      : ProtoExpressionBaseEvalContext(std::move(table), blob, protoDb, false), Timestamp(timestamp) {}

  base::OffsetDate Timestamp;
};

}  // namespace game
