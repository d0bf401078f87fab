/*
 * Draws each question at random and keeps it in questions_ under a secret id until its token is
 * redeemed or its tries run out. Showing the page and checking an answer both start with
 * questionOf, which answers 404 for an unknown id. A right answer hands out the token but leaves
 * the question in place; redeem then removes it.
 */
#include "backend/services/captchas.h"

#include "backend/front/gate.h"
#include "base/data/random.h"

namespace backend {

using base::Value;

Captchas::Captchas(Backend& backend) : Service("captcha"), backend_(backend) {
  on("GET", "captcha/{id}", [this](const Call& call) { return page(call); });
  on("POST", "captcha/{id}", [this](const Call& call) { return checkAnswer(call); });
}

Value Captchas::ask() {
  static constexpr const char* kDigitWords[] = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine"};
  uint8_t dice[2];
  base::randomBytes(dice, sizeof dice);
  // Bytes 20 and 9 give a = 2 and b = 0, so "three plus one", and the answer is 2 + 0 + 2 = 4.
  const size_t a = dice[0] % std::size(kDigitWords), b = dice[1] % std::size(kDigitWords);
  const std::string id = newSecret();
  questions_[id] = {std::string("What is ") + kDigitWords[a] + " plus " + kDigitWords[b] + "?",
                    std::to_string(a + b + 2), newSecret()};
  return Value::map({{"id", id}, {"label", backend_.url() + "captcha/" + id}});
}

bool Captchas::redeem(const std::string& id, const std::string& token) {
  const auto question = questions_.find(id);
  // A wrong token uses up no try and leaves the question as it was.
  const bool isRight = question != questions_.end() && question->second.token == token;
  if (isRight) questions_.erase(question);
  return isRight;
}

Captchas::Questions::iterator Captchas::questionOf(const Call& call) {
  const auto question = questions_.find(std::string(call["id"]));
  if (question == questions_.end()) throw Refusal({404, "", "text/plain"});
  return question;
}

// A page for the question, so that it also works in a browser.
Response Captchas::page(const Call& call) {
  return {200,
          "<!doctype html><title>A question</title><form method=\"post\"><label>" + questionOf(call)->second.text +
              " <input name=\"answer\" autofocus></label> <button>OK</button></form>",
          "text/html; charset=utf-8"};
}

Response Captchas::checkAnswer(const Call& call) {
  const auto question = questionOf(call);
  if (call.request.body == "answer=" + question->second.answer)
    return plainResponse(Value::map({{"token", question->second.token}}));
  // The third wrong answer still gets the 403 below; later calls get a 404. The iterator must not
  // be used after the erase.
  if (--question->second.triesLeft == 0) questions_.erase(question);
  return plainError(403, "captcha.wrong", "That is not the answer.");
}

std::unique_ptr<Service> makeCaptchas(Backend& backend) { return std::make_unique<Captchas>(backend); }

}  // namespace backend
