// Binders for labels: plain values, and localised texts with values. The same labels are used on panels and on signs in
// the scene, so each binder exists only once.
#pragma once

#include "base/data/ordered.h"
#include "engine/ui/label.h"
#include "game/ui/binding/binder.h"

namespace game {

// Shows "{0:N0}/{1:N0}", or the first value alone. Numbers are formatted for the player's language; "{0:brief}" gives
// "1.2M", for places without room for seven digits.
class UILabelBinder : public UIBinderBase {
 public:
  engine::Ref<engine::Label> _target;
  std::string stringFormat;
  std::vector<BoundProperty> bindProperties;
  ReadProperty bindColorTint;

  void onStarted() override;  // always binds, whatever `bindEvents` is

 protected:
  void OnBind() override;
};

// One {placeholder} of a localised text.
struct LocReplacement {
  enum class ReplacementType : int32_t {
    String,
    Timer,           // seconds, shown as "2h 5m"
    Number,          // formatted with `stringFormat`
    Token,           // a token made by the view model
    DateTime,        // Unix seconds, formatted with `stringFormat`
    LocalizedToken,  // the value is a key of `localizedTokenPackage`
  };
  std::string replacementKey;
  ReplacementType type = ReplacementType::String;
  BoundProperty propertyName;
  std::string stringFormat;  // for a Timer: "HMS" counts days as hours
  int32_t timerPartLimit = 3;
  std::string overrideValue;  // fixed text instead of the property's value
  std::string localizedTokenPackage;
  float localizedTokenCount = 0;
};

// Shows a localised text with its placeholders filled, and updates it when the language changes. Shows nothing while a
// value is missing. Without a key it shows the first value alone.
class UILocLabelBinder : public UIBinderBase {
 public:
  engine::Ref<engine::Label> _target;
  std::string locPackage = "Dialogs", locKey;
  BoundProperty locPackageProperty, locKeyProperty;  // override package and key
  std::vector<LocReplacement> bindProperties;

  // Can change a `Number` before it is formatted.
  std::function<base::Any(const std::string& replacementKey, const base::Any& value)> ConvertNumber;

  std::string GetLocalizedText() const;
  void onStarted() override;

 protected:
  void OnBind() override;

 private:
  bool fillValue(const LocReplacement& replacement, base::Any& value) const;
};

// The value as a number; also parses texts. Null if it is not a number.
std::optional<double> NumberIn(const base::Any& value);

}  // namespace game

template <>
struct base::Names<game::LocReplacement::ReplacementType> {
  using R = game::LocReplacement::ReplacementType;
  static constexpr EnumName list[] = {{"String", R::String},     {"Timer", R::Timer},
                                      {"Number", R::Number},     {"Token", R::Token},
                                      {"DateTime", R::DateTime}, {"LocalizedToken", R::LocalizedToken}};
};
BINDABLE(UILabelBinder, UIBinderBase, _target, stringFormat, bindProperties, bindColorTint);
AUTHORED(LocReplacement, replacementKey, type, propertyName, stringFormat, timerPartLimit, overrideValue,
         localizedTokenPackage, localizedTokenCount);
BINDABLE(UILocLabelBinder, UIBinderBase, _target, locPackage, locKey, locPackageProperty, locKeyProperty,
         bindProperties);
