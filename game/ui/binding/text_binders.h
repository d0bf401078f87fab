// What stands on labels: plain values, and texts of the player's language with values in them. Our labels serve panels
// and signs in the world alike, so each binder exists once.
#pragma once

#include "base/data/ordered.h"
#include "engine/ui/label.h"
#include "game/ui/binding/binder.h"

namespace game {

// "{0:N0}/{1:N0}", or the first value alone. Numbers are written as the player's language does; "{0:brief}" writes
// "1.2M", where seven digits have no room.
class UILabelBinder : public UIBinderBase {
 public:
  engine::Ref<engine::Label> _target;
  std::string stringFormat;
  std::vector<BoundProperty> bindProperties;
  ReadProperty bindColorTint;

  void onStarted() override;  // shows what there is, whatever `bindEvents` say

 protected:
  void OnBind() override;
};

// One {place} of a translated text.
struct LocReplacement {
  enum class ReplacementType : int32_t {
    String,
    Timer,           // seconds as "2h 5m"
    Number,          // in `stringFormat`
    Token,           // as the view model made it
    DateTime,        // Unix seconds in `stringFormat`
    LocalizedToken,  // the value is a key of `localizedTokenPackage`
  };
  std::string replacementKey;
  ReplacementType type = ReplacementType::String;
  BoundProperty propertyName;
  std::string stringFormat;  // of a Timer: "HMS" counts days as hours
  int32_t timerPartLimit = 3;
  std::string overrideValue;  // a text in place of the property's value
  std::string localizedTokenPackage;
  float localizedTokenCount = 0;
};

// A text by its key, with its places filled; it changes with the language. While a value is missing nothing is shown.
// Without a key the first value stands alone.
class UILocLabelBinder : public UIBinderBase {
 public:
  engine::Ref<engine::Label> _target;
  std::string locPackage = "Dialogs", locKey;
  BoundProperty locPackageProperty, locKeyProperty;  // given: they say package and key
  std::vector<LocReplacement> bindProperties;

  // Changes a `Number` before it is written; told for which {place}.
  std::function<base::Any(const std::string& replacementKey, const base::Any& value)> ConvertNumber;

  std::string GetLocalizedText() const;
  void onStarted() override;

 protected:
  void OnBind() override;

 private:
  bool fill(const LocReplacement& place, base::Any& value) const;
};

// A value as a number; texts are read too. None when it is not one.
std::optional<double> numberIn(const base::Any& value);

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
