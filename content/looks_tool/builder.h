// Builds one look, piece by piece.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/data/value.h"
#include "content/looks_tool/book.h"
#include "content/looks_tool/dice.h"
#include "content/looks_tool/land.h"

namespace content {

class Builder {
 public:
  // The far form simplifies round things, and leaves out pieces marked as `fine` and solids smaller than `minFarSize`.
  Builder(const LookBook& book, std::string_view name, bool isFar = false, float minFarSize = 0);
  Shape buildLook(const base::Value& look);
  LandPlan landPlan(const base::Value& form);

 private:
  // An argument of a part: a number, a colour, or plain text and lists as written.
  using PartArgument = std::variant<double, Paint, base::Value>;
  struct Scope {
    const Scope* outer = nullptr;
    std::vector<std::pair<std::string, PartArgument>> names;
    const PartArgument* find(std::string_view name) const;
  };

  void addPieces(const base::Value& list, const Scope& scope, Shape& target);
  void addPiece(const base::Value& piece, const Scope& scope, Shape& target);
  Shape buildPiece(const base::Value& piece, const Scope& scope);
  Shape buildSolid(const base::Value& piece, const Scope& scope);
  Solid readSolid(const base::Value& piece, const Scope& scope);  // what all kinds of solids have in common
  Shape buildPart(const base::Value& piece, const Scope& scope);
  Shape buildLand(const base::Value& piece, const Scope& scope);
  glm::mat4 transformOf(const base::Value& piece, const Scope& scope);

  double number(const base::Value& value, const Scope& scope);
  double number(const base::Value& piece, std::string_view key, double missing, const Scope& scope);
  glm::vec3 vector(const base::Value& value, const Scope& scope);
  template <class V>
  std::vector<V> points(const base::Value& list, const Scope& scope);
  Paint paint(const base::Value& value, const Scope& scope);
  Paint paint(const base::Value& piece, std::string_view key, const Paint& missing, const Scope& scope);
  std::optional<Paint> findPaint(std::string_view text, const Scope& scope);
  std::string text(const base::Value& value, const Scope& scope) const;
  PartArgument readArgument(const base::Value& value, const Scope& scope);

  const LookBook& book_;
  Dice random_;
  const bool isFar_;
  const float minFarSize_;
  int depth_ = 0;
};

}  // namespace content
