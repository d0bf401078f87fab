/*
 * Acts on binding instead of showing a value: one binder calls its functions in the listed order,
 * the other sends its tokens as one count.
 */
#include "game/ui/binding/function_binders.h"

#include "game/shell/statistics.h"

namespace game {

void UIFunctionBinder::OnBind() {
  for (const BoundFunction& function : bindFunctions) call(function);
}

std::string UITrackingBinder::text(const StatTokenProperty& token) const {
  return token.propertyValue.name.empty() ? token.stringValue : UIBinderBase::text(token.propertyValue);
}

void UITrackingBinder::OnBind() {
  // Binds while the object is inactive do not use up the single call, as isCounted_ is set only
  // after sending.
  if ((LimitToOneStatCall && isCounted_) || !object().activeSelf()) return;
  if (counterToken.stringValue.empty() && counterToken.propertyValue.name.empty()) return;
  int64_t count = 1;
  // "5" counts five; an empty or unreadable value counts one.
  if (base::parse(text(value), count) != base::Parse::Ok) count = 1;
  TrackCount({text(counterToken), text(kingdomToken), text(phylumToken), text(classToken), text(familyToken),
              text(genusToken), text(milestoneToken), count});
  isCounted_ = true;
}

}  // namespace game
