// The functions every expression of the game may call: constants and settings.
#pragma once

namespace game {

class FunctionTable;

struct SimpleExpressionFunctions {
  static void ProtoExpressionInit(FunctionTable& table);
};

// What expressions may call where transactions run, on the device and on the server.
struct TransactionExpressionFunctionRegistry {
  static void RegisterFunctions(FunctionTable& table);
};

// What only the device evaluates; it takes the place of the above where both have a name.
struct ClientSideExpressionFunctionRegistry {
  static void RegisterFunctions(FunctionTable& table);
};

}  // namespace game
