// What an expression is evaluated against: the functions it may call and the data those read.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/text/date.h"
#include "game/data/expressions/function_table.h"

namespace game {

class PlayerBlob;

// The part of the definitions that expressions read. Missing and unreadable settings give 0, false or none.
class IGameSettings {
 public:
  virtual ~IGameSettings() = default;
  virtual int32_t SettingAsInt(std::string_view id) const = 0;
  virtual bool SettingAsBool(std::string_view id) const = 0;
  virtual base::OptText SettingAsText(std::string_view id) const = 0;
};

class ProtoExpressionEvalContext {
 public:
  explicit ProtoExpressionEvalContext(bool isEditor = false) : IsEditor(isEditor) {}
  ProtoExpressionEvalContext(std::shared_ptr<game::FunctionTable> table, bool isEditor)
      : IsEditor(isEditor), FunctionTable(std::move(table)) {}
  virtual ~ProtoExpressionEvalContext() = default;

  bool IsEditor;  // checks of proposed values are skipped then
  std::shared_ptr<game::FunctionTable> FunctionTable = std::make_shared<game::FunctionTable>();

  virtual std::optional<Variant> GetVariable(std::string_view) const { return std::nullopt; }
  virtual const FunctionInfo* GetFunction(std::string_view name) const { return FunctionTable->GetFunction(name); }
};

// For a player and the definitions; either may be absent.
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

// For the check of one value that an experiment proposes; filled anew before each evaluation.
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
