// What the conditions of the content see on the device: the player's living save, the definitions, and for functions
// that want more, the whole session.
#pragma once

#include "game/data/expressions/eval_context.h"

namespace game {

struct ModelRoot;

class ProtoExpressionClientOnlyEvalContext final : public ProtoExpressionBaseEvalContext {
 public:
  explicit ProtoExpressionClientOnlyEvalContext(bool isEditor) : ProtoExpressionBaseEvalContext(isEditor) {}
  explicit ProtoExpressionClientOnlyEvalContext(game::ModelRoot& root);  // which has both already

  game::ModelRoot* const ModelRoot = nullptr;
};

}  // namespace game
