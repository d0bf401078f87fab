/*
 * Fills a function table with the constants True and False and three readers of game settings. The
 * readers share one wrapper, which finds the definitions through the evaluation context and hands
 * the setting's name to a small typed lambda. Both registries call the same registration, so
 * either kind of table gets the same five functions from here.
 */
#include "game/data/expressions/simple_functions.h"

#include "game/data/expressions/eval_context.h"

namespace game {

namespace {

// Applies `read` to the setting named by the first argument. Outside the game's context it gives an Int 0, which the
// check of the return type reports unless the function returns an Int.
template <class Read>
ProtoExpressionFunction setting(Read read) {
  // The returned lambda keeps its own copy of `read`, because it is called long after this
  // function has returned.
  return [read](const ProtoExpressionEvalContext& context, std::span<Variant> arguments) -> Variant {
    // The cast of a pointer gives null for another kind of context, where a cast of a reference
    // would throw.
    const auto* game = dynamic_cast<const ProtoExpressionBaseEvalContext*>(&context);
    if (!game) return 0;
    if (!game->ProtoDB) throw base::NoObject("The expression reads a setting, but there are no definitions.");
    // Nothing here checks the count, so a function built on this wrapper needs at least one
    // argument; the registrations below declare exactly one text.
    const auto& name = arguments[0].StringValue;
    // An absent text is looked up as an empty name.
    return read(*game->ProtoDB, name ? name->view() : std::string_view());
  };
}

}  // namespace

void SimpleExpressionFunctions::ProtoExpressionInit(FunctionTable& table) {
  table.RegisterFunction("True", [](const auto&, auto) { return Variant(true); }).ReturnsBool();
  table.RegisterFunction("False", [](const auto&, auto) { return Variant(false); }).ReturnsBool();
  table
      .RegisterFunction("GetGameSettingInt",
                        setting([](const IGameSettings& db, auto id) { return Variant(db.SettingAsInt(id)); }))
      .ReturnsInt()
      .TakesString("settingName");
  table
      .RegisterFunction("GetGameSettingBool",
                        setting([](const IGameSettings& db, auto id) { return Variant(db.SettingAsBool(id)); }))
      .ReturnsBool()
      .TakesString("settingName");
  table
      .RegisterFunction("GetGameSettingString",
                        setting([](const IGameSettings& db, auto id) { return Variant(db.SettingAsText(id)); }))
      .ReturnsString()
      .TakesString("settingName");
}

void TransactionExpressionFunctionRegistry::RegisterFunctions(FunctionTable& table) {
  SimpleExpressionFunctions::ProtoExpressionInit(table);
}

void ClientSideExpressionFunctionRegistry::RegisterFunctions(FunctionTable& table) {
  SimpleExpressionFunctions::ProtoExpressionInit(table);
}

}  // namespace game
