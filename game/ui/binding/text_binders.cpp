/*
 * Fills labels from bound values, either through a format string or as a localised text with named
 * placeholders. Both binders collect their values first, turn them into words for the player's
 * culture, and hand the result to write, which lets a text animation on the label's object take
 * over. They differ when a value is missing: a format leaves a gap, a single plain value leaves
 * the old text, and a localised text becomes empty. The localised binder also binds again when the
 * locale changes.
 */
#include "game/ui/binding/text_binders.h"

#include "base/text/date.h"
#include "base/text/format.h"
#include "engine/scene/messages.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/ui/binding/text_animation.h"

namespace game {

using base::Any;
using base::Shape;

// ---- plain values --------------------------------------------------------------------------------------------------

std::optional<double> NumberIn(const Any& value) {
  // Goes from direct conversion to parsing the text, so a number held as text counts too: "12"
  // gives 12 and true gives 1. Null means missing or not a number, and callers choose their own
  // fallback.
  if (!value) return std::nullopt;
  if (const Any fit = engine::convertedTo(value, base::typeOf<double>())) return *fit.as<double>();
  if (const auto* number = value.as<base::Decimal>()) return number->toDouble();
  double number = 0;
  if (value.type().shape == Shape::Bool) return *value.as<bool>() ? 1.0 : 0.0;
  if (base::parse(value.text(), number, base::kAny) != base::Parse::Ok) return std::nullopt;
  return number;
}

// As a sentence shows it: a word of the translation is looked up.
static std::string textOf(const Any& value) {
  if (const auto* word = value.as<sdk::localization::TokenPtr>())
    return *word ? (*word)->Value.value_or((*word)->LookupValue().value_or("")) : "";
  if (const auto* number = value.as<base::Decimal>()) return number->text(PlayersCulture());
  return value.text();
}

// Formats of this game: "brief" for cards and sentences, "short" for counters, with three digits.
static std::optional<std::string> inGameFormat(std::string_view form, const Any& value) {
  // Null tells the caller to use the ordinary formats. With these two names, a value that is not a
  // number is shown as 0.
  if (form != "brief" && form != "short") return std::nullopt;
  const auto number = base::rounded<int64_t>(NumberIn(value).value_or(0));
  return form == "brief" ? BriefNumber(number) : CounterNumber(number);
}

// The argument holds only a pointer to the value, because the formatting function captures
// nothing. The value must stay in place until the text has been formatted.
static base::FormatArg argumentOf(const Any& value) {
  return {&value, [](const void* argument, std::string_view form, const base::Culture& culture) -> std::string {
            const Any& any = *static_cast<const Any*>(argument);
            // A missing value becomes empty text: "{0}/{1}" with 5 and null gives "5/".
            if (!any) return {};
            if (const auto formatted = inGameFormat(form, any)) return *formatted;
            const Shape shape = any.type().shape;
            // Comes before the other integers, which pass through NumberIn and so through a
            // double. That is exact only up to 9007199254740992, too little for all 64-bit values.
            if (const int64_t* number = any.as<int64_t>()) return base::formatted(*number, form, culture);
            if (shape == Shape::Int) return base::formatted(static_cast<int64_t>(*NumberIn(any)), form, culture);
            if (const float* number = any.as<float>()) return base::formatted(*number, form, culture);
            if (const double* number = any.as<double>()) return base::formatted(*number, form, culture);
            if (const auto* number = any.as<base::Decimal>()) return number->text(form, culture);
            return textOf(any);
          }};
}

static void write(engine::Label& label, const std::string& words) {
  // An animation gets the text instead of the label, and is then responsible for setting it.
  if (auto* motion = label.object().get<ITextAnimation>()) return motion->Write(label, words);
  label.setText(words);
}

void UILabelBinder::onStarted() {
  UIBinderBase::onStarted();
  bind();
}

void UILabelBinder::OnBind() {
  engine::Label* label = widget(_target);
  if (!label) return;
  std::vector<Any> values;
  for (const BoundProperty& property : bindProperties) values.push_back(value(property));
  if (!stringFormat.empty()) {
    // Built only after `values` is complete: the arguments point into that vector, and adding to
    // it could move its elements.
    std::vector<base::FormatArg> arguments;
    for (const Any& boundValue : values) arguments.push_back(argumentOf(boundValue));
    write(*label, base::formatList(PlayersCulture(), stringFormat, arguments.data(), arguments.size()));
  } else if (!values.empty() && values.front()) {
    write(*label, textOf(values.front()));
  }
  // Independent of the text: the colour changes even if no text was written, and a missing colour
  // leaves the present one.
  if (const auto tint = value<engine::Color>(bindColorTint)) label->setColor(*tint);
}

// ---- localised texts -----------------------------------------------------------------------------------------------

void UILocLabelBinder::onStarted() {
  LocalizationPackage* package = Localization();
  if (!package) return;
  UIBinderBase::onStarted();
  bind();
  // The finished words are stored in the label, so a new language needs another bind to translate
  // them again.
  listen(package->LocaleSelector().LocaleChanged, [this](const auto&) { bind(); });
}

void UILocLabelBinder::OnBind() {
  if (!Localization()) return;
  // Also writes the empty text that stands for a missing value, so an outdated sentence does not
  // stay on the label.
  if (engine::Label* label = widget(_target)) write(*label, GetLocalizedText());
}

// Converts the value for the translator. False if it is missing.
bool UILocLabelBinder::fillValue(const LocReplacement& replacement, Any& value) const {
  using Type = LocReplacement::ReplacementType;
  // A fixed text wins and the property is then not read. `this->` is needed because the parameter
  // hides the method of the same name.
  value = replacement.overrideValue.empty() ? this->value(replacement.propertyName) : Any(replacement.overrideValue);
  if (!value) return false;
  // Used for timers and dates, where a text that is not a number throws BadFormat. A `Number` with
  // a format falls back to 0 instead.
  const auto number = [&] {
    const auto found = NumberIn(value);
    if (!found) throw base::BadFormat("\"" + value.text() + "\" is not a number");
    return *found;
  };
  switch (replacement.type) {
    case Type::String:
      value = textOf(value);
      break;
    case Type::Timer:
      value = SecondsAsFormattedString(base::rounded<int32_t>(number()), replacement.timerPartLimit,
                                       PlayersCulture().upper(replacement.stringFormat) != "HMS");
      break;
    case Type::Number:
      // Runs before the choice of format, so the formats below see the changed value. Without a
      // format it is shown as plain text; "brief" and "short" are tried before the culture's
      // number formats.
      if (ConvertNumber) value = ConvertNumber(replacement.replacementKey, value);
      if (replacement.stringFormat.empty())
        value = textOf(value);
      else if (const auto formatted = inGameFormat(replacement.stringFormat, value))
        value = *formatted;
      else
        value = base::toText(NumberIn(value).value_or(0), replacement.stringFormat, PlayersCulture());
      break;
    // Stays a token instead of becoming text here. If there is no key, textOf looks it up at the
    // end.
    case Type::Token:
      break;
    case Type::DateTime:
      // Without a format the seconds appear as they are. With one they become a date in local
      // time, so the same value can show another day in another time zone.
      value = replacement.stringFormat.empty() ? value.text()
                                               : base::toText(base::Date::fromUnixSeconds(number()).toLocal(),
                                                              replacement.stringFormat, PlayersCulture());
      break;
    case Type::LocalizedToken:
      // Without a key there is no word, which some languages need to build the sentence.
      if (value.text().empty()) return false;
      // Needs a localisation package; OnBind checks for one before it asks for the text.
      value = Localization()->Translator().TK(replacement.localizedTokenPackage, value.text(),
                                              base::Decimal(replacement.localizedTokenCount));
      break;
  }
  return true;
}

std::string UILocLabelBinder::GetLocalizedText() const {
  const std::string package = locPackageProperty.name.empty() ? locPackage : text(locPackageProperty);
  const std::string key = locKeyProperty.name.empty() ? locKey : text(locKeyProperty);
  sdk::localization::NamedReplacements words;
  for (const LocReplacement& replacement : bindProperties) {
    Any value;
    // One missing value empties the whole text, so no sentence appears with an unfilled
    // placeholder. Entries with the same key replace each other, and the last one counts.
    if (!fillValue(replacement, value)) return {};
    words[replacement.replacementKey] = std::move(value);
  }
  if (!package.empty() && !key.empty()) return T(package, key, words);
  return words.empty() ? std::string() : textOf(words.begin()->second);
}

}  // namespace game
