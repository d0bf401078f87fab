/*
 * Turns expressions from text into the tokens of `RPNStream` and back. Reading splits the text at
 * spaces, takes quoted parts as strings, and leaves each other word to `readToken`; writing gives
 * each token the form from which reading finds its type again.
 */
#include "content/records_tool/expression_text.h"

namespace content {

using base::Parse;
using game::Operator;
using game::Variant;
using game::VariantType;

namespace {

template <class T>
bool readNumber(std::string_view text, Variant& token) {
  T value;
  if (base::parse(text, value) != Parse::Ok) return false;
  token = value;
  return true;
}

Variant readToken(std::string_view word) {
  Variant token;
  if (word == "true" || word == "false") return Variant(word == "true");
  // Operators are tried before names, so a function cannot share a name with one.
  if (const auto parsed = base::parseName<Operator>(word)) return Variant(*parsed);
  // A digit among the first two characters marks a number: "-5" is one, "Level2" is a name. A
  // leading underscore makes "_1" a name as well.
  const bool hasDigits = word.find_first_of("0123456789") <= 1;
  if (!hasDigits || word[0] == '_') return Variant::Identifier(word);
  const std::string_view stem = word.substr(0, word.size() - 1);
  // The order decides the type: 3 is taken as int32 before double, which comes last, can claim it.
  if (readNumber<int32_t>(word, token) || (word.back() == 'L' && readNumber<int64_t>(stem, token)) ||
      (word.back() == 'f' && readNumber<float>(stem, token)) || readNumber<double>(word, token)) {
    return token;
  }
  throw base::BadFormat("\"" + std::string(word) + "\" is neither a number nor a name");
}

std::string writeToken(const Variant& token) {
  const std::string text = token.StringValue ? token.StringValue->str() : "";
  switch (token.Type) {
    case VariantType::String: {
      std::string quoted = "'";
      // "it's" becomes 'it\'s', which `readExpression` undoes.
      for (const char c : text) quoted.append(c == '\'' || c == '\\' ? "\\" : "").push_back(c);
      return quoted + "'";
    }
    case VariantType::Identifier:
      return text;
    case VariantType::Bool:
      return token.LongValue ? "true" : "false";
    case VariantType::Long:
      return std::to_string(token.LongValue) + "L";
    case VariantType::Float:
      return base::toExactText(static_cast<float>(token.DoubleValue)) + "f";
    case VariantType::Double: {
      const std::string exact = base::toExactText(token.DoubleValue);
      // Without the ending, the double 3 would be written as "3" and read back as an integer.
      return exact.find_first_of(".EN") == std::string::npos ? exact + ".0" : exact;
    }
    case VariantType::Operator:
      return base::nameOf(static_cast<Operator>(token.LongValue));
    default:
      return std::to_string(token.LongValue);
  }
}

}  // namespace

game::ProtoExpression readExpression(std::string_view text) {
  game::ProtoExpression expression;
  for (size_t index = 0; index < text.size();) {
    if (text[index] == ' ') {
      ++index;
      continue;
    }
    if (text[index] != '\'') {
      // The last word has no space after it and ends with the text.
      const size_t end = std::min(text.find(' ', index), text.size());
      expression.RPNStream.push_back(readToken(text.substr(index, end - index)));
      index = end;
      continue;
    }
    std::string quoted;
    for (++index; index < text.size() && text[index] != '\''; ++index) {
      if (text[index] == '\\' && index + 1 < text.size()) ++index;
      quoted += text[index];
    }
    // The test comes before the increment, which then steps over the closing quote.
    if (index++ >= text.size()) throw base::BadFormat("a text in the expression has no closing quote");
    expression.RPNStream.push_back(Variant(quoted));
  }
  return expression;
}

std::string writeExpression(const game::ProtoExpression& expression) {
  std::string text;
  for (const Variant& token : expression.RPNStream) text.append(text.empty() ? "" : " ").append(writeToken(token));
  return text;
}

}  // namespace content
