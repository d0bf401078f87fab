// The rules behind the contractions of grammar.h, for languages that it does not cover.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/text/culture.h"
#include "base/text/text.h"

namespace sdk::localization {

// How a language contracts the article at the start of a text with the word before it.
class IConjugatorPlugin {
 public:
  virtual ~IConjugatorPlugin() = default;
  // The article as written there, with its space. Empty if the text does not start with one.
  virtual base::OptText GetConjunction(std::string_view replacement) const = 0;
  // The contracted form of both before the rest of the text; empty if they stay unchanged.
  virtual base::OptText Conjugate(std::string_view conjunction, std::string_view antecedent,
                                  std::string_view phrase) const = 0;
};

// One row: the article, the word before it, and what both become. French alone has another form before a consonant.
struct Contraction {
  std::string_view article, word, form, beforeConsonant = {};
};

class ConjugatorPluginBase : public IConjugatorPlugin {
 public:
  // The caller must keep the rules alive.
  explicit ConjugatorPluginBase(std::span<const Contraction> conjugations) : conjugations_(conjugations) {}
  base::OptText GetConjunction(std::string_view replacement) const override;

 protected:
  const Contraction* find(std::string_view conjunction, std::string_view antecedent) const;

 private:
  const std::span<const Contraction> conjugations_;
};
class SimpleConjugatorPlugin final : public ConjugatorPluginBase {
 public:
  using ConjugatorPluginBase::ConjugatorPluginBase;
  base::OptText Conjugate(std::string_view conjunction, std::string_view antecedent,
                          std::string_view phrase) const override;
};
class FrenchConjugatorPlugin final : public ConjugatorPluginBase {
 public:
  FrenchConjugatorPlugin();
  base::OptText Conjugate(std::string_view conjunction, std::string_view antecedent,
                          std::string_view phrase) const override;
};

namespace Conjugators {
std::string Conjugate(std::string_view antecedent, std::string_view replacement, bool useSpace,
                      const base::Culture& culture, const IConjugatorPlugin& plugin);
}  // namespace Conjugators

}  // namespace sdk::localization
