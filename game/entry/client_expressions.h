// What conditions in the content can see on the device: the player's current save, the definitions, and for functions
// that need more, the whole session.
#pragma once

#include "game/data/expressions/eval_context.h"

namespace game {

struct ModelRoot;

class ProtoExpressionClientOnlyEvalContext final : public ProtoExpressionBaseEvalContext {
 public:
  explicit ProtoExpressionClientOnlyEvalContext(bool isEditor) : ProtoExpressionBaseEvalContext(isEditor) {}
  explicit ProtoExpressionClientOnlyEvalContext(game::ModelRoot& root);  // uses the session's save and definitions

  game::ModelRoot* const ModelRoot = nullptr;
};

}  // namespace game
