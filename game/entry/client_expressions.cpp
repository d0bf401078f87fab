/*
 * Builds the context for a running session and fills its function table from two registries. The
 * session must already have its LocalPlayerInfo, and must outlive the context, which keeps a
 * pointer to it.
 */
#include "game/entry/client_expressions.h"

#include "game/data/definitions/proto_database.h"
#include "game/data/expressions/simple_functions.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"

namespace game {

ProtoExpressionClientOnlyEvalContext::ProtoExpressionClientOnlyEvalContext(game::ModelRoot& root)
    : ProtoExpressionBaseEvalContext(&root.LocalPlayerInfo->Blob, root.ProtoDB), ModelRoot(&root) {
  TransactionExpressionFunctionRegistry::RegisterFunctions(*FunctionTable);
  ClientSideExpressionFunctionRegistry::RegisterFunctions(*FunctionTable);
}

}  // namespace game
