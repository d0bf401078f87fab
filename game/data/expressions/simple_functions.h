// The functions every expression of the game may call: constants and settings.
#pragma once

namespace game {

class FunctionTable;

struct SimpleExpressionFunctions {
  static void ProtoExpressionInit(FunctionTable& table);
};

// Functions for expressions in transactions, on the device and on the server.
struct TransactionExpressionFunctionRegistry {
  static void RegisterFunctions(FunctionTable& table);
};

// Functions evaluated only on the device; they replace those above with the same name.
struct ClientSideExpressionFunctionRegistry {
  static void RegisterFunctions(FunctionTable& table);
};

}  // namespace game
