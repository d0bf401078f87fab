// Binders that do something when they bind: call functions of the view model, or count for the game's makers.
#pragma once

#include "game/ui/binding/binder.h"

namespace game {

class UIFunctionBinder final : public UIBinderBase {
 public:
  std::vector<BoundFunction> bindFunctions;

 protected:
  void OnBind() override;
};

// One word of what is counted: a text, or what a property says.
struct StatTokenProperty {
  std::string stringValue;
  ReadProperty propertyValue;
};

class UITrackingBinder : public UIBinderBase {
 public:
  StatTokenProperty counterToken, kingdomToken, phylumToken, classToken, familyToken, genusToken, value, milestoneToken;
  bool LimitToOneStatCall = false;

 protected:
  void OnBind() override;

 private:
  std::string text(const StatTokenProperty& token) const;
  bool counted_ = false;
};

// Counts every tap of its button.
class UITouchTrackingBinder final : public UITrackingBinder {
 public:
  bool replaced = false;  // its button has them counted by another one
  void OnGesture() override {
    if (!replaced) bind();
  }
};

}  // namespace game

BINDABLE(UIFunctionBinder, UIBinderBase, bindFunctions);
AUTHORED(StatTokenProperty, stringValue, propertyValue);
BINDABLE(UITrackingBinder, UIBinderBase, counterToken, kingdomToken, phylumToken, classToken, familyToken, genusToken,
         value, milestoneToken, LimitToOneStatCall);
BINDABLE(UITouchTrackingBinder, UITrackingBinder);
