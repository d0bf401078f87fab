// Binders that perform an action when they bind: they call functions of the view model, or send statistics.
#pragma once

#include "game/ui/binding/binder.h"

namespace game {

class UIFunctionBinder final : public UIBinderBase {
 public:
  std::vector<BoundFunction> bindFunctions;

 protected:
  void OnBind() override;
};

// One part of a statistics event: a fixed text, or the value of a property.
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
  bool isCounted_ = false;
};

// Sends statistics for each tap on its button.
class UITouchTrackingBinder final : public UITrackingBinder {
 public:
  bool isReplaced = false;  // the button sends them itself
  void OnGesture() override {
    if (!isReplaced) bind();
  }
};

}  // namespace game

BINDABLE(UIFunctionBinder, UIBinderBase, bindFunctions);
AUTHORED(StatTokenProperty, stringValue, propertyValue);
BINDABLE(UITrackingBinder, UIBinderBase, counterToken, kingdomToken, phylumToken, classToken, familyToken, genusToken,
         value, milestoneToken, LimitToOneStatCall);
BINDABLE(UITouchTrackingBinder, UITrackingBinder);
